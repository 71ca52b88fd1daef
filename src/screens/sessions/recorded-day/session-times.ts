import { TimeUtils } from '../../../model/people/time-utils.client';
import type { SessionTagRecord } from '../../../model/sessions/sessions';
import { addDays, type Day, dayOf, instantOf } from '../../../platform/time/zones';

/**
 * How times of the day become a selection on its graph, and the other way round. Forms hold a day such as "2026-03-05" and
 * times such as "16:30", as the coach's own clocks show them; the graph's bars and all that is stored are instants.
 */

/** A bar: when its first and its last packet were measured. */
export interface IntervalPoint {
  label?: string;
  value?: number | null;
  color?: string | undefined;
  startIntervalTime: Date;
  endIntervalTime: Date;
}

/** The first and the last bar of a selection. */
export type Extent = readonly [first: number, last: number];

export interface TimeSpan {
  startTime?: string | undefined;
  endTime?: string | undefined;
}

const minute = 60_000;
const minuteOf = (time: Date): number => Math.floor(time.getTime() / minute);

export const clockAt = (timezone: string, instant: Date): string =>
  TimeUtils.getDateStringForTimezone({ timezone, dateObj: instant, dateFormatStr: 'HH:mm' });

/** Such as "4:05p", by the clock of the times beside the graph: the team's may be another one. */
export function labelOfBar(start: Date, minuteInterval: number, timezone: string): string {
  const interval = minuteInterval * minute;
  const dateObj = new Date(Math.floor(start.getTime() / interval) * interval);
  const text = TimeUtils.getDateStringForTimezone({ timezone, dateObj, dateFormatStr: 'h:mma' });
  return text.replace('am', '').replace('pm', 'p');
}

/** The instant of a time that a session's drill has. After midnight it is one of the next day. */
export function timeInSession(time: string, { from, to }: { from: Date; to: Date }, zone: string): Date {
  const day = dayOf(from, zone);
  const isAfterMidnight = dayOf(to, zone) > day && time < clockAt(zone, from);
  return instantOf(isAfterMidnight ? addDays(day, 1) : day, time, zone);
}

/** The day on which the session ends. Midnight is the end of a day, not its beginning. */
export const lastDayOf = (day: Day, { startTime = '', endTime }: TimeSpan): Day =>
  endTime === '00:00' && startTime > endTime ? addDays(day, 1) : day;

/** From the first to the last bar that begin within the times. A time that isn't there leaves the other's bar. */
export function getBrushExtentForTime(
  times: TimeSpan,
  values: readonly IntervalPoint[],
  day: Day,
  zone: string,
): Extent | undefined {
  const { startTime, endTime } = times;
  const from = startTime === undefined ? undefined : minuteOf(instantOf(day, startTime, zone));
  const to = endTime === undefined ? undefined : minuteOf(instantOf(lastDayOf(day, times), endTime, zone));
  const first = from === undefined ? -1 : values.findIndex((point) => minuteOf(point.startIntervalTime) >= from);
  const last = to === undefined ? -1 : values.findLastIndex((point) => minuteOf(point.startIntervalTime) <= to);
  if (from === undefined) return last < 0 ? undefined : [last, last];
  if (to === undefined) return first < 0 ? undefined : [first, first];
  return first < 0 || last < first ? undefined : [first, last];
}

/** The session ends where the last of the bars begins. */
export const timesOfBars = (bars: readonly IntervalPoint[], zone: string): TimeSpan => ({
  startTime: bars[0] && clockAt(zone, bars[0].startIntervalTime),
  endTime: bars.length > 0 ? clockAt(zone, (bars.at(-1) as IntervalPoint).startIntervalTime) : undefined,
});

type Timed = Pick<SessionTagRecord, 'startedAt' | 'completedAt'>;

/** The bars that lie wholly within the drill. */
export function barsOfTag({ startedAt, completedAt }: Timed, values: readonly IntervalPoint[]): Extent | undefined {
  if (!startedAt || !completedAt) return undefined;
  const isWithin = (point: IntervalPoint) =>
    point.startIntervalTime >= startedAt && point.endIntervalTime <= completedAt;
  const first = values.findIndex(isWithin);
  return first < 0 ? undefined : [first, values.findLastIndex(isWithin)];
}

/** The times that a drill gets from its first and its last bar. Without bars it has none. */
export const timesOfTag = (first: IntervalPoint | undefined, last: IntervalPoint | undefined) => {
  const [startedAt, completedAt] = [first?.startIntervalTime, last?.endIntervalTime];
  const actualDurationSecs =
    startedAt && completedAt ? Math.round((completedAt.getTime() - startedAt.getTime()) / 1000) : undefined;
  return { startedAt, completedAt, actualDurationSecs };
};

/** The drill at the same times, so many days later. */
export function daysLater<Tag extends Timed>(tag: Tag, days: number, zone: string): Tag {
  const moved = (time: Date | undefined) => time && TimeUtils.addDays(time, days, zone);
  return { ...tag, startedAt: moved(tag.startedAt), completedAt: moved(tag.completedAt) };
}

/** Says it when a drill lies outside the session: its packets don't count then. */
export function outsideSession(
  { name, startedAt, completedAt }: Timed & { name: string },
  session: { from: Date; to: Date },
): string | undefined {
  if (!startedAt || !completedAt) return undefined;
  const early = minuteOf(session.from) - minuteOf(completedAt);
  const late = minuteOf(startedAt) - minuteOf(session.to);
  const minutes = (count: number) => `${count} ${count === 1 ? 'minute' : 'minutes'}`;
  if (late > 0) return `${name} began ${minutes(late)} after selected session time period.`;
  if (early > 0) return `${name} finished ${minutes(early)} before selected session time period.`;
  return undefined;
}

/** What the address presets. */
export interface AskedDay extends TimeSpan {
  day: Day;
}

/** The day comes as "03-05-2026" or "3/5/2026", the times in seconds since 1970. */
export function getDayFromQuery(query: URLSearchParams, zone: string): AskedDay {
  const [, month = '', day = '', year] = /^(\d\d?)[-/](\d\d?)[-/](\d{4})$/.exec(query.get('dateStr') ?? '') ?? [];
  const written = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  const isDay = year !== undefined && !Number.isNaN(Date.parse(written));
  const time = (name: string) => {
    const seconds = Number(query.get(name) || Number.NaN);
    return Number.isFinite(seconds) ? clockAt(zone, new Date(seconds * 1000)) : undefined;
  };
  return {
    day: isDay ? written : dayOf(new Date(), zone),
    startTime: time('startTime'),
    endTime: time('endTime'),
  };
}
