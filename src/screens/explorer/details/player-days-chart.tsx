/*
 * Describes the charts of one player's days and draws them. Each entry of playerCharts names its
 * bars, its lines and what its tip tells, and PlayerDaysChart reads those figures from the same
 * list of day rows. Days are placed by their index in that list, so bars, lines, ticks and labels
 * agree as long as they come from one list.
 */
import { TipRows } from '../../../ui/charts/core/tips';
import { ReportMultiBarLineGraph } from '../../../ui/charts/report/report-multi-bar-line-graph';
import { colors } from '../../../ui/colors';
import type { PlayerDayRowRecord } from './player-days';

/**
 * An undefined figure becomes null in the chart, which is not the same as a day at 0.
 */
type Figure = (day: PlayerDayRowRecord) => number | undefined;

interface Line {
  key: string;
  figure: Figure;
  color?: string;
  /** On the scale of the bars. */
  besideBars?: boolean;
}

/**
 * Written with "satisfies", so each entry is checked as a Line while the names stay known, and a
 * misspelt lines.quad would not compile.
 */
const lines = {
  internalLoad: { key: 'Internal Load', figure: (day) => day.internalLoad, color: 'black', besideBars: true },
  distance: { key: 'Distance', figure: (day) => day.convertedDistance, color: 'black' },
  lpm: { key: 'LPM', figure: (day) => day.lpm, color: 'black' },
  quad: { key: 'Quad', figure: (day) => day.percentQuad, color: colors.orange },
  hamstring: { key: 'Hamstring', figure: (day) => day.percentHamstring, color: 'lightgrey' },
  glute: { key: 'Glute', figure: (day) => day.percentGlute, color: 'black' },
  frequency: { key: 'Avg Frequency', figure: (day) => day.avgMuscleFrequency },
} satisfies Record<string, Line>;

/** What is told of a day that somebody points at. */
const told = {
  'External Load:': (day) => day.load,
  'Internal Load:': (day) => day.internalLoad,
  'Efficiency:': (day) => day.eff,
  'Distance:': (day) => day.distanceText,
  'LPM:': (day) => day.lpm,
  'Avg Speed:': (day) => day.avgSpeed ?? '',
  'Quad:': (day) => `${day.percentQuad}%`,
  'Hamstring:': (day) => `${day.percentHamstring}%`,
  'Glute:': (day) => `${day.percentGlute}%`,
  'Frequency:': (day) => day.avgMuscleFrequency,
  'Session Types:': (day) => day.sessionTypes.join('\n'),
} satisfies Record<string, (day: PlayerDayRowRecord) => string | number>;

/**
 * A chart as data, without the days, which the caller adds when it draws.
 */
interface ChartOfDays {
  chartId: string;
  /** Of the left scale. */
  label: string;
  /**
   * Decides both which figure the bars show and what they are called. Left out, it is the external
   * load.
   */
  bars?: 'External Load' | 'Avg Speed';
  /**
   * Three at most are drawn, as the graph is given line1 to line3. A fourth would be dropped
   * without an error.
   */
  lines: readonly Line[];
  /**
   * Session types are added to every tip by PlayerDaysChart, so naming them here would show them
   * twice.
   */
  tells: readonly (keyof typeof told)[];
}

/**
 * An id has to be unique among these charts and the tables that share the pane with them, as it is
 * also the key in the list. The ids are written out, so they stay the same from one visit to the
 * next.
 */
export const playerCharts: readonly (ChartOfDays & { title: string; id: string })[] = [
  {
    title: 'Fatigue vs Efficiency',
    id: 'c250b7f9-74cb-4930-8d82-99d367644e5f',
    chartId: 'fatigue-vs-efficiency-22',
    label: 'External vs. Internal',
    lines: [lines.internalLoad],
    tells: ['External Load:', 'Internal Load:', 'Efficiency:'],
  },
  {
    title: 'Load vs Distance',
    id: '73e7f120-79e2-4422-b23b-5dbe9ac77e6b',
    chartId: 'load-vs-distance',
    label: 'Load vs. Distance',
    lines: [lines.distance],
    tells: ['External Load:', 'Distance:'],
  },
  {
    title: 'Load vs LPM',
    id: '2f8d47e7-d67f-4d21-8c1c-a31f80fdecf1',
    chartId: 'load-vs-lpm',
    label: 'Load vs. LPM',
    lines: [lines.lpm],
    tells: ['External Load:', 'LPM:'],
  },
  {
    title: 'Load vs Muscle %',
    id: 'aeaea4ca-0149-4395-996a-653261657513',
    chartId: 'muscle-percent',
    label: 'Load vs. Muscle %',
    lines: [lines.quad, lines.hamstring, lines.glute],
    tells: ['External Load:', 'Quad:', 'Hamstring:', 'Glute:'],
  },
  {
    title: 'Muscle Frequency',
    id: 'f2ceb79c-9654-4e45-b90e-90386d83da9a',
    chartId: 'muscle-frequency',
    label: 'Muscle Frequency',
    lines: [lines.frequency],
    tells: ['External Load:', 'Quad:', 'Hamstring:', 'Glute:', 'Frequency:'],
  },
  {
    title: 'Average Speed',
    id: 'e5c44f50-29c0-4714-a381-cf634865e999',
    chartId: 'avg-speed',
    label: 'Avg Speed',
    bars: 'Avg Speed',
    lines: [],
    tells: ['External Load:', 'Avg Speed:', 'Quad:', 'Hamstring:', 'Glute:', 'Frequency:'],
  },
];

/** A bar for each day, green where there was a game, with lines over them. */
export function PlayerDaysChart({
  days,
  chartId,
  label,
  bars = 'External Load',
  lines,
  tells,
}: ChartOfDays & { days: readonly PlayerDayRowRecord[] }) {
  // Speed differs from load in two ways: the bars read avgSpeed, and their scale gets two
  // decimals.
  const isSpeed = bars === 'Avg Speed';
  // A chart with fewer lines leaves the rest undefined. Axis 1 is the scale of the bars, so
  // internal load can be compared with external load by height, while distance or a percentage
  // gets axis 2 and keeps its own range.
  const [line1, line2, line3] = lines.map(({ key, figure, color, besideBars }) => ({
    key,
    color,
    type: 'line' as const,
    yAxis: besideBars ? (1 as const) : (2 as const),
    values: days.map((day, x) => ({ x, y: figure(day) ?? null })),
  }));
  // Each bar carries its whole day along, which is how the tip can tell figures that the chart
  // doesn't draw. The x is an index and not a date, so days without sessions leave no gap:
  // sessions on the 3rd and the 9th stand side by side at 0 and 1.
  return (
    <ReportMultiBarLineGraph
      chartId={chartId}
      height={200}
      divHeight={225}
      bar1={{
        key: bars,
        type: 'bar',
        yAxis: 1,
        values: days.map((day, x) => ({
          x,
          y: (isSpeed ? day.avgSpeed : day.load) ?? null,
          color: day.isGameDay ? colors.green : undefined,
          day,
        })),
      }}
      line1={line1}
      line2={line2}
      line3={line3}
      y1AxisLabel={label}
      {...(isSpeed && { yDomainDecimals: 2 })}
      xTickValues={days.map((_, x) => x)}
      formatX={(x) => days[x]?.dateLabel}
      rotateLabels={-20}
      tooltipFunction={({ data: { day } }) => (
        <TipRows
          title={day.dateLabel}
          rows={[...tells, 'Session Types:' as const].map((name) => [name, String(told[name](day))])}
        />
      )}
    />
  );
}
