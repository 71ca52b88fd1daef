import { type PointerEvent, type ReactNode, useId, useRef } from 'react';
import { ChartFrame } from '../core/chart-frame';
import { Legend } from '../core/legend';
import { Bars, Line } from '../core/marks';
import { Plot } from '../core/plot';
import { ticksBetween } from '../core/ranges';
import { type ChartPointRecord, type ChartSeriesRecord, readable, summaryOf } from '../core/series';
import { TipRows } from '../core/tips';
import { type CombinedInputs, combinedSeries, type DrawnSeries } from './combined-series';
import './report-charts.css';

/** What a pointer moves over. */
interface ChartPointer {
  /** An empty box that lies over the chart, for the host to fill. */
  tooltip: HTMLElement | null;
  coordinates: [x: number, y: number];
  graphs: readonly ChartSeriesRecord[];
}

interface MultiGraphInputs<Point extends ChartPointRecord> extends CombinedInputs<Point> {
  chartId?: string | number;
  width?: number | string;
  height?: number | string;
  /** The least height of the box around the chart. */
  divHeight?: number | string;
  formatX?: (position: number) => string | undefined;
  xTickValues?: readonly number[];
  rotateLabels?: number;
  numTicks?: number;
  /** Without effect: a chart sees by itself how much room it has. */
  isMobile?: boolean;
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

  const { bars, lines, all, places, left, right } = combinedSeries(inputs);
  const labelAt = (at: number) => formatX?.(at) ?? '';
  const labelled = xTickValues?.length ? xTickValues : thinned(places, inputs.numTicks);
  const figure = (value: number) => value.toFixed(labelInBarsDecimals);

  const show = (at: number) => {
    if (!inputs.tooltipFunction) return <TipRows title={labelAt(at)} rows={rowsAt(all, at)} />;
    const isThere = ({ x }: Point, index: number) => (x ?? index) === at;
    const data = bar1.values.find(isThere) ?? bar2?.values.find(isThere);
    return data && inputs.tooltipFunction({ data });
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
        summary={all.map((series) => inWords(series, labelAt)).join('. ')}
      >
        {(room) => (
          <Plot
            room={room}
            isEmpty={places.length === 0}
            values={{
              range: left,
              ticks: ticksBetween(...left, 4),
              title: inputs.y1AxisLabel,
              text: readable,
            }}
            rightValues={
              all.some(({ isRight }) => isRight)
                ? { range: right, ticks: ticksBetween(...right, 4), text: readable }
                : undefined
            }
            positions={{
              places,
              labels: labelled.map((at) => ({ at, text: labelAt(at) })),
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
                {bars.map(({ points, isRight }, index) => (
                  <Bars
                    // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
                    key={index}
                    plot={plot}
                    share={[index, bars.length]}
                    isRight={isRight}
                    bars={points.map((point) => ({ ...point, value: point.value ?? 0 }))}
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

const rowsAt = (all: readonly DrawnSeries[], at: number) =>
  all.flatMap(({ key, points }) => {
    const value = points.find((point) => point.at === at)?.value;
    return value === undefined ? [] : [[key, readable(value)] as const];
  });

const inWords = ({ key, points }: DrawnSeries, labelAt: (at: number) => string) =>
  summaryOf(
    key,
    points.map(({ at, value }) => ({ label: labelAt(at), value: value ?? 0 })),
  );

/** About so many of the places. */
const thinned = (places: readonly number[], count = places.length) =>
  places.filter((_, index) => index % Math.max(1, places.length / count) < 1);

const usualHeight = 300;

/** Heights come as numbers or as texts such as "300px". */
const pixelsOf = (height: number | string | undefined) => Number.parseFloat(String(height)) || usualHeight;
