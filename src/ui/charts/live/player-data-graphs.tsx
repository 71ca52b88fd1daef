/*
 * Turns a player's series into the inputs of the general line and bar charts. The graphs for speed
 * and acceleration have two forms: details place entries by index and end the scale at the
 * player's best, while the live form keeps the positions it is given and reads them as times. What
 * differs between graphs goes through a chart modifier, which sets ticks, ranges and labels on top
 * of what the general chart has prepared.
 */
import { saidTime } from '../../../platform/time/said-time';
import { headCoachZone } from '../../zones';
import type { LineChartInputs, Span } from '../core/line-chart';
import { ticksBetween } from '../core/ranges';
import type { ChartPointRecord, ChartSeriesRecord } from '../core/series';
import { DiscreteBarChartView } from '../player/discrete-bar-chart-view';
import { LineChartGraph } from '../player/line-chart-graph';

/**
 * A player's movement as small graphs: live, by the time of each sample in milliseconds, or, in a player's details, entry
 * by entry over a period.
 */

interface GraphInputs {
  graphData?: readonly ChartSeriesRecord[];
  isPlayerDetail?: boolean;
}

const size = { width: '100%', height: 86 } as const;

/**
 * 7.26 becomes 72.6, then 73, then 7.3.
 */
const oneDecimal = (value: number) => Math.round(10 * value) / 10;

/** A few labels on each scale. */
const ticks =
  (positions: number, values: number, cover: readonly number[] = []) =>
  ({ positions: before }: Readonly<LineChartInputs>): Partial<LineChartInputs> => ({
    positions: before && positions > 0 ? { ...before, ticks: (span) => ticksBetween(...span, positions) } : undefined,
    values: { cover, ticks: (span) => ticksBetween(...span, values) },
    isLive: true,
  });

/**
 * Just two labels, at the lowest and the highest value of the scale.
 */
const ends = ([from, to]: Span) => [from, to];

/** Entries at their position. The scale ends with the player's best, where that is known. */
function Details({ graphData = [], most }: GraphInputs & { most: number | undefined }) {
  // Both defaults are needed: one for an empty list of series, the other for a series without
  // values. The labels below come from the first series, whichever series are drawn.
  const [{ values = [] } = { values: [] }] = graphData;
  // The index replaces any position a point had, because the label is looked up by that same
  // index. A missing height becomes 0.
  const data = graphData.map((series) => ({
    ...series,
    values: series.values.map((point, x) => ({ ...point, x, y: oneDecimal(Number(point.y ?? 0)) })),
  }));
  return (
    <LineChartGraph
      {...size}
      data={data}
      // Between two entries there is no text.
      xAxisFormat={(at) => values[at]?.label}
      chartModifier={() => ({
        values: {
          range: most ? [0, most] : undefined,
          ticks: ends,
          // The end of the scale is the best as it was passed in, not yet rounded, so it is
          // rounded here: 7.264 reads 7.3.
          text: (value) => String(oneDecimal(value)),
        },
      })}
    />
  );
}

export function LivePlayerDataPlayerSpeedGraph(inputs: GraphInputs & { maxSpeedData?: number }) {
  const { graphData = [], isPlayerDetail, maxSpeedData } = inputs;
  if (isPlayerDetail) return <Details graphData={graphData} most={maxSpeedData} />;
  // The axis covers 0 to 20 whatever the speeds, so slow movement looks slow. About one time and
  // three speeds are labelled.
  return (
    <LineChartGraph
      {...size}
      data={graphData}
      xAxisFormat={(at) => saidTime(at, 'mm:ss', headCoachZone())}
      chartModifier={ticks(1, 3, [0, 20])}
    />
  );
}

export function LivePlayerDataPlayerAccelerationGraph(inputs: GraphInputs & { topAccelerationData?: number }) {
  const { graphData = [], isPlayerDetail, topAccelerationData } = inputs;
  if (isPlayerDetail) return <Details graphData={graphData} most={topAccelerationData} />;
  // Without values to cover, unlike speed, and with about four times below.
  return (
    <LineChartGraph
      {...size}
      data={graphData}
      xAxisFormat={(at) => saidTime(at, 'mm:ss', headCoachZone())}
      chartModifier={ticks(4, 3)}
    />
  );
}

/**
 * Asking for 0 positions leaves the position axis undefined, so no times are formatted here.
 */
export const LivePlayerDataPlayerDecelerationGraph = ({ graphData = [] }: GraphInputs) => (
  <LineChartGraph {...size} data={graphData} chartModifier={ticks(0, 3)} />
);

interface JumpInputs extends GraphInputs {
  height?: number;
}

/** One bar a jump. In a player's details every third has its label. */
export function LivePlayerDataPlayerJumpHeightGraph(inputs: JumpInputs) {
  const { graphData = [], isPlayerDetail, height = size.height } = inputs;
  // Only the first series is drawn. An empty list still gives a key and no bars.
  const [{ key = 'jumps', values = [] as readonly ChartPointRecord[] } = {}] = graphData;
  // Details label the bars at index 0, 3, 6 and so on, and cover 1 to 10. The live form hides the
  // positions and asks for about two values.
  return (
    <DiscreteBarChartView
      data={{ key, values }}
      width={size.width}
      height={height}
      chartModifier={() =>
        isPlayerDetail
          ? { cover: [1, 10], isLabelled: (index) => index % 3 === 0, ticks: (span) => ticksBetween(...span, 4) }
          : { positions: { isHidden: true }, ticks: (span) => ticksBetween(...span, 2) }
      }
    />
  );
}
