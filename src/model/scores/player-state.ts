import { groupBy } from '../../platform/group-by';
import { mean, rounded, zScoreOfLast } from '../../platform/statistics';
import { addDays, dayOf, startOfDay } from '../../platform/time/zones';
import type { HealthColor, PlayerStats, ScoreAverageRecord, ScoreDetail } from '../people/roster';
import type { QuestionDoc, SurveyDoc, SurveyInstanceDoc } from '../surveys/surveys';

/**
 * How a player's wellness state follows from the player's completed surveys. Pure. Averages over a period count the days
 * of the server's clock, which is UTC; what stands for a single day has one of the team's.
 */

interface MaximumScores {
  total: number;
  body: number;
  mind: number;
}

/** For a team whose surveys give none. */
const usualMaximum: MaximumScores = { total: 5, body: 2.75, mind: 2.25 };

export const ofGroup = (questions: readonly QuestionDoc[], group: string): QuestionDoc[] =>
  questions.filter(({ questionGroup }) => questionGroup === group);

/**
 * The surveys that score. One that weighs no question, such as a new one without any yet, gives 0 whatever is answered: counted
 * with the others it would lower the highest score at once, but the averages only with its first answers.
 */
export function weighingSurveys(surveys: SurveyDoc[], questions: readonly QuestionDoc[]): SurveyDoc[] {
  const weighed = new Set(questions.filter(({ weight }) => Number(weight) > 0).map(({ _id }) => _id));
  const weighing = surveys.filter((survey) => survey.questions.some((id) => weighed.has(id)));
  return weighing.length > 0 ? weighing : surveys;
}

/** The highest average score that the surveys allow with these questions. One that two surveys ask counts once. */
export const highestScore = (surveys: readonly SurveyDoc[], questions: readonly QuestionDoc[]): number =>
  rounded(
    questions.reduce((total, { weight }) => total + (5 * (Number(weight) || 0)) / surveys.length, 0),
    9,
  );

export const maximumScores = (surveys: readonly SurveyDoc[], questions: readonly QuestionDoc[]): MaximumScores => ({
  total: highestScore(surveys, questions) || usualMaximum.total,
  body: highestScore(surveys, ofGroup(questions, 'body')) || usualMaximum.body,
  mind: highestScore(surveys, ofGroup(questions, 'mind')) || usualMaximum.mind,
});

/** The completed surveys of the days before today; those of today count from tomorrow on. */
export function scoredWithin(
  instances: readonly SurveyInstanceDoc[],
  days: number,
  now: Date,
  zone = 'UTC',
): SurveyInstanceDoc[] {
  const today = dayOf(now, zone);
  const [start, end] = [startOfDay(addDays(today, -days), zone), startOfDay(today, zone)];
  return instances.filter(
    ({ complete, score, groupScores, created }) =>
      complete && groupScores && Number.isFinite(score) && created > start && created < end,
  );
}

export type PeriodMeans = Pick<ScoreAverageRecord, 'bodyAverage' | 'mindAverage' | 'scoreAverage'>;

export function meansOf(instances: readonly SurveyInstanceDoc[]): PeriodMeans | undefined {
  if (instances.length === 0) return undefined;
  return {
    bodyAverage: mean(instances.map(({ groupScores }) => groupScores?.body)),
    mindAverage: mean(instances.map(({ groupScores }) => groupScores?.mind)),
    scoreAverage: mean(instances.map(({ score }) => score)),
  };
}

export function scoreDetailOf(instances: readonly SurveyInstanceDoc[], maximum: MaximumScores, now: Date): ScoreDetail {
  const over = (days: number): ScoreAverageRecord | null => {
    const means = meansOf(scoredWithin(instances, days, now));
    return means
      ? {
          ...means,
          scorePercent: means.scoreAverage / maximum.total,
          bodyPercent: means.bodyAverage / maximum.body,
          mindPercent: means.mindAverage / maximum.mind,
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

/** How unusual each of the zone's last seven days was for the player, today included, and their mean. */
export function statsOf(instances: readonly SurveyInstanceDoc[], now: Date, zone: string): PlayerStats {
  const scored = instances.filter(({ complete, score }) => complete && Number.isFinite(score));
  const byDay = groupBy(scored, ({ created }) => dayOf(created, zone));
  const daily = [...byDay]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([of, all]) => ({ of, score: mean(all.map(({ score }) => score)) }));
  const today = dayOf(now, zone);
  const dailyZScores = Array.from({ length: 7 }, (_, index) => {
    const last = addDays(today, index - 6);
    if (!byDay.has(last)) return 0;
    const sample = daily.filter(({ of }) => of <= last && of > addDays(last, -sampleDays));
    return zScoreOfLast(sample.map(({ score }) => score)) || steady;
  });
  return statsWith(dailyZScores);
}

/** The same stats so many days later, if nothing was answered since: a day's figure depends on none that come after it. */
export const statsAfter = ({ dailyZScores }: PlayerStats, days: number): PlayerStats =>
  statsWith([
    ...dailyZScores.slice(days).map(({ dayZScore }) => dayZScore.totalZScore),
    ...Array<number>(Math.min(days, dailyZScores.length)).fill(0),
  ]);

function statsWith(dailyZScores: readonly number[]): PlayerStats {
  const known = dailyZScores.filter((zScore) => zScore !== 0);
  return {
    sevenDayZScore: known.length > 0 ? mean(known) || steady : 0,
    dailyZScores: dailyZScores.map((totalZScore) => ({ dayZScore: { totalZScore } })),
  };
}

export const averageZScore = (dailyZScores: PlayerStats['dailyZScores']): number =>
  mean(dailyZScores.map(({ dayZScore }) => dayZScore.totalZScore));
