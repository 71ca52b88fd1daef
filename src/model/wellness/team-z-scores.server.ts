import { groupBy } from '../../platform/group-by';
import { averageOf, zScoreOfLast } from '../../platform/statistics';
import { addDays, type Day, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { ofGroup, scaleOf } from '../scores/scale';
import { questions, surveys } from '../surveys/records.server';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import type { QuestionDoc } from '../surveys/surveys';
import { questionsOf } from '../surveys/surveys-of.server';
import { type DailyTotal, dailyTotals } from './answer-sums.server';
import { dailyScores } from './survey-sums.server';
import { idsOf } from './team-context.server';

export type QuestionFilter = 'all' | 'body' | 'mind';

export interface RangeOfDays {
  teamId: string;
  startDate: Date;
  numDays: number;
  /** How many days before it each day is held against. */
  sampleSize?: number | undefined;
  questionFilter?: QuestionFilter | undefined;
}

interface DatedScore {
  score: number;
  zScoreDate: Date;
}

export interface QuestionZScores {
  zScores: DatedScore[];
  questionDoc: QuestionDoc;
}

interface GroupZScores {
  mindZScore: number;
  bodyZScore: number;
}

/** How unusual a team's days were: each question, and body and mind, with one entry for each scored day. */
export interface ZScoreRangeRecord {
  scoresByQuestion: Record<string, QuestionZScores>;
  scoreByQuestionGroup: { questionGroupZScores: GroupZScores; zScoreDate: Date }[];
  bodyScoreGroup: DatedScore[];
  mindScoreGroup: DatedScore[];
}

interface DayAverage {
  day: Day;
  average: number;
}

/** Every day counts whole, whatever time `startDate` has. The days of all samples are read once. */
export async function rangeOfZScores({
  teamId,
  startDate,
  numDays,
  sampleSize = 21,
  questionFilter = 'all',
}: RangeOfDays): Promise<ZScoreRangeRecord> {
  const [all, zone] = await Promise.all([surveys.find({ teamId }), surveyZoneOfTeam(teamId)]);
  const known = await questionsOf(all);
  const first = dayOf(startDate, zone);
  const scoredDays = Array.from({ length: numDays }, (_, later) => addDays(first, later));
  const [from, to] = [startOfDay(addDays(first, 1 - sampleSize), zone), endOfDay(addDays(first, numDays - 1), zone)];
  const [answers, scores] = await Promise.all([
    dailyTotals({ surveyIds: idsOf(all), questionIds: idsIn(known, questionFilter), from, to, zone }),
    dailyScores({ scale: scaleOf(all, known), from, to, zone }),
  ]);
  /** `undefined` without values in the day's sample. A day without any of its own is neither better nor worse. */
  const scoreOf = (last: Day, averages: readonly DayAverage[]): number | undefined => {
    const sample = averages.filter(({ day }) => day > addDays(last, -sampleSize) && day <= last);
    if (sample.length === 0) return undefined;
    return sample.at(-1)?.day === last ? zScoreOfLast(sample.map(({ average }) => average)) : 0;
  };
  const dated = (score: number, day: Day): DatedScore => ({ score, zScoreDate: endOfDay(day, zone) });
  const ofEveryDay = (part: 'bodyAverage' | 'mindAverage'): DatedScore[] => {
    const averages = scores.flatMap(({ day, [part]: average }) => (average === null ? [] : { day, average }));
    return scoredDays.map((day) => dated(scoreOf(day, averages) ?? 0, day));
  };
  const [bodyScoreGroup, mindScoreGroup] = [ofEveryDay('bodyAverage'), ofEveryDay('mindAverage')];
  return {
    scoresByQuestion: await byQuestion(answers, (averages) =>
      scoredDays.flatMap((day) => {
        const score = scoreOf(day, averages);
        return score === undefined ? [] : dated(score, day);
      }),
    ),
    scoreByQuestionGroup: bodyScoreGroup.map(({ score, zScoreDate }, index) => ({
      questionGroupZScores: { mindZScore: mindScoreGroup[index]?.score ?? 0, bodyZScore: score },
      zScoreDate,
    })),
    bodyScoreGroup,
    mindScoreGroup,
  };
}

/** In the order of each question's first scored day. Questions that have been removed can't be shown any more. */
async function byQuestion(
  answers: readonly DailyTotal[],
  zScoresOf: (averages: readonly DayAverage[]) => DatedScore[],
): Promise<Record<string, QuestionZScores>> {
  const days = groupBy(answers, ({ question }) => question);
  const answered = await questions.find({ _id: { $in: [...days.keys()] } });
  const firstDay = ({ zScores: [first] }: QuestionZScores) => Number(first?.zScoreDate);
  return Object.fromEntries(
    answered
      .map((questionDoc) => {
        const averages = days.get(questionDoc._id)?.map((total) => ({ day: total.day, average: averageOf([total]) }));
        return { zScores: zScoresOf(averages ?? []), questionDoc };
      })
      .filter(({ zScores }) => zScores.length > 0)
      .sort((a, b) => firstDay(a) - firstDay(b))
      .map((scored) => [scored.questionDoc._id, scored]),
  );
}

/** The ids of the surveys' questions in one group. Without a filter every answer counts, whatever is asked now. */
export const idsIn = (asked: readonly QuestionDoc[], filter: QuestionFilter): string[] | undefined =>
  filter === 'all' ? undefined : idsOf(ofGroup(asked, filter));
