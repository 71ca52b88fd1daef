import { DateTime } from 'luxon';
import { saidTime } from '../../platform/time/said-time';

/** Today on this device, at a time of day such as "09:00". */
export const todayAt = (time: string): Date => DateTime.fromFormat(time, 'HH:mm').toJSDate();

/** What this device's clock showed at that moment, such as "09:00". */
export const clockTime = (time: Date): string => saidTime(time, 'HH:mm');
