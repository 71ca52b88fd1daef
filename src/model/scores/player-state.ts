import { groupBy } from '../../platform/group-by';
import { mean, zScoreOfLast } from '../../platform/statistics';
import { addDays, type Day, dayOf, startOfDay } from '../../platform/time/zones';
import type { HealthColor, PlayerStats, ScoreAverageRecord, ScoreDetail } from '../people/roster';
import { type Scores, shareOf } from './scale';
import type { ScoredSurvey } from './scored-surveys.server';

/** How a player's wellness state follows from the player's completed surveys. Pure. All days are the team's. */

/** The day on which a state is told, on the calendar of the player's team. */
export interface Today {
  today: Day;
  zone: string;
}

/** The bounds of the days before today. What was answered today counts from tomorrow on. */
export const daysBefore = ({ today, zone }: Today, days: number): { start: Date; end: Date } => ({
  start: startOfDay(addDays(today, -days), zone),
  end: startOfDay(today, zone),
});

export function scoredWithin<T extends Pick<ScoredSurvey, 'created'>>(
  scored: readonly T[],
  days: number,
  at: Today,
): T[] {
  const { start, end } = daysBefore(at, days);
  return scored.filter(({ created }) => created > start && created < end);
}

export type PeriodMeans = Pick<ScoreAverageRecord, 'bodyAverage' | 'mindAverage' | 'scoreAverage'>;
type Scored = Pick<ScoredSurvey, 'created' | 'total' | 'body' | 'mind'>;

export function meansOf(scored: readonly Scored[]): PeriodMeans | undefined {
  const counted = scored.filter(({ total }) => total !== null);
  if (counted.length === 0) return undefined;
  const meanOf = (part: keyof Scores) => mean(counted.map((survey) => survey[part] ?? undefined));
  return { bodyAverage: meanOf('body'), mindAverage: meanOf('mind'), scoreAverage: meanOf('total') };
}

export function scoreDetailOf(scored: readonly Scored[], maximum: Scores, at: Today): ScoreDetail {
  const over = (days: number): ScoreAverageRecord | null => {
    const means = meansOf(scoredWithin(scored, days, at));
    return means
      ? {
          ...means,
          scorePercent: shareOf(means.scoreAverage, maximum.total),
          bodyPercent: shareOf(means.bodyAverage, maximum.body),
          mindPercent: shareOf(means.mindAverage, maximum.mind),
        }
      : null;
  };
  return { oneDayAverage: over(1), threeDayAverage: over(3), sevenDayAverage: over(7), twentyOneDayAverage: over(21) };
}

interface Health {
  playerHealth: number | null;
  playerColor: HealthColor | null;
}

/**
 * The usual level of the week, moved by how unusual it is for this player. A warning always shows red. Without a
 * z-score, for which exactly 0 stands, there is no health to tell.
 */
export function healthOf(
  sevenDayZScore: number | undefined,
  week: ScoreAverageRecord | null,
  coachWarning?: string,
): Health {
  const health = sevenDayZScore && week ? Math.min(1, Math.max(0, 0.25 * sevenDayZScore + week.scorePercent)) : null;
  if (coachWarning) return { playerHealth: health === null ? null : Math.min(health, 0.4), playerColor: 'red' };
  return { playerHealth: health, playerColor: health === null ? null : colorOf(health) };
}

function colorOf(health: number): HealthColor {
  if (health >= 0.6) return 'green';
  return health >= 0.4 ? 'yellow' : 'red';
}

/** Each day is held against this many days that end with it. */
const sampleDays = 21;
/** How far back the stored figures reach. */
export const historyDays = 7 + sampleDays;
/** A steady player's z-score. Readers take exactly 0 for a player without data. */
const steady = 1e-6;

/** How unusual each of the last seven days was for the player, today included, and their mean. */
export function statsOf(scored: readonly Scored[], { today, zone }: Today): PlayerStats {
  const byDay = groupBy(
    scored.filter(({ total }) => total !== null),
    ({ created }) => dayOf(created, zone),
  );
  const daily = [...byDay]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([of, all]) => ({ of, score: mean(all.map(({ total }) => total ?? undefined)) }));
  const zScores = Array.from({ length: 7 }, (_, index) => {
    const last = addDays(today, index - 6);
    if (!byDay.has(last)) return 0;
    const sample = daily.filter(({ of }) => of <= last && of > addDays(last, -sampleDays));
    return zScoreOfLast(sample.map(({ score }) => score)) || steady;
  });
  const known = zScores.filter((zScore) => zScore !== 0);
  return {
    sevenDayZScore: known.length > 0 ? mean(known) || steady : 0,
    dailyZScores: zScores.map((totalZScore) => ({ dayZScore: { totalZScore } })),
    ...(known.length > 0 && { lastDay: today }),
  };
}

export const averageZScore = (dailyZScores: PlayerStats['dailyZScores']): number =>
  mean(dailyZScores.map(({ dayZScore }) => dayZScore.totalZScore));
