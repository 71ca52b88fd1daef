/*
 * Builds the sheets of a weekly report: the week itself, the weeks before it, and then the
 * players. Days and weeks are first brought to rows of one shape, so that the same charts and the
 * same readers of figures serve both. `intensity` and `distance` are such readers, and `Totals`
 * prints the two summary tables. `playerSheets` joins the players to their totals and leaves the
 * division into sheets to `barSheets`.
 */
import type { BiometricWeeklyReport, WeekTotalsRecord } from '../../../model/reports/biometric-weekly-report';
import { readable } from '../../../ui/charts/core/series';
import type { BarColumn } from '../../../ui/charts/report/bar-table';
import { ReportHeader, reportedDates } from '../printed/report-header';
import { ReportSheets } from '../printed/sheets';
import { barSheets } from './bar-sheets';
import { Chart } from './motion-charts';
import { type ReportUnits, reportUnits } from './report-units';
import { Columns, type Figure, Ratios } from './weekly-charts';
import './biometric-reports.css';

interface WeeklyInputs {
  report: BiometricWeeklyReport;
  teamName: string;
}

/** A team's load over a week: its totals and days, the weeks before it, and every player. */
export function CalyxaWeeklyReport({ report, teamName }: WeeklyInputs) {
  const units = reportUnits(report.teamMetrics);
  // Each row swaps its own name for a point in time, `date` or `week`, for a common `label`. The
  // other fields stay as they are, for the series to read.
  const days = report.teamByDayGraphData.map(({ date, ...totals }) => ({ ...totals, label: date }));
  const weeks = report.teamByWeekGraphData.map(({ week, ...totals }) => ({ ...totals, label: `Week ${week}` }));
  // Titles both the chart of weeks and the players' column, so the two stay worded alike and name
  // the same unit.
  const volume = `Volume Measure (Total Distance - ${units.unit.distance})`;
  // Asks for no more than a `totalDistance`, so it reads rows of days and of weeks alike. The
  // stored figure is in miles and comes out in the team's unit.
  const distance = ({ totalDistance }: { totalDistance: number }) => units.distance(totalDistance);
  // The expression that shortens the dates of the daily ratios drops the two digits before the
  // last two: 3/5/2026 becomes 3/5/26. A label that does not end in four digits stays as it is.
  const sheets = [
    <div key="week" className="biometric-week">
      <ReportHeader
        reportTitle="Calyxa Weekly Report"
        reportDate={report.reportDate}
        timezone={report.timezone}
        teamName={teamName}
      />
      <h2>Summary</h2>
      <div className="report-pair">
        <Totals title="Weekly Practice Totals" of={report.practiceOnly} units={units} />
        <Totals title="Weekly Practice Totals and Games" of={report.practiceAndGame} units={units} />
      </div>
      <h2>WEEKLY PERIODISATION</h2>
      <div className="report-pair">
        <Columns title={`Total Distance (${units.unit.distance})`} rows={days} series={[['Load-by-team', distance]]} />
        <Columns
          title="Player Load"
          rows={days}
          series={[['Load-by-team', ({ totalTeamLoad }) => Math.round(totalTeamLoad)]]}
        />
        <Columns title="Intensity Measure" rows={days} series={intensity} />
        <Chart title="Acute Chronic Ratio">
          <Ratios
            id="days"
            of={report.acuteChronicAverages.ratios.map(({ acuteDaily, chronicDaily, ratio, formattedDate }) => ({
              // As short as the dates beside it: long ones would leave every other figure no room.
              label: formattedDate.replace(/\d\d(?=\d\d$)/, ''),
              acute: acuteDaily,
              chronic: chronicDaily,
              ratio,
            }))}
          />
        </Chart>
      </div>
    </div>,
    <div key="season" className="biometric-week">
      <h2>Team Totals by Week</h2>
      <Columns title={volume} rows={weeks} series={[['Load-by-week', distance]]} />
      <Columns title="Intensity Measure" rows={weeks} series={intensity} />
      <h2>Acute to Chronic Ratio</h2>
      <Ratios
        id="weeks"
        of={report.acuteChronicWeeklyAverages.ratios.map(({ acuteWeekly, chronicWeekly, ratio, weekNumber }) => ({
          label: `Week ${weekNumber}`,
          acute: acuteWeekly,
          chronic: chronicWeekly,
          ratio,
        }))}
      />
    </div>,
    ...playerSheets(report, volume, units),
  ];
  return (
    <ReportSheets name={`${teamName} · Calyxa Weekly Report · ${reportedDates(report)}`} isAcross sheets={sheets} />
  );
}

/**
 * One table for either set of totals, with or without games. Distances go through the team's
 * units, the other figures through `text`.
 */
function Totals({ title, of, units }: { title: string; of: WeekTotalsRecord; units: ReportUnits }) {
  // Only an undefined total becomes a dash. A total of 0 is a real figure and is still written as
  // a number.
  const text = (value: number | undefined) => (value === undefined ? '–' : readable(value));
  // The names double as React keys in the table below, so no two lines may share one.
  const lines = [
    ['Total Distance', units.distanceText(of.totalDistance)],
    ['Player Load', text(of.weeklyPlayerLoad)],
    ['Accelerations (4+5)', text(of.accZone4And5)],
    ['Decelerations (4+5)', text(of.decZone4And5)],
    ['Distance Zone (4+5)', units.distanceText(of.distanceZone4And5)],
  ];
  return (
    <table className="week-totals">
      <caption>{title}</caption>
      <tbody>
        {lines.map(([name, figure]) => (
          <tr key={name}>
            <th scope="row">{name}</th>
            <td>{figure}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * The two fields that rows of days and rows of weeks must have in common for `intensity` to read
 * them.
 */
interface Efforts {
  accZone4And5: number;
  decZone4And5: number;
}

/**
 * Pairs of a series' name and the function that reads its figure from a row. Nothing here depends
 * on a report, so one constant serves both charts.
 */
const intensity: readonly Figure<Efforts>[] = [
  ['accelerations (z4,5)', ({ accZone4And5 }) => accZone4And5],
  ['decelerations (z4,5)', ({ decZone4And5 }) => decZone4And5],
];

/** The players who wore sensors in that week. */
function playerSheets({ playerDocs, perPlayerData }: BiometricWeeklyReport, volume: string, units: ReportUnits) {
  // Indexed by player for the lookup below. If an id came twice, the later row would win.
  const totals = new Map(perPlayerData.playerData.map((row) => [row._id, row]));
  // Keeps the order of `playerDocs` and drops those without totals, as an empty array adds nothing
  // to a `flatMap`: three players of whom two have totals give two rows. Totals whose player is
  // not in `playerDocs` do not appear either.
  const players = playerDocs.flatMap(({ _id, firstName, lastName }) => {
    const own = totals.get(_id);
    return own ? { _id, firstName, lastName, totals: own } : [];
  });
  // Taken from the joined rows, so the columns below can rely on `totals` being there without a
  // check.
  type Player = (typeof players)[number];
  // The second column repeats the series names of `intensity`. A change of wording there has to be
  // made here too.
  const columns: readonly BarColumn<Player>[] = [
    {
      title: volume,
      series: [{ key: 'Load-Per-Player', of: (player) => units.distance(player.totals.totalDistance) }],
      write: readable,
    },
    {
      title: 'Intensity Measure',
      series: [
        { key: 'accelerations (z4,5)', of: (player) => player.totals.accZone4And5 },
        { key: 'decelerations (z4,5)', of: (player) => player.totals.decZone4And5 },
      ],
      write: (value) => value.toFixed(0),
    },
  ];
  // `barSheets` evens out the sheets: 30 players exceed the 25 that fit on one, so they go on two
  // sheets of 15.
  return barSheets({ title: 'Player Weekly Totals - Last 7 Days', players, columns });
}
