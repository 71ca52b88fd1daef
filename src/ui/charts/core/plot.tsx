import { Axis } from '@visx/axis';
import { scaleBand, scaleLinear } from '@visx/scale';
import type { ReactNode } from 'react';
import type { Room } from './chart-frame';
import { fitting, type Label, shortened, widestOf, widthOf } from './labels';

export interface ValueAxis {
  /** From the lowest to the highest value that has room. */
  range: readonly [number, number];
  ticks: readonly number[];
  text?: (value: number) => string;
  title?: string | undefined;
  /** The colour of the line at zero. */
  zero?: string;
}

export interface PositionAxis {
  /** Where bars stand side by side, or from where to where lines run. */
  places: readonly number[] | { from: number; to: number };
  labels: readonly Label[];
  title?: string | undefined;
  /** Degrees by which names turn that are too long to stand side by side. Dates and times stay flat. */
  turn?: number | undefined;
  /** Without it a chart's labels take no room. */
  isHidden?: boolean;
}

interface PlotInputs {
  room: Room;
  positions: PositionAxis;
  values: ValueAxis;
  /** A second scale, at the right. */
  rightValues?: ValueAxis | undefined;
  /** What stands below the bars, over their labels. */
  figures?: readonly Label[] | undefined;
  /** Free space over the highest value. */
  headroom?: number;
  children: (plot: Placed) => ReactNode;
}

/** Where things are in a plot, in px. */
export interface Placed {
  x: (at: number) => number;
  y: (value: number) => number;
  rightY: (value: number) => number;
  /** How wide a bar is. */
  bar: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Longer texts are names. */
const longestDate = 8;
const longestName = 110;
/** A longer title stands over its axis, not beside the rows below the bars. */
const longestRowTitle = 60;
/** Few bars stay bars in a wide window. */
const widestBar = 64;

/**
 * The part of a chart that all have: scales, a few grey lines, and the rows of figures and labels below. Where it gets
 * narrow the labels give way, never what is drawn.
 */
export function Plot({ room, positions, values, rightValues, figures, headroom = 4, children }: PlotInputs) {
  const { width, height, em } = room;
  const row = Math.round(1.5 * em);
  const isRowTitle = Boolean(figures && values.title && widthOf(values.title, em) < longestRowTitle);
  const rowTitles = [isRowTitle ? values.title : '', positions.isHidden ? '' : positions.title].map(
    (title) => title ?? '',
  );
  const left = marginOf([...ticksOf(values), ...rowTitles], em);
  const right = width - (rightValues ? marginOf(ticksOf(rightValues), em) : 0);

  const { x, bar } = scaleOf(positions.places, left, right);
  const placed = positions.labels.map((label) => ({ ...label, x: x(label.at) }));
  const flat = fitting(placed, width, em);
  const isTurned =
    Boolean(positions.turn) &&
    flat.length < placed.filter(({ text }) => text).length &&
    placed.some(({ text }) => text.length > longestDate);
  const steep = isTurned ? Math.sin((Math.abs(positions.turn ?? 0) * Math.PI) / 180) : 0;
  const longest = isTurned
    ? Math.min(
        longestName,
        widestOf(
          positions.labels.map(({ text }) => text),
          em,
        ),
      )
    : 0;
  const labelRow = positions.isHidden ? 0 : Math.max(row, Math.round(steep * longest + 1.2 * em));

  const titles = [isRowTitle ? undefined : values.title, rightValues?.title];
  const top = headroom + (titles.some(Boolean) ? row : 0) + (ticksOf(values).length > 0 ? em / 3 : 0);
  const bottom = height - labelRow - (figures ? row : 0) - (labelRow || figures ? 4 : 1);
  const y = scaleLinear<number>({ domain: [...values.range], range: [bottom, top] });
  const rightY = scaleLinear<number>({ domain: [...(rightValues?.range ?? values.range)], range: [bottom, top] });
  const figureLine = bottom + 4 + em;
  const labelLine = figureLine + (figures ? row : 0);

  return (
    <>
      <ValueLines axis={values} scale={y} left={left} right={right} />
      {rightValues && <ValueLines axis={rightValues} scale={rightY} left={right} right={right} isRight />}
      {titles[0] && <text y={em}>{titles[0]}</text>}
      {titles[1] && (
        <text x={width} y={em} textAnchor="end">
          {titles[1]}
        </text>
      )}
      {children({ x, y, rightY, bar, left, right, top, bottom })}
      <ZeroLine axis={values} y={y} left={left} right={right} />
      {rowTitles[0] && <text y={figureLine}>{rowTitles[0]}</text>}
      {rowTitles[1] && <text y={labelLine}>{rowTitles[1]}</text>}
      {figures &&
        fitting(
          figures.map((label) => ({ ...label, x: x(label.at) })),
          width,
          em,
        ).map((label) => (
          <text key={label.at} className="chart__value" x={label.x} y={figureLine} textAnchor="middle">
            {label.text}
          </text>
        ))}
      {!positions.isHidden &&
        (isTurned
          ? placed.map((label) => (
              <text
                key={label.at}
                textAnchor={(positions.turn ?? 0) < 0 ? 'end' : 'start'}
                transform={`translate(${label.x} ${labelLine}) rotate(${positions.turn})`}
              >
                {shortened(label.text, longestName, em)}
              </text>
            ))
          : flat.map((label) => (
              <text key={label.at} x={label.x} y={labelLine} textAnchor="middle">
                {label.text}
              </text>
            )))}
    </>
  );
}

/** About so many round values. */
export const ticksBetween = (from: number, to: number, count: number): number[] =>
  scaleLinear<number>({ domain: [from, to] }).ticks(count);

const ticksOf = ({ ticks, text = String }: ValueAxis) => ticks.map(text);

function marginOf(texts: readonly string[], em: number): number {
  const widest = widestOf(texts, em);
  return widest > 0 ? Math.ceil(widest) + 8 : 0;
}

function scaleOf(places: PositionAxis['places'], left: number, right: number): Pick<Placed, 'x' | 'bar'> {
  if ('from' in places) {
    const { from, to } = places;
    // A single point stands in the middle.
    const scale = scaleLinear<number>({ domain: from === to ? [from - 1, to + 1] : [from, to], range: [left, right] });
    return { x: scale, bar: 0 };
  }
  const scale = scaleBand<number>({ domain: [...places], range: [left, right], padding: 0.3 });
  return {
    x: (at) => (scale(at) ?? Number.NaN) + scale.bandwidth() / 2,
    bar: Math.min(widestBar, scale.bandwidth()),
  };
}

interface LinesInputs {
  axis: ValueAxis;
  scale: ReturnType<typeof scaleLinear<number>>;
  left: number;
  right: number;
  isRight?: boolean;
}

const ValueLines = ({ axis: { ticks, text = String }, scale, left, right, isRight }: LinesInputs) => (
  <Axis
    orientation={isRight ? 'right' : 'left'}
    left={left}
    scale={scale}
    tickValues={[...ticks]}
    tickFormat={(value) => text(Number(value))}
    tickLength={left - right}
    tickStroke="var(--line)"
    hideAxisLine
    hideTicks={isRight ?? false}
    tickComponent={({ y, formattedValue }) => (
      <text x={isRight ? 8 : -8} y={y} dy="0.35em" textAnchor={isRight ? 'start' : 'end'}>
        {formattedValue}
      </text>
    )}
  />
);

function ZeroLine({ axis, y, left, right }: Omit<LinesInputs, 'scale'> & { y: (value: number) => number }) {
  const [lowest, highest] = axis.range;
  if (lowest > 0 || highest < 0) return null;
  return <line x1={left} x2={right} y1={y(0)} y2={y(0)} stroke={axis.zero ?? '#000'} shapeRendering="crispEdges" />;
}
