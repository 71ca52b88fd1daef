/*
 * Pins how saidTime writes instants by New York's clocks, on both sides of the change to daylight
 * time on March 8, 2026.
 */
import { expect, test } from 'vitest';
import { saidTime } from './said-time';

test.each([
  ['2026-03-01T05:00Z', 'Mar 1st @ 12:00 am'],
  ['2026-03-02T17:00Z', 'Mar 2nd @ 12:00 pm'],
  ['2026-03-11T20:30Z', 'Mar 11th @ 4:30 pm'],
  ['2026-03-13T03:59Z', 'Mar 12th @ 11:59 pm'],
  ['2026-03-23T13:05Z', 'Mar 23rd @ 9:05 am'],
])('the instant %s is written in New York as "%s"', (moment, text) =>
  expect(saidTime(new Date(moment), 'MMM Do @ h:mm a', 'America/New_York')).toBe(text),
);

test('each part of a date and a time can be written in all its lengths', () => {
  // Signs that begin alike stand side by side, so matching M before MMMM would spoil the text.
  const form = 'dddd ddd, MMMM MMM MM M, DD D Do, YYYY YY, HH hh h:mm:ss.SSS A a';
  expect(saidTime(new Date('2026-03-05T20:04:09.007Z'), form, 'America/New_York')).toBe(
    'Thursday Thu, March Mar 03 3, 05 5 5th, 2026 26, 15 03 3:04:09.007 PM pm',
  );
});
