import { scaleLinear } from '@visx/scale';

/** From the lowest to the highest of these, and never without room between them. */
export function rangeOver(values: readonly number[]): [number, number] {
  const known = values.filter(Number.isFinite);
  if (known.length === 0) return [0, 1];
  const [lowest, highest] = [Math.min(...known), Math.max(...known)];
  return lowest === highest ? [lowest === 0 ? 0 : lowest - 1, highest + 1] : [lowest, highest];
}

/** About so many round values. */
export const ticksBetween = (from: number, to: number, count: number): number[] =>
  scaleLinear<number>({ domain: [from, to] }).ticks(count);
