/*
 * Checks which defaults a column gets and what text comes out when columns and rows are written as
 * CSV. The definitions go through `defineColumns` first, because the export reads complete
 * records. For the active time, the columns are also transformed before they are written.
 */
import { expect, test } from 'vitest';
import { IdUtils } from '../../../frame/ids';
import { TableUtils } from './table-utils';

/**
 * The functions can be taken off the object because they refer to `TableUtils` by name and not to
 * `this`.
 */
const { defineColumns, toCSV, applyColumnTransformationsForCSVExport: columnsFor } = TableUtils;

test('a table’s column is hidden, shows the value and is ordered by what it shows, unless it says otherwise', () => {
  const [plain, own] = defineColumns([{}, { label: 'Own', dataKey: 'own', sortKey: 'number', visible: true }]);
  expect(plain).toMatchObject({ _id: IdUtils.predictableId(0), visible: false, dataKey: 'value', sortKey: 'value' });
  expect(own).toMatchObject({ _id: IdUtils.predictableId(1), order: 0, sort: '', sortKey: 'number' });
});

test('an exported table quotes texts, keeps what they hold, and runs no formula', () => {
  const columns = defineColumns([
    { label: 'Name', dataKey: 'name' },
    { label: 'Load', dataKey: 'load' },
    { label: 'Twice', dataKey: 'load', columnRenderer: ({ value }) => (value ? 2 * Number(value) : null) },
  ]);
  // A load of 0 is not missing, so row 2 doesn't fall back to its `value` of 7. Row 4 has neither
  // name nor load and shows 3 for both, which the renderer doubles to 6.
  const rows = [
    { _id: '1', name: 'Drill #1, "fast"\nWet', load: 12.5 },
    { _id: '2', name: '=1+1', load: 0, value: 7 },
    { _id: '3', name: '' },
    { _id: '4', value: 3 },
    { _id: '5', name: 'None', load: Number.NaN },
  ];
  // NaN is written as it is under Load, but the renderer of Twice treats it like 0 and returns
  // null, which becomes an empty text.
  expect(toCSV({ columns, rows })).toBe(
    'Name,Load,Twice\n"Drill #1, ""fast""\nWet",12.5,25\n"\'=1+1",0,""\n"","",""\n3,3,6\n"None",NaN,""',
  );
  expect(toCSV({ columns, rows: [] })).toBe('Name,Load,Twice');
  expect(toCSV({ columns, rows: [], hasHeaderRow: false })).toBe('');
});

test('an exported table has the active time as minutes and as a percentage side by side', () => {
  const columns = defineColumns([
    { label: 'Name', dataKey: 'name' },
    { label: 'Active Time', dataKey: 'at' },
    { label: 'Load', dataKey: 'load' },
  ]);
  const row = { _id: '1', name: 'Jumps', at: '12 (40%)', at_csv: 12, atpercent_csv: 40, load: 3 };
  expect(toCSV({ columns: columnsFor({ columns, common: true }), rows: [row] })).toBe(
    'Name,Active Time,Active Percentage,Load\n"Jumps",12,40,3',
  );
  // Without an active time there is no place for the percentage, and no column is added.
  expect(columnsFor({ columns: columns.slice(0, 1), common: true })).toEqual(columns.slice(0, 1));
});
