/*
 * Checks reading, refusing and writing of CSV tables, including that oversized ones fail early and
 * that written text survives being read again.
 */
import { expect, test } from 'vitest';
import { parseCsv, recordsOfCsv, toCsv } from './csv';

// With semicolons, the commas inside the quoted heading don't count: one semicolon outside quotes
// outweighs no comma, so "1,5" stays one cell.
test.each([
  [
    'a byte-order mark and both kinds of line end',
    '\uFEFFa,b\r\n1,2\n3,4\r\n',
    [
      ['a', 'b'],
      ['1', '2'],
      ['3', '4'],
    ],
  ],
  [
    'quotes around separators, quotes and line breaks',
    'a,b\n"x, ""y""\r\nz",""',
    [
      ['a', 'b'],
      ['x, "y"\r\nz', ''],
    ],
  ],
  [
    'semicolons',
    '"a,b,c";d\n1,5;2',
    [
      ['a,b,c', 'd'],
      ['1,5', '2'],
    ],
  ],
  ['empty cells at both ends of a row', ',a,\n', [['', 'a', '']]],
  ['a quote inside a plain cell', '5\'11",x', [['5\'11"', 'x']]],
  ['nothing in it', '', [['']]],
])('a CSV file is read with %s', (_, text, rows) => expect(parseCsv(text)).toEqual(rows));

test.each([
  ['a quote that never ends', 'a\n"b'],
  ['text behind a closing quote', 'a\n"b"c'],
  ['bytes that are no text', 'PK\u0003\u0004\0'],
])('a CSV file is refused for %s', (_, text) => expect(() => parseCsv(text)).toThrow('not a readable table'));

// Each text is meant for one limit. In the last, 190 commas make 191 cells a row, within 200
// columns, and 1990 rows are within 2000, so the limit of 100,000 cells is passed in row 524.
test.each([
  ['rows', 'LastName\n'.repeat(444_444)],
  ['empty rows', '\n'.repeat(4_000_000)],
  ['columns', ','.repeat(4_000_000)],
  ['quotes', '"'.repeat(4_000_000)],
  ['cells', '"a""b",'.repeat(190).concat('\n').repeat(1990)],
])('a CSV file with millions of %s is refused before it holds up anybody', (_, text) => {
  // The processor's time: on a busy machine the clock also runs for others.
  const start = process.cpuUsage();
  expect(() => parseCsv(text)).toThrow(expect.objectContaining({ error: 'large-table' }));
  const { user, system } = process.cpuUsage(start);
  // In microseconds, so half a second.
  expect(user + system).toBeLessThan(500_000);
});

// Only the first character counts, so "a=b" stays as it is, and the number -1.5 gets neither
// quotes nor an apostrophe.
test('no text in a written CSV file is a formula to spreadsheets', () => {
  const texts = ['=HYPERLINK("x")', '+1 555', '-', '@SUM(1)', 'a=b'];
  expect(toCsv([[...texts, -1.5]])).toBe(`"'=HYPERLINK(""x"")","'+1 555","'-","'@SUM(1)","a=b",-1.5`);
});

// Names are trimmed, blank rows are dropped, and the short last row has no "a" at all.
test('the rows of a CSV file become records by the names of their columns', () => {
  expect(recordsOfCsv(' b ,a\n1,2\n,\n\n3')).toEqual([{ b: '1', a: '2' }, { b: '3' }]);
});

test('a CSV file that was written is read back unchanged, however long its texts are', () => {
  // Its 200,000 quotes stay below the 250,000 that the reader accepts.
  const long = 'say "hi",\n'.repeat(100_000);
  expect(
    toCsv([
      ['a', 'b'],
      [long, 1.5],
      [null, true],
    ]),
  ).toMatch(/^"a","b"\n"say ""hi"",[\s\S]*",1.5\n,true$/);
  expect(parseCsv(toCsv([['a'], [long]]))).toEqual([['a'], [long]]);
});
