import { observer } from 'mobx-react-lite';
import type { DrillAveragesRecord } from '../../model/results/drill-averages.server';
import { TeamSessionData } from '../../model/results/team-session-data.client';
import { rounded } from '../../platform/statistics';
import { activeTime, muscleFields, muscleZones, perMinute, ratio, whole } from './figures';
import { exportAs, questionOf, type ReportInputs } from './report-view';
import { twoDecimals } from './table/cells';
import { DataTable } from './table/data-table';
import { TableUtils } from './table/table-utils';
import { useTableRows } from './table/use-table-rows';

const columns = TableUtils.defineColumns(
  [
    { label: 'Name', dataKey: 'name', letters: 24 },
    { label: 'Time', dataKey: 'time' },
    { label: 'Active Time', dataKey: 'at', sortKey: 'at_csv' },
    { label: 'Load', dataKey: 'load' },
    { label: 'Load / Min', dataKey: 'lpm', columnRenderer: twoDecimals },
    { label: 'Distance', dataKey: 'distance', columnRenderer: twoDecimals },
    { label: 'HS Distance', dataKey: 'hsdistance', columnRenderer: twoDecimals },
    { label: 'Internal Load', dataKey: 'internalLoad' },
    { label: 'Int. Load / Min', dataKey: 'ilpm', columnRenderer: twoDecimals },
    { label: 'Efficiency', dataKey: 'eff', columnRenderer: twoDecimals },
    { label: 'Rested', dataKey: 'muscleZone1', columnRenderer: twoDecimals },
    { label: 'Engaged', dataKey: 'muscleZone2', columnRenderer: twoDecimals },
    { label: 'Fatigue', dataKey: 'muscleZone3', columnRenderer: twoDecimals },
  ].map((column) => ({ ...column, visible: true })),
);

const figures = [
  ...'totalTime totalActiveTime traditionalPlayerLoad internalLoad distance highSpeedDistance'.split(' '),
  ...muscleFields,
];

/** A drill over all its runs. Distances are in miles for every team. */
function rowOfDrill(record: DrillAveragesRecord, index: number) {
  const { totalTime: seconds, traditionalPlayerLoad: load, internalLoad } = record;
  return TableUtils.defineRow(
    {
      _id: record._id,
      name: record._id,
      time: whole(seconds / 60),
      ...activeTime(record.totalActiveTime, seconds),
      load: whole(load),
      lpm: perMinute(load, seconds),
      distance: rounded(record.distance, 2),
      hsdistance: rounded(record.highSpeedDistance, 2),
      internalLoad: whole(internalLoad),
      ilpm: perMinute(internalLoad, seconds),
      eff: ratio(load, internalLoad),
      ...muscleZones(record, 2),
    },
    index,
  );
}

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
