import { Failure } from '../../platform/failure';
import type { Expression } from '../expressions.server';
import type { Zone } from '../people/time-utils';
import { TimeUtils } from '../people/time-utils.server';

/** Packets by the minutes in which they were measured, as charts of a session or a day show them. */

export interface IntervalPointRecord {
  /** When the interval begins, as the coach's clock shows it. */
  label: string;
  value: number | null;
  color: string;
}

/** The figures of intervals, in any order. */
export type IntervalRows<F> = readonly { key: { interval: string | number | null }; figures: F }[];

/** The start of a packet's interval, in seconds since 1970. Each hour begins a new one. */
export function intervalOf(minutes: number): Expression {
  if (!Number.isInteger(minutes) || minutes < 1) throw new Failure('invalid-interval', 'An interval is whole minutes');
  const length = Math.min(minutes, 60) * 60;
  const seconds = `date_part('epoch', "reportTime")`;
  // Those that divide the hour, as nearly all do, need no look at where it begins.
  if (3600 % length === 0) return `(floor(${seconds} / ${length}) * ${length})`;
  return `(floor(${seconds})::bigint - floor(${seconds})::bigint % 3600 % ${length})::float8`;
}

export const inOrder = <F>(rows: IntervalRows<F>) =>
  rows.map(({ key, figures }) => ({ start: Number(key.interval) * 1000, figures })).sort((a, b) => a.start - b.start);

/** The local time of the interval itself, also when the clocks have changed since. */
export const labelOf = (start: number, timezone: Zone, dateFormatStr: string): string =>
  TimeUtils.getDateStringForTimezone({ timezone, dateObj: new Date(start), dateFormatStr });
