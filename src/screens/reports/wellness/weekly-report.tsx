import type { WellnessWeeklyReport } from '../../../model/reports/wellness-weekly-report';
import type { ParticipationRecord } from '../../../model/wellness/breakdowns';
import type { GroupKeyScoresRecord } from '../../../model/wellness/group-scores.server';
import { addDays, type Day } from '../../../platform/time/zones';
import { Card } from '../../../ui/kit/card';
import { wholePercent } from '../../../ui/kit/figures';
import { ReportHeader, reportedDates } from '../printed/report-header';
import { PlayerCounts } from '../printed/report-status';
import { ReportSheets } from '../printed/sheets';
import { Change, percentText } from './change';
import { WeeklyTrends } from './weekly-trends';
import './wellness-reports.css';

interface WeeklyInputs {
  report: WellnessWeeklyReport;
  teamName: string;
  /** The week's last day. */
  reportDate: Day;
}

const title = 'Weekly Wellness Report';
const keyQuestions = ['Sleep (hrs)', 'Nutrition', 'Stress', 'Practice Difficulty'];

/** How a team's week was: its players and groups on the first sheet, what changed and why on the second. */
export function GeneratedWeeklyReportsView({ report, teamName, reportDate }: WeeklyInputs) {
  const { teamBreakdown, positionalAnalysisGroups: groups = [] } = report;
  const days = { startDate: addDays(reportDate, -7), endDate: reportDate };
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
      {groups.length > 1 && <PositionalAnalysis groups={groups} />}
    </div>,
    <WeeklyTrends key="trends" report={report} teamName={teamName} />,
  ];
  return <ReportSheets name={`${teamName} · ${title} · ${reportedDates(days)}`} sheets={sheets} />;
}

/** How many of the surveys were answered, and whether that is more than the week before. */
function Participation(week: Partial<ParticipationRecord>) {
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

const PositionalAnalysis = ({ groups }: { groups: readonly GroupKeyScoresRecord[] }) => (
  <>
    <h2>Positional Analysis:</h2>
    <table className="group-scores">
      <thead>
        <tr>
          <td />
          {keyQuestions.map((label) => (
            <th key={label} scope="col">
              {label}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {groups.map((group, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two groups may have one name
          <tr key={index}>
            <th scope="row">{group.name}</th>
            {keyQuestions.map((label) => (
              <td key={label}>{group[label] ? `${group[label]} / 5` : 'N/A'}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </>
);
