import { Failure } from './failure';

/** Files for people begin with it: spreadsheets take letters like "ü" for others without. */
export const byteOrderMark = '\uFEFF';

/** What people fill in by hand is smaller. Reading more would hold up everybody else. */
const most = { rows: 2000, columns: 200, cells: 100_000, quotes: 250_000 };

/**
 * Tables as text, in the form that spreadsheets read and write: cells in quotes may hold anything, quotes doubled.
 * Spreadsheets of some countries write semicolons between the cells.
 */
export function parseCsv(text: string): string[][] {
  const source = text.replace(/^\uFEFF/, '');
  const unreadable = () =>
    new Failure('unreadable-table', 'The file is not a readable table', `Row ${rows.length + 1}`);
  const demand = (count: number, of: keyof typeof most) => {
    if (count > most[of]) throw new Failure('large-table', `The file has more than ${most[of]} ${of}`);
  };
  const between = separatorOf(source);
  const plain = new RegExp(`[^${between}\r\n]*`, 'y');
  const rows: string[][] = [];
  let row: string[] = [];
  let [cells, quotes] = [0, 0];
  if (source.includes('\0')) throw unreadable();
  for (let at = 0; ; at++) {
    if (source[at] === '"') {
      const start = at + 1;
      const before = quotes;
      at = source.indexOf('"', start);
      for (; at >= 0 && source[at + 1] === '"'; at = source.indexOf('"', at + 2)) demand(++quotes, 'quotes');
      if (at < 0) throw unreadable();
      const quoted = source.slice(start, at++);
      row.push(quotes > before ? quoted.replaceAll('""', '"') : quoted);
    } else {
      plain.lastIndex = at;
      const [cell = ''] = plain.exec(source) ?? [];
      row.push(cell);
      at += cell.length;
    }
    demand(++cells, 'cells');
    demand(row.length, 'columns');
    const end = source[at];
    if (end === between) continue;
    if (end !== undefined && end !== '\r' && end !== '\n') throw unreadable();
    demand(rows.length, 'rows');
    rows.push(row);
    row = [];
    if (end === '\r' && source[at + 1] === '\n') at++;
    if (at >= source.length - 1) return rows;
  }
}

type CsvRecord = Partial<Record<string, string>>;

/**
 * The rows below the first, which names the columns, with the number that a spreadsheet gives them. Empty ones don't count, and
 * neither does an empty cell where another column has the same name.
 */
export function numberedRecords([names = [], ...rows]: string[][]): { row: number; record: CsvRecord }[] {
  return rows
    .map((cells, index) => ({ row: index + 2, cells }))
    .filter(({ cells }) => cells.some((cell) => cell.trim()))
    .map(({ row, cells }) => {
      const named = cells.map((cell, index) => [names[index]?.trim() ?? '', cell] as const);
      return { row, record: Object.fromEntries([...named, ...named.filter(([, cell]) => cell.trim())]) };
    });
}

export const recordsOfCsv = (text: string): CsvRecord[] => numberedRecords(parseCsv(text)).map(({ record }) => record);

/**
 * Texts stand in quotes, numbers don't, and what is missing stays empty. No line break follows the last row. A text that a
 * spreadsheet would take for a formula gets an apostrophe: players write comments, and coaches open the file.
 */
export const toCsv = (rows: readonly (readonly unknown[])[]): string =>
  rows.map((row) => row.map(toCell).join(',')).join('\n');

function toCell(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  const text = value instanceof Date ? value.toISOString() : String(value);
  return `"${/^[=+\-@]/.test(text) ? "'" : ''}${text.replaceAll('"', '""')}"`;
}

function separatorOf(source: string): ',' | ';' {
  const header = (/^.*/.exec(source.slice(0, 100_000))?.[0] ?? '').replace(/"[^"]*"/g, '');
  const columns = (separator: string) => header.split(separator, most.columns + 1).length;
  return columns(';') > columns(',') ? ';' : ',';
}
