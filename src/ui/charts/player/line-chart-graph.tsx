import { colorAt } from '../core/legend';
import { LineChart, type LineChartInputs } from '../core/line-chart';
import { ticksBetween } from '../core/ranges';
import { type ChartSeriesRecord, pointsOf, toneOf } from '../core/series';

interface LineGraphInputs {
  data: readonly ChartSeriesRecord[];
  width?: number | string;
  height?: number;
  id?: string;
  /** Writes the labels of positions. */
  xAxisFormat?: (at: number) => string | undefined;
  /** Changes any of the chart's settings: it gets those that are there, and returns what is to be different. */
  chartModifier?: (chart: Readonly<LineChartInputs>) => Partial<LineChartInputs>;
}

/** Lines in a player's tiles and cards. New data are drawn at once, without animation. */
export function LineChartGraph({ data, width = 320, height = 240, id, xAxisFormat, chartModifier }: LineGraphInputs) {
  const chart: LineChartInputs = {
    id,
    width,
    height,
    lines: data.map(({ key, color, values }, index) => ({
      key,
      color: toneOf(color) ?? colorAt(index),
      points: pointsOf(values),
    })),
    positions: { ticks: ([from, to]) => ticksBetween(from, to, 5), text: xAxisFormat ?? String },
  };
  return <LineChart {...chart} {...chartModifier?.(chart)} />;
}
