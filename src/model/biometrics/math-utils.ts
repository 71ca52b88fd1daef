export const MathUtils = {
  /** The p-quantile, p from 0 to 1, between the two nearest values; 0 without values. It puts the list in order. */
  percentile(values: number[], p: number): number {
    if (typeof p !== 'number') throw new TypeError('p must be a number');
    values.sort((a, b) => a - b);
    const place = (values.length - 1) * Math.min(1, Math.max(0, p));
    const below = values[Math.floor(place)] ?? 0;
    const above = values[Math.floor(place) + 1] ?? below;
    const past = place % 1;
    return below * (1 - past) + above * past;
  },
};
