import type { ReactNode } from 'react';
import './plain-table.css';

/** A cell of several lines. */
export const Lines = ({ of }: { of: readonly ReactNode[] }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
  of.map((line, index) => line && <div key={index}>{line}</div>);

interface TableInputs {
  columns: readonly ReactNode[];
  rows: readonly { id: string; cells: readonly ReactNode[]; onTouchTap?: () => void }[];
}

/** Rows as they come. It scrolls in itself: its head and its first column stay. What a row leads to opens by a tap on it. */
export const PlainTable = ({ columns, rows }: TableInputs) => (
  <div className="plain-table">
    <table>
      <thead>
        <tr>
          {columns.map((column, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
            <th key={index} scope="col">
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ id, cells: [first, ...others], onTouchTap }) => (
          <tr key={id} onClick={onTouchTap}>
            <th scope="row">{onTouchTap ? <button type="button">{first}</button> : first}</th>
            {others.map((cell, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
              <td key={index}>{cell}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
);
