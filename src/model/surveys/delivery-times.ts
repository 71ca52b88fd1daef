import { DateTime, IANAZone } from 'luxon';

/** The instant at which the zone's clocks show a time ("HH:mm") today. Without a known zone, that of UTC. */
export function instantToday(time: string, zone: string | null | undefined, now = new Date()): Date {
  const [hour, minute] = time.split(':').map(Number);
  const { year, month, day } = DateTime.fromJSDate(now, { zone: 'utc' });
  const known = zone && IANAZone.isValidZone(zone) ? zone : 'utc';
  return DateTime.fromObject({ year, month, day, hour, minute }, { zone: known }).toJSDate();
}
