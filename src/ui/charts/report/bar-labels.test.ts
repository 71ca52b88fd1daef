/*
 * Pins down which bars get a label, how numbered bars are sorted among named ones, and which
 * selections count.
 */
import { expect, test } from 'vitest';
import { inOrderOfNumbers, labelRule } from './bar-labels';
import { validExtent } from './selection';

// Four labels on ten bars make a step of 2.5, so indexes 0, 3, 5 and 8 leave a remainder below 1.
test.each([
  [9, {}, [0, 1, 2, 3, 4, 5, 6]],
  [10, { numTicks: 4 }, [0, 3, 5, 8]],
  [10, {}, [0, 3, 5, 8]],
  [8, { numTicks: 4 }, [0, 2, 4, 6]],
  [9, { showAllTicks: true }, [0, 1, 2, 3, 4, 5, 6, 7, 8]],
])('of %i bars with %o these have a label', (bars, rules, labelled) => {
  const isLabelled = labelRule(bars, rules);
  expect(Array.from({ length: bars }, (_, index) => index).filter(isLabelled)).toEqual(labelled);
});

test('bars stand in the order of their numbers, and names stay where they are', () => {
  const points = ['12', 'Zone 1', '3', '', '7'].map((label) => ({ label }));
  expect(inOrderOfNumbers(points).map(({ label }) => label)).toEqual(['3', 'Zone 1', '7', '', '12']);
});

// Reversed, empty, fractional and too far-reaching extents all give undefined.
test.each([
  [
    [2, 5],
    [2, 5],
  ],
  [[5, 2], undefined],
  [[3, 3], undefined],
  [[0, 10], undefined],
  [[0.5, 3], undefined],
  [undefined, undefined],
])('of ten bars %o selects %o', (extent, selected) => {
  expect(validExtent(extent, 10)).toEqual(selected);
});
