import { useVirtualizer } from '@tanstack/react-virtual';
import { type DragEvent, type MouseEvent, useRef } from 'react';
import { sum } from '../../../platform/statistics';
import { TableHeaderRow, TableRow, widthOf } from './table-pieces';
import type { TableColumnRecord, TableRowRecord } from './table-utils';

interface TableInputs {
  /** Those that are shown, as they stand side by side. */
  columns: readonly TableColumnRecord[];
  rows: readonly TableRowRecord[];
  /** Newer rows are on their way. */
  isOld: boolean;
  selectedRows: readonly string[];
  sortBy: (columnId: string) => void;
  onOrderChange: (moved: { columnId: string; otherColumnId: string }) => void;
  /** Without it rows can't be tapped. */
  onSelectRow?: ((index: number) => void) | undefined;
}

const rowHeight = 40;
/** Of the room before the first column (rem), where a chosen row has its mark. */
const markWidth = 1.5;

/** The drawn table. Only the rows in view exist, and a few around them. */
export function Table({ columns, rows, isOld, selectedRows, sortBy, onOrderChange, onSelectRow }: TableInputs) {
  const scroller = useRef<HTMLDivElement>(null);
  const drawn = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    getItemKey: (index) => rows[index]?._id ?? index,
    overscan: 8,
  });
  const items = drawn.getVirtualItems();
  const chosen = new Set(selectedRows);
  const widths = columns.map((column, place) => widthOf(column) + (place === 0 ? markWidth : 0));

  const columnAt = ({ target }: { target: EventTarget }) => {
    const cell = target instanceof Element ? target.closest<HTMLTableCellElement>('th, td') : null;
    return columns[cell?.cellIndex ?? -1]?._id;
  };
  const drop = (event: DragEvent) => {
    const [columnId, otherColumnId] = [event.dataTransfer.getData('text/plain'), columnAt(event)];
    if (!otherColumnId) return;
    event.preventDefault();
    if (columnId !== otherColumnId) onOrderChange({ columnId, otherColumnId });
  };
  const tap = ({ target }: MouseEvent) => {
    const row = target instanceof Element ? target.closest<HTMLElement>('[data-index]') : null;
    if (row) onSelectRow?.(Number(row.dataset.index));
  };

  return (
    <div ref={scroller} className="table__scroll" aria-busy={isOld}>
      <table
        className={onSelectRow ? 'table table--choice' : 'table'}
        aria-rowcount={rows.length + 1}
        style={{ minWidth: `${sum(widths)}rem` }}
        onDragOver={(event) => columnAt(event) && event.preventDefault()}
        onDrop={drop}
      >
        <colgroup>
          {columns.map(({ _id }, place) => (
            <col key={_id} style={{ width: `${widths[place]}rem` }} />
          ))}
        </colgroup>
        <TableHeaderRow columns={columns} sortBy={sortBy} />
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: each row has a button for keys. */}
        <tbody onClick={tap}>
          <Gap height={items[0]?.start ?? 0} />
          {items.map(({ index }) => {
            const row = rows[index];
            return (
              row && (
                <TableRow
                  key={row._id}
                  row={row}
                  columns={columns}
                  index={index}
                  selected={chosen.has(row._id)}
                  canSelect={Boolean(onSelectRow)}
                  measure={drawn.measureElement}
                />
              )
            );
          })}
          <Gap height={drawn.getTotalSize() - (items.at(-1)?.end ?? 0)} />
        </tbody>
      </table>
    </div>
  );
}

/** Takes the room of the rows that don't exist. */
const Gap = ({ height }: { height: number }) =>
  height > 0 && (
    <tr aria-hidden>
      <td style={{ height }} />
    </tr>
  );
