/*
 * Checks that dayText keeps a day's date across zones: 00:00Z is still 20:00 on Mar 9 in New York.
 */
import { expect, test } from 'vitest';
import { dayText } from './dates';

test.each([
  ['America/New_York', '2026-03-10T00:00Z'],
  ['America/New_York', '2026-03-10T04:00Z'],
  ['Europe/Berlin', '2026-03-10T04:00Z'],
])('in %s the day that begins at %s has its own date', (zone, midnight) => {
  expect(dayText(new Date(midnight), 'ddd, MMM DD', zone)).toBe('Tue, Mar 10');
});
