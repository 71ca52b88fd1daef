import { addDays, dayOf, endOfDay, offsetAt, startOfDay } from '../../platform/time/zones';

/** Whole local days that end with the day of an instant, as several figures bound them. */
export interface LocalDays {
  zone: string;
  /** The first instant of the first day. */
  start: Date;
  /** The first instant of the last day. */
  lastMidnight: Date;
  /** The last instant of the last day. */
  end: Date;
}

/** The day of `startingFrom` and so many days before it. */
export function localDays(zone: string, startingFrom: Date, days: number): LocalDays {
  const last = dayOf(startingFrom, zone);
  return {
    zone,
    start: startOfDay(addDays(last, -Math.abs(days)), zone),
    lastMidnight: startOfDay(last, zone),
    end: endOfDay(last, zone),
  };
}

/** The range as the members called `calculateRangeAndOffset` return it; each ends it elsewhere. */
export const rangeAndOffset = ({ zone, start }: LocalDays, endRange: Date) => ({
  startRange: start,
  endRange,
  offsetMillisec: offsetAt(start, zone),
});
