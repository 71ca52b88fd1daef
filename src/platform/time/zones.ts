import { dayLength } from './spans';
import { isZone } from './zone-names';

/**
 * Days and clocks of a time zone, such as "America/New_York". A day is written as "2026-03-08" and a time of the day as
 * "09:00". Everything here is computed from the arguments alone, and quick enough to be called for every record.
 */
export type Day = string;

const hour = 60 * 60_000;

/** How far the zone's clocks are ahead of UTC at the instant, in milliseconds. */
export function offsetAt(instant: Date | number, zone: string): number {
  const time = Number(instant);
  const { at, byDay } = offsetsOf(zone);
  const utcDay = Math.floor(time / dayLength);
  let offset = byDay.get(utcDay);
  if (offset === undefined) {
    const first = at(utcDay * dayLength);
    offset = first === at((utcDay + 1) * dayLength) ? first : 'changes';
    byDay.set(utcDay, offset);
  }
  return offset === 'changes' ? at(time) : offset;
}

/** The day that the zone's calendars show at the instant. */
export const dayOf = (instant: Date | number, zone: string): Day => written(Number(instant) + offsetAt(instant, zone));

/** The first instant of the day in the zone, which isn't midnight where the clocks skip that. */
export const startOfDay = (day: Day, zone: string): Date => firstInstant(read(day), zone);

/** The last millisecond of the day in the zone. */
export const endOfDay = (day: Day, zone: string): Date => new Date(startOfDay(addDays(day, 1), zone).getTime() - 1);

/**
 * The instant at which the zone's clocks show the time on that day. Of a time that they show twice it is the first;
 * for a time that they skip it is the moment when they do.
 */
export const instantOf = (day: Day, time: string, zone: string): Date => firstInstant(read(`${day}T${time}Z`), zone);

/**
 * The same time of the day, so many days later. Of a time that the clocks show twice then it is the one that goes by the
 * present offset; one that they skip is as much later as they are.
 */
export function daysLater(instant: Date | number, days: number, zone: string): Date {
  const now = offsetAt(instant, zone);
  const reading = Number(instant) + now + days * dayLength;
  const then = offsetAt(reading - now, zone);
  return new Date(reading - (then === now ? now : Math.min(then, offsetAt(reading - then, zone))));
}

export const addDays = (day: Day, days: number): Day => written(read(day) + days * dayLength);

/** Fails for years of more than four digits: without their end, the next day would be the same one. */
function written(reading: number): Day {
  const [day = '', time] = new Date(reading).toISOString().split('T');
  if (day.length === 10 && time) return day;
  throw new RangeError(`"${day}" is in no year of four digits`);
}

/** What clocks show, as the instant at which UTC's show it. */
function read(text: string): number {
  const reading = Date.parse(text);
  if (Number.isNaN(reading)) throw new Error(`"${text}" is no day, or no time of a day`);
  return reading;
}

/** The first instant at which the zone's clocks have reached the reading. */
function firstInstant(reading: number, zone: string): Date {
  // No clock is further from UTC than this.
  const before = offsetAt(reading - 14 * hour, zone);
  const after = offsetAt(reading + 12 * hour, zone);
  if (before === after) return new Date(reading - before);
  const reached = (time: number) => time + offsetAt(time, zone) >= reading;
  let early = reading - Math.max(before, after);
  let late = reading - Math.min(before, after);
  if (reached(early)) return new Date(early);
  while (late - early > 1) {
    const middle = Math.floor((early + late) / 2);
    if (reached(middle)) late = middle;
    else early = middle;
  }
  return new Date(late);
}

interface Offsets {
  /** Asks the platform, which takes long. */
  at: (time: number) => number;
  /** The answers by days of UTC, for all but those on which the clocks change. */
  byDay: Map<number, number | 'changes'>;
}

const zones = new Map<string, Offsets>();

function offsetsOf(name: string): Offsets {
  const known = zones.get(name);
  if (known) return known;
  if (!isZone(name)) throw new Error(`There is no time zone "${name}"`);
  const offsets: Offsets = { at: clockOf(name), byDay: new Map() };
  zones.set(name, offsets);
  return offsets;
}

/** How far the clocks are ahead, by what the platform writes of them. It knows no milliseconds. */
function clockOf(zone: string): Offsets['at'] {
  const writes = new Intl.DateTimeFormat('en-US', {
    timeZone: zone,
    hourCycle: 'h23',
    era: 'short',
    ...{ year: 'numeric', month: 'numeric', day: 'numeric' },
    ...{ hour: 'numeric', minute: 'numeric', second: 'numeric' },
  });
  return (time) => {
    if (Number.isNaN(time)) return time;
    const parts = new Map(writes.formatToParts(time).map(({ type, value }) => [type, value]));
    const [year = 0, month = 0, day = 0, ...clock] = unitsOfClock.map((unit) => Number(parts.get(unit)));
    const shown = new Date(0);
    shown.setUTCFullYear(parts.get('era') === 'BC' ? 1 - year : year, month - 1, day);
    const [hours = 0, minutes, seconds] = clock;
    return shown.setUTCHours(hours, minutes, seconds) - Math.floor(time / 1000) * 1000;
  };
}

const unitsOfClock = ['year', 'month', 'day', 'hour', 'minute', 'second'] as const;
