/*
 * Pins down how figures are written in the reports: times in a zone, distances and speeds in a
 * team's units, and the figures of a drill.
 */
import { expect, test } from 'vitest';
import { minutesText } from './player-table';
import { reportUnits } from './report-units';
import { figuresOf } from './team-session-tags-table';

// 59.6 checks that rounding comes before the split into minutes and seconds. The other way round
// it could read 00:60.
test.each([
  [330, '05:30'],
  [45, '00:45'],
  [754, '12:34'],
  [59.6, '01:00'],
  [0, '-'],
  [null, '-'],
])('%s seconds in a zone read %s', (seconds, text) => expect(minutesText(seconds)).toBe(text));

// All rows convert the same stored values, 2.64 miles and 6 metres a second. A team without units
// gets miles and mph.
test.each([
  [{ distance: 'yards', speed: 'mph' }, '4646 yds', '13.42 mph'],
  [{ distance: 'miles', speed: 'kph' }, '2.64 mi', '21.60 km/h'],
  [{ distance: 'kilometers', speed: 'm/s' }, '4.25 km', '6.00 m/s'],
  [undefined, '2.64 mi', '13.42 mph'],
])('a team with the units %j reads "%s" and "%s"', (metrics, distance, speed) => {
  const units = reportUnits(metrics);
  expect([units.distanceText(2.64), units.speedText(6)]).toEqual([distance, speed]);
  expect([units.distanceText(Number.NaN), units.speedText(0)]).toEqual(['–', '']);
});

/**
 * Active time is the sum for three players in milliseconds, 300 seconds for each.
 */
const drill = {
  _id: 'drill',
  name: 'Passing',
  actualDurationSecs: 600,
  playerIds: ['one', 'two', 'three'],
  totalActiveTime: 3 * 300_000,
  traditionalPlayerLoad: 90,
  totalDistance: 6,
  averageSpeed: 2,
  positiveAccelerationZoneFour: 8,
  positiveAccelerationZoneFive: 4,
  countJumps: 3,
};

// In the whole drill the load is 90 / 3 = 30.0 a player, 3.0 for each of 10 minutes and 6.0 for
// each of 5 active ones. The session's 6 players share the rest: a distance of 6 / 6 = 1,
// accelerations of (8 + 4) / 6 = 2.0 and jumps of 3 / 6 = 0.5.
test.each([
  ['a whole drill', drill, ['10:00', '5:00', '30.0', '3.0', '6.0', '1', '4.47', '2.0', '0.0', '0.5']],
  // Without a duration nobody can say what was done in a minute.
  [
    'a drill without a duration',
    { ...drill, actualDurationSecs: 0, totalActiveTime: 0 },
    ['0:00', '0:00', '30.0', '–', '–', '1', '4.47', '2.0', '0.0', '0.5'],
  ],
  // Nor what each of no players did.
  [
    'a drill without players',
    { ...drill, playerIds: [] },
    ['10:00', '–', '–', '–', '–', '1', '4.47', '2.0', '0.0', '0.5'],
  ],
])('load is shared by the players of a drill, and distance by those of the session: %s', (_, tag, figures) => {
  const units = reportUnits({ distance: 'miles', speed: 'mph' });
  expect(figuresOf(tag, 6, units).map(([, figure]) => figure)).toEqual(figures);
});
