/*
 * Checks by tables of numbers how stored miles and metres per second are converted, rounded and
 * written in a team's units, how a cadence becomes a speed, and how a quantile is taken from
 * unsorted values.
 */
import { expect, test } from 'vitest';
import { MathUtils } from './math-utils';
import { TeamUnits } from './team-units';

const inUnits = (distance: string, speed: string) => {
  const units = new TeamUnits();
  units.setTeamMetrics({ distance, speed });
  return units;
};

// Yards and meters round to whole numbers, the others to two decimals, unless `roundTo` is -1,
// which keeps 0.5 × 1.609344 whole. The name `constructor` must not find what every object
// inherits.
test.each([
  ['yards', 3.2, undefined, 5632],
  ['meters', 1, undefined, 1609],
  ['kilometers', 2.5, undefined, 4.02],
  ['kilometers', 0.5, -1, 0.804672],
  ['miles', null, undefined, 0],
  ['constructor', 1, undefined, undefined],
])('in %s a distance of %s miles, with roundTo %s, is %s', (unit, metricValue, roundTo, value) => {
  const converted = inUnits(unit, '').convertToTeamUnits({ metricType: 'distance', metricValue, roundTo });
  expect(converted?.value).toBe(value);
});

test('speeds and distances are written with the team’s unit, and a team given with the call comes first', () => {
  const units = inUnits('miles', 'kph');
  expect(units.convertToTeamSpeedWithShortHand({ speed: 10 })).toBe('36 km/h');
  expect(units.convertToTeamDistanceWithShortHand({ distance: 1.5 })).toBe('1.5 mi');
  const teamDoc = { metrics: { distance: 'yards', speed: 'mph' } };
  expect(units.convertToTeamUnits({ teamDoc, metricType: 'speed', metricValue: 10 })?.value).toBe(22.37);
  expect(new TeamUnits().getTeamUnitsShortHand({ metricType: 'speed' })).toBeUndefined();
});

// The curve is a + b × cadence + c × cadence²: -1500 + 2520 - 648 = 372. At 150 the second curve
// is past its peak, so the peak's 500 counts.
test.each([
  [180, -1500, 14, -0.02, 372],
  [150, 0, 10, -0.05, 500],
  [100, -500, 12, 0, 700],
  [200, -500, 12, 0, 1242],
  [69, 0, 10, 0, 0],
  [70, 0, 10, 0, 700],
  [271, 0, 1, 0, 0],
])('%d steps a minute on the cadence curve %d, %d, %d are a speed of %d', (cadence, a, b, c, speed) => {
  expect(new TeamUnits().cadenceToSpeed(cadence, a, b, c)).toBe(speed);
  expect(new TeamUnits().cadenceArrayToSpeedArray([cadence], a, b, c)).toEqual([speed]);
});

// Between two values it interpolates: half way from 3 to 4 is 3.5.
test.each([
  [[], 0.9, 0],
  [[5], 0.9, 5],
  [[4, 1, 10, 3], 0.5, 3.5],
  [[3, 1, 2], 0, 1],
  [[3, 1, 2], 1, 3],
])('of the values %j the quantile %d is %d', (values, p, expected) =>
  expect(MathUtils.percentile(values, p)).toBe(expected),
);
