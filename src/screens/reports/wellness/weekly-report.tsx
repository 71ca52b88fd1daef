/*
 * Lays out a team's week on two printed sheets. The first has the player counts, the participation
 * and, where there are several groups, their key scores; WeeklyTrends draws the second. One pair
 * of days, worked out from the report's date, serves both the header and the name of the sheets.
 * Figures that are absent become NaN and not zero, so that they can be told from a real zero.
 */
import type { WellnessWeeklyReport } from '../../../model/reports/wellness-weekly-report';
import type { ParticipationRecord } from '../../../model/wellness/breakdowns';
import { addDays, type Day } from '../../../platform/time/zones';
import { Card } from '../../../ui/kit/card';
import { wholePercent } from '../../../ui/kit/figures';
import { ReportHeader, reportedDates } from '../printed/report-header';
import { PlayerCounts } from '../printed/report-status';
import { ReportSheets } from '../printed/sheets';
import { Change, percentText } from './change';
import { KeyScoresTable } from './group-tables';
import { WeeklyTrends } from './weekly-trends';
import './wellness-reports.css';

interface WeeklyInputs {
  report: WellnessWeeklyReport;
  teamName: string;
  /** The week's last day. */
  reportDate: Day;
}

/**
 * Used in the header and in the name of the sheets.
 */
const title = 'Weekly Wellness Report';

/** How a team's week was: its players and groups on the first sheet, what changed and why on the second. */
export function GeneratedWeeklyReportsView({ report, teamName, reportDate }: WeeklyInputs) {
  const { teamBreakdown, positionalAnalysisGroups: groups = [] } = report;
  // The start is the same weekday a week earlier: "2026-03-09" gives "2026-03-02" to "2026-03-09".
  const days = { startDate: addDays(reportDate, -7), endDate: reportDate };
  // The positional table compares groups with each other, so it needs at least two and is left out
  // for a single one.
  const sheets = [
    <div key="team" className="wellness-week">
      <ReportHeader reportTitle={title} {...days} teamName={teamName} teamStatusColor={report.teamStatusColor} />
      <Card
        title="All Players"
        note={
          <>
            {teamName}
            <br />({teamBreakdown?.allCount ?? 0} total players)
          </>
        }
        side={<PlayerCounts {...teamBreakdown} isWorstFirst />}
      />
      <h2>Team Participation:</h2>
      <Participation {...report} />
      {groups.length > 1 && (
        <>
          <h2>Positional Analysis:</h2>
          <KeyScoresTable groups={groups} />
        </>
      )}
    </div>,
    <WeeklyTrends key="trends" report={report} teamName={teamName} />,
  ];
  return <ReportSheets name={`${teamName} · ${title} · ${reportedDates(days)}`} sheets={sheets} />;
}

/** How many of the surveys were answered, and whether that is more than the week before. */
function Participation(week: Partial<ParticipationRecord>) {
  // A missing change makes `isFinite` false, which leads to the dash for last week. The direction
  // is taken from the change before wholePercent has worked on it, and has to be told by word and
  // class, because Change drops the sign.
  const { currentWeekParticipation: share = Number.NaN, changeParticipationFromLastWeek: change = Number.NaN } = week;
  return (
    <p className="wellness-week__participation">
      <b>• {percentText(wholePercent(share))}</b>{' '}
      {Number.isFinite(change) ? (
        <>
          - <Change percent={wholePercent(change)} isUp={change > 0} />
          {change > 0 ? '\u00a0up' : '\u00a0down'} from last week
        </>
      ) : (
        '(– from last week)'
      )}
    </p>
  );
}
