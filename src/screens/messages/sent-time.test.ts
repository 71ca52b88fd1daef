import { DateTime } from 'luxon';
import { expect, test } from 'vitest';
import { calendarForm, loadSentTime, sentTimeOfStatus } from './sent-time';

const now = DateTime.fromISO('2026-11-04T09:30', { zone: 'America/New_York' });

// The clocks went back on 1 November.
test.each([
  ['2026-11-04T09:05', 'Today at 09:05 am'],
  ['2026-11-04T00:00', 'Today at 12:00 am'],
  ['2026-11-03T23:59', 'Yesterday'],
  ['2026-10-29T12:00', 'Last Thursday'],
  ['2026-10-28T16:30', '10/28/26 at 04:30 pm'],
])('a comment of %s reads "%s"', (written, text) => {
  expect(calendarForm(DateTime.fromISO(written, { zone: now.zone }).toJSDate(), now)).toBe(text);
});

test.each([
  ['2026-11-04T16:05', 'Today at 04:05 pm', 'Today'],
  ['2026-11-05T00:00', 'Tomorrow', 'Tomorrow'],
  ['2026-11-06T09:00', 'Friday', 'Friday'],
  ['2026-10-28T16:05', 'Wed, Oct 28 at 04:05 pm', 'Wed, Oct 28 04:05 pm'],
])('an announcement of %s was or is sent "%s"', (sent, inList, inStatus) => {
  const date = DateTime.fromISO(sent, { zone: now.zone }).toJSDate();
  expect([loadSentTime(date, now), sentTimeOfStatus(date, now)]).toEqual([inList, inStatus]);
});
