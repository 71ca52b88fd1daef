import { saidTime } from '../../platform/time/said-time';
import { demandShort } from '../../platform/time/spans';
import { zoneHere } from '../../platform/time/zone-names';
import { dayOf, daysLater, instantOf, offsetAt, startOfDay } from '../../platform/time/zones';

/**
 * Days and times in a named zone, and the texts made of them, from the arguments alone. Where no zone is named, the
 * clock of the running side counts: UTC on the server, the device's in a client.
 */

export type Zone = string | null | undefined;

export interface LocalDate {
  timezone?: Zone;
  dateObj?: Date;
  ignoreTime?: boolean;
}

interface ClockStyle {
  hideSeconds?: boolean;
  padZeros?: boolean;
}

interface MovedFields<T> {
  deltaTime: number;
  fields: string | readonly string[];
  obj: T;
  inPlace?: boolean;
}

/** The members of `TimeUtils` that need no stored record. */
export const ZoneTimes = {
  /**
   * The midnight at which a date begins in the zone. It is the date that this side's clock shows, or, without
   * `ignoreTime`, the zone's own.
   */
  getLocalDateObj({ timezone, dateObj = new Date(), ignoreTime = true }: LocalDate): Date {
    const zone = timezone ?? zoneHere();
    if (!ignoreTime) return startOfDay(dayOf(dateObj, zone), zone);
    return new Date(Date.parse(dayOf(dateObj, zoneHere())) - offsetAt(dateObj, zone));
  },

  getDateStringForTimezone: (of: { timezone: Zone; dateObj: Date; dateFormatStr?: string }): string =>
    saidTime(of.dateObj, of.dateFormatStr ?? 'MM/DD/YYYY', of.timezone),

  /** How far the zone is ahead of UTC, in "milliseconds", "seconds" or "minutes". */
  getOffsetForTimezone(of: { tz?: Zone; units?: string; forDate?: Date | null }): number | undefined {
    const unit = milliseconds.get(of.units ?? 'milliseconds');
    return unit && offsetAt(of.forDate ?? new Date(), of.tz ?? zoneHere()) / unit;
  },

  timeStampForCSVExport: ({ dateObj }: { dateObj: Date | number }): string =>
    saidTime(dateObj, 'MM/DD/YYYY hh:mm:ss.SSS'),

  timeStampForCSVExportWithTz: (of: { tz: Zone; dateObj: Date | number; type?: string }): string | undefined =>
    (of.type ?? 'dateStr') === 'dateStr' ? saidTime(of.dateObj, 'YYYY-MM-DD hh:mm:ss.SSS A', of.tz) : undefined,

  /** The instant that is meant. A text without an offset is what the zone's clocks show. */
  toUTC({ date, timezone }: { date?: Date | string | null; timezone?: Zone }): Date {
    if (typeof date !== 'string') return new Date(date ?? Date.now());
    const [, day, time = '00:00'] = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d[\d:.]*))?$/.exec(date.trim()) ?? [];
    return day ? instantOf(day, time, timezone ?? zoneHere()) : new Date(date);
  },

  /** `date` on this side's clock, at the hour and minute that `time` has in the zone. */
  getLocalTimeForServerDate({ time, date, timezone }: { time: Date; date: Date; timezone: Zone }): Date {
    const shown = new Date(time.getTime() + offsetAt(time, timezone ?? zoneHere()));
    const local = new Date(date);
    local.setHours(shown.getUTCHours(), shown.getUTCMinutes());
    return local;
  },

  /** The way back: the day of `date` and the hour and minute of `time`, as this side's clock shows them, in the zone. */
  getCorrectTimeForDate: ({ time, date, timezone }: { time: Date; date: Date; timezone: Zone }): Date =>
    instantOf(dayOf(date, zoneHere()), saidTime(time, 'HH:mm'), timezone ?? zoneHere()),

  displayDiffAsClock: ({ start, end, ...style }: { start: Date; end: Date } & ClockStyle): string =>
    ZoneTimes.displaySecondsAsClock({ seconds: Math.trunc((end.getTime() - start.getTime()) / 1000), ...style }),

  /**
   * Such as 1:05, 1:01:01 or, padded, 00:01:05. A clock that is behind the one of the start shows 0:00 until it has
   * reached it.
   */
  displaySecondsAsClock({ seconds: sinceStart, hideSeconds, padZeros }: { seconds: number } & ClockStyle): string {
    const seconds = Math.max(0, sinceStart);
    const days = Math.floor(seconds / 86_400);
    const hours = Math.floor((seconds % 86_400) / 3600);
    const minutes = Math.floor((seconds % 3600) / 60);
    const parts = days !== 0 ? [days] : [];
    if (days !== 0 || hours !== 0 || padZeros) parts.push(hours);
    parts.push(minutes);
    const clock = parts.map((part, place) => (place > 0 || (padZeros && days === 0) ? padded(part) : part)).join(':');
    return hideSeconds ? clock : `${clock}:${padded(seconds % 60)}`;
  },

  /** The same time of day, so many days later by the zone's calendar. */
  addDays: (date: Date, days: number, timezone?: Zone): Date => daysLater(date, days, timezone ?? zoneHere()),

  /** From the first date in steps of one of the zone's days, as long as the last isn't passed. */
  getDates(startDate: Date, endDate: Date, timezone?: Zone): Date[] {
    const dates: Date[] = [];
    for (let date = startDate; date <= endDate; date = ZoneTimes.addDays(startDate, dates.length, timezone)) {
      demandShort(dates.length);
      dates.push(date);
    }
    return dates;
  },

  adjustTime: ({ time, deltaTime }: { time: Date | number; deltaTime: number }): Date =>
    new Date(Number(time) + deltaTime),

  getDeltaTimeBetweenDates: ({ firstTime, secondTime }: { firstTime: Date; secondTime: Date }): number =>
    secondTime.getTime() - firstTime.getTime(),

  /** Moves the named dates of a record, in a copy unless `inPlace`. Those that the record doesn't have are skipped. */
  adjustTimesForFieldsOfObject<T extends object>({ deltaTime, fields, obj, inPlace }: MovedFields<T>): T {
    if (typeof deltaTime !== 'number') {
      throw new Error('adjustTimesForFieldsOfObject deltaTime parameter must be a number');
    }
    const moved: T = inPlace ? obj : { ...obj };
    if (deltaTime === 0) return moved;
    const names = typeof fields === 'string' ? [fields] : fields;
    if (!Array.isArray(names)) {
      throw new Error('adjustTimesForFieldsOfObject fields parameter must be string or array of strings');
    }
    for (const [name, time] of Object.entries(moved)) {
      if (time && names.includes(name)) Object.assign(moved, { [name]: ZoneTimes.adjustTime({ time, deltaTime }) });
    }
    return moved;
  },
};

const milliseconds = new Map([
  ['milliseconds', 1],
  ['seconds', 1000],
  ['minutes', 60_000],
]);

const padded = (value: number): string => (value < 10 ? `0${value}` : `${value}`);
