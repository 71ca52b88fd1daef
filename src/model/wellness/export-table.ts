import { toCsv } from '../../platform/csv';

type Cell = string | number | boolean | null | undefined;

/** The columns of a file: each one's name, with what it shows of a row. */
export type Columns<Row> = [name: string, cell: (row: Row) => Cell][];

/** Rows that show nothing are left out, and so are figures that aren't numbers. */
export function tableOf<Row>(rows: readonly Row[], columns: Columns<Row>): string {
  const cells = rows.map((row) => columns.map(([, cell]) => cell(row)).map(shown));
  return toCsv([columns.map(([name]) => name), ...cells.filter((row) => row.some((cell) => cell !== undefined))]);
}

const shown = (cell: Cell): Cell =>
  cell === null || (typeof cell === 'number' && !Number.isFinite(cell)) ? undefined : cell;
