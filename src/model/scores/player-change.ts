import { groupBy } from '../../platform/group-by';
import { rounded } from '../../platform/statistics';
import { type Day, dayOf, startOfDay } from '../../platform/time/zones';
import type { ScoreAverageRecord } from '../people/roster';
import { meansOf } from './player-state';
import type { ScoredSurvey } from './scored-surveys.server';

/** How body and mind of each day compare with the player's usual level: 1 is as usual. */
export interface PlayerChangeRecord {
  bodyChanges?: number[];
  mindChanges?: number[];
  /** The team's day of each pair of changes, by its first instant; days without a score are missing. */
  days: Date[];
  /** The same on its calendar: the instant can be on another date where the coach is. */
  localDays: Day[];
  twentyOneDayAverage?: ScoreAverageRecord | null;
}

export function changesOf(
  scored: readonly ScoredSurvey[],
  usual: ScoreAverageRecord | null | undefined,
  zone: string,
): PlayerChangeRecord {
  const counted = scored.filter(({ total }) => total !== null);
  const byDay = groupBy(counted, ({ created }) => dayOf(created, zone));
  const days = [...byDay.keys()].sort();
  const means = days.flatMap((day) => meansOf(byDay.get(day) ?? []) ?? []);
  return {
    days: days.map((day) => startOfDay(day, zone)),
    localDays: days,
    twentyOneDayAverage: usual,
    ...(usual && {
      bodyChanges: means.map(({ bodyAverage }) => ratio(bodyAverage, usual.bodyAverage)),
      mindChanges: means.map(({ mindAverage }) => ratio(mindAverage, usual.mindAverage)),
    }),
  };
}

/** Without the dust of averages, so that a usual day is exactly 1. So is one on which nobody asked about it. */
const ratio = (value: number, usual: number): number => (value === 0 ? 1 : rounded(value / usual, 9));

/** One bar of the change chart. */
export interface ChangePoint {
  /** The bar's position, from 1. */
  label: number;
  /** How far above or below the usual level, as a fraction. */
  value: number;
  color: string;
  day: Date;
  localDay: Day;
}

export const changePoints = (
  changes: readonly number[] | undefined,
  { days, localDays }: Pick<PlayerChangeRecord, 'days' | 'localDays'> = { days: [], localDays: [] },
): ChangePoint[] =>
  (changes ?? []).map((change, index) => ({
    label: index + 1,
    value: change - 1,
    color: change < 1 ? 'red' : '#00A3DA',
    day: days[index] as Date,
    localDay: localDays[index] as Day,
  }));
