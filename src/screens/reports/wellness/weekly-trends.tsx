/*
 * Draws the second sheet of the weekly report in two columns. On the left are the questions'
 * trends, each with a sentence on its weekly change from Trend; on the right are pairs of answers,
 * each with a sentence that links the two. Both columns frame their charts with Graph and pass on
 * the report's time zone. A column that has nothing to draw says so in a sentence.
 */
import type { ReactNode } from 'react';
import type { WellnessWeeklyReport } from '../../../model/reports/wellness-weekly-report';
import { CorrelationLineGraph } from '../../../ui/charts/report/correlation-line-graph';
import { ZScoreGraph } from '../../../ui/charts/report/z-score-graph';
import { Logo } from '../../../ui/logo';
import { Change } from './change';

interface TrendsInputs {
  report: WellnessWeeklyReport;
  teamName: string;
}

/** The sheet that tells what changed in a week, and what that may come from. */
export function WeeklyTrends({ report, teamName }: TrendsInputs) {
  // Only the first four scores are drawn, and a place without one adds nothing: of a, b and c the
  // order below makes b, a, c.
  const { reportZscores = [], analysisGraphsArr = [], timezone } = report;
  // The order in which coaches read them.
  const trends = [1, 0, 3, 2].flatMap((place) => reportZscores[place] ?? []);
  // At most four pairs are drawn. Their keys join both question ids, so a pair may come only once,
  // and the chart ids differ from those of the trends by their prefix.
  return (
    <>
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
                zone={timezone}
                noLabel
              />
              <Trend label={graphData.questionDoc.reportLabel ?? ''} change={percentWeeklyChange} />
            </Graph>
          ))}
        </section>
        <section>
          <h2>Analysis:</h2>
          {analysisGraphsArr.length === 0 && <p>No two answers rose or fell together.</p>}
          {analysisGraphsArr.slice(0, 4).map((pair, index) => (
            <Graph key={`${pair.questionIdA} ${pair.questionIdB}`}>
              <CorrelationLineGraph chartId={`a${index}`} graphData={pair} zone={timezone} />
              <p>
                {pair.questionALabel} is affected by {pair.questionBLabel}
              </p>
            </Graph>
          ))}
        </section>
      </div>
    </>
  );
}

/**
 * An empty title gives no heading, as does a missing one, which is what the analysis charts have.
 */
const Graph = ({ title, children }: { title?: string; children: ReactNode }) => (
  <figure className="wellness-week__graph">
    {title && <h3>{title}</h3>}
    {children}
  </figure>
);

/** What a question did since the week before, in words. */
function Trend({ label, change }: { label: string; change: number | 'N/A' | undefined }) {
  // 'N/A', undefined and NaN all end in the dash. The `typeof` test is also what lets the compiler
  // treat `change` as a number further down.
  const isKnown = typeof change === 'number' && Number.isFinite(change);
  if (!isKnown) return <p>{label}: – week-over-week</p>;
  const isUp = change > 0;
  // A rise in this one question reads as "easier": a change of 12 gives "Practice Difficulty is
  // easier week-over-week by 12%", and -3.6 gives "harder" by 4%. The label must match exactly.
  const [up, down] = label === 'Practice Difficulty' ? ['easier', 'harder'] : ['up', 'down'];
  return (
    <p>
      {label} is {isUp ? up : down} week-over-week by{'\u00a0'}
      <Change percent={Math.round(change)} isUp={isUp} />
    </p>
  );
}
