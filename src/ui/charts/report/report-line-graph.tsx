/*
 * Prepares series for LineChart: it fills in missing colours, rounds values and decides where
 * labels stand and what they say. The first series has a special part, since its points give the
 * count of ticks and the fallback labels.
 */
import { colorAt } from '../core/legend';
import { LineChart } from '../core/line-chart';
import { ticksBetween } from '../core/ranges';
import { type ChartSeriesRecord, pointsOf, toneOf } from '../core/series';

interface ReportLineGraphInputs {
  chartId?: string | number;
  /** The points of the first series name the positions. */
  graphData?: readonly ChartSeriesRecord[];
  width?: number | string;
  height?: number;
  doNotRound?: boolean;
  showLegend?: boolean;
  xAxisLabel?: string;
  yAxisLabel?: string;
  rotateLabels?: number;
  /** Which positions have a label. */
  xTickValues?: readonly number[];
  /**
   * Counts only while xTickValues is empty.
   */
  numTicks?: number;
  formatX?: (position: number) => string | undefined;
  /** The least height of the box around the chart. */
  divHeight?: number | string;
}

/** One or more lines over numbered positions. */
export function ReportLineGraph(inputs: ReportLineGraphInputs) {
  const { chartId = '', graphData = [], height = 300, doNotRound, showLegend, xTickValues = [], formatX } = inputs;
  const first = graphData[0]?.values ?? [];
  // An empty first series leaves out the whole chart, even if later ones have points.
  if (first.length === 0) return null;
  // formatX goes first; given ticks are otherwise written as their numbers. Only without both is
  // the position used as an index into the first series, to find its label.
  const labelAt = formatX ?? (xTickValues.length > 0 ? String : (at: number) => first[at]?.label);
  // Without numTicks, 6 points ask for 6 ticks, 9 for 7 and 40 for 4.
  const count = inputs.numTicks ?? (first.length < 10 ? Math.min(first.length, 7) : Math.ceil(first.length / 10));
  return (
    <div style={{ minHeight: inputs.divHeight }}>
      <LineChart
        id={`report_line_graph_${chartId}`}
        width={inputs.width}
        height={height}
        lines={graphData.map(({ key, color, values }, index) => ({
          key,
          color: toneOf(color) ?? colorAt(index),
          points: pointsOf(values).map(({ at, value }) => ({
            at,
            value: value === undefined || doNotRound ? value : Math.round(value),
          })),
        }))}
        values={{ cover: [0], title: inputs.yAxisLabel }}
        positions={{
          title: inputs.xAxisLabel,
          turn: inputs.rotateLabels,
          // Given ticks are used as they are, whatever range is drawn.
          ticks: ([from, to]) => (xTickValues.length > 0 ? xTickValues : ticksBetween(from, to, count)),
          text: labelAt,
        }}
        hasLegend={showLegend}
        tipTitle={(at) => formatX?.(at) ?? first[at]?.label ?? ''}
      />
    </div>
  );
}
