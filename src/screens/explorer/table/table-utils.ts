import type { ReactNode } from 'react';
import { IdUtils } from '../../../frame/ids';
import { toCsv } from '../../../platform/csv';

export type SortMark = '' | 'asc' | 'desc';

/** One row. What else it holds, such as the player's id, comes back to the view when somebody opens or exports the row. */
export interface TableRowRecord {
  _id: string;
  /** Of all its cells. */
  color?: string | null;
  /** Shown where a column finds nothing under its key. */
  value?: unknown;
  [key: string]: unknown;
}

interface Cell {
  cell: TableRowRecord;
  column: TableColumnRecord;
  value: unknown;
}

/** A column as a view lists it. */
export interface ColumnDefinition {
  _id?: string;
  label?: string;
  order?: number;
  visible?: boolean;
  sort?: SortMark;
  /** Under which a row holds the value that is shown. */
  dataKey?: string;
  /** Under which it holds the one by which rows are ordered, where that is another. */
  sortKey?: string;
  /** What a cell shows in place of the plain value. */
  columnRenderer?: ((of: Cell) => ReactNode) | undefined;
  /** At least so many letters fit. Without it the heading decides. */
  letters?: number;
}

export interface TableColumnRecord extends ColumnDefinition {
  _id: string;
  label: string;
  order: number;
  visible: boolean;
  sort: SortMark;
  dataKey: string;
  sortKey: string;
}

type Transformation = (column: TableColumnRecord) => TableColumnRecord;

interface ExportedColumns {
  columns: readonly TableColumnRecord[];
  /** Whether "Active Time" becomes two columns of plain figures. */
  common?: boolean;
  transformations?: readonly Transformation[];
}

/** How the tables of the team reports describe their columns and rows, and write them into files. */
export const TableUtils = {
  /** The ids follow from the positions, so that what a coach has arranged finds its columns again. */
  defineColumns: (definitions: readonly ColumnDefinition[]): TableColumnRecord[] =>
    definitions.map((definition, position) => ({
      ...TableUtils.defineColumn(definition),
      _id: IdUtils.predictableId(position),
    })),

  defineColumn({ _id = IdUtils.randomId(), dataKey = 'value', ...definition }: ColumnDefinition): TableColumnRecord {
    return {
      label: _id,
      order: 0,
      sort: '',
      sortKey: dataKey,
      ...definition,
      _id,
      dataKey,
      visible: Boolean(definition.visible),
    };
  },

  /** A row without an id of its own has that of its position. */
  defineRow: <Row extends object>(row: Row & { _id?: string }, index?: number): Row & { _id: string } => ({
    ...row,
    _id: row._id || (index === undefined ? '' : IdUtils.predictableId(index)),
  }),

  /** With "load" the key `bar` becomes `load_bar`. */
  prefixFields: (prefix: string, fields: Readonly<Record<string, unknown>>): Record<string, unknown> =>
    Object.fromEntries(Object.entries(fields).map(([key, value]) => [`${prefix}_${key}`, value])),

  toCSV({
    columns,
    rows,
    hasHeaderRow = true,
  }: {
    columns: readonly TableColumnRecord[];
    rows: readonly TableRowRecord[];
    hasHeaderRow?: boolean;
  }): string {
    const header = hasHeaderRow ? [columns.map(({ label }) => label).join(',')] : [];
    const cells = rows.map((row) => columns.map((column) => contentOf(row, column) ?? ''));
    return [...header, ...(cells.length > 0 ? [toCsv(cells)] : [])].join('\n');
  },

  applyColumnTransformationsForCSVExport({
    columns,
    common = false,
    transformations = [],
  }: ExportedColumns): TableColumnRecord[] {
    const steps = [...(common ? [plainActiveTime] : []), ...transformations];
    const exported = columns.map((column) => steps.reduce((changed, step) => step(changed), { ...column }));
    const active = exported.findIndex(({ dataKey }) => dataKey === 'at_csv');
    return active < 0 ? exported : exported.toSpliced(active + 1, 0, ...activePercentage);
  },
};

const plainActiveTime: Transformation = (column) =>
  column.dataKey === 'at' ? { ...column, dataKey: 'at_csv' } : column;

const activePercentage = TableUtils.defineColumns([
  { label: 'Active Percentage', visible: true, dataKey: 'atpercent_csv' },
]);

/** What a cell shows. */
export function contentOf(cell: TableRowRecord, column: TableColumnRecord): ReactNode {
  const value = cell[column.dataKey] ?? cell.value;
  return column.columnRenderer ? column.columnRenderer({ cell, column, value }) : (value as ReactNode);
}
