/*
 * Checks how moments are put into words for comments, announcement lists and the status of one
 * announcement. Zone and present moment are passed in, so the results don't depend on the machine
 * or the day.
 */
import { expect, test } from 'vitest';
import { instantOf } from '../../platform/time/zones';
import { calendarForm, loadSentTime, sentTimeOfStatus } from './sent-time';

const zone = 'America/New_York';
/** When its clocks show that. */
const at = (written: string) => instantOf(written.slice(0, 10), written.slice(11), zone);
const now = at('2026-11-04T09:30');

// The clocks went back on 1 November.
test.each([
  ['2026-11-04T09:05', 'Today at 09:05 am'],
  ['2026-11-04T00:00', 'Today at 12:00 am'],
  ['2026-11-03T23:59', 'Yesterday'],
  ['2026-10-29T12:00', 'Last Thursday'],
  ['2026-10-28T16:30', '10/28/26 at 04:30 pm'],
])('a comment of %s reads "%s"', (written, text) => {
  expect(calendarForm(at(written), zone, now)).toBe(text);
});

// Days are counted by calendar date, not by hours: midnight on 5 November is less than 15 hours
// away, yet it reads "Tomorrow".
test.each([
  ['2026-11-04T16:05', 'Today at 04:05 pm', 'Today'],
  ['2026-11-05T00:00', 'Tomorrow', 'Tomorrow'],
  ['2026-11-06T09:00', 'Friday', 'Friday'],
  ['2026-10-28T16:05', 'Wed, Oct 28 at 04:05 pm', 'Wed, Oct 28 04:05 pm'],
])('an announcement of %s was or is sent "%s"', (sent, inList, inStatus) => {
  expect([loadSentTime(at(sent), zone, now), sentTimeOfStatus(at(sent), zone, now)]).toEqual([inList, inStatus]);
});
