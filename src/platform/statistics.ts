/** The few statistics that the analyses need, on plain lists of numbers. */

/** Deviations below this are rounding, not spread. */
const noSpread = 1e-9;

export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

/** The mean of the values that are there; 0 without any. */
export function mean(values: readonly (number | undefined)[]): number {
  const present = values.filter((value): value is number => value !== undefined);
  return present.length > 0 ? sum(present) / present.length : 0;
}

/** The same, but not a number without any. */
export const meanIfAny = (values: readonly number[]): number => sum(values) / values.length;

/** A sum with the number of its values, so that averages can be taken together. */
export interface Total {
  total: number;
  count: number;
}

/** The mean of all the values behind the sums; not a number without any. */
export const averageOf = (totals: readonly Total[]): number =>
  sum(totals.map(({ total }) => total)) / sum(totals.map(({ count }) => count));

/** Of all the values there are, not of a sample. What only rounding makes differ counts as equal. */
export function standardDeviation(values: readonly number[]): number {
  const middle = mean(values);
  const deviation = Math.sqrt(mean(values.map((value) => (value - middle) ** 2)));
  return deviation < noSpread ? 0 : deviation;
}

/** How far the value lies from the mean of all, in standard deviations; 0 where they are equal. */
export function zScore(value: number, values: readonly number[]): number {
  const deviation = standardDeviation(values);
  return deviation === 0 ? 0 : (value - mean(values)) / deviation;
}

export const zScoreOfLast = (values: readonly number[]): number => zScore(values.at(-1) ?? 0, values);

/** From -1 to 1; not a number where one of the series is constant or has a single value. */
export function correlation(a: readonly number[], b: readonly number[]): number {
  const [meanA, meanB] = [mean(a), mean(b)];
  const product = (first: readonly number[], second: readonly number[], middles: readonly [number, number]) =>
    sum(first.map((value, index) => (value - middles[0]) * ((second[index] ?? Number.NaN) - middles[1])));
  const [spreadA, spreadB] = [product(a, a, [meanA, meanA]), product(b, b, [meanB, meanB])];
  if (spreadA < noSpread || spreadB < noSpread) return Number.NaN;
  return product(a, b, [meanA, meanB]) / Math.sqrt(spreadA * spreadB);
}

interface Point {
  x: number;
  y: number;
}

/** The straight line that lies closest to the points, as a function. A single point gives a level line. */
export function lineThrough(points: readonly Point[]): (x: number) => number {
  const [meanX, meanY] = [mean(points.map(({ x }) => x)), mean(points.map(({ y }) => y))];
  const spread = sum(points.map(({ x }) => (x - meanX) ** 2));
  const common = sum(points.map(({ x, y }) => (x - meanX) * (y - meanY)));
  const slope = spread < noSpread ? 0 : common / spread;
  return (x) => meanY + slope * (x - meanX);
}

/** To so many decimals of the number as it is written, halves upward: 2.675 gives 2.68. */
export function rounded(value: number, decimals = 0): number {
  const factor = 10 ** decimals;
  return Math.round(Number((value * factor).toPrecision(15))) / factor;
}
