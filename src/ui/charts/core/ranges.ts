import { scaleLinear, scaleTime } from '@visx/scale';

/** From the lowest to the highest of these, and never without room between them. */
export function rangeOver(values: readonly number[]): [number, number] {
  const known = values.filter(Number.isFinite);
  if (known.length === 0) return [0, 1];
  const [lowest, highest] = [Math.min(...known), Math.max(...known)];
  return lowest === highest ? [lowest === 0 ? 0 : lowest - 1, highest + 1] : [lowest, highest];
}

/** Widened to round values, so that an axis stands still while its figures move a little. */
export function roundRange([from, to]: readonly [number, number], count: number): [number, number] {
  const [lowest = from, highest = to] = scaleLinear<number>({ domain: [from, to] })
    .nice(count)
    .domain();
  return [lowest, highest];
}

/** About so many round values. */
export const ticksBetween = (from: number, to: number, count: number): number[] =>
  scaleLinear<number>({ domain: [from, to] }).ticks(count);

/** About so many round times, by the clock of the device. */
export const timesBetween = (from: number, to: number, count: number): number[] =>
  from === to
    ? [from]
    : scaleTime({ domain: [from, to] })
        .ticks(count)
        .map(Number);
