import { type LayoutPlace, readLayout, writeLayout } from '../saved-layout';
import type { SortMark, TableColumnRecord, TableRowRecord } from './table-utils';

/**
 * A table as somebody has arranged it: its columns, the order of its rows, and which of them are chosen. Every change returns a
 * new state; nothing here draws or asks.
 */
export interface TableState<Row extends TableRowRecord> {
  /** In the order of their definition until the first one is moved, and as they are shown from then on. */
  columns: readonly TableColumnRecord[];
  /** As they are shown. */
  rows: readonly Row[];
  /** Ids, in the order in which they were chosen: files and comparisons follow it. */
  selectedRows: readonly string[];
  /** The copies that the settings work on, while they are open. */
  settings: readonly TableColumnRecord[] | undefined;
  /** What is open below the table. Meanwhile it neither sorts nor selects. */
  opened: 'details' | 'comparison' | undefined;
}

export const newTable = <Row extends TableRowRecord>(columns: readonly TableColumnRecord[]): TableState<Row> => ({
  columns,
  rows: [],
  selectedRows: [],
  settings: undefined,
  opened: undefined,
});

type Columns = readonly TableColumnRecord[];

/** As they stand side by side, the hidden ones too. */
export const inOrder = (columns: Columns): TableColumnRecord[] => columns.toSorted((a, b) => a.order - b.order);

/** The two change places, and those between them stay. */
export function changeColumnOrder(
  columns: Columns,
  { columnId, otherColumnId }: { columnId: string; otherColumnId: string },
): Columns {
  const ordered = inOrder(columns);
  const [from, to] = [columnId, otherColumnId].map((id) => ordered.findIndex(({ _id }) => _id === id));
  const [dragged, other] = [ordered[from ?? -1], ordered[to ?? -1]];
  if (from === undefined || to === undefined || !dragged || !other) return columns;
  return ordered
    .with(from, other)
    .with(to, dragged)
    .map((column, order) => ({ ...column, order }));
}

/** Open settings follow, so that saving them doesn't undo it. */
export const dropColumn = <Row extends TableRowRecord>(
  state: TableState<Row>,
  moved: { columnId: string; otherColumnId: string },
): TableState<Row> => ({
  ...state,
  columns: changeColumnOrder(state.columns, moved),
  settings: state.settings && changeColumnOrder(state.settings, moved),
});

export const changeColumnVisibility = (columns: Columns, columnId: string, visible: boolean): Columns =>
  columns.map((column) => (column._id === columnId ? { ...column, visible } : column));

/** What was changed in the settings counts from now on. */
export function copySettingsToColumns<Row extends TableRowRecord>(state: TableState<Row>): TableState<Row> {
  const changed = new Map(state.settings?.map((column) => [column._id, column]));
  const columns = state.columns.map((column) => {
    const { order, visible } = changed.get(column._id) ?? column;
    return { ...column, order, visible };
  });
  return { ...state, columns, settings: undefined };
}

const nextMark: Readonly<Record<SortMark, SortMark>> = { '': 'asc', asc: 'desc', desc: '' };

/** Rising, falling, and then no order: the rows stay where they are, and only the mark goes. */
export function sortBy<Row extends TableRowRecord>(state: TableState<Row>, columnId: string): TableState<Row> {
  if (state.opened) return state;
  const columns = state.columns.map((column): TableColumnRecord => {
    const sort = column._id === columnId ? nextMark[column.sort] : '';
    return column.sort === sort ? column : { ...column, sort };
  });
  return { ...state, columns, rows: sorted(state.rows, columns) };
}

/** By the column that has a mark. Rows with the same value keep their order. */
function sorted<Row extends TableRowRecord>(rows: readonly Row[], columns: Columns): readonly Row[] {
  const by = columns.find(({ sort }) => sort);
  if (!by) return rows;
  const direction = by.sort === 'asc' ? 1 : -1;
  return rows.toSorted((a, b) => {
    const [one, other] = [a[by.sortKey], b[by.sortKey]];
    return rankOf(one) - rankOf(other) || direction * compare(one, other);
  });
}

/** Numbers come before texts, and what is missing is last, whichever way the rest is ordered. */
const rankOf = (value: unknown): number =>
  typeof value === 'number' && !Number.isNaN(value) ? 0 : typeof value === 'string' ? 1 : 2;

const compare = (one: unknown, other: unknown): number => {
  if (rankOf(one) === 2 || one === other) return 0;
  return (one as string) < (other as string) ? -1 : 1;
};

/** New rows come in the order that the marked column names. Of the choice stays what is still there. */
export function showRows<Row extends TableRowRecord>(state: TableState<Row>, rows: readonly Row[]): TableState<Row> {
  const ids = new Set(rows.map(({ _id }) => _id));
  const selectedRows = state.selectedRows.filter((id) => ids.has(id));
  const opened = selectedRows.length > 0 ? state.opened : undefined;
  return { ...state, rows: sorted(rows, state.columns), selectedRows, opened };
}

export function toggleRow<Row extends TableRowRecord>(state: TableState<Row>, rowId: string): TableState<Row> {
  if (state.opened) return state;
  const others = state.selectedRows.filter((id) => id !== rowId);
  const isChosen = others.length < state.selectedRows.length;
  return { ...state, selectedRows: isChosen ? others : [...others, rowId] };
}

export const selectAllRows = <Row extends TableRowRecord>(state: TableState<Row>): TableState<Row> => ({
  ...state,
  selectedRows: state.rows.map(({ _id }) => _id),
});

export const clearSelection = <Row extends TableRowRecord>(state: TableState<Row>): TableState<Row> => ({
  ...state,
  selectedRows: [],
  opened: undefined,
});

/** What the choice is called: "3 Rows Selected". */
export function selectionText({ rows, selectedRows: { length } }: TableState<TableRowRecord>): string {
  if (length === 0) return 'No Rows Selected';
  return `${length === rows.length ? 'All' : length} Row${length > 1 ? 's' : ''} Selected`;
}

/** The chosen rows, in the order in which they were chosen. */
export function chosenRows<Row extends TableRowRecord>({ rows, selectedRows }: TableState<Row>): Row[] {
  const byId = new Map(rows.map((row) => [row._id, row]));
  return selectedRows.flatMap((id) => byId.get(id) ?? []);
}

/** What goes into a file: the visible columns as they stand, and the chosen rows, or all without any. */
export interface TableExport<Row extends TableRowRecord = TableRowRecord> {
  activeColumns: TableColumnRecord[];
  rows: readonly Row[];
}

export function exportOf<Row extends TableRowRecord>(state: TableState<Row>): TableExport<Row> {
  const chosen = chosenRows(state);
  return {
    activeColumns: inOrder(state.columns).filter(({ visible }) => visible),
    rows: chosen.length > 0 ? chosen : state.rows,
  };
}

/** The columns as this coach has left them for this team. What can't be read counts as nothing. */
export function loadSettingsFromLocalStorage(columns: Columns, place: LayoutPlace): Columns {
  try {
    const layout = readLayout(place);
    return layout ? arranged(columns, layout.columnSettings) : columns;
  } catch (error) {
    console.warn(`The layout of ${place.saveId} can't be used:`, error);
    return columns;
  }
}

function arranged(columns: Columns, saved: unknown): Columns {
  if (!saved) throw new Error('missing settings');
  if (!Array.isArray(saved)) throw new Error('bad save state');
  const byId = new Map(saved.map((entry) => [entry?._id, entry]));
  return columns.map((column) => {
    const { order, sort, visible } = byId.get(column._id) ?? column;
    return {
      ...column,
      order: typeof order === 'number' ? order : column.order,
      sort: Object.hasOwn(nextMark, sort) ? sort : column.sort,
      visible: Boolean(visible),
    };
  });
}

export const saveSettingsToLocalStorage = (columns: Columns, place: LayoutPlace): void =>
  writeLayout(place, {
    columnSettings: columns.map(({ _id, order, sort, visible }) => ({ _id, order, sort, visible })),
  });
