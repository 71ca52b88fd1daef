import { DateTime } from 'luxon';
import { zoneHere } from '../../platform/time/zone-names';
import { addDays, type Day, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import type { LocalDate, Zone } from './time-utils';

/** Where days of a zone begin and end, also as instants that know their zone. */

export interface DayBoundsRecord {
  startOfDay: DateTime;
  endOfDay: DateTime;
  startOfDayDateObj: Date;
  endOfDayDateObj: Date;
}

export interface RangeBoundsRecord {
  startOfRange: DateTime;
  endOfRange: DateTime;
  startOfRangeDateObj: Date;
  endOfRangeDateObj: Date;
  /** The condition for a stored date: within the range, both ends included. */
  mongoFilter: { $gte: Date; $lte: Date };
}

export interface DayRange {
  timezone?: Zone;
  startDateObj?: Date;
  /** How many days come before the last one: with 6 the range is a week. */
  numDaysBack?: number;
  /** How many days further back the whole range lies. */
  rangeBackwardOffset?: number;
}

/** The zone's own day that holds the instant, or `false` without a zone. */
export function dayBounds({ timezone, dateObj = new Date() }: Omit<LocalDate, 'ignoreTime'>): DayBoundsRecord | false {
  if (!timezone) return false;
  const day = dayOf(dateObj, timezone);
  const { startOfRange, endOfRange, startOfRangeDateObj, endOfRangeDateObj } = boundsOf(day, day, timezone);
  return {
    startOfDay: startOfRange,
    endOfDay: endOfRange,
    startOfDayDateObj: startOfRangeDateObj,
    endOfDayDateObj: endOfRangeDateObj,
  };
}

/** The zone's days up to the one that holds `startDateObj`. */
export function rangeBounds(range: DayRange): RangeBoundsRecord {
  const zone = range.timezone ?? zoneHere();
  const last = addDays(dayOf(range.startDateObj ?? new Date(), zone), -(range.rangeBackwardOffset ?? 0));
  return boundsOf(addDays(last, -(range.numDaysBack ?? 0)), last, zone);
}

function boundsOf(first: Day, last: Day, zone: string): RangeBoundsRecord {
  const start = startOfDay(first, zone);
  const end = endOfDay(last, zone);
  return {
    startOfRange: DateTime.fromJSDate(start, { zone }),
    endOfRange: DateTime.fromJSDate(end, { zone }),
    startOfRangeDateObj: start,
    endOfRangeDateObj: end,
    mongoFilter: { $gte: start, $lte: end },
  };
}
