import { colors } from '../../colors';
import { colorAt } from '../core/legend';
import { type ChartPointRecord, type ChartSeriesRecord, pointsOf, toneOf } from '../core/series';

export interface CombinedInputs<Point extends ChartPointRecord> {
  bar1?: ChartSeriesRecord<Point> | undefined;
  bar2?: ChartSeriesRecord<Point> | undefined;
  /** In place of red, which a grey printer doesn't tell from the first bar's blue. */
  bar2Color?: string | undefined;
  line1?: ChartSeriesRecord | undefined;
  line2?: ChartSeriesRecord | undefined;
  line3?: ChartSeriesRecord | undefined;
  /** What the left value axis spans. */
  yDomain1?: readonly [number, number];
  /** Rounds the top of the left value axis. */
  yDomainDecimals?: number;
  /** What the right value axis spans. */
  lineYDomain?: readonly [number, number];
}

type Range = readonly [number, number];

/** One series as it is drawn. */
export interface DrawnSeries {
  key: string;
  color: string;
  isRight: boolean;
  points: { at: number; value: number | undefined; color: string }[];
}

/** Bars and lines with their colours and places, and the ranges of both value axes, which begin at zero. */
export function combinedSeries<Point extends ChartPointRecord>(inputs: CombinedInputs<Point>) {
  const { bar1, bar2, line1, line2, line3, yDomainDecimals } = inputs;
  const bars = [
    ...(bar1 ? [drawn(bar1, toneOf(bar1.color) ?? colors.blue)] : []),
    ...(bar2 ? [drawn(bar2, inputs.bar2Color ?? colors.red)] : []),
  ];
  const lines = [line1, line2, line3].flatMap((line, index) =>
    line ? drawn(line, toneOf(line.color) ?? colorAt(index + 1)) : [],
  );
  const all = [...bars, ...lines];
  const places = [...new Set(all.flatMap(({ points }) => points.map(({ at }) => at)))].sort((a, b) => a - b);
  const most = (isRight: boolean) =>
    Math.max(0, ...all.flatMap((one) => (one.isRight === isRight ? one.points.map(({ value }) => value ?? 0) : [])));
  const top = yDomainDecimals === undefined ? most(false) : roundedUp(most(false), yDomainDecimals);
  const left: Range = inputs.yDomain1 ?? [0, top || 1];
  const right: Range = inputs.lineYDomain ?? [0, most(true) || 1];
  return { bars, lines, all, places, left, right };
}

function drawn({ key, values, yAxis }: ChartSeriesRecord, color: string): DrawnSeries {
  const points = pointsOf(values).map((point, index) => ({ ...point, color: toneOf(values[index]?.color) ?? color }));
  return { key, color, isRight: yAxis === 2, points };
}

/** So that the highest bar has room. */
const roundedUp = (value: number, decimals: number) => Math.ceil(value * 10 ** decimals) / 10 ** decimals;
