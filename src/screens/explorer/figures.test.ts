/*
 * Checks the arithmetic of the shared figures: bars, ratios, times and muscle shares, above all
 * for zero and missing input.
 */
import { expect, test } from 'vitest';
import { activeTime, barValue, muscleShares, muscleZones, perMinute, ratio } from './figures';

// 150 is 50 percent above 100, and two thirds of that are 33.33. From 250 on the bar is full.
// Nothing at all gives -66.67, and a usual value of 0 fills the bar unless the value is 0 too.
test.each([
  [100, 100, 0],
  [150, 100, 33.33],
  [250, 100, 100],
  [900, 100, 100],
  [0, 100, -66.67],
  [10, 0, 100],
  [0, 0, 0],
  [100, null, 0],
  [100, undefined, 0],
])('the value %s, where %s is usual, has a bar of %s percent', (value, usual, bar) => {
  expect(barValue(value, usual)).toBe(bar);
});

test('ratios that can’t be divided are 0, and halves are rounded upward', () => {
  expect([ratio(5, 0), ratio(0, 0), ratio(null, 3), perMinute(200, 0)]).toEqual([0, 0, 0, 0]);
  expect([ratio(1.005, 1), perMinute(200, 61 * 60)]).toEqual([1.01, 3.28]);
  expect(activeTime(25 * 60_000, 600)).toEqual({ at: '25 (250%)', at_csv: 25, atpercent_csv: 250 });
  expect(activeTime(60_000, 0)).toMatchObject({ at: '1 (0%)' });
});

// The shares of the three muscles add up to 101 here, as 33.5 becomes 34 twice.
test('muscles have shares of their total, each rounded by itself', () => {
  const totals = { totalLeftQuad: 33.5, totalRightHamstring: 33.5, totalRightGlute: 33 };
  expect(muscleShares(totals)).toEqual({
    percentQuad: 34,
    percentHamstring: 34,
    percentGlute: 33,
    percentLeft: 34,
    percentRight: 67,
  });
  expect(muscleShares({})).toMatchObject({ percentQuad: 0, percentRight: 0 });
  // (360 + 270) seconds / 6 muscles / 60 = 1.75 minutes. Muscles without a value count as 0 but
  // are still divided by.
  expect(muscleZones({ leftQuadFrequencyZone1: 360, rightGluteFrequencyZone1: 270 }, 2)).toEqual({
    muscleZone1: 1.75,
    muscleZone2: 0,
    muscleZone3: 0,
  });
});
