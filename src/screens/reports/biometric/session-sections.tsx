/*
 * Holds the sections and helpers that both forms of a session's report are put together from. The
 * components take the report as it is and turn its fields into text with `figureText` and the
 * team's units, which also settle how missing figures look. `timesOf` supplies the start, the end
 * and the length of a session to the details of each form, and `loadColumn` is the first column of
 * their player graphs.
 */
import { ZoneTimes } from '../../../model/people/time-utils';
import type { BiometricReport, MeasuredPlayer } from '../../../model/reports/biometric-report';
import type { BarColumn } from '../../../ui/charts/report/bar-table';
import { ReportBarGraph } from '../../../ui/charts/report/report-bar-graph';
import { ReportHeader } from '../printed/report-header';
import { PlayerCounts } from '../printed/report-status';
import { figureText, type ReportUnits } from './report-units';
import { Stats } from './stats';

/** What both forms of a session's report say. */

export interface FormInputs {
  report: BiometricReport;
  teamName: string;
}

interface Titled extends FormInputs {
  title: string;
  /** Tells the first words of the session's notes. */
  hasNotes?: boolean;
}

/**
 * The session is handed to the header only if the form asks for notes. The Calyxa form does, the
 * Halvex form does not.
 */
export const SessionHeader = ({ report, teamName, title, hasNotes }: Titled) => (
  <ReportHeader
    reportTitle={title}
    reportDate={report.reportDate}
    timezone={report.timezone}
    teamName={teamName}
    teamStatusColor={report.teamStatusColor}
    teamSessionDoc={hasNotes ? report.teamSessionTagData?.teamSession : undefined}
  />
);

/**
 * A missing count reads 0. The whole report is spread into `PlayerCounts`, which picks the counts
 * by their field names, so renaming those fields affects it as well.
 */
export const WellnessBreakdown = ({ report }: Pick<FormInputs, 'report'>) => (
  <section>
    <div className="report-line">
      <h2>Wellness Breakdown</h2>
      <span>({report.allCount || 0} players):</span>
      <PlayerCounts {...report} />
    </div>
  </section>
);

/**
 * Missing figures differ in look: loads, counts and distances become a dash, while a top speed
 * that is missing or 0 leaves its place empty.
 */
export const SessionSummary = ({ report, units }: Pick<FormInputs, 'report'> & { units: ReportUnits }) => (
  <section>
    <div className="report-line">
      <h2>Session Summary (team average)</h2>
      <span>Acute/Chronic: N/A</span>
    </div>
    <div className="report-pair">
      <div>
        <Stats
          of={[
            ['Load', figureText(report.traditionalPlayerLoadTeamAvg, 2)],
            ['Distance', units.distanceText(report.avgPlayerDistance)],
          ]}
        />
        <Stats
          of={[
            ['# Accel (z4,5)', figureText(report.avgTeamAccelerationZ45, 0)],
            ['# Decel (z4,5)', figureText(report.avgTeamDecelerationsZ45, 0)],
          ]}
        />
        <Stats
          of={[
            ['Distance (z4,5)', units.distanceText(report.avgTeamDistanceZ45)],
            ['Top Speed (90th percentile)', units.speedText(report.avgMaxSpeed)],
          ]}
        />
      </div>
      <ReportBarGraph
        chartId="load"
        height={230}
        graphData={{ key: 'Load', values: report.teamRpeLoadArray }}
        isTime
        showLabelsInBars
        xAxisLabel="Time"
        yAxisLabel="Load"
      />
    </div>
  </section>
);

/**
 * The session data without null or undefined, so callers have to check for it before they ask for
 * the times.
 */
type Session = NonNullable<BiometricReport['teamSessionTagData']>;

/** When a session began and ended, by the team's clock. */
export function timesOf({ teamSession: { startedAt, completedAt } }: Session, timezone: string | null) {
  // Puts a dash where the session has no such time, for instance an end that was never recorded.
  const clock = (dateObj: Date | null | undefined) =>
    dateObj ? ZoneTimes.getDateStringForTimezone({ timezone, dateObj, dateFormatStr: 'h:mm a' }) : '–';
  // Whole seconds, with fractions cut off: 5400.9 becomes 5400. If either time is missing the
  // result is 0, which callers have to read as unknown before dividing by it.
  const seconds = startedAt && completedAt ? Math.trunc((completedAt.getTime() - startedAt.getTime()) / 1000) : 0;
  // `as const` keeps the entries as pairs of name and text. Plain arrays would lose that shape,
  // and callers pass them on to `Stats` or spread them among their own pairs.
  return { seconds, stats: [['Started', clock(startedAt)] as const, ['Completed', clock(completedAt)] as const] };
}

/**
 * Shared so that both forms show the load under the same title and with the same single decimal.
 */
export const loadColumn: BarColumn<MeasuredPlayer> = {
  title: 'Total Session Load',
  series: [{ key: 'Load Per Player', of: ({ biometricData }) => biometricData.traditionalPlayerLoad }],
  write: (value) => value.toFixed(1),
};
