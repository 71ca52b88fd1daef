import { saidTime } from './said-time';
import { dayLength, demandShort } from './spans';
import { addDays, type Day, dayOf, startOfDay } from './zones';

/** Days as people name them, and those of a span. */

export interface PlainDate {
  year: number;
  month: number;
  day: number;
}

export function dateOf(day: Day): PlainDate {
  const [year = 0, month = 0, date = 0] = day.split('-').map(Number);
  return { year, month, day: date };
}

export const dayAt = ({ year, month, day }: PlainDate): Day =>
  [year, month, day].map((part) => String(part).padStart(2, '0')).join('-');

/** Such as "03/09/2026": the key of a day's load. */
export const textOfDay = (day: Day): string => `${day.slice(5, 7)}/${day.slice(8)}/${day.slice(0, 4)}`;

/** Such as "03/09/26". */
export const shortTextOfDay = (day: Day): string => `${day.slice(5, 7)}/${day.slice(8)}/${day.slice(2, 4)}`;

/** From 1. */
export const dayOfYear = (day: Day): number => (Date.parse(day) - Date.UTC(dateOf(day).year, 0)) / dayLength + 1;

/** Weeks begin on Sunday. The days before a year's first Sunday are in its week 0. */
export const weekOfYear = (day: Day): number => Math.floor((dayOfYear(day) + 6 - new Date(day).getUTCDay()) / 7);

/** The first day of the week. */
export const sundayOf = (day: Day): Day => addDays(day, -new Date(day).getUTCDay());

/** Such as "Mon 3/9 - Mon 3/16", by the zone's calendar. */
export const dateRangeLabel = ({ from, to, zone }: Span & { zone: string }): string =>
  [from, to].map((instant) => saidTime(instant, 'ddd M/D', zone)).join(' - ');

export interface Span {
  from: Date;
  /** Included. */
  to: Date;
  /** Whose calendar divides the span into days; without it, the server's. */
  zone?: string | undefined;
}

/** The days that the span touches, with the instant at which each begins. Fails for more than a few years. */
export function daysOf({ from, to, zone = 'UTC' }: Span): { days: Day[]; starts: number[] } {
  const [days, starts]: [Day[], number[]] = [[], []];
  for (let day = dayOf(from, zone); ; day = addDays(day, 1)) {
    const start = startOfDay(day, zone);
    if (start > to) return { days, starts };
    demandShort(days.length);
    days.push(day);
    starts.push(start.getTime());
  }
}
