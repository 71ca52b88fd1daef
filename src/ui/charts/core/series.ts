import { colors } from '../../colors';

/** One bar or one point of a line. Callers may add fields of their own. */
export interface ChartPointRecord {
  label?: string;
  /** The height of a bar. */
  value?: number | null;
  color?: string | undefined;
  /** The position: without it the point's index. */
  x?: number;
  /** The height of a line's point. */
  y?: number | null;
}

export interface ChartSeriesRecord<Point extends ChartPointRecord = ChartPointRecord> {
  /** Names the series in legends. */
  key: string;
  color?: string | undefined;
  type?: 'bar' | 'line';
  /** 1 is the left value axis, 2 the right one. */
  yAxis?: 1 | 2;
  values: readonly Point[];
}

/** Callers' plain colours as they are drawn: on a dark ground, as in the system's high contrast, black would be lost. */
const tones: Readonly<Record<string, string>> = { red: colors.red, black: 'var(--ink)', '#000': 'var(--ink)' };

export const toneOf = (color: string | undefined): string | undefined => (color && tones[color]) ?? color;

/** A day's load above this is too much. */
const highLoad = 3000;

export const loadColor = (value: number, color: string = colors.blue): string =>
  value > highLoad ? colors.red : color;

/** How many decimals distances have: yards and metres come whole, miles and kilometres with two. */
export const decimalsOf = (points: readonly { value: number }[]): 0 | 2 =>
  points.every(({ value }) => Number.isInteger(value)) ? 0 : 2;

/** How many points a summary tells one by one. */
const fewPoints = 31;

/** What a run of values says, in words: each of them, or where they go. */
export function summaryOf(name: string, points: readonly { label: string; value: number }[]): string {
  const texts = points.map(({ label, value }) => (label ? `${label}: ${readable(value)}` : readable(value)));
  const said = inWords(name);
  if (points.length <= fewPoints) return `${said}: ${texts.join(', ') || 'no data'}`;
  const values = points.map(({ value }) => value);
  const highest = values.indexOf(Math.max(...values));
  return `${said}: ${points.length} values from ${readable(Math.min(...values))} to ${texts[highest]}, last ${texts.at(-1)}`;
}

/** Many series are named by a key, such as "playerSpeed" or "player-weights". */
const inWords = (name: string): string =>
  /^[a-z]+(-[a-z]+|[A-Z][a-z]+)+$/.test(name) ? name.replace(/-|(?=[A-Z])/g, ' ').toLowerCase() : name;

/** Without the dust of sums and averages. */
export const readable = (value: number): string => String(Number(value.toFixed(2)));

/** The points of a line, or the bars of a combined chart, at their positions. */
export const pointsOf = (values: readonly ChartPointRecord[]) =>
  values.map(({ x, y, value }, index) => ({ at: x ?? index, value: y ?? value ?? undefined }));
