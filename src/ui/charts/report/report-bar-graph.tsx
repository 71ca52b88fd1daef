import { memo, type ReactNode } from 'react';
import { BarChart } from '../core/bar-chart';
import type { Placed } from '../core/layout';
import { type ChartPointRecord, type ChartSeriesRecord, loadColor } from '../core/series';
import { inOrderOfNumbers, labelRule } from './bar-labels';
import { Selection, type Span } from './selection';
import './report-charts.css';

/** What somebody has selected. */
export interface BrushRecord<Point> {
  /** The points whose bars begin within the selection. */
  graphDataFilteredValues: Point[];
  /** The selection, in px of the plot. */
  brushExtent: Span;
  /** The positions of these bars. */
  extentValues: number[];
}

export interface ReportBarGraphInputs<Point extends ChartPointRecord = ChartPointRecord> {
  chartId?: string | number;
  graphData?: ChartSeriesRecord<Point>;
  width?: number | string;
  height?: number;
  /** The bars are a run of days or times: loads above the limit turn red. */
  isTime?: boolean;
  disableAutoColor?: boolean;
  showLabelsInBars?: boolean;
  labelInBarsDecimals?: number;
  /** Without effect: figures are there at once. */
  labelRefreshTimeout?: number;
  xAxisLabel?: string;
  yAxisLabel?: string;
  showXAxis?: boolean;
  showYAxis?: boolean;
  showTooltip?: boolean;
  rotateLabels?: number;
  showAllTicks?: boolean;
  numTicks?: number;
  tickValues?: readonly number[];
  /** Orders the bars by their labels, read as numbers. */
  isDynamicY?: boolean;
  /** Without effect. */
  isDistribution?: boolean;
  includeBrush?: boolean;
  /** The first and the last bar of the selection. Another list selects anew, what somebody drags changes it. */
  extent?: readonly number[] | undefined;
  onBrushParentCallback?(selected: BrushRecord<Point>): void;
  onBarClick?(point: Point): void;
  disabled?: boolean;
}

const none: readonly number[] = [];

/** One series of bars, in which a range can be selected. */
function BarGraph<Point extends ChartPointRecord>(inputs: ReportBarGraphInputs<Point>) {
  const { chartId = '', graphData, height = 150, tickValues = none, disabled = false, showXAxis = true } = inputs;
  const { labelInBarsDecimals = 0, showYAxis = true, onBarClick, onBrushParentCallback } = inputs;
  if (!graphData?.values.length) return null;

  const points = inputs.isDynamicY ? inOrderOfNumbers(graphData.values) : graphData.values;
  const isWarning = inputs.isTime && !inputs.disableAutoColor;
  const figure = (value: number) => value.toFixed(labelInBarsDecimals);

  const select = (span: Span, extentValues: number[]) => {
    if (disabled) return;
    onBrushParentCallback?.({
      graphDataFilteredValues: extentValues.flatMap((index) => points[index] ?? []),
      brushExtent: span,
      extentValues,
    });
  };
  const over = (plot: Placed) => (
    <>
      {inputs.includeBrush && (
        <Selection plot={plot} points={graphData.values} extent={inputs.extent} isDisabled={disabled} onEnd={select} />
      )}
      {onBarClick && !disabled && <BarButtons plot={plot} points={points} onBarClick={onBarClick} />}
    </>
  );
  return (
    <div className={`report-bar-graph-container${disabled ? ' report-bar-graph-container--disabled' : ''}`}>
      <BarChart
        id={`report_bar_graph_${chartId}`}
        name={inputs.yAxisLabel ?? graphData.key}
        width={inputs.width}
        height={height}
        className={inputs.includeBrush ? 'chart--selectable' : undefined}
        isActive={Boolean(onBarClick || inputs.includeBrush)}
        bars={points.map(({ label = '', value, color }) => {
          const own = color ?? graphData.color;
          return { label, value: value ?? 0, color: isWarning ? loadColor(value ?? 0, own) : own };
        })}
        cover={[tickValues[0] ?? 0, tickValues.at(-1) ?? 0]}
        ticks={() => (showYAxis ? tickValues : none)}
        isLabelled={labelRule(points.length, inputs)}
        figure={inputs.showLabelsInBars ? figure : undefined}
        values={{ title: showYAxis ? inputs.yAxisLabel : undefined }}
        positions={{ title: inputs.xAxisLabel, turn: inputs.rotateLabels, isHidden: !showXAxis }}
        hasTips={inputs.showTooltip || inputs.showLabelsInBars}
        over={over}
      />
    </div>
  );
}

/** Draws anew only when an input changes: reports hold many charts. */
export const ReportBarGraph: <Point extends ChartPointRecord>(inputs: ReportBarGraphInputs<Point>) => ReactNode =
  memo(BarGraph);

interface ButtonsInputs<Point> {
  plot: Placed;
  points: readonly Point[];
  onBarClick: (point: Point) => void;
}

/** A bar is tapped anywhere in its column: a low one would be no target. */
function BarButtons<Point extends ChartPointRecord>({ plot, points, onBarClick }: ButtonsInputs<Point>) {
  const column = (plot.right - plot.left) / points.length;
  return points.map((point, index) => (
    // biome-ignore lint/a11y/useSemanticElements: a drawing holds no <button>.
    <rect
      // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its position
      key={index}
      className="chart__button"
      x={plot.x(index) - column / 2}
      y={plot.top}
      width={column}
      height={plot.bottom - plot.top}
      fill="transparent"
      role="button"
      tabIndex={0}
      aria-label={`${point.label ?? ''}: ${point.value ?? 0}`}
      onClick={() => onBarClick(point)}
      onKeyDown={({ key }) => (key === 'Enter' || key === ' ') && onBarClick(point)}
    />
  ));
}
