import { TimeUtils } from '../../model/roster/time-utils.client';
import { deviceZone } from '../../platform/device.client';
import { account } from '../../platform/server.client';
import { saidTime } from '../../ui/said-time';

/** By whose clock and calendar sessions are shown and picked: the signed-in coach's, wherever the device is. */
export const coachZone = (): string => TimeUtils.getTimezone({ coachId: account.userId }) ?? deviceZone();

/** The same for what a whole team sees alike, such as the day of a session. */
export const zoneOfSessions = (teamId: string | null | undefined): string =>
  TimeUtils.getTimezone({ teamId }) ?? coachZone();

/** Such as "04:30 pm". */
export const clockText = (date: Date, timezone: string): string =>
  TimeUtils.getDateStringForTimezone({ timezone, dateObj: date, dateFormatStr: 'hh:mm a' });

/** Such as "Tuesday, March 3rd, 2026". */
export const longDate = (date: Date, zone: string): string => saidTime(date, 'cccc, LLLL do, yyyy', zone);

/** Such as "Mar 5 @ 4:30 pm". */
export const startText = (date: Date, zone: string): string => saidTime(date, 'MMM d @ h:mm aa', zone);
