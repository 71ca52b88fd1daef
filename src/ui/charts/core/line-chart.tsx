import { ChartFrame, type FrameInputs } from './chart-frame';
import type { Label } from './labels';
import type { PositionAxis, ValueAxis } from './layout';
import { Legend, type Named } from './legend';
import { Line, type LinePoint } from './marks';
import { Plot } from './plot';
import { rangeOver, ticksBetween } from './ranges';
import { summaryOf } from './series';
import { TipRows } from './tips';

export interface ChartLine extends Named {
  points: readonly LinePoint[];
}

export interface LineChartInputs extends Omit<FrameInputs, 'summary' | 'children'> {
  lines: readonly ChartLine[];
  /** The axis reaches these values, whatever the lines. */
  cover?: readonly number[];
  /** The axis runs exactly from the one to the other. */
  range?: readonly [number, number] | undefined;
  /** Which values the axis names, of the range that it has. */
  ticks?: (range: readonly [number, number]) => readonly number[];
  /** What stands below, of the positions that the lines have. */
  labels?: (places: readonly [number, number]) => readonly Label[];
  values?: Pick<ValueAxis, 'text' | 'title' | 'zero'>;
  positions?: Pick<PositionAxis, 'title' | 'turn'>;
  hasLegend?: boolean;
  /** Names the position to who points at it, beside each line's value there. */
  tipTitle?: (at: number) => string;
}

const fiveTicks = ([from, to]: readonly [number, number]) => ticksBetween(from, to, 5);

/** Lines over numbered positions or over time. */
export function LineChart(inputs: LineChartInputs) {
  const {
    lines,
    cover = [],
    range,
    ticks = fiveTicks,
    labels,
    values,
    positions,
    hasLegend,
    tipTitle,
    ...frame
  } = inputs;
  const points = lines.flatMap((line) => line.points);
  const reached = range ?? rangeOver([...cover, ...points.map(({ value }) => value ?? Number.NaN)]);
  const places = points.map(({ at }) => at);
  const [from, to] = places.length > 0 ? [Math.min(...places), Math.max(...places)] : [0, 1];
  const text = values?.text ?? String;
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
      <ChartFrame summary={lines.map(lineSummary).join('. ')} {...frame}>
        {(room) => (
          <Plot
            room={room}
            values={{ ...values, range: reached, ticks: ticks(reached) }}
            positions={{
              ...positions,
              places: { from, to },
              labels: labels?.([from, to]) ?? [],
              isHidden: !labels,
            }}
            tip={tipTitle && { places: [...new Set(places)], show }}
          >
            {(plot) =>
              lines.map(({ key, color, points: own }) => <Line key={key} plot={plot} points={own} color={color} />)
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
