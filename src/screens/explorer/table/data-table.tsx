/*
 * Draws a table together with its band of tools, its column settings and whatever opens below it
 * for the chosen rows. One state holds columns, rows, selection, order and the opened view; the
 * handlers build the next state with the functions of table-state and hand it to `change`. Changes
 * to the arrangement of columns also pass 'save', while choosing, ordering and opening rows do
 * not. The selection is kept as row ids, and the rows themselves are looked up from them when a
 * detail or a comparison is drawn.
 */
import ExportIcon from '@mui/icons-material/SaveAlt';
import SettingsIcon from '@mui/icons-material/Settings';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import { type ReactNode, useMemo } from 'react';
import { useLayer } from '../../../ui/kit/layer';
import { useWhenLoaded } from '../../../ui/kit/loaded';
import { tellProgress } from '../../../ui/notice';
import { LayoutSettings } from '../layout-settings';
import { Table } from './table';
import {
  changeColumnVisibility,
  chosenRows,
  clearSelection,
  copySettingsToColumns,
  dropColumn,
  exportOf,
  inOrder,
  selectAllRows,
  selectionText,
  sortBy,
  type TableExport,
  type TableState,
  toggleRow,
} from './table-state';
import type { TableColumnRecord, TableRowRecord } from './table-utils';
import { useTable } from './use-table';
import type { TableRows } from './use-table-rows';
import { WithoutRows } from './without-rows';
import './data-table.css';

interface DataTableInputs<Row extends TableRowRecord> {
  /** Names what the coach arranges: it is kept on the device, for each coach and team. */
  saveKey: string;
  /** Read once: from then on they are the coach's. */
  columns: readonly TableColumnRecord[];
  /** From `useTableRows` or `knownRows`. */
  of: TableRows<Row>;
  exportData: (data: TableExport<Row>) => void;
  /** What stands below the table for one chosen row. */
  renderRowDetail?: (of: { selectedRow: Row }) => ReactNode;
  /** The same for several, in the order in which they were chosen. */
  renderRowComparison?: (of: { selectedRows: Row[] }) => ReactNode;
  /** Stands in place of what tells and changes which rows are chosen: with it none can be. */
  title?: ReactNode;
  onSelectRow?: (of: { index: number; cell: Row }) => void;
  /** Said where there are no rows. */
  whenEmpty?: ReactNode;
}

/**
 * Stands in for a renderer that was not given, so opening rows shows a sentence rather than
 * calling undefined.
 */
const notSet = (text: string) => () => <p className="data-table__missing">{text}</p>;

/** A table that a coach arranges: columns to move and hide, rows to order, to choose, to open and to export. */
export function DataTable<Row extends TableRowRecord>({
  saveKey,
  columns,
  of,
  exportData,
  renderRowDetail = notSet('No details found. renderRowDetail is not set.'),
  renderRowComparison = notSet('No comparison found. renderRowComparison is not set.'),
  title,
  onSelectRow,
  whenEmpty = 'There is no data to display.',
}: DataTableInputs<Row>) {
  const [state, change] = useTable(saveKey, columns, of);
  const { opened, settings, selectedRows } = state;
  // Closing takes away just the opened view. The selection stays, so the coach is back at the full
  // table with the same rows marked.
  useLayer(opened !== undefined, () => change({ ...state, opened: undefined }));
  // Depends on the columns alone, so choosing a row gives the table the same array again.
  const shownColumns = useMemo(() => inOrder(state.columns).filter(({ visible }) => visible), [state.columns]);
  // While something is opened the table shrinks to the chosen rows, in the order of the table:
  // with rows A, B, C and the selection C, A it shows A, C.
  const rows = opened ? state.rows.filter(({ _id }) => selectedRows.includes(_id)) : state.rows;
  const chosen = chosenRows(state);

  const tapRow = (index: number) => {
    // The index counts the drawn rows, so it is looked up in `rows`. An index without a row does
    // nothing, and neither does a tap while a detail or comparison is open.
    const cell = rows[index];
    if (!cell || opened) return;
    // With a title a tap marks nothing, yet `onSelectRow` below still hears of it.
    if (!title) change(toggleRow(state, cell._id));
    onSelectRow?.({ index, cell });
  };
  // Exports from the whole state and not from the `rows` drawn here, which may be narrowed to the
  // chosen ones.
  const exportRows = useWhenLoaded(of, () => exportData(exportOf(state)));
  // The notice comes first, so the coach sees an answer to the tap even if the rows are still
  // loading.
  const startExport = () => {
    tellProgress('Exporting Data...', 2000);
    exportRows();
  };

  // The settings work on a draft: opening them puts the present columns into `settings`, and
  // ticking a column changes that draft alone. Saving copies it to the columns, and cancelling
  // drops it, so the table keeps its columns until then.
  return (
    <div className={`data-table-container ${saveKey}`}>
      <section className={opened ? 'card data-table data-table--opened' : 'card data-table'}>
        <div className="data-table__band">
          {title ? <h2>{title}</h2> : <SelectionHeader state={state} change={change} />}
          <div className="data-table__tools">
            <IconButton aria-label="Export" title="Export" onClick={startExport}>
              <ExportIcon />
            </IconButton>
            <IconButton
              aria-label="Settings"
              title="Settings"
              onClick={() => change({ ...state, settings: state.columns })}
            >
              <SettingsIcon />
            </IconButton>
          </div>
        </div>
        <Table
          columns={shownColumns}
          rows={rows}
          isOld={of.loading}
          selectedRows={selectedRows}
          sortBy={(columnId) => change(sortBy(state, columnId))}
          onOrderChange={(moved) => change(dropColumn(state, moved), 'save')}
          onSelectRow={onSelectRow || !title ? tapRow : undefined}
        />
        {rows.length === 0 && <WithoutRows of={of}>{whenEmpty}</WithoutRows>}
        {settings && (
          <LayoutSettings
            of="column"
            entries={settings.map(({ _id, label, visible }) => ({ id: _id, label, visible }))}
            changeVisibility={(id, visible) =>
              change({ ...state, settings: changeColumnVisibility(settings, id, visible) })
            }
            save={() => change(copySettingsToColumns(state), 'save')}
            cancel={() => change({ ...state, settings: undefined })}
          />
        )}
      </section>
      {opened === 'details' && chosen[0] && renderRowDetail({ selectedRow: chosen[0] })}
      {opened === 'comparison' && renderRowComparison({ selectedRows: chosen })}
    </div>
  );
}

interface SelectionInputs<Row extends TableRowRecord> {
  state: TableState<Row>;
  /**
   * Takes a whole state, not a part of one, so callers spread the present state and replace what
   * changes.
   */
  change: (next: TableState<Row>) => void;
}

/** How many rows are chosen, and what can be done with them. */
function SelectionHeader<Row extends TableRowRecord>({ state, change }: SelectionInputs<Row>) {
  const { length } = state.selectedRows;
  // One chosen row opens its details, two or more a comparison. With none this would say
  // 'comparison' too, but then the button that uses it isn't drawn.
  const open = length === 1 ? 'details' : 'comparison';
  return (
    <>
      <strong aria-live="polite">{selectionText(state)}</strong>
      {length === 0 && (
        <Button disabled={state.rows.length === 0} onClick={() => change(selectAllRows(state))}>
          Select All
        </Button>
      )}
      {length > 0 && !state.opened && (
        <Button variant="contained" onClick={() => change({ ...state, opened: open })}>
          {length === 1 ? 'View Details' : 'Compare'}
        </Button>
      )}
      {length > 0 && (
        <Button onClick={() => change(clearSelection(state))}>
          {state.opened ? 'Clear Filter' : 'Clear Selection'}
        </Button>
      )}
    </>
  );
}
