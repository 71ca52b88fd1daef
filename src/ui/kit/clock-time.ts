import { saidTime } from '../../platform/time/said-time';
import { zoneHere } from '../../platform/time/zone-names';
import { dayOf, instantOf } from '../../platform/time/zones';

/** Today on this device, at a time of day such as "09:00". */
export const todayAt = (time: string): Date => instantOf(dayOf(new Date(), zoneHere()), time, zoneHere());

/** What this device's clock showed at that moment, such as "09:00". */
export const clockTime = (time: Date): string => saidTime(time, 'HH:mm');
