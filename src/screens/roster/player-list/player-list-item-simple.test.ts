/*
 * Checks how a player's averages of three and of seven days become the text, the status and the
 * trend of a row.
 */
import { expect, test } from 'vitest';
import { weekOf } from './player-list-item-simple';

/**
 * The other figures stay 0, as weekOf reads the score alone.
 */
const average = (scorePercent: number) => ({
  scorePercent,
  scoreAverage: 0,
  bodyAverage: 0,
  mindAverage: 0,
  bodyPercent: 0,
  mindPercent: 0,
});

// Status and trend come from whole per cents: 0.495 becomes 50 and is yellow, and 0.844 against
// 0.84 is 84 against 84, the same.
test.each([
  { week: 0.846, days: 0.9, shown: { text: '85%', status: 'green', trend: 'up' } },
  { week: 0.844, days: 0.84, shown: { text: '84%', status: 'yellow', trend: 'same' } },
  { week: 0.495, days: undefined, shown: { text: '50%', status: 'yellow', trend: 'same' } },
  // 100 times 0.285 is a little less than 28.5.
  { week: 0.285, days: 0.2, shown: { text: '29%', status: 'red', trend: 'down' } },
  { week: 0, days: 0.01, shown: { text: '0%', status: 'red', trend: 'up' } },
  { week: undefined, days: 0.9, shown: undefined },
])('a player at $week, lately at $days, reads $shown.text, $shown.status, $shown.trend', ({ week, days, shown }) => {
  const sevenDayAverage = week === undefined ? null : average(week);
  const threeDayAverage = days === undefined ? null : average(days);
  expect(weekOf({ sevenDayAverage, threeDayAverage })).toEqual(shown);
});
