import { useEffect, useRef, useState } from 'react';
import { placeOf } from '../saved-layout';
import {
  loadSettingsFromLocalStorage,
  newTable,
  saveSettingsToLocalStorage,
  showRows,
  type TableState,
} from './table-state';
import type { TableColumnRecord, TableRowRecord } from './table-utils';
import type { TableRows } from './use-table-rows';

type Change<Row extends TableRowRecord> = (next: TableState<Row>, save?: 'save') => void;

/**
 * A table's state, with the columns as the coach has left them. They are saved for the user and the team for whom they were
 * loaded: when `change` is told so, and when the table goes.
 */
export function useTable<Row extends TableRowRecord>(
  saveKey: string,
  columns: readonly TableColumnRecord[],
  { rows, question }: TableRows<Row>,
): [TableState<Row>, Change<Row>] {
  const [place] = useState(() => placeOf(saveKey, 'teamreports.cfg'));
  const [state, setState] = useState(() =>
    newTable<Row>(place ? loadSettingsFromLocalStorage(columns, place) : columns),
  );

  const [taken, setTaken] = useState<{ rows?: readonly Row[] | undefined; question: string }>({ question });
  if (taken.rows !== rows || taken.question !== question) {
    setTaken({ rows, question });
    const open = taken.question === question ? state : { ...state, opened: undefined };
    setState(taken.rows === rows ? open : showRows(open, rows ?? []));
  }

  // Several tables can share a layout: one that nobody has changed doesn't undo what was done in another.
  const saved = useRef(state.columns);
  const latest = useRef(state.columns);
  latest.current = state.columns;
  const [save] = useState(() => (arranged: readonly TableColumnRecord[]) => {
    if (!place || arranged === saved.current) return;
    saved.current = arranged;
    saveSettingsToLocalStorage(arranged, place);
  });
  useEffect(() => () => save(latest.current), [save]);

  const change: Change<Row> = (next, when) => {
    setState(next);
    if (when) save(next.columns);
  };
  return [state, change];
}
