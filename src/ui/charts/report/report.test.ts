/*
 * Checks the calculations behind the report charts without drawing anything: which bars get
 * labels, how bars are ordered, which selections hold, and the colours and axes of combined
 * series.
 */
import { expect, test } from 'vitest';
import { inOrderOfNumbers, labelRule } from './bar-labels';
import { combinedSeries } from './combined-series';
import { validExtent } from './selection';

// Ten bars with four labels means steps of 2.5, each rounded up to a whole position: 0, 3, 5, 8.
test.each([
  [9, {}, [0, 1, 2, 3, 4, 5, 6]],
  [10, { numTicks: 4 }, [0, 3, 5, 8]],
  [10, {}, [0, 3, 5, 8]],
  [8, { numTicks: 4 }, [0, 2, 4, 6]],
  [9, { showAllTicks: true }, [0, 1, 2, 3, 4, 5, 6, 7, 8]],
])('of %i bars with the rules %j those at %j have a label', (bars, rules, labelled) => {
  const isLabelled = labelRule(bars, rules);
  expect(Array.from({ length: bars }, (_, index) => index).filter(isLabelled)).toEqual(labelled);
});

test('bars with numbers are put in their order, and bars with names stay where they are', () => {
  // The numbers share out places 0, 2 and 4 among themselves, by value and not as text, where "12"
  // would come before "3".
  const points = ['12', 'Zone 1', '3', '', '7'].map((label) => ({ label }));
  expect(inOrderOfNumbers(points).map(({ label }) => label)).toEqual(['3', 'Zone 1', '7', '', '12']);
});

// A range needs two whole positions, the first below the second, and the last of ten bars is 9.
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
])('of ten bars the range %j selects %j', (extent, selected) => {
  expect(validExtent(extent, 10)).toEqual(selected);
});

test('a chart’s bars and lines have their colours, and each axis reaches from zero to its highest value', () => {
  const series = (key: string, values: readonly number[], yAxis: 1 | 2, color?: string) => ({
    key,
    yAxis,
    color,
    values: values.map((y) => ({ y })),
  });
  // The second bar's own colour is passed over for red, as bar2Color is not given. At one decimal
  // 20.04 rounds up to 20.1, and a right axis with only zeros still reaches 1.
  const { bars, left, right, places } = combinedSeries({
    bar1: series('one', [3, 12.5, 7], 1),
    bar2: series('two', [20.04], 1, '#15BF81'),
    line1: series('three', [0, 0], 2, 'red'),
    yDomainDecimals: 1,
  });
  expect(bars.map(({ color }) => color)).toEqual(['#00A3DA', '#F34833']);
  expect({ left, right, places }).toEqual({ left: [0, 20.1], right: [0, 1], places: [0, 1, 2] });
});
