import { Failure } from '../failure';

/** Spans of time, and the days of the server's clock, which is UTC: there every day has the same length. */

export const dayLength = 24 * 60 * 60 * 1000;

export const daysAfter = (instant: Date | number, days: number): Date => new Date(Number(instant) + days * dayLength);

export const daysAgo = (days: number): Date => daysAfter(Date.now(), -days);

export const hoursAfter = (instant: Date | number, hours: number): Date => daysAfter(instant, hours / 24);

export const minutesAfter = (instant: Date | number, minutes: number): Date => hoursAfter(instant, minutes / 60);

export const hoursAgo = (hours: number): Date => hoursAfter(Date.now(), -hours);

/** When a device says that something happened, or now. Its clock may be ahead. */
export const atLatestNow = (instant?: Date | undefined): Date =>
  new Date(Math.min(instant?.getTime() ?? Number.POSITIVE_INFINITY, Date.now()));

/** In milliseconds since 1970. */
export const startOfUtcDay = (instant: Date | number): number => Math.floor(Number(instant) / dayLength) * dayLength;

/** Of the years in which people live and plan. Whoever writes milliseconds in place of seconds gets far beyond them. */
export const isSensible = (instant: Date): boolean => sensible.from <= instant && instant < sensible.to;

const sensible = { from: new Date('1900-01-01T00:00:00Z'), to: new Date('2200-01-01T00:00:00Z') };

/** Whoever asks for each day of a longer time has mistaken a date, and would keep the server busy for nothing. */
const mostDays = 5 * 366;

export function demandShort(days: number): void {
  if (days >= mostDays) throw new Failure('range-too-long', 'Ask for a few years at most');
}
