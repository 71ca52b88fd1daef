/*
 * Shows one table row per day with the team's averages. The question built from the page's inputs
 * and figures goes to TeamSessionData through useTableRows, and rowOfDay turns each record into
 * the fields that the columns name by dataKey and sortKey. A row also carries its day, which the
 * detail and comparison views need to load more about the selected days.
 */
import GameIcon from '@mui/icons-material/ConfirmationNumber';
import { observer } from 'mobx-react-lite';
import type { TeamDoc } from '../../model/people/roster';
import type { TeamDayLoadRecord } from '../../model/results/day-loads.server';
import { TeamSessionData } from '../../model/results/team-session-data.client';
import { TeamSessionType } from '../../model/sessions/sessions';
import { rounded } from '../../platform/statistics';
import { dayAt, shortTextOfDay } from '../../platform/time/calendar';
import type { Day } from '../../platform/time/zones';
import { SelectedDayTeamComparisionView } from './details/day-comparison';
import { SelectedDayTeamDetailView } from './details/day-detail';
import { activeTime, barFields, ratio, teamDistance, whole } from './figures';
import { exportAs, questionOf, type ReportInputs } from './report-view';
import { barCell, twoDecimals } from './table/cells';
import { DataTable } from './table/data-table';
import { type TableColumnRecord, type TableRowRecord, TableUtils } from './table/table-utils';
import { useTableRows } from './table/use-table-rows';

/**
 * rowOfDay gives a colour only to days with a game, so the colour doubles as the sign for the
 * icon. The title holds the whole text, for notes that are cut after two lines.
 */
const notesCell: TableColumnRecord['columnRenderer'] = ({ cell, value }) => (
  <span className="reports__notes two-lines" title={String(value)}>
    {cell.color && <GameIcon titleAccess="Game" />}
    {String(value)}
  </span>
);

/**
 * A sortKey is there where the shown text would sort wrongly: as text, "01/05/26" comes before
 * "12/30/25", while dateEpoch puts the days in order of time. Each dataKey must match a field that
 * rowOfDay sets.
 */
const columns = TableUtils.defineColumns([
  { label: 'Date', dataKey: 'date', sortKey: 'dateEpoch', visible: true },
  { label: 'Notes', dataKey: 'notes', visible: true, columnRenderer: notesCell, letters: 14 },
  { label: 'Time (min)', dataKey: 'time', visible: true },
  { label: 'Active Time', dataKey: 'at', sortKey: 'at_csv', visible: true },
  { label: 'Load', dataKey: 'load', visible: true, columnRenderer: barCell },
  { label: 'Load / Min', dataKey: 'lpm', visible: true, columnRenderer: twoDecimals },
  { label: 'Internal Load', dataKey: 'internalLoad', visible: true, columnRenderer: barCell },
  { label: 'Efficiency', dataKey: 'eff', visible: true, columnRenderer: twoDecimals },
  { label: 'Distance', dataKey: 'dist', visible: true, columnRenderer: barCell },
  { label: 'HS Distance', dataKey: 'hsdist', visible: true, columnRenderer: barCell },
]);

/**
 * The fields asked for in the question. They are plain strings, so the compiler does not notice
 * when rowOfDay reads a figure that is not named here: change both together. The spelling of
 * traditonalPlayerLoad is the one that the records use.
 */
const figures = [
  ...'date sessionTypes notes totalTime activeTime traditonalPlayerLoad loadPerMinute internalLoad'.split(' '),
  ...'distance highSpeedDistance normalLoad normalInternalLoad normalDistance normalHighSpeedDistance'.split(' '),
];

/** What the team's players did on a day, on average. */
interface DayRow extends TableRowRecord {
  /** Such as "02/25/26". */
  date: string;
  /**
   * Kept beside the text in date, because the detail and comparison views take a Day and not the
   * shown form.
   */
  day: Day;
}

/**
 * The first argument of each barFields call is the dataKey of a column drawn by barCell, and usual
 * is the normal figure that belongs to the value. Total time comes in seconds: 5400 becomes 90
 * minutes, and a missing one counts as 0. The team is needed only for the labels of the two
 * distances.
 */
function rowOfDay(record: TeamDayLoadRecord, index: number, team: TeamDoc | undefined): DayRow {
  const day = dayAt(record._id);
  const { traditonalPlayerLoad: load, internalLoad, distance, highSpeedDistance } = record;
  return TableUtils.defineRow(
    {
      _id: day,
      day,
      date: shortTextOfDay(day),
      dateEpoch: Math.floor(record.date.getTime() / 1000),
      notes: record.notes.join('\n'),
      time: whole((record.totalTime ?? 0) / 60),
      ...activeTime(record.activeTime, record.totalTime),
      lpm: rounded(record.loadPerMinute ?? 0, 2),
      eff: ratio(load, internalLoad),
      color: record.sessionTypes.includes(TeamSessionType.GAME) ? '#b6e2b6' : null,
      ...barFields('load', { value: load, usual: record.normalLoad, label: whole(load) }),
      ...barFields('internalLoad', {
        value: internalLoad,
        usual: record.normalInternalLoad,
        label: whole(internalLoad),
      }),
      ...barFields('dist', { value: distance, usual: record.normalDistance, label: teamDistance(distance, team) }),
      ...barFields('hsdist', {
        value: highSpeedDistance,
        usual: record.normalHighSpeedDistance,
        label: teamDistance(highSpeedDistance, team),
      }),
    },
    index,
  );
}

/** A row for each day on which the team had sessions. */
export const TeamReportsTeamView = observer(function TeamReportsTeamView(of: ReportInputs) {
  // The method is handed over uncalled, with the question beside it, so that useTableRows does the
  // asking. It also supplies the index and the team that rowOfDay takes.
  const days = useTableRows(TeamSessionData.getTeamSessionDataByDays, questionOf(of, figures), rowOfDay);
  return (
    <DataTable
      saveKey="team-reports-team-view-data-table"
      columns={columns}
      of={days}
      exportData={exportAs('team-report.csv')}
      renderRowDetail={({ selectedRow: { day } }) => <SelectedDayTeamDetailView {...of} day={day} />}
      renderRowComparison={({ selectedRows }) => (
        <SelectedDayTeamComparisionView {...of} days={selectedRows.map(({ day }) => day)} />
      )}
      whenEmpty="No sessions on these days."
    />
  );
});
