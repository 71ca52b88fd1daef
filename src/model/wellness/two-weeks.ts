import type { Span } from '../../platform/time/calendar';
import { daysAfter } from '../../platform/time/spans';
import { addDays, type Day, endOfDay, startOfDay } from '../../platform/time/zones';

/** A week, and the one before it that it is held against. */
export interface TwoWeeks {
  current: Span;
  last: Span;
}

/** The seven days before the instant. */
export const weeksBefore = (to: Date): TwoWeeks => ({
  current: { from: daysAfter(to, -7), to },
  last: { from: daysAfter(to, -14), to: daysAfter(to, -7) },
});

/** The zone's seven days of which the given one is the last. */
export function weeksUpTo(day: Day, zone: string): TwoWeeks {
  const upTo = (last: Day): Span => ({ from: startOfDay(addDays(last, -6), zone), to: endOfDay(last, zone) });
  return { current: upTo(day), last: upTo(addDays(day, -7)) };
}
