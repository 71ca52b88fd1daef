import { type PointerEvent, type ReactNode, useId, useRef } from 'react';
import { colors } from '../../colors';
import { ChartFrame } from '../core/chart-frame';
import { colorAt, Legend } from '../core/legend';
import { Bars, Line } from '../core/marks';
import { Plot } from '../core/plot';
import { ticksBetween } from '../core/ranges';
import { type ChartPointRecord, type ChartSeriesRecord, pointsOf, readable, summaryOf, toneOf } from '../core/series';
import { TipRows } from '../core/tips';
import './report-charts.css';

/** What a pointer moves over. */
export interface ChartPointer {
  /** An empty box that lies over the chart, for the host to fill. */
  tooltip: HTMLElement | null;
  coordinates: [x: number, y: number];
  graphs: readonly ChartSeriesRecord[];
}

interface MultiGraphInputs<Point extends ChartPointRecord> {
  bar1?: ChartSeriesRecord<Point> | undefined;
  bar2?: ChartSeriesRecord<Point> | undefined;
  line1?: ChartSeriesRecord | undefined;
  line2?: ChartSeriesRecord | undefined;
  line3?: ChartSeriesRecord | undefined;
  chartId?: string | number;
  width?: number | string;
  height?: number | string;
  /** The least height of the box around the chart. */
  divHeight?: number | string;
  formatX?: (position: number) => string | undefined;
  xTickValues?: readonly number[];
  rotateLabels?: number;
  numTicks?: number;
  isMobile?: boolean;
  yDomain1?: readonly [number, number];
  yDomainDecimals?: number;
  lineYDomain?: readonly [number, number];
  y1AxisLabel?: string;
  /** Without effect: labels stand under the middle of their bars. */
  adjustBars?: boolean;
  /** Without effect, for the same reason. */
  moveLabelMidBar?: boolean;
  /** What is told of a bar that somebody points at. Its names are text, never markup. */
  tooltipFunction?: (hovered: { data: Point }) => ReactNode;
  onMouseMove?: (pointer: ChartPointer) => void;
  showLabelsInBars?: boolean;
  labelInBarsDecimals?: number;
}

/** Up to two bars a place under up to three lines, on two value axes. */
export function ReportMultiBarLineGraph<Point extends ChartPointRecord>(inputs: MultiGraphInputs<Point>) {
  const { bar1, bar2, line1, line2, line3, formatX, xTickValues, labelInBarsDecimals = 0 } = inputs;
  const ownId = useId();
  const { chartId = ownId } = inputs;
  const tooltip = useRef<HTMLDivElement>(null);
  if (!bar1) return null;

  const bars = [bar1, bar2].flatMap((series, index) =>
    series ? { ...drawn(series), color: index === 0 ? (toneOf(series.color) ?? colors.blue) : colors.red } : [],
  );
  const lines = [line1, line2, line3].flatMap((series, index) =>
    series ? { ...drawn(series), color: toneOf(series.color) ?? colorAt(index + 1) } : [],
  );
  const all = [...bars, ...lines];
  const places = [...new Set(all.flatMap(({ points }) => points.map(({ at }) => at)))].sort((a, b) => a - b);

  /** From zero to the highest value of an axis. */
  const rangeOf = (isRight: boolean): [number, number] => {
    const values = all.flatMap((series) =>
      series.isRight === isRight ? series.points.map(({ value }) => value ?? 0) : [],
    );
    const most = Math.max(0, ...values);
    const top = inputs.yDomainDecimals === undefined || isRight ? most : Number(most.toFixed(inputs.yDomainDecimals));
    return [0, Math.max(top, most) || 1];
  };
  const left = inputs.yDomain1 ?? rangeOf(false);
  const right = inputs.lineYDomain ?? rangeOf(true);
  const ticks = ([from, to]: readonly [number, number]) => ticksBetween(from, to, 4);

  const labelled = xTickValues?.length ? xTickValues : thinned(places, inputs.numTicks);
  const figure = (value: number) => value.toFixed(labelInBarsDecimals);
  const show = (at: number) => {
    const data = [bar1, bar2].flatMap(
      (series) => series?.values.filter(({ x }, index) => (x ?? index) === at) ?? [],
    )[0];
    if (inputs.tooltipFunction) return data && inputs.tooltipFunction({ data });
    const rows = all.flatMap(({ key, points }) => {
      const value = points.find((point) => point.at === at)?.value;
      return value === undefined ? [] : [[key, readable(value)] as const];
    });
    return <TipRows title={formatX?.(at) ?? ''} rows={rows} />;
  };
  const move = ({ currentTarget, clientX, clientY }: PointerEvent) => {
    const box = currentTarget.getBoundingClientRect();
    const graphs = [bar1, bar2, line1, line2, line3].filter((series) => series !== undefined);
    inputs.onMouseMove?.({ tooltip: tooltip.current, coordinates: [clientX - box.left, clientY - box.top], graphs });
  };
  return (
    <div
      className={`report_multigraph_${chartId} report-multi-graph-container`}
      style={{ minHeight: inputs.divHeight }}
      onPointerMove={inputs.onMouseMove && move}
    >
      <Legend of={all} />
      <ChartFrame
        id={`report_bar_graph_${chartId}`}
        width={inputs.width}
        height={pixelsOf(inputs.height)}
        summary={all
          .map(({ key, points }) =>
            summaryOf(
              key,
              points.map(({ at, value }) => ({ label: formatX?.(at) ?? '', value: value ?? 0 })),
            ),
          )
          .join('. ')}
      >
        {(room) => (
          <Plot
            room={room}
            values={{ range: left, ticks: ticks(left), title: inputs.y1AxisLabel, text: readable, zero: '#00f' }}
            rightValues={
              all.some(({ isRight }) => isRight) ? { range: right, ticks: ticks(right), text: readable } : undefined
            }
            positions={{
              places,
              labels: labelled.map((at) => ({ at, text: formatX?.(at) ?? '' })),
              turn: inputs.rotateLabels,
            }}
            figures={
              inputs.showLabelsInBars
                ? bars.map(({ points, color }) => ({
                    color: bars.length > 1 ? color : undefined,
                    labels: points.flatMap(({ at, value }) => (value ? { at, text: figure(value) } : [])),
                  }))
                : undefined
            }
            tip={{ places, show }}
          >
            {(plot) => (
              <>
                {bars.map(({ points, color, isRight }, index) => (
                  <Bars
                    // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
                    key={index}
                    plot={plot}
                    share={[index, bars.length]}
                    isRight={isRight}
                    bars={points.map(({ at, value, color: own }) => ({ at, value: value ?? 0, color: own ?? color }))}
                  />
                ))}
                {lines.map(({ points, color, isRight }, index) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
                  <Line key={index} plot={plot} points={points} color={color} isRight={isRight} />
                ))}
              </>
            )}
          </Plot>
        )}
      </ChartFrame>
      <div ref={tooltip} id={`tooltip_${chartId}`} className="report-multi-graph__tooltip" />
    </div>
  );
}

const drawn = ({ key, values, yAxis }: ChartSeriesRecord) => ({
  key,
  isRight: yAxis === 2,
  points: pointsOf(values).map((point, index) => ({ ...point, color: toneOf(values[index]?.color) })),
});

/** About so many of the places. */
const thinned = (places: readonly number[], count = places.length) =>
  places.filter((_, index) => index % Math.max(1, places.length / count) < 1);

const usualHeight = 300;

/** Heights come as numbers or as texts such as "300px". */
const pixelsOf = (height: number | string | undefined) => Number.parseFloat(String(height)) || usualHeight;
