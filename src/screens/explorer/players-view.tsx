import { observer } from 'mobx-react-lite';
import type { PlayerLoadAveragesRecord } from '../../model/results/player-averages.server';
import { TeamSessionData } from '../../model/results/team-session-data.client';
import type { TeamDoc } from '../../model/roster/roster';
import { activeTime, muscleFields, muscleShares, muscleZones, perMinute, ratio, teamDistance, whole } from './figures';
import { exportAs, questionOf, type ReportInputs } from './report-view';
import { distanceCell, twoDecimals } from './table/cells';
import { DataTable } from './table/data-table';
import { type TableRowRecord, TableUtils } from './table/table-utils';
import { useTableRows } from './table/use-table-rows';

const columns = TableUtils.defineColumns([
  { label: 'Name', dataKey: 'name', visible: true, letters: 18 },
  { label: 'Time', dataKey: 'time' },
  { label: 'Active Time', dataKey: 'at', sortKey: 'at_csv', visible: true },
  { label: 'Load', dataKey: 'load', visible: true },
  { label: 'Load / Min', dataKey: 'lpm', visible: true, columnRenderer: twoDecimals },
  { label: 'Distance', dataKey: 'convertedDistance', visible: true, columnRenderer: distanceCell },
  { label: 'HS Distance', dataKey: 'convertedHSDistance', columnRenderer: distanceCell },
  { label: 'Internal Load', dataKey: 'internalLoad', visible: true },
  { label: 'Int. Load / Min', dataKey: 'ilpm', visible: true, columnRenderer: twoDecimals },
  { label: 'Efficiency', dataKey: 'eff', visible: true, columnRenderer: twoDecimals },
  { label: 'Rested', dataKey: 'muscleZone1' },
  { label: 'Engaged', dataKey: 'muscleZone2' },
  { label: 'Fatigue', dataKey: 'muscleZone3' },
  { label: '% Quad', dataKey: 'percentQuad' },
  { label: '% Ham', dataKey: 'percentHamstring' },
  { label: '% Glute', dataKey: 'percentGlute' },
  { label: '% Left', dataKey: 'percentLeft', visible: true },
  { label: '% Right', dataKey: 'percentRight', visible: true },
]);

const figures = [
  ...'firstName avgTotalTime avgActiveTime avgTraditionalPlayerLoad avgInternalLoad'.split(' '),
  ...['avgDistance', 'avgHighSpeedDistance', ...muscleFields],
];

/** What a player does on a day with sessions, on average. */
interface PlayerAveragesRow extends TableRowRecord {
  playerId: string;
}

function rowOfPlayer(record: PlayerLoadAveragesRecord, _: number, team: TeamDoc | undefined): PlayerAveragesRow {
  const { avgTraditionalPlayerLoad: load, avgInternalLoad: internalLoad, avgTotalTime: seconds } = record;
  const playerId = String(record._id);
  return {
    _id: playerId,
    playerId,
    name: record.firstName,
    time: whole((seconds ?? 0) / 60),
    ...activeTime(record.avgActiveTime, seconds),
    load: whole(load),
    lpm: perMinute(load, seconds),
    convertedDistance: teamDistance(record.avgDistance, team),
    convertedHSDistance: teamDistance(record.avgHighSpeedDistance, team),
    internalLoad: whole(internalLoad),
    ilpm: perMinute(internalLoad, seconds),
    eff: ratio(load, internalLoad),
    ...muscleZones(record),
    ...muscleShares(record),
  };
}

/** A row for each player who took part in sessions. */
export const TeamReportsPlayersView = observer(function TeamReportsPlayersView(of: ReportInputs) {
  const players = useTableRows(TeamSessionData.getPlayerAveragesForDays, questionOf(of, figures), rowOfPlayer);
  return (
    <DataTable
      saveKey="team-reports-players-view-data-table"
      columns={columns}
      of={players}
      exportData={exportAs('players-report.csv')}
      whenEmpty="No sessions on these days."
    />
  );
});
