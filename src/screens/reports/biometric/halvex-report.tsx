/*
 * Builds the Halvex form from the same parts as the Calyxa one and passes its sheets to
 * `ReportSheets` in the order of printing. What differs is the motion sheet, with its
 * distributions and zones of acceleration, and the choice of columns for the players.
 * `SessionDetails` also has its own idea of active time and of how to write a clock. Session
 * details and drills are left out when the report has no session data.
 */
import { ZoneTimes } from '../../../model/people/time-utils';
import type { MeasuredPlayer } from '../../../model/reports/biometric-report';
import type { BarColumn } from '../../../ui/charts/report/bar-table';
import { reportedDates } from '../printed/report-header';
import { ReportSheets } from '../printed/sheets';
import { barSheets } from './bar-sheets';
import { DistanceZones, Distribution, SpeedDistribution, SpeedZones, ZoneChart } from './motion-charts';
import { playerSheets } from './player-table';
import { reportUnits } from './report-units';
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

/** The same as `CalyxaReport` for coaches who look at accelerations over time. */
export function HalvexReport({ report, teamName }: FormInputs) {
  const units = reportUnits(report.teamMetrics);
  // Null or undefined when the report has no session to describe, which is why both uses below
  // check it first.
  const session = report.teamSessionTagData;
  // Zones are listed from the fifth to the first, because `ZoneChart` numbers them by their place.
  // In another order the bars would carry the wrong labels.
  const sheets = [
    <div key="team" className="biometric-team">
      <SessionHeader report={report} teamName={teamName} title="Halvex" />
      <WellnessBreakdown report={report} />
      <SessionSummary report={report} units={units} />
      {session && <SessionDetails session={session} timezone={report.timezone} />}
    </div>,
    ...barSheets({ title: 'Individual Graphs', players: report.allPlayerDocsWithBiometricData, columns }),
    <div key="motion" className="biometric-motion">
      <h2>Team Motion Breakdown</h2>
      <div className="report-pair">
        <DistanceZones report={report} units={units} />
        <Distribution title="Acceleration Distributions" counts={report.accIntervalGraphArray} />
        <Distribution title="Deceleration Distributions" counts={report.decIntervalGraphArray} />
        <ZoneChart
          title="Acceleration Zone Breakdown"
          zones={[
            report.positiveAccelerationZoneFive,
            report.positiveAccelerationZoneFour,
            report.positiveAccelerationZoneThree,
            report.positiveAccelerationZoneTwo,
            report.positiveAccelerationZoneOne,
          ]}
          of="Acceleration"
          name="Count"
          decimals={0}
        />
        <SpeedDistribution report={report} units={units} />
        <SpeedZones report={report} units={units} />
      </div>
    </div>,
    ...(session ? tagSheets(session, units) : []),
    ...playerSheets({ report, teamName, units }),
  ];
  return <ReportSheets name={`${teamName} · Halvex · ${reportedDates(report)}`} isAcross sheets={sheets} />;
}

/** Up to so many seconds a session's clocks show them. */
const shortSession = 600;

/**
 * The session is required here, so the check for a missing one belongs to the caller.
 */
interface DetailsInputs {
  session: NonNullable<FormInputs['report']['teamSessionTagData']>;
  timezone: string | null;
}

/**
 * Writes both clocks in one format, chosen by the active time, so that they can be compared at a
 * glance.
 */
function SessionDetails({ session, timezone }: DetailsInputs) {
  // The duration runs from start to end, pauses included, and is 0 if either time is missing.
  const { seconds: duration, stats } = timesOf(session, timezone);
  // The time the drills took, not what the sensors measured as active. A missing total counts as
  // 0.
  const active = session.teamSession.actualTotalDurationSecs ?? 0;
  // The limit itself still shows seconds: 600 is written with them, 601 without. The duration does
  // not matter here, so a session of 4000 seconds with 500 active ones shows seconds on both
  // clocks.
  const hideSeconds = active > shortSession;
  // Must follow the same condition as the clocks, or the headings would promise another format
  // than the figures have.
  const unit = hideSeconds ? 'HH:MM' : 'HH:MM:SS';
  const clock = (seconds: number) => ZoneTimes.displaySecondsAsClock({ seconds, hideSeconds, padZeros: true });
  return (
    <section>
      <h2>Session Details</h2>
      <Stats of={stats} />
      <Stats
        of={[
          [`Duration (${unit})`, clock(duration)],
          [`Time Active (${unit})`, clock(active)],
        ]}
      />
    </section>
  );
}

/**
 * A constant, as no column depends on the team's units. The stored distance is already in miles
 * and needs no conversion.
 */
const columns: readonly BarColumn<MeasuredPlayer>[] = [
  loadColumn,
  {
    // In miles, whatever the team's unit.
    title: 'Total Distance (mi)',
    series: [{ key: 'Total Distance Per Player', of: ({ biometricData }) => biometricData.totalDistance }],
    write: (value) => value.toFixed(1),
  },
  {
    title: 'Accelerations / Decelerations',
    series: [
      { key: '# Accelerations', of: ({ biometricData }) => biometricData.avgTeamAccelerationZ45 },
      { key: '# Decelerations', of: ({ biometricData }) => biometricData.avgTeamDecelerationsZ45 },
    ],
    // The two fields are called team averages, but they are read from each player's own record
    // here. They are rounded to whole numbers: 7.6 reads 8.
    write: (value) => value.toFixed(0),
  },
];
