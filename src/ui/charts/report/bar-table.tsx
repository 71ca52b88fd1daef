import { Legend } from '../core/legend';
import { seriesTones } from './series-tones';
import './bar-table.css';

export interface BarColumn<Row> {
  title: string;
  /** Several follow each other in one bar. */
  series: readonly { key: string; of: (row: Row) => number | null | undefined }[];
  write: (value: number) => string;
}

interface TableInputs<Row> {
  /** Heads the names. */
  name: string;
  nameOf: (row: Row) => string;
  columns: readonly BarColumn<Row>[];
  rows: readonly Row[];
  /** All that share a scale, where these are on one page of several. */
  of?: readonly Row[];
}

/** Many names with a few figures each: a name stands once, and each figure beside its bar. */
export function BarTable<Row extends { _id: string }>({ name, nameOf, columns, rows, of = rows }: TableInputs<Row>) {
  const scaled = columns.map((column) => {
    const values = (row: Row) => column.series.map((series) => series.of(row) || 0);
    const total = (row: Row) => values(row).reduce((sum, value) => sum + value, 0);
    const text = (row: Row) => (total(row) ? values(row).map(column.write).join(' + ') : '–');
    const tones = seriesTones(column.series.length);
    return {
      ...column,
      values,
      text,
      most: Math.max(...of.map(total)) || 1,
      /** For the longest text, in widths of a digit. */
      room: Math.max(...of.map((row) => text(row).length)) + 1,
      series: column.series.map(({ key }, index) => ({ key, color: tones[index] ?? '' })),
    };
  });
  return (
    <table className="bar-table">
      <thead>
        <tr>
          <th scope="col">{name}</th>
          {scaled.map(({ title, series }) => (
            <th key={title} scope="col">
              {title}
              <Legend of={series} />
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => (
          <tr key={row._id}>
            <th scope="row">{nameOf(row)}</th>
            {scaled.map(({ title, series, values, text, most, room }) => (
              <td key={title}>
                {values(row).map((value, index) => (
                  <i
                    key={series[index]?.key}
                    style={{ width: `calc((100% - ${room}ch) * ${value / most})`, background: series[index]?.color }}
                  />
                ))}
                <b>{text(row)}</b>
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
