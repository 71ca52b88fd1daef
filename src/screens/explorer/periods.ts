import { dayLength } from '../../platform/time/spans';
import { addDays, type Day, dayOf, daysLater, endOfDay, offsetAt, startOfDay } from '../../platform/time/zones';

/** The ranges of days that the team reports show, on the team's calendar. */

export interface DateRange {
  startDate: Date;
  endDate: Date;
}

/** Nothing was measured before. */
export const firstDay: Day = '2017-01-01';

interface Period {
  label: string;
  /** From the same time of the day so many days ago. Without it, from the first day. */
  days?: number;
}

export const periods: readonly Period[] = [
  { label: 'Last 7 Days', days: 7 },
  { label: 'Last 21 Days', days: 21 },
  { label: 'All Time' },
];

export function rangeOf(period: number, now: Date, zone: string): DateRange {
  const days = periods[period]?.days;
  const startDate = days ? daysLater(now, -days, zone) : startOfDay(firstDay, zone);
  return { startDate, endDate: now };
}

/**
 * How many days the range counts, and at least one. By the clocks on the wall: when they change, a day is longer or shorter.
 */
export function daysIn({ startDate, endDate }: DateRange, zone: string): number {
  const reading = (instant: Date) => instant.getTime() + offsetAt(instant, zone);
  return 1 + Math.max(0, Math.trunc((reading(endDate) - reading(startDate)) / dayLength));
}

/** As much of the day as the range has: periods begin and end in the middle of one. */
export const dayWithin = ({ startDate, endDate }: DateRange, day: Day, zone: string): DateRange => ({
  startDate: new Date(Math.max(Number(startDate), Number(startOfDay(day, zone)))),
  endDate: new Date(Math.min(Number(endDate), Number(endOfDay(day, zone)))),
});

/** Whole days, so many later. */
export const movedBy = (days: number, { startDate, endDate }: DateRange, zone: string): DateRange => ({
  startDate: startOfDay(addDays(dayOf(startDate, zone), days), zone),
  endDate: endOfDay(addDays(dayOf(endDate, zone), days), zone),
});
