/*
 * Checks the ranges of the periods, how many days they count and how they move, around a day that
 * has only 23 hours.
 */
import { expect, test } from 'vitest';
import { addDays, endOfDay, instantOf, startOfDay } from '../../platform/time/zones';
import { daysIn, movedBy, rangeOf } from './periods';

/** On 10 March 2019 the clocks went on by an hour. */
const zone = 'America/New_York';
const now = instantOf('2019-03-10', '15:00', zone);
const days = (first: string, last: string) => ({ startDate: startOfDay(first, zone), endDate: endOfDay(last, zone) });

// From 15:00 on 3 March to 15:00 on 10 March only 167 hours pass, but the clocks show seven full
// days, and one is added: 8.
test.each([
  ['Last 7 Days', 0, instantOf('2019-03-03', '15:00', zone), 8],
  ['Last 21 Days', 1, instantOf('2019-02-17', '15:00', zone), 22],
  ['All Time', 2, startOfDay('2017-01-01', zone), 799],
])('the period "%s" of team reports ends now and has all its days', (_, period, startDate, count) => {
  const range = rangeOf(period, now, zone);
  expect(range).toEqual({ startDate, endDate: now });
  expect(daysIn(range, zone)).toBe(count);
});

test('the range of team reports moves by whole days, over a change of the clocks too', () => {
  const week = rangeOf(0, now, zone);
  expect(movedBy(-1, week, zone)).toEqual(days('2019-03-02', '2019-03-09'));
  // The week counts 8 days, so both its first and its last day go back by 8: 3 March to 23
  // February, 10 March to 2 March.
  expect(movedBy(-daysIn(week, zone), week, zone)).toEqual(days('2019-02-23', '2019-03-02'));
  expect(daysIn(days('2019-03-01', '2019-03-07'), zone)).toBe(7);
  expect(daysIn(days('2019-03-10', '2019-03-10'), zone)).toBe(1);
  // Somebody who picks a first day after the last one still goes the way that the arrows show.
  expect(daysIn(days('2019-03-10', '2019-03-05'), zone)).toBe(1);
  // 364 days after 10 March 2018 is 9 March 2019, and both ends count.
  expect(daysIn(days('2018-03-10', addDays('2018-03-10', 364)), zone)).toBe(365);
});
