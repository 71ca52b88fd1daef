/*
 * Turns a player's fatigue results into what the charts draw: labels for the time axis and the
 * lines of each view. tickLabelsOf works on the points alone and picks between drill names and
 * clock times. lineChartsOf takes the interval arrays as they come and derives the frequency lines
 * from the points, and seriesOf brings both into the one shape the charts take. A reading that is
 * missing travels as an empty text until seriesOf leaves it out.
 */
import type { FatigueResultsRecord } from '../../../model/biometrics/fatigue.server';
import { TimeUtils } from '../../../model/people/time-utils.client';
import type { ChartSeriesRecord } from '../../../ui/charts/core/series';
import { colors } from '../../../ui/colors';

/** How a player's session went, as its charts show it. */

export type EfficiencyPoint = FatigueResultsRecord['effNumbers'][number];

/** Where the charts have labels, and what they say. */
export interface TickLabels {
  /** Nothing where the charts choose for themselves. */
  xTickValues?: number[];
  /**
   * Undefined means that there is no label at this position.
   */
  formatX: (position: number) => string | undefined;
}

/** Each run of a drill is named at its middle, with its time; without drills it is the clock that counts. */
export function tickLabelsOf(points: readonly EfficiencyPoint[]): TickLabels {
  // From the x of a run's middle point to the text shown there.
  const drills = new Map<number, string>();
  for (const { label, activityId } of points) {
    if (!label) continue;
    // Takes in the points with this activityId wherever they stand. Each labelled point of a drill
    // therefore finds the same run and writes the same entry again, which changes nothing.
    const run = points.filter((point) => point.activityId === activityId);
    // The middle is rounded down: of 4 points it is index 1, of 5 it is index 2, and of a single
    // one index 0.
    const [first, middle, last] = [run[0], run[Math.ceil(run.length / 2) - 1], run.at(-1)];
    // The run holds at least the point at hand, so this only satisfies the types.
    if (!first || !middle || !last) continue;
    const time = TimeUtils.displayDiffAsClock({ start: first.reportTime, end: last.reportTime });
    drills.set(middle.x, `${middle.docTagName} (${time})`);
  }
  // With drills the ticks are exactly the middles, so an exact lookup is enough.
  if (drills.size > 0) return { xTickValues: [...drills.keys()], formatX: (position) => drills.get(position) };
  const times = new Map(points.map(({ x, timeLabelLocal }) => [x, timeLabelLocal]));
  // Tries the exact position first, then the first point at or after it. With points at 0, 5 and
  // 10, position 7 reads the label of 10, and position 12 has none. This counts on points in
  // ascending order of x.
  return { formatX: (position) => times.get(position) ?? nearest(points, position)?.timeLabelLocal };
}

/** Axes ask for round positions, which a long session may have left out. */
const nearest = (points: readonly EfficiencyPoint[], position: number) =>
  points.find(({ x }) => x >= position) ?? undefined;

/**
 * An empty text as y stands for no reading.
 */
type Numbers = readonly { x: number; y: number | string }[];

/**
 * Number('') would be 0 and draw a drop to the ground, so such a point keeps its x and has no y.
 * An undefined color leaves the property out altogether.
 */
const seriesOf = (key: string, color: string | undefined, values: Numbers): ChartSeriesRecord => ({
  key,
  ...(color && { color }),
  type: 'line',
  yAxis: 1,
  values: values.map(({ x, y }) => (y === '' ? { x } : { x, y: Number(y) })),
});

/**
 * Left is blue and right is orange for each muscle, so the sides can be told apart in the same way
 * from chart to chart.
 */
const pair = (muscle: string, left: Numbers, right: Numbers) => [
  seriesOf(`Left ${muscle}`, colors.blue, left),
  seriesOf(`Right ${muscle}`, colors.orange, right),
];

type Frequency = keyof NonNullable<EfficiencyPoint['muscle']['frequency']>;

/**
 * Each point keeps its place on the axis, even where the frequency is missing, so both sides have
 * the same x positions.
 */
const frequencies = (points: readonly EfficiencyPoint[], name: Frequency): Numbers =>
  points.map(({ x, muscle }) => ({ x, y: muscle.frequency?.[name] ?? '' }));

/** One chart: its id, the title of its values, and its lines. */
export type LineChart = readonly [id: string, title: string, lines: ChartSeriesRecord[]];

/** The line charts of each view, from top to bottom. */
export function lineChartsOf(results: FatigueResultsRecord): Record<string, LineChart[]> {
  const { effNumbers } = results;
  // The suffix goes behind the names that pair gives, so "Left Quad" becomes "Left Quad Freq".
  const frequency = (muscle: string, left: Frequency, right: Frequency) =>
    pair(muscle, frequencies(effNumbers, left), frequencies(effNumbers, right)).map((line) => ({
      ...line,
      key: `${line.key} Freq`,
    }));
  // The keys are the names of the views, and each holds its charts as id, title and lines.
  return {
    Efficiency: [
      [
        'player-load-output-graph',
        'External Load',
        [seriesOf('External Load', colors.orange, results.playerLoadIntervalGraphArray)],
      ],
    ],
    'Muscle Usage': [
      [
        'quad-vs-hamstring-graph',
        'Muscle Group Comparison',
        [
          seriesOf('Total Quad', undefined, results.totalQuadIntervalGraphArray),
          seriesOf('Total Hamstring', undefined, results.totalHamstringIntervalGraphArray),
          seriesOf('Total Glute', undefined, results.totalGluteIntervalGraphArray),
        ],
      ],
    ],
    Symmetry: [
      [
        'quad-output-graph',
        'Quad Output',
        pair('Quad', results.leftQuadIntervalGraphArray, results.rightQuadIntervalGraphArray),
      ],
      [
        'hamstring-output-graph',
        'Hamstring Output',
        pair('Hamstring', results.leftHamstringIntervalGraphArray, results.rightHamstringIntervalGraphArray),
      ],
      [
        'glute-output-graph',
        'Glute Output',
        pair('Glute', results.leftGluteIntervalGraphArray, results.rightGluteIntervalGraphArray),
      ],
    ],
    Frequency: [
      ['player-left-quad-frequency-graph', 'Quad Freq', frequency('Quad', 'leftQuadFrequency', 'rightQuadFrequency')],
      [
        'player-ham-frequency-graph',
        'Hamstring Freq',
        frequency('Hamstring', 'leftHamstringFrequency', 'rightHamstringFrequency'),
      ],
      ['player-glute-frequency-graph', 'Glute Freq', frequency('Glute', 'leftGluteFrequency', 'rightGluteFrequency')],
    ],
  };
}
