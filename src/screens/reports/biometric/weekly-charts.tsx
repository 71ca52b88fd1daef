/*
 * Draws the weekly charts: stacked bars for any set of figures, and paired bars with a ratio line.
 * Both components reshape plain rows into the series that the shared graph components take, and
 * both use the same height and the same source of tones.
 */
import { BiometricBarChartPerEntityGraph } from '../../../ui/charts/report/biometric-bar-chart-per-entity-graph';
import { ReportMultiBarLineGraph } from '../../../ui/charts/report/report-multi-bar-line-graph';
import { seriesTones } from '../../../ui/charts/report/series-tones';
import { Chart } from './motion-charts';

/** How days and weeks compare. */

const height = 160;

/**
 * The key names the series in the graph, and the function reads its value from a row, so rows of
 * any shape can be charted.
 */
export type Figure<Row> = readonly [key: string, of: (row: Row) => number];

interface ColumnsInputs<Row> {
  title: string;
  rows: readonly Row[];
  /** They stand on each other. */
  series: readonly Figure<Row>[];
}

/** A bar for every day or week. */
export function Columns<Row extends { label: string }>({ title, rows, series }: ColumnsInputs<Row>) {
  // A single series gets no tone here: its color is undefined, and the choice is left to the
  // graph.
  const tones = series.length > 1 ? seriesTones(series.length) : [];
  return (
    <Chart title={title}>
      <BiometricBarChartPerEntityGraph
        chartId={`${title} ${rows[0]?.label}`.replace(/\W+/g, '-')}
        height={height}
        biometricsPerEntity={[]}
        formatedGraphData={series.map(([key, of], index) => ({
          key,
          color: tones[index],
          values: rows.map((row) => ({ label: row.label, value: of(row) })),
        }))}
        isStackedChart
        isStacked
        showLabelsInBars
        noForcedRounding
      />
    </Chart>
  );
}

interface RatioPoint {
  label: string;
  acute: number;
  chronic: number;
  ratio: number;
}

/** The recent load beside the usual one, and the first by the second as a line where there was a usual one. */
export function Ratios({ id, of }: { id: string; of: readonly RatioPoint[] }) {
  const [dark, light] = seriesTones(2);
  // Both series carry the dark tone; the light one for the second goes to the graph separately as
  // bar2Color. The index is x, which formatX turns back into a label.
  const bars = (key: 'acute' | 'chronic') => ({
    key,
    type: 'bar' as const,
    yAxis: 1 as const,
    color: dark,
    values: of.map((point, x) => ({ x, label: point.label, y: Math.round(point[key]) })),
  });
  // A ratio of 0 or NaN is passed as null, so it does not count as a value on the line. The line
  // has the second axis, as loads are far larger than a ratio.
  return (
    <ReportMultiBarLineGraph
      chartId={`ratio_${id}`}
      height={height}
      bar1={bars('acute')}
      bar2={bars('chronic')}
      bar2Color={light}
      line1={{
        key: 'ratio',
        type: 'line',
        yAxis: 2,
        color: '#000',
        values: of.map(({ ratio }, x) => ({ x, y: ratio || null })),
      }}
      lineYDomain={ratioRange}
      formatX={(at) => of[at]?.label}
      showLabelsInBars
    />
  );
}

/**
 * Fixed, so that the height of the line can be compared from one chart to the next.
 */
const ratioRange = [0, 2] as const;
