/*
 * Compares several players in three line charts, one line for each player. One question brings the
 * rows of these players, and linesOf arranges them anew for each chart by the figure it shows.
 * Every line has a value for every day in the rows, so lines and labels share one index.
 */
import { observer } from 'mobx-react-lite';
import { groupBy } from '../../../platform/group-by';
import type { ChartSeriesRecord } from '../../../ui/charts/core/series';
import { ReportLineGraph } from '../../../ui/charts/report/report-line-graph';
import { CustomizablePane, CustomizablePaneContent } from '../panes/customizable-pane';
import type { ReportInputs } from '../report-view';
import { WithoutRows } from '../table/without-rows';
import { loads, type PlayerDayRowRecord, usePlayerDays } from './player-days';

const charts = [
  {
    title: 'External Load',
    id: '3ce36915-93ff-4e06-9be9-c3635afc40d8',
    chartId: 'external-graph',
    figure: 'load',
  },
  {
    title: 'Internal Load',
    id: '2c841cd9-b0ca-4852-bad7-9381d39f88d7',
    chartId: 'internal-graph',
    figure: 'internalLoad',
  },
  {
    title: 'Distance',
    id: 'b6472dfb-281b-4091-bc12-739d7b7a84d7',
    chartId: 'distance-graph',
    figure: 'convertedDistance',
  },
] as const;

/**
 * Taken from the charts, so a new chart widens it and linesOf is checked against it.
 */
type Figure = (typeof charts)[number]['figure'];

/** As many colours as there are players, neighbours far from each other. */
const colorOf = (index: number) => `hsl(${Math.round(195 + index * 137.5) % 360} 75% 38%)`;

/** A line for each player over the days on which anybody trained. Who didn't is at 0. */
export function linesOf(rows: readonly PlayerDayRowRecord[], figure: Figure) {
  // One row stands for each day, to give its label. The days keep the order in which they first
  // occur, so the rows have to come with the first day first.
  const days = [...groupBy(rows, ({ day }) => day).values()].flatMap(([first]) => first ?? []);
  const lines = [...groupBy(rows, ({ playerId }) => playerId).values()].map((own, index): ChartSeriesRecord => {
    // Looked up by day and not by label, which is the same for one date in two years.
    const byDay = new Map(own.map((row) => [row.day, row]));
    // The index is the player's place in the rows. It sets the hue: the first three get 195, 333
    // and 110, the last being 470 less a full turn of 360.
    return {
      key: own[0]?.name ?? '',
      color: colorOf(index),
      type: 'line',
      yAxis: 1,
      values: days.map(({ day }, x) => ({ x, y: byDay.get(day)?.[figure] ?? 0 })),
    };
  });
  return { labels: days.map(({ dateLabel }) => dateLabel), lines };
}

/** Several players day by day. */
export const SelectedPlayersComparisonView = observer(function SelectedPlayersComparisonView({
  playerIds,
  ...of
}: ReportInputs & { playerIds: readonly string[] }) {
  // The three charts need no more than the loads and the distance, which keeps the answer for many
  // players small.
  const answer = usePlayerDays(of, playerIds, loads);
  const rows = answer.rows ?? [];
  if (rows.length === 0) return <WithoutRows of={answer}>These players have no sessions on these days.</WithoutRows>;
  return (
    <CustomizablePane saveKey="players-comparison">
      {charts.map(({ title, id, chartId, figure }) => {
        // Labels and lines come from the same call, so a tick and the points above it mean the
        // same day.
        const { labels, lines } = linesOf(rows, figure);
        return (
          <CustomizablePaneContent key={id} id={id} title={title}>
            <ReportLineGraph
              chartId={chartId}
              graphData={lines}
              height={200}
              divHeight={225}
              doNotRound={figure === 'convertedDistance'}
              showLegend
              xAxisLabel="Time"
              yAxisLabel={title}
              rotateLabels={-20}
              xTickValues={labels.map((_, x) => x)}
              formatX={(x) => labels[x]}
            />
          </CustomizablePaneContent>
        );
      })}
    </CustomizablePane>
  );
});
