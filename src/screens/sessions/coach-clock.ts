import { DateTime } from 'luxon';
import { TimeUtils } from '../../model/roster/time-utils.client';
import { deviceZone } from '../../platform/device.client';
import { account } from '../../platform/server.client';
import { ordinalDay } from '../../ui/ordinal-day';

/** By whose clock and calendar sessions are shown and picked: the signed-in coach's, wherever the device is. */
export const coachZone = (): string => TimeUtils.getTimezone({ coachId: account.userId }) ?? deviceZone();

/** The same for what a whole team sees alike, such as the day of a session. */
export const zoneOfSessions = (teamId: string | null | undefined): string =>
  TimeUtils.getTimezone({ teamId }) ?? coachZone();

/** Such as "04:30 pm". */
export const clockText = (date: Date, timezone: string): string =>
  TimeUtils.getDateStringForTimezone({ timezone, dateObj: date, dateFormatStr: 'hh:mm a' });

/** Such as "Tuesday, March 3rd, 2026". */
export function longDate(date: Date, zone: string): string {
  const local = DateTime.fromJSDate(date, { zone }).setLocale('en-US');
  return `${local.toFormat('cccc, LLLL')} ${ordinalDay(local.day)}, ${local.year}`;
}

/** Such as "Mar 5 @ 4:30 pm". */
export const startText = (date: Date, zone: string): string =>
  DateTime.fromJSDate(date, { zone })
    .setLocale('en-US')
    .toFormat("MMM d '@' h:mm a")
    .toLowerCase()
    .replace(/^./, (first) => first.toUpperCase());
