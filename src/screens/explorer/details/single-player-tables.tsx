/*
 * Shows one player's figures by session type, by weekday and session by session, and exports the
 * three tables as a list with their titles. In each, the page's inputs become a question narrowed
 * to the player, `useTableRows` gets it with a query and a function that makes a row of a record,
 * and `DataTable` shows the outcome. The fields asked for and the figures put in the rows must go
 * by the same word, `usualDay` or `whole`. Only the sessions table keeps state: the session whose
 * dialog is open.
 */
import { observer } from 'mobx-react-lite';
import { useCallback, useState } from 'react';
import { fullNameOf, type TeamDoc } from '../../../model/people/roster';
import type { PlayerLoadAveragesRecord } from '../../../model/results/player-averages.server';
import { TeamSessionData } from '../../../model/results/team-session-data.client';
import { shortTextOfDay } from '../../../platform/time/calendar';
import { dayOf } from '../../../platform/time/zones';
import { PlayerResultsDialog, type ShownPlayer } from '../../sessions/results/player-results-dialog';
import { keyOf, playerColumns, playerFields, playerFigures } from '../player-figures';
import { exportAs, questionOf, type ReportInputs } from '../report-view';
import { DataTable } from '../table/data-table';
import { TableUtils } from '../table/table-utils';
import { useTableRows } from '../table/use-table-rows';

/** One player's sessions, put together in three ways. All kinds of sessions count, whichever the page shows. */

interface OfPlayer extends ReportInputs {
  playerId: string;
  title: string;
}

/**
 * A table's own columns stand before the shared ones. This has to come above the constants that
 * call it, since they are worked out while the module loads.
 */
const columnsAfter = (...own: readonly { label: string; dataKey: string; sortKey?: string }[]) =>
  TableUtils.defineColumns([
    ...own.map((column) => ({ ...column, visible: true })),
    ...playerColumns({ showsSides: false }),
  ]);

const ofTypes = {
  saveKey: 'team-reports-player-breakdown-sessions',
  columns: columnsAfter({ label: 'Session Type', dataKey: 'sessionType' }),
  exportData: exportAs('session-types-report.csv'),
};

/** The usual day of each kind of session. */
const SinglePlayerBreakdownTable = observer(function SinglePlayerBreakdownTable({ playerId, title, ...of }: OfPlayer) {
  // `playerIds` follows the spread, so it wins over a list that the question might already have.
  const asked = { ...questionOf(of, playerFields('usualDay')), playerIds: [playerId] };
  const types = useTableRows(TeamSessionData.getPlayerAveragesForSessionTypes, asked, rowOfType);
  return <DataTable {...ofTypes} of={types} title={title} />;
});

/**
 * The session type is the row's id as well as its text. This constant is set after the component
 * above, which works because the component reads it only when it renders.
 */
const rowOfType = (record: PlayerLoadAveragesRecord, _: number, team: TeamDoc | undefined) => ({
  _id: keyOf(record, 'sessionType'),
  sessionType: keyOf(record, 'sessionType'),
  ...playerFigures('usualDay', record, team),
});

/**
 * Days are ordered by their number: by their text, Fri would come before Mon.
 */
const ofWeekdays = {
  saveKey: 'team-reports-player-breakdown-day-of-week',
  columns: columnsAfter({ label: 'Day', dataKey: 'dayOfWeek', sortKey: 'weekday' }),
  exportData: exportAs('weekdays-report.csv'),
};

/** The usual Monday, Tuesday and so on. */
const SinglePlayerBreakdownByDayOfWeekTable = observer(function SinglePlayerBreakdownByDayOfWeekTable({
  playerId,
  title,
  ...of
}: OfPlayer) {
  const asked = { ...questionOf(of, playerFields('usualDay')), playerIds: [playerId] };
  const weekdays = useTableRows(TeamSessionData.getPlayerAveragesForDayOfWeek, asked, rowOfWeekday);
  return <DataTable {...ofWeekdays} of={weekdays} title={title} />;
});

const weekdayNames = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

/**
 * The record counts days from 1 and the list of names from 0, so 1 gives Sun and 7 gives Sat.
 */
function rowOfWeekday(record: PlayerLoadAveragesRecord, _: number, team: TeamDoc | undefined) {
  /** From 1, Sunday. */
  const weekday = Number(keyOf(record, 'dayOfWeek'));
  return {
    _id: String(weekday),
    weekday,
    dayOfWeek: weekdayNames[weekday - 1],
    ...playerFigures('usualDay', record, team),
  };
}

/**
 * Dates are ordered by the milliseconds in `dateEpoch`, so the order doesn't depend on how the
 * text is written.
 */
const ofSessions = {
  saveKey: 'team-reports-single-player-all-sessions',
  columns: columnsAfter(
    { label: 'Date', dataKey: 'date', sortKey: 'dateEpoch' },
    { label: 'Session Type', dataKey: 'sessionType' },
  ),
  exportData: exportAs('sessions-report.csv'),
};

/** Each session. A tap on one opens the player's results of it. */
const SinglePlayerAllSessionsTable = observer(function SinglePlayerAllSessionsTable({
  playerId,
  title,
  ...of
}: OfPlayer) {
  // Undefined while no dialog is open. A row's `_id` is its team session's id, so a tap can hand
  // it on, and `name` is in the row just to be the dialog's title.
  const [shown, setShown] = useState<ShownPlayer>();
  const { zone } = of;
  // The function needs the zone, so it can't stand outside like the other two. It stays the same
  // one until the zone changes, also when a dialog opens.
  const rowOfSession = useCallback(
    (record: SessionOfPlayer, _: number, team: TeamDoc | undefined) => ({
      _id: keyOf(record, 'teamSessionId'),
      date: shortTextOfDay(dayOf(record.date, zone)),
      dateEpoch: record.date.getTime(),
      sessionType: record.sessionType,
      name: fullNameOf(record),
      ...playerFigures('whole', record, team),
    }),
    [zone],
  );
  const asked = { ...questionOf(of, playerFields('whole')), playerIds: [playerId] };
  const sessions = useTableRows(TeamSessionData.getPlayerDataBySessions, asked, rowOfSession);
  return (
    <>
      <DataTable
        {...ofSessions}
        of={sessions}
        title={title}
        onSelectRow={({ cell: { _id, name } }) => setShown({ teamSessionId: _id, playerId, title: name })}
      />
      {shown && <PlayerResultsDialog {...shown} close={() => setShown(undefined)} />}
    </>
  );
});

/**
 * One element of what the query resolves to, so it follows the query's own type.
 */
type SessionOfPlayer = NonNullable<Awaited<ReturnType<typeof TeamSessionData.getPlayerDataBySessions>>>[number];

/**
 * The ids are written out, not made from the titles, so a title can be reworded without changing
 * its id.
 */
export const singlePlayerTables = [
  { title: 'Session Breakdown', id: 'yZCDt9gLrv9Wckvum', Table: SinglePlayerBreakdownTable },
  { title: 'Day of Week Breakdown', id: 'CXFi8vCHxAfwQMJ5X', Table: SinglePlayerBreakdownByDayOfWeekTable },
  { title: 'All Sessions', id: 'jTGv3HvKPwNhq3M3e', Table: SinglePlayerAllSessionsTable },
];
