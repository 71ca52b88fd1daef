/*
 * Holds the zone arithmetic to real clock changes: days of 23, 23.5 or 25 hours, midnights that
 * are skipped or shown twice, and times of the day that have no instant or two. Expected instants
 * are written in UTC. The later tests cover the limits, at which a span, a day or a name is
 * refused with an error.
 */
import { expect, test } from 'vitest';
import { daysOf } from './calendar';
import { isZone } from './zone-names';
import { addDays, dayOf, endOfDay, instantOf, offsetAt, startOfDay } from './zones';

// Santiago's clocks skip midnight on September 6, so the day begins at 04:00Z, when they already
// show 1:00 at UTC-3. Havana shows midnight twice, and the day begins at the first.
test.each([
  ['an ordinary day', 'America/New_York', '2026-01-15', '2026-01-15T05:00:00.000Z', 24],
  ['clocks forward', 'America/New_York', '2026-03-08', '2026-03-08T05:00:00.000Z', 23],
  ['clocks back', 'America/New_York', '2026-11-01', '2026-11-01T04:00:00.000Z', 25],
  ['clocks forward in the south', 'Australia/Sydney', '2026-10-04', '2026-10-03T14:00:00.000Z', 23],
  ['clocks back in the south', 'Australia/Sydney', '2026-04-05', '2026-04-04T13:00:00.000Z', 25],
  ['a half-hour zone', 'Asia/Kolkata', '2026-06-01', '2026-05-31T18:30:00.000Z', 24],
  ['a change of half an hour', 'Australia/Lord_Howe', '2026-10-04', '2026-10-03T13:30:00.000Z', 23.5],
  ['no midnight', 'America/Santiago', '2026-09-06', '2026-09-06T04:00:00.000Z', 23],
  ['clocks back at midnight', 'America/Santiago', '2026-04-04', '2026-04-04T03:00:00.000Z', 25],
  ['two midnights', 'America/Havana', '2026-11-01', '2026-11-01T04:00:00.000Z', 25],
  ['far in the east', 'Pacific/Kiritimati', '2026-01-01', '2025-12-31T10:00:00.000Z', 24],
])('a day lasts from its first instant to its last: %s', (_, zone, day, start, hours) => {
  const [first, last] = [startOfDay(day, zone), endOfDay(day, zone)];
  expect(first.toISOString()).toBe(start);
  // The end is the day's last millisecond, so one more gives the full length.
  expect((last.getTime() + 1 - first.getTime()) / 3_600_000).toBe(hours);
  const days = [first.getTime() - 1, first, last, last.getTime() + 1].map((instant) => dayOf(instant, zone));
  expect(days).toEqual([addDays(day, -1), day, day, addDays(day, 1)]);
});

// New York skips 02:30 on March 8, so the answer is 07:00Z, the moment of the jump. Berlin shows
// 02:00 twice on October 25, and the first, at UTC+2, counts.
test.each([
  ['America/New_York', '2026-03-07', '09:00', '2026-03-07T14:00:00.000Z'],
  ['America/New_York', '2026-03-08', '09:00', '2026-03-08T13:00:00.000Z'],
  ['America/New_York', '2026-03-08', '01:59', '2026-03-08T06:59:00.000Z'],
  ['America/New_York', '2026-03-08', '02:30', '2026-03-08T07:00:00.000Z'],
  ['America/New_York', '2026-11-01', '01:30', '2026-11-01T05:30:00.000Z'],
  ['Europe/Berlin', '2026-10-25', '02:00', '2026-10-25T00:00:00.000Z'],
  ['Europe/Berlin', '2026-10-25', '03:00', '2026-10-25T02:00:00.000Z'],
  ['Asia/Kolkata', '2026-03-08', '00:10', '2026-03-07T18:40:00.000Z'],
])('in %s on %s it is %s at %s', (zone, day, time, instant) => {
  expect(instantOf(day, time, zone).toISOString()).toBe(instant);
});

test('a zone’s offset from UTC is that of the instant, also on the day on which the clocks change', () => {
  const hours = (instant: string) => offsetAt(new Date(instant), 'America/New_York') / 3_600_000;
  // The offsets at the UTC midnights around this day differ, so offsetAt marks it as changing and
  // computes each instant anew.
  expect(hours('2026-03-08T06:59:59.999Z')).toBe(-5);
  expect(hours('2026-03-08T07:00:00Z')).toBe(-4);
  expect(hours('2026-07-01T00:00:00Z')).toBe(-4);
});

test('a span of centuries is refused, and its days aren’t gone through', () => {
  const from = new Date('2020-01-01T00:00:00Z');
  // 366 + 3 × 365 + 366 days, just below the 1830 at which demandShort refuses.
  expect(daysOf({ from, to: new Date('2024-12-31T12:00:00Z') }).days).toHaveLength(1827);
  const ends = ['2200-01-01T00:00:00Z', '9999-12-31T00:00:00Z', 8.64e15].map((end) => new Date(end));
  for (const to of ends) expect(() => daysOf({ from, to })).toThrow('range-too-long');
  // offsetAt also asks for the following UTC midnight, which is beyond what a Date can hold, so
  // this fails before any day is counted.
  expect(() => daysOf({ from: new Date(8.64e15), to: new Date(8.64e15) })).toThrow(RangeError);
});

test('a text that is no zone, day or time is refused', () => {
  expect(['America/New_York', 'UTC', 'Nowhere/Town', '', null].map(isZone)).toEqual([true, true, false, false, false]);
  expect(() => startOfDay('2026-01-01', 'Nowhere/Town')).toThrow('Nowhere/Town');
  expect(() => startOfDay('2026-13-01', 'UTC')).toThrow('2026-13-01');
  expect(() => instantOf('2026-01-01', '9 am', 'UTC')).toThrow('9 am');
  expect(() => addDays('9999-12-31', 1)).toThrow('+010000-01-01');
});
