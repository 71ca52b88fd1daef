import { own } from '../../platform/own';
import { rounded } from '../../platform/statistics';
import type { AveragesByLabel, LatestScoresRecord } from '../people/roster';
import { scoredWithin, type Today } from '../scores/player-state';
import type { AnswerSums, ScoredSurvey } from '../scores/scored-surveys.server';
import { nameOf } from './question';
import type { QuestionDoc, ResponseDoc, SurveyDoc, SurveyInstanceDoc } from './surveys';

/** How answers become scores. Pure. Sums lose the dust that decimal weights leave in them: four is 4, not 3.9999999. */

type Answer = Pick<ResponseDoc, 'questionId' | 'answer'>;
type Score = Required<Pick<SurveyInstanceDoc, 'score' | 'groupScores'>>;

/** Sums by names that people choose. */
class Sums {
  private readonly sums = new Map<string, number>();

  add(name: string, value: number): void {
    this.sums.set(name, (this.sums.get(name) ?? 0) + value);
  }

  record(finish: (sum: number) => number): Record<string, number> {
    return Object.fromEntries([...this.sums].map(([name, sum]) => [name, finish(sum)]));
  }
}

/** Each answer counts with its question's weight, in all and for the question's group; not if the question is gone. */
export function scoreOf(answers: readonly Answer[], questions: readonly QuestionDoc[]): Score {
  const byId = new Map(questions.map((question) => [question._id, question]));
  const groups = new Sums();
  let score = 0;
  for (const { questionId, answer } of answers) {
    const question = byId.get(questionId);
    if (!question) continue;
    const value = answer * (Number(question.weight) || 0);
    score += value;
    if (question.questionGroup) groups.add(question.questionGroup, value);
  }
  return { score: exact(score), groupScores: groups.record(exact) };
}

const exact = (sum: number): number => rounded(sum, 9);

/** The means of a survey's instances: by group, by question, and `total`, which without any is not a number. */
export function averagesOf(
  completed: readonly Pick<ScoredSurvey, 'stored'>[],
  sumOf: (question: QuestionDoc) => number,
  questions: readonly QuestionDoc[],
): AveragesByLabel {
  const [labels, groups] = [new Sums(), new Sums()];
  let total = 0;
  for (const { stored } of completed) {
    total += stored.score;
    for (const [group, value] of Object.entries(stored.groupScores)) groups.add(group, value);
  }
  for (const question of completed.length > 0 ? questions : []) labels.add(nameOf(question), sumOf(question));
  const mean = (sum: number) => rounded(sum / completed.length, 2);
  return { ...labels.record(mean), ...groups.record(mean), total: mean(total) };
}

/** By how many per cent each value lies above or below the same one of the base. */
export function calcPercentChangeForGroupedQuestions(period: AveragesByLabel, base: AveragesByLabel): AveragesByLabel {
  return Object.fromEntries(
    Object.entries(period).map(([name, value]) => [
      name,
      rounded(100 * (value / (own(base, name) ?? Number.NaN) - 1), 2),
    ]),
  );
}

/** The days over which each survey has averages. */
export const latestPeriods = [1, 3, 7, 21] as const;

/** A player's averages for one survey, from what it has completed of it and the sums of its answers in these periods. */
export function latestScoresOf(
  completed: readonly ScoredSurvey[],
  answers: readonly AnswerSums[],
  questions: readonly QuestionDoc[],
  at: Today,
): LatestScoresRecord {
  const byId = new Map(answers.map(({ questionId, sums }) => [questionId, sums]));
  const over = (days: (typeof latestPeriods)[number]) =>
    averagesOf(
      scoredWithin(completed, days, at),
      ({ _id }) => byId.get(_id)?.[latestPeriods.indexOf(days)] ?? 0,
      questions,
    );
  const totals = { singleDay: over(1), threeDay: over(3), sevenDay: over(7), twentyOneDay: over(21) };
  const change = (period: AveragesByLabel) => calcPercentChangeForGroupedQuestions(period, totals.twentyOneDay);
  return {
    totals,
    percentChange: {
      singleDayChange: change(totals.singleDay),
      threeDayChange: change(totals.threeDay),
      sevenDayChange: change(totals.sevenDay),
      twentyOneDayChange: change(totals.twentyOneDay),
    },
  };
}

/** The mean of the scores in per cent, without those that are 0, or `false` when nothing is left. */
export function meanScore(
  instances: readonly Pick<SurveyInstanceDoc, 'score'>[],
  among = instances.filter(({ score }) => score).length,
): number | false {
  const sum = instances.reduce((total, { score }) => total + 100 * (score || 0), 0);
  return sum !== 0 && Math.round(sum / among);
}

/** The same over the newest of the completed instances of each survey. A survey without one counts as 0. */
export function latestScore(
  surveys: readonly Pick<SurveyDoc, '_id'>[],
  completed: readonly SurveyInstanceDoc[],
): number | false {
  const newest = surveys.flatMap(({ _id }) => completed.find(({ surveyId }) => surveyId === _id) ?? []);
  return meanScore(newest, surveys.length);
}
