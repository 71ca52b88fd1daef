import { Failure } from './failure';

/** What people fill in by hand is smaller. Reading more would hold up everybody else. */
const mostRows = 2000;
const mostColumns = 200;

/**
 * Tables as text, in the form that spreadsheets read and write: cells in quotes may hold anything, quotes doubled.
 * Spreadsheets of some countries write semicolons between the cells.
 */
export function parseCsv(text: string): string[][] {
  const source = text.replace(/^\uFEFF/, '');
  const isText = !source.includes('\0');
  const between = separatorOf(source);
  const cell = new RegExp(
    `(?:"([^"]*(?:""[^"]*)*)"|([^"${between}\r\n][^${between}\r\n]*)?)(${between}|\r\n?|\n|$)`,
    'y',
  );
  const rows: string[][] = [];
  let row: string[] = [];
  for (;;) {
    const found = isText ? cell.exec(source) : null;
    if (!found) throw new Failure('unreadable-table', 'The file is not a readable table', `Row ${rows.length + 1}`);
    const [, quoted, plain = '', end] = found;
    row.push(quoted?.replaceAll('""', '"') ?? plain);
    if (row.length > mostColumns) throw new Failure('large-table', `The file has more than ${mostColumns} columns`);
    if (end === between) continue;
    if (rows.length > mostRows) throw new Failure('large-table', `The file has more than ${mostRows} rows`);
    rows.push(row);
    row = [];
    if (cell.lastIndex === source.length) return rows;
  }
}

/** The rows below the first, which names the columns. Empty rows don't count. */
export function recordsOfCsv(text: string): Partial<Record<string, string>>[] {
  const [names = [], ...rows] = parseCsv(text);
  return rows
    .filter((row) => row.some((cell) => cell.trim()))
    .map((row) => Object.fromEntries(row.map((cell, index) => [names[index]?.trim() ?? '', cell])));
}

/**
 * Texts stand in quotes, numbers don't, and what is missing stays empty. No line break follows the last row. A text that a
 * spreadsheet would take for a formula gets an apostrophe: players write comments, and coaches open the file.
 */
export const toCsv = (rows: readonly (readonly unknown[])[]): string =>
  rows.map((row) => row.map(toCell).join(',')).join('\n');

function toCell(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value === 'number' || typeof value === 'boolean') return JSON.stringify(value);
  const text = value instanceof Date ? value.toISOString() : String(value);
  return `"${/^[=+\-@]/.test(text) ? "'" : ''}${text.replaceAll('"', '""')}"`;
}

function separatorOf(source: string): ',' | ';' {
  const header = (/^.*/.exec(source)?.[0] ?? '').replace(/"[^"]*"/g, '');
  const columns = (separator: string) => header.split(separator, mostColumns + 1).length;
  return columns(';') > columns(',') ? ';' : ',';
}
