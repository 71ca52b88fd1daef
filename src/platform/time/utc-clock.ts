import { addDays, dayOf, instantOf } from './zones';

/**
 * When the zone's clocks show the time today, or on the weekday of this week, as UTC's show it. Of weekdays 0 is Sunday on the
 * way in, and 1 on the way out.
 */
export function utcClockOf({ at, timezone, weekday }: { at: string; timezone: string; weekday?: number | undefined }) {
  const now = new Date();
  const day = addDays(dayOf(now, 'UTC'), weekday === undefined ? 0 : weekday - now.getUTCDay());
  const utc = instantOf(day, at, timezone);
  const time = utc.toISOString().slice(11, 16);
  return { utc, time, ...(weekday !== undefined && { dayOfWeek: utc.getUTCDay() + 1 }) };
}
