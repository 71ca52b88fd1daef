/*
 * Draws what surrounds the marks of a chart: lines with their values, titles, the line at zero and
 * the rows of text below. The layout is worked out once for each drawing, and the same placed plot
 * goes to these lines and to the marks, which come from a function, so both stand on the same
 * scales. SVG paints in order, so the value lines lie behind the marks and the zero line lies over
 * them. With a tip the marks are wrapped in the element that follows the pointer, without one they
 * are drawn directly.
 */
import { Axis } from '@visx/axis';
import type { ReactNode } from 'react';
import { type LayoutInputs, layoutOf, type Placed, type ValueAxis } from './layout';
import { type Tip, Tips } from './tips';

interface PlotInputs extends LayoutInputs {
  /** What is told of a place that somebody points at. */
  tip?: Tip | undefined;
  /** There is nothing to draw, which is said in its place: lines around nothing look like a fault. */
  isEmpty?: boolean;
  children: (plot: Placed) => ReactNode;
}

/** What all charts have: a few grey lines with their values, and the rows of figures and labels below. */
export function Plot({ tip, isEmpty, children, ...inputs }: PlotInputs) {
  // The tip, the emptiness and the marks are split off above, so the layout depends on the
  // remaining inputs alone.
  const { plot, ticks, titles, figures, names, turn } = layoutOf(inputs);
  const { values, rightValues, room } = inputs;
  return (
    <>
      <ValueLines axis={values} ticks={ticks.left} scale={plot.y} plot={plot} />
      {rightValues && <ValueLines axis={rightValues} ticks={ticks.right} scale={plot.rightY} plot={plot} isRight />}
      {titles.left && <text y={room.em}>{titles.left}</text>}
      {titles.right && (
        <text x={room.width} y={room.em} textAnchor="end">
          {titles.right}
        </text>
      )}
      {tip ? (
        <Tips plot={plot} tip={tip}>
          {children(plot)}
        </Tips>
      ) : (
        children(plot)
      )}
      {!isEmpty && <ZeroLine axis={values} plot={plot} />}
      {isEmpty && (
        <text
          className="chart__empty"
          x={(plot.left + plot.right) / 2}
          y={(plot.top + plot.bottom) / 2}
          dy="0.35em"
          textAnchor="middle"
        >
          No data
        </text>
      )}
      {figures.map(({ line, title, labels, color }) => (
        <g key={line} transform={`translate(0 ${line})`}>
          {title && <text>{title}</text>}
          {color && labels.length > 0 && <rect x={plot.left - 18} y={-9} width={10} height={10} rx={2} fill={color} />}
          {labels.map(({ at, x, text }) => (
            <text key={at} className="chart__value" x={x} textAnchor="middle">
              {text}
            </text>
          ))}
        </g>
      ))}
      <g transform={`translate(0 ${names.line})`}>
        {names.title && <text>{names.title}</text>}
        {names.labels.map(({ at, x, text }) => (
          <text
            key={at}
            textAnchor={turn ? 'end' : 'middle'}
            transform={`translate(${x})${turn ? ` rotate(${turn})` : ''}`}
          >
            {text.split('\n').map((line, index) => (
              <tspan key={line} x={0} dy={index && '1.2em'}>
                {line}
              </tspan>
            ))}
          </text>
        ))}
      </g>
    </>
  );
}

interface LinesInputs {
  axis: ValueAxis;
  ticks: readonly number[];
  /**
   * Passed beside the plot because the plot holds two value scales, and the ticks must be placed
   * by the one they were made for.
   */
  scale: Placed['y'];
  plot: Placed;
  isRight?: boolean;
}

/**
 * The tick length is negative on purpose, which turns the ticks inwards: with the plot from 40 to
 * 340 it is -300, and each tick of the left axis runs across to 340. The right axis hides its
 * ticks, as a second set of lines at other heights would cross the first. The labels set their own
 * x, 8 px outside the plot, because a tick's own end lies at the far side.
 */
const ValueLines = ({ axis: { text = String }, ticks, scale, plot: { left, right }, isRight }: LinesInputs) => (
  <Axis
    orientation={isRight ? 'right' : 'left'}
    left={isRight ? right : left}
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

function ZeroLine({ axis, plot: { left, right, y } }: Pick<LinesInputs, 'axis' | 'plot'>) {
  const [lowest, highest] = axis.range;
  // A range of 5 to 20 has no zero, and the line would fall outside the plot. A range of 0 to 20
  // still gets it, at its edge.
  if (lowest > 0 || highest < 0) return null;
  return <line x1={left} x2={right} y1={y(0)} y2={y(0)} stroke="var(--ink)" shapeRendering="crispEdges" />;
}
