import type { ReactNode } from 'react';
import './plain-table.css';

/** A cell of several lines. */
export const Lines = ({ of }: { of: readonly ReactNode[] }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
  of.map((line, index) => line && <div key={index}>{line}</div>);

interface TableInputs {
  columns: readonly ReactNode[];
  /** Those of the columns whose figures stand below each other. */
  figures?: readonly ReactNode[];
  /** The place of the column that names the rows. */
  naming?: number;
  rows: readonly {
    id: string;
    cells: readonly ReactNode[];
    /** It is no longer in use. */
    isIdle?: boolean;
    onTouchTap?: () => void;
  }[];
}

/** Rows as they come. It scrolls in itself: its head and its first column stay. What a row leads to opens by a tap on it. */
export const PlainTable = ({ columns, figures = [], naming = 0, rows }: TableInputs) => {
  const classes = columns.map((column) => (figures.includes(column) ? 'is-figure' : undefined));
  return (
    <div className="plain-table">
      <table>
        <thead>
          <tr>
            {columns.map((column, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
              <th key={index} scope="col" className={classes[index]}>
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ id, cells, isIdle, onTouchTap }) => (
            <tr key={id} className={isIdle ? 'is-idle' : undefined} onClick={onTouchTap}>
              {cells.map((cell, index) =>
                index === naming ? (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
                  <th key={index} scope="row">
                    {onTouchTap ? <button type="button">{cell}</button> : cell}
                  </th>
                ) : (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
                  <td key={index} className={classes[index]}>
                    {cell}
                  </td>
                ),
              )}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
};
