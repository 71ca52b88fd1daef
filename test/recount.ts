import { rounded } from '../src/platform/statistics';
import { isPlain } from '../src/platform/store/documents';

/** What tests work figures out a second time with: the plainest way, on what clocks showed, as texts such as "2026-03-08". */

export const mean = (values: readonly number[]): number =>
  values.reduce((total, value) => total + value, 0) / values.length;

export function zScoreOfLast(values: readonly number[]): number {
  const middle = mean(values);
  const spread = Math.sqrt(mean(values.map((value) => (value - middle) ** 2)));
  return spread < 1e-9 ? 0 : ((values.at(-1) ?? 0) - middle) / spread;
}

export const dayBefore = (day: string, days: number): string =>
  new Date(Date.parse(day) - days * 86_400_000).toISOString().slice(0, 10);

/** Writes instants such as "2026-03-08 21:15:00". */
export const clockIn = (timeZone: string): Intl.DateTimeFormat =>
  new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' });

/** The same with all numbers as far as they hold: the database adds up in no certain order. */
export function withoutDust<T>(value: T): T {
  if (typeof value === 'number') return rounded(value, 9) as T;
  if (Array.isArray(value)) return value.map(withoutDust) as T;
  if (!isPlain(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, held]) => [name, withoutDust(held)])) as T;
}
