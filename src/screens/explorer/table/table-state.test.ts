/*
 * Runs the functions that change a table's state, without drawing anything. Most cases send one
 * starting state through a list of steps and compare a short summary in text. The others give a
 * changed table new rows, take an export from it, or save and load its columns. Those last ones
 * look into `kept` or fill it directly, under the key made of the parts of `place`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { keptOnDevice } from '../../../../test/kept-on-device';
import { IdUtils } from '../../../frame/ids';
import { LocalStorageUtils } from '../../../frame/local-storage';
import {
  chosenRows,
  clearSelection,
  copySettingsToColumns,
  dropColumn,
  exportOf,
  inOrder,
  loadSettingsFromLocalStorage,
  newTable,
  saveSettingsToLocalStorage,
  selectAllRows,
  selectionText,
  showRows,
  sortBy,
  type TableState,
  toggleRow,
} from './table-state';
import { type TableRowRecord, TableUtils } from './table-utils';

type State = TableState<TableRowRecord>;

/**
 * `defineColumns` gives ids by position, so these four belong to the columns labelled A to D.
 */
const [a, b, c, d] = [0, 1, 2, 3].map(IdUtils.predictableId) as [string, string, string, string];
/**
 * D doesn't say `visible` and is therefore hidden, so an export has to leave it out. B shows a
 * text but sorts by `b_number`: as texts, "10 (20%)" would come before "9 (90%)". Each column
 * starts with `order` 0, and they stand as listed because sorting keeps equal ones in place.
 */
const columns = TableUtils.defineColumns([
  { label: 'A', dataKey: 'a', visible: true },
  { label: 'B', dataKey: 'b', sortKey: 'b_number', visible: true },
  { label: 'C', dataKey: 'c', visible: true },
  { label: 'D', dataKey: 'd' },
]);
/**
 * `three` has no `b_number`, so it comes last by B in both directions. In A, "X" comes before "x",
 * and the two rows with "x" are equal.
 */
const rows = [
  { _id: 'one', a: 'x', b: '9 (90%)', b_number: 9 },
  { _id: 'two', a: 'X', b: '10 (20%)', b_number: 10 },
  { _id: 'three', a: 'x', b: '' },
];
const start: State = showRows(newTable(columns), rows);

/**
 * The helpers take their argument first and the state later, so that a case can list them as
 * steps.
 */
const drop = (columnId: string, otherColumnId: string) => (state: State) =>
  dropColumn(state, { columnId, otherColumnId });
const sort = (column: string) => (state: State) => sortBy(state, column);
const tap = (row: string) => (state: State) => toggleRow(state, row);
/**
 * The settings can share the column objects, because a change puts a new object in place of the
 * old one.
 */
const openSettings = (state: State): State => ({ ...state, settings: state.columns });
const open = (state: State): State => ({ ...state, opened: 'comparison' });

/**
 * Hidden columns are listed too, since `inOrder` doesn't filter. That is why D appears in the
 * expected orders.
 */
const shown = (state: State) => ({
  columns: inOrder(state.columns)
    .map(({ label, sort }) => label + { '': '', asc: '↑', desc: '↓' }[sort])
    .join(' '),
  rows: state.rows.map(({ _id }) => _id).join(' '),
  chosen: state.selectedRows.join(' '),
  text: selectionText(state),
});

// `then` names just the parts that matter to a case. Drops exchange two columns: A on C gives C B
// A D, then B on C gives B C A D, and D on A gives B C D A. Sorting starts from the rows as they
// stand, so after two taps on B a tap on A keeps `one` before `three`, which hold the same text.
test.each<[what: string, taps: ((state: State) => State)[], then: Partial<ReturnType<typeof shown>>]>([
  ['a dropped column changes places with the one under it', [drop(a, c)], { columns: 'C B A D' }],
  [
    'a dropped column changes places also after others were moved',
    [drop(a, c), drop(b, c), drop(d, a)],
    { columns: 'B C D A' },
  ],
  ['something dropped from elsewhere changes nothing', [drop('a text', b), drop(b, 'a text')], { columns: 'A B C D' }],
  [
    'open settings keep a new order of the columns',
    [openSettings, drop(a, b), copySettingsToColumns],
    { columns: 'B A C D' },
  ],
  ['a tap on a heading orders the rows by it', [sort(b)], { columns: 'A B↑ C D', rows: 'one two three' }],
  [
    'a second tap on a heading orders the other way, missing values last',
    [sort(b), sort(b)],
    { columns: 'A B↓ C D', rows: 'two one three' },
  ],
  [
    'a third tap on a heading only clears its arrow',
    [sort(b), sort(b), sort(b)],
    { columns: 'A B C D', rows: 'two one three' },
  ],
  ['a tap on another heading orders anew, and equal rows stay', [sort(b), sort(b), sort(a)], { rows: 'two one three' }],
  ['texts are ordered by their letters', [sort(a), sort(a)], { rows: 'one three two' }],
  ['no row is chosen at first', [], { text: 'No Rows Selected' }],
  ['a tap on a row chooses it', [tap('two')], { text: '1 Row Selected' }],
  [
    'rows are chosen in the order of the taps',
    [tap('three'), tap('one')],
    { chosen: 'three one', text: '2 Rows Selected' },
  ],
  ['a second tap on a row takes it from the choice', [tap('three'), tap('one'), tap('three')], { chosen: 'one' }],
  [
    'all rows are chosen in the order in which they are shown',
    [sort(b), sort(b), selectAllRows],
    { chosen: 'two one three', text: 'All Rows Selected' },
  ],
  [
    'rows can be chosen again after the choice was cleared under a comparison',
    [selectAllRows, open, clearSelection, tap('one')],
    { chosen: 'one' },
  ],
  [
    'rows keep their order and their choice under a comparison',
    [selectAllRows, open, sort(b), sort(b), tap('one')],
    shown(selectAllRows(start)),
  ],
  ['columns can be moved under a comparison', [selectAllRows, open, drop(a, b)], { columns: 'B A C D' }],
])('in a table %s', (_, taps, then) => {
  // Each step gets the state that the one before returned. The cases can share `start` because a
  // step returns a new state and leaves the old one as it was.
  expect(shown(taps.reduce((state, next) => next(state), start))).toMatchObject(then);
});

test('new rows of a table are ordered as its arrow says, and only rows that are gone lose their choice', () => {
  // B is marked as falling, and the rows are chosen in the order three, two, one.
  const state = [sort(b), sort(b), tap('three'), tap('two'), tap('one')].reduce((now, next) => next(now), start);
  // `two` is gone and `four` is new. `three` has a number this time, so it is sorted by 3 and no
  // longer put last.
  const later = showRows(state, [
    { _id: 'one', b_number: 1 },
    { _id: 'four', b_number: 4 },
    { _id: 'three', b_number: 3 },
  ]);
  // Falling by B gives 4, 3, 1. The choice loses `two` but keeps the order of the taps.
  expect(shown(later)).toMatchObject({ rows: 'four three one', chosen: 'three one' });
  // `one` had 9 before and has 1 now: the state keeps ids of chosen rows, and `chosenRows` looks
  // them up among the present ones.
  expect(chosenRows(later).map((row) => row.b_number)).toEqual([3, 1]);
});

test('an exported table has the shown columns, and only the chosen rows where there are some', () => {
  const labels = (state: State) => exportOf(state).activeColumns.map(({ label }) => label);
  // The exchange gives C B A D, and D drops out because it is hidden.
  expect(labels(drop(a, c)(start))).toEqual(['C', 'B', 'A']);
  expect(exportOf(start).rows).toEqual(rows);
  // The inner tap comes first, so `three` leads the file although `one` stands above it in the
  // table.
  expect(exportOf(tap('one')(tap('three')(start))).rows).toEqual([rows[2], rows[0]]);
});

const place = { saveId: 'days', userId: 'ann', teamId: 'lions', ending: 'teamreports.cfg' } as const;
const kept = keptOnDevice();

// Loading a layout that can't be used writes a warning, which would clutter the output. `void`
// matters: Vitest takes a function returned from this hook for a cleanup and would call the spy
// after the test.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

test('the columns that a coach arranges come back for that coach and team', () => {
  saveSettingsToLocalStorage(sort(b)(drop(a, d)(start)).columns, place);
  expect([...kept.keys()]).toEqual(['daysannlionsteamreports.cfg']);
  // A and D have changed places, and the rising mark of B is saved along with the order.
  expect(inOrder(loadSettingsFromLocalStorage(columns, place)).map(({ label, sort }) => label + sort)).toEqual([
    ...['D', 'Basc', 'C', 'A'],
  ]);
  // Nothing is kept under the key of the other team, so the very array that was passed in comes
  // back.
  expect(loadSettingsFromLocalStorage(columns, { ...place, teamId: 'kites' })).toBe(columns);
});

// The last two cases fail on the checks in `arranged`: one has no `columnSettings`, the other has
// an object where a list belongs.
test.each<[string, unknown]>([
  ['no code', 'no code'],
  ['nothing', LocalStorageUtils.encode(null)],
  ['another team', { teamId: 'kites', userId: 'ann', columnSettings: [] }],
  ['no columns', { teamId: 'lions', userId: 'ann' }],
  ['columns that are no list', { teamId: 'lions', userId: 'ann', columnSettings: { a: 1 } }],
])('saved columns that can’t be used leave the table as it is: %s', (_, saved) => {
  // Texts are stored as they are, which lets a case hold something that was never encoded. Other
  // values are encoded first.
  kept.set('daysannlionsteamreports.cfg', typeof saved === 'string' ? saved : LocalStorageUtils.encode(saved));
  // `toBe` is stricter than it looks: `arranged` builds a new array even if nothing differs, so
  // the empty list of the other team would fail here if it were applied.
  expect(loadSettingsFromLocalStorage(columns, place)).toBe(columns);
});

test('of a saved layout only the columns that the table still has count', () => {
  // "first" is no number and "up" no known mark, so A keeps its own order and sort and takes over
  // just `visible`. The null entry must not throw, and "gone" matches no column.
  const columnSettings = [{ _id: a, order: 'first', sort: 'up', visible: false }, null, { _id: 'gone', order: 1 }];
  kept.set('daysannlionsteamreports.cfg', LocalStorageUtils.encode({ columnSettings, userId: 'ann', teamId: 'lions' }));
  // B, C and D have no saved entry and fall back to their own values.
  expect(loadSettingsFromLocalStorage(columns, place)).toEqual([
    { ...columns[0], visible: false },
    ...columns.slice(1),
  ]);
});
