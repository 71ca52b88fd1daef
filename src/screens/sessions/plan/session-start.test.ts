/*
 * Checks how picked days and times become moments and back, with a fixed "now" and zone, so the
 * results don't depend on the device.
 */
import { expect, test } from 'vitest';
import { momentOf, nextHour, pickedOf, runningSince, toldOfPlan } from './session-start';

/**
 * Ten hours behind UTC all year, so 09:20Z is 23:20 of the day before.
 */
const zone = 'Pacific/Honolulu';

test("times of a session are picked on the coach's clock, wherever the device is", () => {
  const evening = new Date('2026-03-06T09:20:00Z');
  expect(pickedOf(evening, zone)).toEqual({ date: '2026-03-05', time: '23:20' });
  expect(momentOf({ date: '2026-03-05', time: '23:20' }, zone)).toEqual(evening);
  expect(pickedOf(nextHour(evening, zone), zone)).toEqual({ date: '2026-03-06', time: '00:00' });
});

test('an evening time that is picked after midnight for a running session is that of the day before', () => {
  // It is 00:10 there. 23:30 of the same day lies 23 hours and 20 minutes ahead, more than the
  // limit of 12.
  const now = new Date('2026-03-06T10:10:00Z');
  expect(runningSince({ date: '2026-03-06', time: '23:30' }, now, zone)).toEqual(new Date('2026-03-06T09:30:00Z'));
});

test('the start that is picked for a running session is never in the future', () => {
  // Ten minutes ahead is too little for yesterday, so "now" is taken.
  const now = new Date('2026-03-06T10:10:00Z');
  expect(runningSince({ date: '2026-03-06', time: '00:20' }, now, zone)).toEqual(now);
});

test('whoever plans for a day that home doesn’t show hears from when on it will, or that the day is over', () => {
  const evening = new Date('2026-03-06T09:20:00Z');
  expect(toldOfPlan('2026-03-04', evening, zone)).toBe('The session is saved, but Wed, Mar 4th, 2026 is over.');
  expect(toldOfPlan('2026-03-05', evening, zone)).toBeUndefined();
  // The last day that home shows already.
  expect(toldOfPlan('2026-03-12', evening, zone)).toBeUndefined();
  expect(toldOfPlan('2026-03-13', evening, zone)).toContain('from Fri, Mar 6th on');
});
