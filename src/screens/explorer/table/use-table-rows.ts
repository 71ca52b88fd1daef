import { useMemo, useRef } from 'react';
import type { TeamDoc } from '../../../model/roster/roster';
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

interface Asked<Answer, Row extends TableRowRecord> {
  teamId: string;
  /** What else the answer depends on. */
  about: readonly unknown[];
  ask: () => Promise<readonly Answer[] | undefined>;
  /** The same function each time. Distances and speeds are shown in the team's units. */
  rowOf: (record: Answer, index: number, team: TeamDoc | undefined) => Row;
}

/** Asks once for each choice, and makes a row of each record. For observers: the rows follow the team's units. */
export function useTableRows<Answer, Row extends TableRowRecord>({
  teamId,
  about,
  ask,
  rowOf,
}: Asked<Answer, Row>): TableRows<Row> {
  const question = JSON.stringify([teamId, ...about]);
  const { answer, ...state } = useLoaded(question, ask);
  const team = Team.getOneTeamById({ teamId });
  const rows = useMemo(() => answer?.map((record, index) => rowOf(record, index, team)), [answer, rowOf, team]);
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
