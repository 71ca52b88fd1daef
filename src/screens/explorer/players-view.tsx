/*
 * Shows the averages of players over the chosen days as a table, and opens one player or a
 * comparison below it. The inputs become a question to the server, each record of the answer
 * becomes a row, and the table draws, orders and exports the rows. What opens gets the same inputs
 * together with the ids of the chosen rows, so it is about the same days and kinds of sessions.
 */
import { observer } from 'mobx-react-lite';
import type { TeamDoc } from '../../model/people/roster';
import type { PlayerLoadAveragesRecord } from '../../model/results/player-averages.server';
import { TeamSessionData } from '../../model/results/team-session-data.client';
import { SelectedPlayerRowDetailView } from './details/player-detail';
import { SelectedPlayersComparisonView } from './details/players-comparison';
import { calledIn, keyOf, playerColumns, playerFields, playerFigures } from './player-figures';
import { exportAs, questionOf, type ReportInputs } from './report-view';
import { DataTable } from './table/data-table';
import { type TableRowRecord, TableUtils } from './table/table-utils';
import { useTableRows } from './table/use-table-rows';

/**
 * Built once, outside the component, so each render hands over the same columns. The shares of
 * left and right are visible from the start.
 */
const columns = TableUtils.defineColumns([
  { label: 'Name', dataKey: 'name', visible: true, letters: 13 },
  ...playerColumns({ showsSides: true }),
]);

/** What a player does on a day with sessions, on average. */
interface PlayerAveragesRow extends TableRowRecord {
  playerId: string;
}

function rowOfPlayer(
  record: PlayerLoadAveragesRecord,
  _: number,
  team: TeamDoc | undefined,
  all: readonly PlayerLoadAveragesRecord[],
): PlayerAveragesRow {
  // The player's id is the row's id too. The table keeps its selection by row id, so this relies
  // on the answer having one record for each player.
  const playerId = keyOf(record, 'playerId');
  return { _id: playerId, playerId, name: calledIn(all, record), ...playerFigures('usualDay', record, team) };
}

/** A row for each player who took part in sessions. */
export const TeamReportsPlayersView = observer(function TeamReportsPlayersView(of: ReportInputs) {
  const players = useTableRows(
    TeamSessionData.getPlayerAveragesForDays,
    questionOf(of, playerFields('usualDay')),
    rowOfPlayer,
  );
  return (
    <DataTable
      saveKey="team-reports-players-view-data-table"
      columns={columns}
      of={players}
      exportData={exportAs('players-report.csv')}
      renderRowDetail={({ selectedRow: { playerId } }) => <SelectedPlayerRowDetailView {...of} playerId={playerId} />}
      renderRowComparison={({ selectedRows }) => (
        <SelectedPlayersComparisonView {...of} playerIds={selectedRows.map(({ playerId }) => playerId)} />
      )}
      whenEmpty="No sessions on these days."
    />
  );
});
