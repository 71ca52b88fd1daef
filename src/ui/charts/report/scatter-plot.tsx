/*
 * Draws one series as marks on two crossing zero lines, one change across and another upwards. The
 * inputs of the first render are kept, the points are filtered once for both the summary and the
 * drawing, and ChartFrame hands over the room in which they are drawn. Two scales turn values into
 * px, and everything inside the frame, from ticks to label places, is worked out from these
 * scales. What comes later in the markup lies on top: axes, zero lines, lines to moved labels,
 * marks, then texts.
 */
import { Axis } from '@visx/axis';
import { scaleLinear } from '@visx/scale';
import { useState } from 'react';
import { colors } from '../../colors';
import { ChartFrame } from '../core/chart-frame';
import { rangeOver, ticksBetween } from '../core/ranges';
import type { ChartPointRecord, ChartSeriesRecord } from '../core/series';
import { labelsOf } from './scatter-labels';
import './scatter-plot.css';

interface ScatterInputs {
  /**
   * Ends up in the id of the frame, so two charts on one page need different values here.
   */
  chartId?: string | number;
  /** One series. */
  graphData?: readonly ChartSeriesRecord[];
  /**
   * The frame is half as wide again, but at least 300: 200 gives 300, and 240 gives 360.
   */
  width?: number;
  /**
   * The frame is 1.15 times as high, so 200 gives 230.
   */
  height?: number;
  /**
   * Without it no texts are placed, though the summary still names the points.
   */
  showLabels?: boolean;
  /** What the vertical axis spans at least. */
  forceScatterX?: readonly [number, number];
  /** What the horizontal axis spans at least. */
  forceScatterY?: readonly [number, number];
}

/**
 * Stands in for a span that isn't given. It keeps zero among the values from which an axis is
 * made, and leaves something to span when there are no points.
 */
const usualSpan = [-0.5, 0.5] as const;

/**
 * Who got better and who got worse against the team: to the right over the last seven days, upwards over the last three.
 * It draws what it was first given.
 */
export function ScatterPlot(inputs: ScatterInputs) {
  // The state has no setter, so later inputs change nothing until the component is mounted anew,
  // for example under another key.
  const [{ chartId = '', graphData, width = 200, height = 200, showLabels, forceScatterX, forceScatterY }] =
    useState(inputs);
  // Both coordinates must be truthy: a point where one is missing or 0 appears neither in the
  // drawing nor in the summary. A missing label becomes an empty text, which keeps its mark but
  // gets no label.
  const points = (graphData?.[0]?.values ?? []).flatMap(({ x, y, label = '' }) => (x && y ? { x, y, label } : []));
  return (
    <div className="scatter">
      <p className="scatter__above">3 DAYS</p>
      <p>Improved over the last 3 days</p>
      <p>Improved over the last 7 days</p>
      <div className="scatter__plot">
        <ChartFrame
          id={`scatter_${chartId}`}
          height={1.15 * height}
          width={Math.max(usualWidth, 1.5 * width)}
          summary={`Changes over 7 and 3 days: ${points.map(placeOf).join('; ') || 'no data'}`}
        >
          {(room) => {
            // The 40 px at the left hold the tick texts of the vertical axis, which end 6 px
            // before it.
            const x = scaleLinear<number>({
              domain: rangeOver([...(forceScatterY ?? usualSpan), ...points.map((point) => point.x)]),
              range: [40, room.width - 12],
            });
            // The range runs from the larger px to the smaller, because y grows downwards in SVG
            // and higher values belong further up. The 24 px below hold the tick texts, whose
            // baseline is 18 px under the plot.
            const y = scaleLinear<number>({
              domain: rangeOver([...(forceScatterX ?? usualSpan), ...points.map((point) => point.y)]),
              range: [room.height - 24, 10],
            });
            // The edges are read back from the scales, so the margins are written down in one
            // place. The zeros satisfy the type, as both ranges have two entries.
            const [left = 0, right = 0] = x.range();
            // Bottom comes first, as in the range above: a room 230 high gives 206 and 10.
            const [bottom = 0, top = 0] = y.range();
            // Labels are placed by distances in px, so values must be scaled before they go to
            // labelsOf.
            const spots = points.map((point) => ({ x: x(point.x), y: y(point.y), text: point.label }));
            // May hold fewer texts than there are points: one without a label, or without a free
            // place inside these edges, is left out while its mark is still drawn.
            const texts = showLabels ? labelsOf(spots, { left, right, top, bottom, em: room.em }) : [];
            return (
              <>
                <Axis
                  orientation="bottom"
                  top={bottom}
                  scale={x}
                  tickValues={ticksOf(x)}
                  hideAxisLine
                  hideTicks
                  tickComponent={({ x: at, formattedValue }) => (
                    <text x={at} y={18} textAnchor="middle">
                      {formattedValue}
                    </text>
                  )}
                  tickFormat={twoDecimals}
                />
                <Axis
                  orientation="left"
                  left={left}
                  scale={y}
                  tickValues={ticksOf(y)}
                  hideAxisLine
                  hideTicks
                  tickComponent={({ y: at, formattedValue }) => (
                    <text x={-6} y={at} dy="0.35em" textAnchor="end">
                      {formattedValue}
                    </text>
                  )}
                  tickFormat={twoDecimals}
                />
                <path d={`M${left} ${y(0)}H${right}M${x(0)} ${top}V${bottom}`} stroke="var(--ink)" />
                <path
                  className="scatter__lines"
                  d={texts.map(({ x: toX, y: toY, from }) => from && `M${from.x} ${from.y}L${toX} ${toY}`).join('')}
                />
                {points.map((point, index) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a point is its position
                  <g key={index} transform={`translate(${x(point.x)} ${y(point.y)})`}>
                    <Mark isDown={point.y < 0} />
                  </g>
                ))}
                {texts.map(({ text, ...at }, index) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a text is its position
                  <text key={index} className="label" x={at.x} y={at.y} dy="0.35em" textAnchor="middle">
                    {text}
                  </text>
                ))}
              </>
            );
          }}
        </ChartFrame>
      </div>
      <p className="scatter__side">7 DAYS</p>
      <p>Decreased over the last 7 days</p>
      <p>Decreased over the last 3 days</p>
    </div>
  );
}

/** The least at which two captions stand side by side. */
const usualWidth = 300;

/** Who fell over the last three days is a triangle too, for those who don't tell the colours. */
const Mark = ({ isDown }: { isDown: boolean }) =>
  isDown ? <path d="M-5-4H5L0 5z" fill={colors.red} /> : <circle r={4.5} fill={colors.blue} />;

const ticksOf = (scale: ReturnType<typeof scaleLinear<number>>) => {
  // The domain is in values, not px, and ticks must be values for the axis to place them.
  const [from = 0, to = 0] = scale.domain();
  return ticksBetween(from, to, 4);
};

/**
 * Goes through valueOf because an axis may hand over a number or an object that stands for one.
 */
const twoDecimals = (value: { valueOf(): number }) => value.valueOf().toFixed(2);

/**
 * With the label Ann, 0.25 and -0.5 this gives "Ann 0.25, -0.50". Without a label, trim takes away
 * the space in front.
 */
const placeOf = ({ x, y, label }: Required<Pick<ChartPointRecord, 'x' | 'label'>> & { y: number }) =>
  `${label} ${x.toFixed(2)}, ${y.toFixed(2)}`.trim();
