import { isZone } from '../../platform/time/zone-names';
import { dayOf, instantOf } from '../../platform/time/zones';

/** The instant at which the zone's clocks show a time ("HH:mm") today. Without a known zone, that of UTC. */
export const instantToday = (time: string, zone: string | null | undefined, now = new Date()): Date =>
  instantOf(dayOf(now, 'UTC'), time, isZone(zone) ? zone : 'UTC');
