import { memo } from 'react';
import { BarChart, type BarChartInputs } from '../core/bar-chart';

/** A bar by its label and value, or by its position and height. */
interface BarRecord {
  label?: string | number;
  value?: number | null;
  color?: string | undefined;
  x?: number;
  y?: number | null;
}

interface BarViewInputs {
  data: { key: string; values: readonly BarRecord[] };
  width?: number | string;
  height?: number;
  id?: string;
  /** Changes any of the chart's settings: it gets those that are there, and returns what is to be different. */
  chartModifier?: (chart: Readonly<BarChartInputs>) => Partial<BarChartInputs>;
}

/** Bars in a player's tiles and cards. */
export const DiscreteBarChartView = memo(function DiscreteBarChartView(inputs: BarViewInputs) {
  const { data, width = 320, height = 240, id, chartModifier } = inputs;
  const chart: BarChartInputs = {
    id,
    width,
    height,
    name: data.key,
    bars: data.values.map(({ label, value, color, x, y }) => ({
      label: String(label ?? x ?? ''),
      value: value ?? y ?? 0,
      color,
    })),
  };
  return <BarChart {...chart} {...chartModifier?.(chart)} />;
});
