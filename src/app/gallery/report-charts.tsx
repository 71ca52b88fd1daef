/*
 * Puts made-up figures into the shapes that the report charts expect, and lists each chart with
 * the options that change its look. Small builders make the series from wave and chance, which
 * give the same numbers on every load, so a chart that looks different has changed itself. Most
 * examples only pass data in. Selected also takes something back: it holds the state for a chart
 * with a brush and prints what the chart reports.
 */
import { useState } from 'react';
import { BiometricBarChartPerEntityGraph } from '../../ui/charts/report/biometric-bar-chart-per-entity-graph';
import { CorrelationLineGraph } from '../../ui/charts/report/correlation-line-graph';
import { ReportAcuteChronicLoadGraph } from '../../ui/charts/report/load-chart';
import { ReportBarGraph } from '../../ui/charts/report/report-bar-graph';
import { ReportLineGraph } from '../../ui/charts/report/report-line-graph';
import { ReportMultiBarLineGraph } from '../../ui/charts/report/report-multi-bar-line-graph';
import { ScatterPlot } from '../../ui/charts/report/scatter-plot';
import { ZScoreGraph } from '../../ui/charts/report/z-score-graph';
import { averageOver, chance, days, names, wave } from './figures';
import type { Examples } from './gallery';

/**
 * The averages are worked out over all sessions and cut afterwards, so a short chart still starts
 * with full windows. Cutting first would make the average of a single session equal to its own
 * load.
 */
const loadOf = (count: number) =>
  ({
    bar: { key: 'load', type: 'bar', yAxis: 1, values: days.slice(-count) },
    acute: { key: 'acute', type: 'line', yAxis: 2, color: 'red', values: averageOver(7).slice(-count) },
    chronic: { key: 'chronic', type: 'line', yAxis: 2, color: 'red', values: averageOver(21).slice(-count) },
  }) as const;

/** What the averages hold is out of sight by now. */
const afterLightWeek = {
  ...loadOf(6),
  bar: { key: 'load', values: days.slice(-6).map((day) => ({ ...day, value: day.value / 10 })) },
} as const;

/**
 * Twelve hours in steps of five minutes, twelve to the hour. Hour 0 is written as 12: index 0
 * gives "12:00p", index 13 "1:05p" and the last, 143, "11:55p".
 */
const recorded = {
  key: 'load',
  values: wave(144, 0, 3300).map((value, index) => ({
    label: `${Math.floor(index / 12) || 12}:${String((index % 12) * 5).padStart(2, '0')}p`,
    value,
  })),
};

/**
 * Highest zone first, from 61.725 down to 12.345. Three decimals give labelInBarsDecimals
 * something to round.
 */
const zones = {
  key: 'zones',
  values: [5, 4, 3, 2, 1].map((zone) => ({ label: `Zone ${zone}`, value: 12.345 * zone })),
};

/**
 * One step below, at and above 3000, and a zero, to show exactly where the colour changes and what
 * an empty bar looks like.
 */
const limits = { key: 'load', values: [2999, 3000, 3001, 0].map((value, index) => ({ label: `Day ${index}`, value })) };

/**
 * x doubles as the minute in the label, so up to 60 points read as real times, "10:00" to "10:59".
 * The seed alters the wave's length as well as its noise, which keeps lines with different seeds
 * apart.
 */
const seriesOf = (key: string, points: number, to: number, seed: number) => ({
  key,
  values: wave(points, 0, to, seed).map((y, x) => ({ x, y, label: `10:${String(x).padStart(2, '0')}` })),
});

/**
 * Each metric shifts the seed by its own amount, so that a player with a high load doesn't also
 * lead in everything else. Loads lie between 80 and 280.
 */
const players = names.map((lastName, index) => ({
  lastName,
  biometricData: {
    load: 80 + 200 * chance(index),
    distance: 12.345 * chance(index + 50),
    high: 40 * chance(index + 9),
    sprints: 30 * chance(index + 77),
  },
}));
/**
 * These entries have a week in place of a lastName, the other kind of entity that the same chart
 * has to label.
 */
const weeks = [1, 2, 3, 4, 5, 6].map((week) => ({ week: `Week ${week}`, biometricData: { load: 900 * chance(week) } }));

/**
 * Months count from 0, so 2 is March, and the seven days run from the 8th to the 14th. Noon UTC
 * keeps the calendar day the same in any zone less than twelve hours away.
 */
const averagesOf = (seed: number) =>
  wave(7, 2, 5, seed).map((value, day) => ({ value, numDate: Date.UTC(2026, 2, 8 + day, 12) }));

/**
 * Points stay within 0.2 of the centre on both axes, inside the lines that 'Group Distribution'
 * forces at 0.25. Labels count from 1.
 */
const changes = (count: number) => [
  {
    key: 'players-vs-team',
    values: Array.from({ length: count }, (_, index) => ({
      x: 0.4 * (chance(index) - 0.5),
      y: 0.4 * (chance(index + 40) - 0.5),
      label: `${index + 1}`,
    })),
  },
];

/** Shows what the chart hands back. */
function Selected() {
  // Written only by the chart's callback, so the first text stays until the chart reports a
  // selection.
  const [told, tell] = useState('Nothing selected yet');
  // The callback doesn't write a new selection back here, so this stays at [40, 80] while the user
  // drags. The button therefore sets a fresh array: React compares state by identity and would
  // skip the render if it got the same array again.
  const [extent, setExtent] = useState([40, 80]);
  return (
    <>
      <ReportBarGraph
        chartId="day"
        graphData={recorded}
        isTime
        includeBrush
        extent={extent}
        numTicks={15}
        xAxisLabel="Time"
        yAxisLabel="Load"
        onBrushParentCallback={({ extentValues }) =>
          tell(`Bars ${extentValues[0]} to ${extentValues.at(-1)} of ${recorded.values.length}`)
        }
      />
      <p>{told}</p>
      <button type="button" onClick={() => setExtent([40, 80])}>
        Select 40 to 80
      </button>
    </>
  );
}

/**
 * Titles become part of the address after a slash, and the gallery splits there, so a title with a
 * slash of its own couldn't be opened alone. In the team example the names are used twice, 50
 * lines in all, and the number after each name keeps the keys distinct. In the fatigue example
 * formatX answers only for 0, 12 and 25, so xTickValues has to list the same three.
 */
export const examples: Examples = {
  'Load of recent sessions': <ReportAcuteChronicLoadGraph chartId="recent" data={loadOf(21)} />,
  'Load after a light week': <ReportAcuteChronicLoadGraph chartId="light" data={afterLightWeek} />,
  'Load of a single session': <ReportAcuteChronicLoadGraph chartId="single" data={loadOf(1)} />,
  'Bars: above 3000 is red, 0 has no figure': (
    <ReportBarGraph chartId="limits" graphData={limits} isTime showLabelsInBars xAxisLabel="Time" yAxisLabel="Load" />
  ),
  'Bars: a recorded day with a selection': <Selected />,
  'Bars: disabled': <ReportBarGraph chartId="disabled" graphData={recorded} includeBrush extent={[40, 80]} disabled />,
  'Bars: three weeks, turned labels asked for': (
    <ReportBarGraph
      chartId="weeks"
      graphData={{ key: 'load', values: days }}
      showLabelsInBars
      showAllTicks
      rotateLabels={-50}
      tickValues={[0, 1500, 3000]}
      xAxisLabel="Time"
      yAxisLabel="Load"
    />
  ),
  'Bars: zones in a report': (
    <ReportBarGraph
      chartId="zones"
      width={350}
      graphData={zones}
      showLabelsInBars
      labelInBarsDecimals={1}
      isDynamicY
      yAxisLabel="Distance (mi)"
    />
  ),
  'Lines: one with round values': (
    <ReportLineGraph
      chartId="speed"
      graphData={[seriesOf('Speed', 36, 14, 1)]}
      height={150}
      numTicks={4}
      xAxisLabel="Time"
      yAxisLabel="Speed (mph)"
    />
  ),
  'Lines: three with a legend': (
    <ReportLineGraph
      chartId="muscles"
      graphData={['Total Quad', 'Total Hamstring', 'Total Glute'].map((key, seed) => seriesOf(key, 60, 900, seed))}
      showLegend
      rotateLabels={-20}
      xAxisLabel="Time"
      yAxisLabel="Muscle Group Comparison"
    />
  ),
  'Lines: a team’s players': (
    <ReportLineGraph
      chartId="team"
      graphData={[...names, ...names].map((name, seed) => seriesOf(`${name} ${seed}`, 12, 900, seed))}
      xAxisLabel="Time"
      yAxisLabel="Load"
    />
  ),
  'Bars and a line: fatigue against efficiency': (
    <ReportMultiBarLineGraph
      chartId="fatigue-vs-efficiency"
      bar1={{ ...seriesOf('Efficiency', 40, 2, 2), color: '#FFA500', type: 'bar', yAxis: 1 }}
      line1={{ ...seriesOf('Fatigue', 40, 100, 3), color: '#00A3DA', type: 'line', yAxis: 2 }}
      formatX={(at) => ({ 0: 'Warm-up (12:30)', 12: 'Passing (08:10)', 25: 'Small-sided game (20:00)' })[at]}
      xTickValues={[0, 12, 25]}
      rotateLabels={-20}
      y1AxisLabel="Fatigue vs. Efficiency"
    />
  ),
  'Bars of two groups': (
    <ReportMultiBarLineGraph
      chartId="week0"
      bar1={{ ...seriesOf('Defence', 7, 2400, 2), type: 'bar', yAxis: 1 }}
      bar2={{ ...seriesOf('Attack', 7, 2400, 5), type: 'bar', yAxis: 1 }}
      height={175}
      isMobile
      adjustBars
      showLabelsInBars
      formatX={(at) => days[at]?.label}
    />
  ),
  'Per player': (
    <BiometricBarChartPerEntityGraph
      chartId="players"
      biometricsPerEntity={players}
      graphMetric1="load"
      graphKey1="Load"
      height={200}
      showLabelsInBars
    />
  ),
  'Per player, stacked': (
    <BiometricBarChartPerEntityGraph
      chartId="stacked"
      biometricsPerEntity={players.slice(0, 12)}
      graphMetric1="high"
      graphKey1="High"
      graphMetric2="sprints"
      graphKey2="Sprints"
      isStackedChart
      isStacked
      height={200}
      showLabelsInBars
    />
  ),
  'Per player, grouped': (
    <BiometricBarChartPerEntityGraph
      chartId="grouped"
      biometricsPerEntity={players.slice(0, 5)}
      graphMetric1="high"
      graphKey1="High"
      graphMetric2="sprints"
      graphKey2="Sprints"
      graphMetric3="distance"
      graphKey3="Distance"
      isStackedChart
      height={200}
      showLabelsInBars
      labelInBarsDecimals={1}
    />
  ),
  'Per week': (
    <BiometricBarChartPerEntityGraph
      chartId="per-week"
      biometricsPerEntity={weeks}
      graphMetric1="load"
      graphKey1="Load"
      height={200}
      showLabelsInBars
    />
  ),
  'Against usual days, from -2 to 2 at least': (
    <ZScoreGraph
      chartId="scores"
      graphData={{
        zScores: [-1.6, -1.5, -0.01, 0, 2.5].map((score, day) => ({
          score,
          zScoreDate: new Date(Date.UTC(2026, 2, 8 + day, 23)),
        })),
        questionDoc: { reportLabel: 'Sleep (hrs)' },
      }}
    />
  ),
  'Two questions that moved together': (
    <CorrelationLineGraph
      chartId="pair"
      graphData={{
        questionALabel: 'Sleep (hrs)',
        questionBLabel: 'Practice Difficulty',
        questionAGraphData: averagesOf(1),
        questionBGraphData: averagesOf(2),
      }}
    />
  ),
  'Player Distribution': <ScatterPlot chartId={1} graphData={changes(60)} showLabels />,
  'Group Distribution': (
    <ScatterPlot chartId={2} graphData={changes(4)} forceScatterX={[-0.25, 0.25]} forceScatterY={[-0.25, 0.25]} />
  ),
};
