import type { ReactNode } from 'react';
import type { WellnessWeeklyReport } from '../../../model/reports/wellness-weekly-report';
import { addDays, type Day } from '../../../platform/time/zones';
import { CorrelationLineGraph } from '../../../ui/charts/report/correlation-line-graph';
import { ZScoreGraph } from '../../../ui/charts/report/z-score-graph';
import { Card } from '../../../ui/kit/card';
import { wholePercent } from '../../../ui/kit/figures';
import { Logo } from '../../../ui/logo';
import { ReportHeader, reportedDates } from '../printed/report-header';
import { PlayerCounts } from '../printed/report-status';
import { ReportSheets } from '../printed/sheets';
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
  const { currentWeekParticipation: participation = Number.NaN, changeParticipationFromLastWeek: change = Number.NaN } =
    report;
  const { teamBreakdown, positionalAnalysisGroups: groups = [], reportZscores = [], analysisGraphsArr = [] } = report;
  // The order in which coaches read them.
  const trends = [1, 0, 3, 2].flatMap((place) => reportZscores[place] ?? []);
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
      <p className="wellness-week__participation">
        <b>• {percentText(wholePercent(participation))}</b>{' '}
        {Number.isFinite(change) ? (
          <>
            - <Change percent={wholePercent(change)} isUp={change > 0} />
            {change > 0 ? '\u00a0up' : '\u00a0down'} from last week
          </>
        ) : (
          '(– from last week)'
        )}
      </p>
      {groups.length > 1 && (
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
      )}
    </div>,
    <div key="trends">
      <header className="wellness-week__second">
        <p>
          Team: <b>{teamName}</b>
        </p>
        <Logo width={120} />
      </header>
      <div className="report-pair">
        <section>
          <h2>Trends:</h2>
          {trends.length === 0 && <p>No answers to compare.</p>}
          {trends.map(({ chartId, graphData, percentWeeklyChange }) => (
            <Graph key={chartId} title={graphData.questionDoc.reportLabel ?? ''}>
              <ZScoreGraph
                chartId={`trend_${chartId}`}
                graphData={graphData}
                chartHeight={120}
                chartWidth={330}
                zone={report.timezone}
                noLabel
              />
              <Trend label={graphData.questionDoc.reportLabel ?? ''} change={percentWeeklyChange} />
            </Graph>
          ))}
        </section>
        <section>
          <h2>Analysis:</h2>
          {analysisGraphsArr.length === 0 && <p>No two questions moved together.</p>}
          {analysisGraphsArr.slice(0, 4).map((pair, index) => (
            <Graph key={`${pair.questionIdA} ${pair.questionIdB}`}>
              <CorrelationLineGraph chartId={`a${index}`} graphData={pair} zone={report.timezone} />
              <p>
                {pair.questionALabel} is affected by {pair.questionBLabel}
              </p>
            </Graph>
          ))}
        </section>
      </div>
    </div>,
  ];
  return <ReportSheets name={`${teamName} · ${title} · ${reportedDates(days)}`} sheets={sheets} />;
}

const Graph = ({ title, children }: { title?: string; children: ReactNode }) => (
  <figure className="wellness-week__graph">
    {title && <h3>{title}</h3>}
    {children}
  </figure>
);

/** What a question did since the week before, in words. */
function Trend({ label, change }: { label: string; change: number | 'N/A' | undefined }) {
  const isKnown = typeof change === 'number' && Number.isFinite(change);
  if (!isKnown) return <p>{label}: – week-over-week</p>;
  const isUp = change > 0;
  const [up, down] = label === 'Practice Difficulty' ? ['easier', 'harder'] : ['up', 'down'];
  return (
    <p>
      {label} is {isUp ? up : down} week-over-week by{'\u00a0'}
      <Change percent={Math.round(change)} isUp={isUp} />
    </p>
  );
}

/** Green and red only underline the word beside it. */
const Change = ({ percent, isUp }: { percent: number; isUp: boolean }) => (
  <b className={isUp ? 'wellness-week__up' : 'wellness-week__down'}>{percentText(Math.abs(percent))}</b>
);

const percentText = (percent: number) => (Number.isFinite(percent) ? `${percent}%` : '–');
