/*
 * Shows the team's drills as a table, with times, loads, distances and muscle zones for each. The
 * page's inputs and the needed fields become a question, `useTableRows` has `rowOfDrill` turn each
 * record into a row, and `DataTable` shows the rows under the fixed columns. The keys of the
 * columns must match the fields of the row.
 */
import { observer } from 'mobx-react-lite';
import type { TeamDoc } from '../../model/people/roster';
import type { DrillAveragesRecord } from '../../model/results/drill-averages.server';
import { TeamSessionData } from '../../model/results/team-session-data.client';
import { activeTime, muscleZones, perMinute, ratio, teamDistance, whole } from './figures';
import { exportAs, questionOf, type ReportInputs } from './report-view';
import { distanceCell, twoDecimals } from './table/cells';
import { DataTable } from './table/data-table';
import { TableUtils } from './table/table-utils';
import { useTableRows } from './table/use-table-rows';

/**
 * Active time is shown as text such as "9 (50%)", which as text would come after "15 (60%)". So it
 * is ordered by its minutes in `at_csv`.
 */
const columns = TableUtils.defineColumns(
  [
    { label: 'Name', dataKey: 'name', letters: 24 },
    { label: 'Time', dataKey: 'time' },
    { label: 'Active Time', dataKey: 'at', sortKey: 'at_csv' },
    { label: 'Load', dataKey: 'load' },
    { label: 'Load / Min', dataKey: 'lpm', columnRenderer: twoDecimals },
    { label: 'Distance', dataKey: 'distance', columnRenderer: distanceCell },
    { label: 'HS Distance', dataKey: 'hsdistance', columnRenderer: distanceCell },
    { label: 'Internal Load', dataKey: 'internalLoad' },
    { label: 'Int. Load / Min', dataKey: 'ilpm', columnRenderer: twoDecimals },
    { label: 'Efficiency', dataKey: 'eff', columnRenderer: twoDecimals },
    { label: 'Rested', dataKey: 'muscleZone1', columnRenderer: twoDecimals },
    { label: 'Engaged', dataKey: 'muscleZone2', columnRenderer: twoDecimals },
    { label: 'Fatigue', dataKey: 'muscleZone3', columnRenderer: twoDecimals },
  ].map((column) => ({ ...column, visible: true })),
);

/**
 * The fields asked of the query. Apart from the id, a row is made from these alone, so a figure
 * from another field needs that field here too.
 */
const figures = ['totalTime', 'perPlayer'];

/** What a player does in the drill on average, over all its runs. */
function rowOfDrill(
  { _id, totalTime: seconds, perPlayer }: DrillAveragesRecord,
  index: number,
  team: TeamDoc | undefined,
) {
  // With 1500 seconds, a load of 200 and an internal load of 160, the time is 25, the load per
  // minute 8 and the efficiency 200 / 160 = 1.25. An active time of 900,000 ms is shown as "15
  // (60%)". Without any internal load the efficiency is 0.
  const { traditionalPlayerLoad: load, internalLoad } = perPlayer;
  return TableUtils.defineRow(
    {
      _id,
      name: _id,
      time: whole(seconds / 60),
      ...activeTime(perPlayer.totalActiveTime, seconds),
      load: whole(load),
      lpm: perMinute(load, seconds),
      distance: teamDistance(perPlayer.distance, team),
      hsdistance: teamDistance(perPlayer.highSpeedDistance, team),
      internalLoad: whole(internalLoad),
      ilpm: perMinute(internalLoad, seconds),
      eff: ratio(load, internalLoad),
      ...muscleZones(perPlayer, 2),
    },
    index,
  );
}

/**
 * Fills both the detail and the comparison of a row with nothing.
 */
const nothing = () => null;

/** A row for each drill that the team ran. Chosen ones only stand by themselves. */
export const TeamReportsDrillsView = observer(function TeamReportsDrillsView(of: ReportInputs) {
  const drills = useTableRows(TeamSessionData.getDrillAveragesForDays, questionOf(of, figures), rowOfDrill);
  return (
    <DataTable
      saveKey="team-reports-drills-view-data-table"
      columns={columns}
      of={drills}
      exportData={exportAs('drills-report.csv')}
      renderRowDetail={nothing}
      renderRowComparison={nothing}
      whenEmpty="No drills on these days."
    />
  );
});
