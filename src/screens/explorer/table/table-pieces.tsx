import { type KeyboardEvent, memo } from 'react';
import { contentOf, type SortMark, type TableColumnRecord, type TableRowRecord } from './table-utils';

/** What a table is drawn of. Each piece draws its inputs, and the table hears of taps and drops. */

/** A column's least width (rem): its heading fits beside the sort mark, and none is narrower than 80 px. */
export const widthOf = ({ label, letters = 0 }: TableColumnRecord): number =>
  Math.max(5, 1.6 + 0.46 * label.length, 1 + 0.46 * letters);

interface HeaderInputs {
  columns: readonly TableColumnRecord[];
  sortBy: (columnId: string) => void;
}

const spoken = { '': undefined, asc: 'ascending', desc: 'descending' } as const;

/** A tap orders the rows. A heading dropped on another column changes places with it. */
export function TableHeaderRow({ columns, sortBy }: HeaderInputs) {
  const pressed = ({ key }: KeyboardEvent, columnId: string) => key === 'Enter' && sortBy(columnId);
  return (
    <thead>
      <tr>
        {columns.map(({ _id, label, sort }) => (
          <th
            key={_id}
            scope="col"
            draggable
            tabIndex={0}
            aria-sort={spoken[sort]}
            onDragStart={({ dataTransfer }) => dataTransfer.setData('text/plain', _id)}
            onClick={() => sortBy(_id)}
            onKeyDown={(event) => pressed(event, _id)}
          >
            {label}
            <SortIconSvg sort={sort} />
          </th>
        ))}
      </tr>
    </thead>
  );
}

export const SortIconSvg = ({ sort }: { sort: SortMark }) => (
  <svg className={`sort-icon-${sort || 'none'}`} width="18" height="18" viewBox="0 0 24 24" aria-hidden>
    {sort !== 'desc' && <polygon points="6,10,12,4,18,10" />}
    {sort !== 'asc' && <polygon points="6,14,18,14,12,20" />}
  </svg>
);

interface RowInputs {
  row: TableRowRecord;
  columns: readonly TableColumnRecord[];
  index: number;
  selected: boolean;
  canSelect: boolean;
  /** Told the drawn row: long notes make it higher. */
  measure: (row: HTMLElement | null) => void;
}

export const TableRow = memo(function TableRow({ row, columns, index, selected, canSelect, measure }: RowInputs) {
  const { color } = row;
  return (
    <tr
      ref={measure}
      data-index={index}
      aria-rowindex={index + 2}
      className={`table-row ${index % 2 === 0 ? 'table-row--odd' : ''} ${selected ? 'table-row--selected' : ''}`}
    >
      {columns.map((column, place) => (
        <td
          key={column._id}
          className={color ? 'table-column-colored' : undefined}
          style={color ? { background: color } : undefined}
        >
          {place === 0 && canSelect && (
            <button type="button" className="table-row__mark" aria-label="Select" aria-pressed={selected} />
          )}
          {contentOf(row, column)}
        </td>
      ))}
    </tr>
  );
});
