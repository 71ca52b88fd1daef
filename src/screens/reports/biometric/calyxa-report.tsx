/*
 * Turns one biometric report into an ordered list of sheets and hands that list to `ReportSheets`.
 * The team's units are worked out once and passed to the sections, so that headings and figures
 * agree. Session details and drill sheets depend on the report's session data and drop out without
 * it. `detailsOf` extends the start and end times from `timesOf`, while `columnsOf` and `levelsOf`
 * describe the columns that `barSheets` fills with a row for a player.
 */
import { ZoneTimes } from '../../../model/people/time-utils';
import type { MeasuredPlayer } from '../../../model/reports/biometric-report';
import type { BarColumn } from '../../../ui/charts/report/bar-table';
import { reportedDates } from '../printed/report-header';
import { ReportSheets } from '../printed/sheets';
import { barSheets } from './bar-sheets';
import { DistanceZones, SpeedDistribution, SpeedZones } from './motion-charts';
import { playerSheets } from './player-table';
import { type ReportUnits, reportUnits } from './report-units';
import {
  type FormInputs,
  loadColumn,
  SessionHeader,
  SessionSummary,
  timesOf,
  WellnessBreakdown,
} from './session-sections';
import { Stats } from './stats';
import { tagSheets } from './team-session-tags-table';
import './biometric-reports.css';

/** What a team's sensors say of one session or day: averages first, then players, drills and every player's figures. */
export function CalyxaReport({ report, teamName }: FormInputs) {
  const units = reportUnits(report.teamMetrics);
  // With no player counted under any of the three colours the sum is 0, and the wellness section
  // is left out.
  const { teamSessionTagData: session, greenCount, yellowCount, redCount } = report;
  // The order here is the order of the sheets. Helpers that return several sheets are spread, so
  // each of their elements counts as a sheet of its own.
  const sheets = [
    <div key="team" className="biometric-team">
      <SessionHeader report={report} teamName={teamName} title="Calyxa" hasNotes />
      {greenCount + yellowCount + redCount > 0 && <WellnessBreakdown report={report} />}
      <SessionSummary report={report} units={units} />
      {session && (
        <section>
          <h2>Session Details</h2>
          <Stats of={detailsOf(session, report.timezone)} />
        </section>
      )}
    </div>,
    ...barSheets({
      title: 'Individual Graphs',
      players: report.allPlayerDocsWithBiometricData,
      columns: columnsOf(units),
    }),
    <div key="motion">
      <h2>Team Motion Breakdown</h2>
      <div className="report-pair">
        <DistanceZones report={report} units={units} />
        <SpeedZones report={report} units={units} />
        <SpeedDistribution report={report} units={units} numTicks={4} />
      </div>
    </div>,
    ...(session ? tagSheets(session, units) : []),
    ...playerSheets({ report, teamName, units }),
  ];
  return <ReportSheets name={`${teamName} · Calyxa · ${reportedDates(report)}`} isAcross sheets={sheets} />;
}

function detailsOf(session: NonNullable<FormInputs['report']['teamSessionTagData']>, timezone: string | null) {
  const { seconds: duration, stats } = timesOf(session, timezone);
  // May be missing. The cap below then falls back to the measured time itself and changes nothing.
  const drills = session.teamSession.actualTotalDurationSecs;
  // The total is in milliseconds and covers all players, so this is the average in seconds:
  // 900,000 ms over 3 players gives 900 / 3 = 300. A count of 0 divides by 1 instead.
  const measured = (session.playerTeamSessionData?.totalActiveTime ?? 0) / 1000 / (session.playerCount || 1);
  // Who moved before the first drill was no longer active than the drills took.
  const active = Math.min(measured, drills ?? measured);
  const clock = (seconds: number) => ZoneTimes.displaySecondsAsClock({ seconds, hideSeconds: true, padZeros: true });
  // `timesOf` gives a duration of 0 when the start or the end is missing, and the share then reads
  // as a dash instead of dividing by zero. With 2700 active seconds out of 5400 it reads 50%.
  return [
    ...stats,
    ['Duration (HH:MM)', clock(duration)],
    ...(session.tags.length > 0 ? [['Drills (HH:MM)', clock(drills ?? 0)] as const] : []),
    ['Active (HH:MM)', clock(active)],
    ['% Active (HH:MM)', duration > 0 ? `${Math.round((100 * active) / duration)}%` : '–'],
  ] as const;
}

const count = (value: number) => value.toFixed(0);

/**
 * The keys are the words shown, the values the beginnings of the field names. The order of the
 * entries is the order of the series.
 */
const levels = { High: 'high', Medium: 'medium', Low: 'low' } as const;

const levelsOf = (name: 'Accelerations' | 'Decelerations'): BarColumn<MeasuredPlayer> => ({
  title: name,
  series: Object.entries(levels).map(([said, level]) => ({
    key: `${said} ${name}`,
    // Joins the two parts into a field name: `high` and `Accelerations` read `highAccelerations`.
    // The literal types of both let the compiler check that such a field exists.
    of: ({ biometricData }) => biometricData[`${level}${name}`],
  })),
  write: count,
});

/**
 * A function, since the distance column needs the team's unit twice: in its title and to convert
 * the stored figure.
 */
const columnsOf = ({ unit, distance }: ReportUnits): readonly BarColumn<MeasuredPlayer>[] => [
  loadColumn,
  {
    title: `Total Distance (${unit.distance})`,
    series: [{ key: 'Total Distance Per Player', of: ({ biometricData }) => distance(biometricData.totalDistance) }],
    write: (value) => value.toFixed(1),
  },
  {
    title: 'All Explosive Movements',
    series: [
      { key: 'High', of: ({ biometricData }) => biometricData.totalHighAccelDecel },
      { key: 'Medium', of: ({ biometricData }) => biometricData.totalMediumAccelDecel },
      { key: 'Low', of: ({ biometricData }) => biometricData.totalLowAccelDecel },
    ],
    write: count,
  },
  levelsOf('Accelerations'),
  levelsOf('Decelerations'),
];
