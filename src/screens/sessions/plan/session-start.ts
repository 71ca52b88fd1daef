import { DateTime } from 'luxon';
import { saidTime } from '../../../platform/time/said-time';
import { dayOf } from '../../../platform/time/zones';

/** The day and time that somebody picks, on the clock of a zone: "2026-03-05" and "16:30". */
export interface Picked {
  date: string;
  time: string;
}

export const pickedOf = (moment: Date, zone: string): Picked => ({
  date: dayOf(moment, zone),
  time: saidTime(moment, 'HH:mm', zone),
});

/** The next whole hour, which late in the evening is tomorrow's first. */
export const nextHour = (now: Date, zone: string): Date =>
  DateTime.fromJSDate(now, { zone }).startOf('hour').plus({ hours: 1 }).toJSDate();

export const instantOf = ({ date, time }: Picked, zone: string): Date =>
  DateTime.fromISO(`${date}T${time}`, { zone }).toJSDate();

/**
 * When a session began that is running now, by the time that somebody gives. A time that is still far ahead was yesterday's:
 * asked after midnight, "23:30" is half an hour ago. One that is just ahead is now.
 */
export function runningSince(picked: Picked, now: Date, zone: string): Date {
  const start = DateTime.fromJSDate(instantOf(picked, zone), { zone });
  const isYesterday = start.diff(DateTime.fromJSDate(now), 'hours').hours > 12;
  const began = isYesterday ? start.minus({ days: 1 }).toJSDate() : start.toJSDate();
  return began > now ? now : began;
}
