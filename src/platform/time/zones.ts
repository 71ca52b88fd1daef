import { IANAZone } from 'luxon';
import { dayLength } from './spans';
import { isZone } from './zone-names';

/**
 * Days and clocks of a time zone, such as "America/New_York". A day is written as "2026-03-08" and a time of the day as
 * "09:00". Everything here is computed from the arguments alone, and quick enough to be called for every record.
 */
export type Day = string;

const minute = 60_000;
const hour = 60 * minute;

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
  const zone = IANAZone.create(name);
  const offsets: Offsets = { at: (time) => zone.offset(time) * minute, byDay: new Map() };
  zones.set(name, offsets);
  return offsets;
}
