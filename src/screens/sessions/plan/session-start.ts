import { daysOnHome } from '../../../model/sessions/sessions';
import { saidTime } from '../../../platform/time/said-time';
import { addDays, type Day, dayOf, daysLater, instantOf, offsetAt, startOfDay } from '../../../platform/time/zones';

const hour = 60 * 60_000;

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
export function nextHour(now: Date, zone: string): Date {
  const intoHour = (now.getTime() + offsetAt(now, zone)) % hour;
  return new Date(now.getTime() - intoHour + hour);
}

export const momentOf = ({ date, time }: Picked, zone: string): Date => instantOf(date, time, zone);

/**
 * When a session began that is running now, by the time that somebody gives. A time that is still far ahead was yesterday's:
 * asked after midnight, "23:30" is half an hour ago. One that is just ahead is now.
 */
export function runningSince(picked: Picked, now: Date, zone: string): Date {
  const start = momentOf(picked, zone);
  const isYesterday = start.getTime() - now.getTime() > 12 * hour;
  const began = isYesterday ? daysLater(start, -1, zone) : start;
  return began > now ? now : began;
}

/**
 * Home shows neither what is planned far ahead, which somebody would plan once more, nor what was planned for a day that is
 * over, as in December for "01/05" of the same year.
 */
export function toldOfPlan(day: Day, now: Date, zone: string): string | undefined {
  const [today, first] = [dayOf(now, zone), addDays(day, -daysOnHome)];
  if (day < today)
    return `The session is saved, but ${saidTime(startOfDay(day, zone), 'ddd, MMM Do, YYYY', zone)} is over.`;
  if (first <= today) return undefined;
  return `The session is saved and will be under “Upcoming Sessions” from ${saidTime(startOfDay(first, zone), 'ddd, MMM Do', zone)} on.`;
}
