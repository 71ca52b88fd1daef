import { TimeUtils } from '../../model/people/time-utils.client';
import { saidTime } from '../../platform/time/said-time';

/** Such as "04:30 pm". */
export const clockText = (date: Date, timezone: string): string =>
  TimeUtils.getDateStringForTimezone({ timezone, dateObj: date, dateFormatStr: 'hh:mm a' });

/** Such as "Tuesday, March 3rd, 2026". */
export const longDate = (date: Date, zone: string): string => saidTime(date, 'dddd, MMMM Do, YYYY', zone);

/** Such as "Mar 5 @ 4:30 pm". */
export const startText = (date: Date, zone: string): string => saidTime(date, 'MMM D @ h:mm a', zone);
