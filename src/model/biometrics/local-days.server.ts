import type { Day } from '../../platform/time/zones';
import type { Expression } from '../expressions.server';
import { daysOf, type Span } from '../wellness/calendar';

/** Packets by the days of a zone, each with the clock of its own date, also where the clocks change in between. */
export interface LocalDays {
  days: readonly Day[];
  /** What groups packets in SQL. */
  dayKey: Expression;
  /** The day of such a group. */
  dayAt: (key: unknown) => Day;
}

export function localDays(span: Span): LocalDays {
  const { days, starts } = daysOf(span);
  return {
    days,
    dayKey: `width_bucket(extract(epoch from "reportTime")::float8 * 1000, '{${starts.join(',')}}'::float8[])`,
    dayAt: (key) => days[Number(key) - 1] ?? '',
  };
}
