import { useMemo, useRef } from 'react';
import type { TeamDoc } from '../../../model/people/roster';
import { Team } from '../../../model/roster/team.client';
import { type Loaded, useLoaded } from '../../../ui/kit/loaded';
import type { TableRowRecord } from './table-utils';

/** The rows of a table, and where it stands with the server. */
export interface TableRows<Row extends TableRowRecord> extends Omit<Loaded<unknown>, 'answer'> {
  /** Names what they answer. With another question what is open below the table closes. */
  question: string;
  /** Those of the last question stay until the newest one is answered. */
  rows: readonly Row[] | undefined;
}

/**
 * Asks the server once for each new choice, and makes a row of each record. For observers: distances are in the team's units.
 * `rowOf` has to be the same function each time.
 */
export function useTableRows<Asked extends { teamId: string }, Answer, Row extends TableRowRecord>(
  ask: (asked: Asked) => Promise<readonly Answer[] | undefined>,
  asked: Asked,
  rowOf: (record: Answer, index: number, team: TeamDoc | undefined, all: readonly Answer[]) => Row,
): TableRows<Row> {
  const question = JSON.stringify(asked);
  const { answer, ...state } = useLoaded(question, () => ask(asked));
  const team = Team.getOneTeamById(asked);
  const rows = useMemo(
    () => answer?.map((record, index, all) => rowOf(record, index, team, all)),
    [answer, rowOf, team],
  );
  const last = useRef(rows);
  if (rows || !state.loading) last.current = rows;
  return { ...state, question, rows: last.current };
}

/** Rows that are there already. */
export const knownRows = <Row extends TableRowRecord>(rows: readonly Row[]): TableRows<Row> => ({
  question: '',
  rows,
  failed: false,
  loading: false,
  reload: () => {},
});
