import { ChartFrame, type FrameInputs } from './chart-frame';
import type { PositionAxis, ValueAxis } from './layout';
import { Legend, type Named } from './legend';
import { Line, type LinePoint } from './marks';
import { Plot } from './plot';
import { rangeOver, roundRange, ticksBetween } from './ranges';
import { readable, summaryOf } from './series';
import { TipRows } from './tips';

interface ChartLine extends Named {
  points: readonly LinePoint[];
}

export type Span = readonly [from: number, to: number];

interface LineValues extends Pick<ValueAxis, 'text' | 'title'> {
  /** The axis reaches these values, whatever the lines. */
  cover?: readonly number[];
  /** The axis runs exactly from the one to the other. */
  range?: Span | undefined;
  /** Which values the axis names, of the range that it has. */
  ticks?: (range: Span) => readonly number[];
}

interface LinePositions extends Pick<PositionAxis, 'title' | 'turn'> {
  /** Which positions have a label, of those that the lines have. */
  ticks: (places: Span) => readonly number[];
  text: (at: number) => string | undefined;
}

export interface LineChartInputs extends Omit<FrameInputs, 'summary' | 'children'> {
  lines: readonly ChartLine[];
  values?: LineValues | undefined;
  /** Without it nothing stands below the chart. */
  positions?: LinePositions | undefined;
  hasLegend?: boolean | undefined;
  /** Names the position to who points at it, beside each line's value there. */
  tipTitle?: (at: number) => string;
  /** The lines change many times a second. */
  isLive?: boolean;
  /** In place of each line's values in short. */
  summary?: string;
}

const fiveTicks = ([from, to]: Span) => ticksBetween(from, to, 5);

/** Lines over numbered positions or over time. */
export function LineChart({ lines, values = {}, positions, hasLegend, tipTitle, isLive, ...frame }: LineChartInputs) {
  const points = lines.flatMap((line) => line.points);
  const { cover = [], ticks = fiveTicks, text = readable } = values;
  const reached = rangeOver([...cover, ...points.map(({ value }) => value ?? Number.NaN)]);
  const range = values.range ?? roundRange(reached, 5);
  const places = points.map(({ at }) => at);
  const span: Span = places.length > 0 ? [Math.min(...places), Math.max(...places)] : [0, 1];
  const labels = positions?.ticks(span).map((at) => ({ at, text: positions.text(at) ?? '' })) ?? [];
  const show = (at: number) => {
    const rows = lines.flatMap(({ key, points: own }) => {
      const value = own.find((point) => point.at === at)?.value;
      return value === undefined ? [] : [[key, text(value)] as const];
    });
    return rows.length > 0 && <TipRows title={tipTitle?.(at) ?? ''} rows={rows} />;
  };
  return (
    <>
      {hasLegend && <Legend of={lines} />}
      <ChartFrame {...frame} summary={frame.summary ?? lines.map(lineSummary).join('. ')}>
        {(room) => (
          <Plot
            room={room}
            values={{ ...values, text, range, ticks: ticks(range) }}
            positions={{ ...positions, places: { from: span[0], to: span[1] }, labels, isHidden: !positions }}
            tip={tipTitle && { places: [...new Set(places)], show }}
            isEmpty={!isLive && points.every(({ value }) => value === undefined)}
          >
            {(plot) =>
              lines.map(({ color, points: own, isDashed }, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
                <Line key={index} plot={plot} points={own} color={color} isLive={isLive} isDashed={isDashed} />
              ))
            }
          </Plot>
        )}
      </ChartFrame>
    </>
  );
}

const lineSummary = ({ key, points }: ChartLine) =>
  summaryOf(
    key,
    points.flatMap(({ value }) => (value === undefined ? [] : { label: '', value })),
  );
