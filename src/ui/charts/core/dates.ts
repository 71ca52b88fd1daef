import { addDays, dayOf } from '../../../platform/time/zones';

/** How charts write days and times. */
const styles = {
  /** Such as 03/05. */
  day: { month: '2-digit', day: '2-digit' },
  /** Such as 3/05. */
  shortDay: { month: 'numeric', day: '2-digit' },
  /** Such as Mar 05. */
  namedDay: { month: 'short', day: '2-digit' },
  /** Such as Mar 5. */
  date: { month: 'short', day: 'numeric' },
  /** Such as Mar 5, 2026. */
  fullDate: { month: 'short', day: 'numeric', year: 'numeric' },
  weekday: { weekday: 'short' },
  /** Such as 04:30:05 PM. */
  clock: { hour: '2-digit', minute: '2-digit', second: '2-digit', hour12: true },
  /** Such as 30:05. */
  minutes: { minute: '2-digit', second: '2-digit' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

export type DateStyle = keyof typeof styles;

const formats = new Map<string, Intl.DateTimeFormat>();

/** An instant as the zone's clocks and calendars show it. */
export function dateText(instant: Date | number, style: DateStyle, zone: string): string {
  const key = `${style} ${zone}`;
  const format = formats.get(key) ?? new Intl.DateTimeFormat('en-US', { ...styles[style], timeZone: zone });
  formats.set(key, format);
  // Between the time and AM or PM stands a space that some letters lack.
  return format.format(instant).replace(/\s/g, ' ');
}

const halfDay = 12 * 60 * 60 * 1000;

/**
 * A whole day that comes as the instant of its midnight. Its noon is read, which other zones have on the same date:
 * so a device abroad doesn't show the day before.
 */
export const dayText = (midnight: Date | number, style: DateStyle, zone: string): string =>
  dateText(Number(midnight) + halfDay, style, zone);

/** The date of so many days ago. */
export const dayAgo = (days: number, style: DateStyle, zone: string): string =>
  dateText(Date.parse(addDays(dayOf(Date.now(), zone), -days)), style, 'UTC');
