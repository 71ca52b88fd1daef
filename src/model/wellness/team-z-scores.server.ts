import { groupBy } from '../../platform/group-by';
import { surveys } from '../surveys/records.server';
import type { QuestionDoc } from '../surveys/surveys';
import { type DayPart, partsOfDays } from './daily-averages.server';
import { zScoreOfLast } from './statistics';
import { idsOf, questionsOf } from './team-context.server';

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
  questionDoc: QuestionDoc | undefined;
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

const day = 24 * 60 * 60 * 1000;

/** The days of the whole range are read once, and each scored day's sample slides over them. */
export async function rangeOfZScores(range: RangeOfDays): Promise<ZScoreRangeRecord> {
  const { teamId, startDate, numDays, sampleSize = 21, questionFilter = 'all' } = range;
  const all = await surveys.find({ teamId });
  const asked = await questionsOf(all);
  const wanted = asked.filter(({ questionGroup }) => questionFilter === 'all' || questionGroup === questionFilter);
  const at = (days: number) => new Date(startDate.getTime() + days * day);
  const parts = await partsOfDays({
    surveyIds: idsOf(all),
    questionIds: questionFilter === 'all' ? undefined : idsOf(wanted),
    from: at(-sampleSize),
    to: at(numDays - 1),
  });
  const bySeries = groupBy(parts, ({ series }) => series);
  const scoreOf = (series: string, end: Date): number | undefined => {
    const averages = sampleOf(bySeries.get(series) ?? [], end, sampleSize);
    return averages.length > 0 ? zScoreOfLast(averages) : undefined;
  };

  const scoredDays = Array.from({ length: numDays }, (_, index) => at(index));
  const scoresByQuestion = [...bySeries.keys()]
    .filter((series) => series !== 'body' && series !== 'mind')
    .map((questionId): [string, QuestionZScores] => {
      const zScores = scoredDays.flatMap((zScoreDate) => {
        const score = scoreOf(questionId, zScoreDate);
        return score === undefined ? [] : [{ score, zScoreDate }];
      });
      return [questionId, { zScores, questionDoc: asked.find(({ _id }) => _id === questionId) }];
    })
    .filter(([, { zScores }]) => zScores.length > 0)
    .sort(([, a], [, b]) => Number(a.zScores[0]?.zScoreDate) - Number(b.zScores[0]?.zScoreDate));
  const dated = (series: string): DatedScore[] =>
    scoredDays.map((zScoreDate) => ({ score: scoreOf(series, zScoreDate) ?? 0, zScoreDate }));
  const [bodyScoreGroup, mindScoreGroup] = [dated('body'), dated('mind')];
  return {
    scoresByQuestion: Object.fromEntries(scoresByQuestion),
    scoreByQuestionGroup: scoredDays.map((zScoreDate, index) => ({
      questionGroupZScores: {
        mindZScore: mindScoreGroup[index]?.score ?? 0,
        bodyZScore: bodyScoreGroup[index]?.score ?? 0,
      },
      zScoreDate,
    })),
    bodyScoreGroup,
    mindScoreGroup,
  };
}

/** The daily averages from so many days before the instant up to it, both included. */
export function sampleOf(parts: readonly DayPart[], end: Date, sampleSize: number): number[] {
  const last = Math.floor(end.getTime() / day);
  const first = last - sampleSize;
  const within = parts.filter(
    (part) =>
      (part.day > first || (part.day === first && part.side >= 0)) &&
      (part.day < last || (part.day === last && part.side <= 0)),
  );
  return [...groupBy(within, (part) => part.day)]
    .sort(([a], [b]) => a - b)
    .map(([, ofDay]) => sumOf(ofDay, 'total') / sumOf(ofDay, 'count'));
}

const sumOf = (parts: readonly DayPart[], field: 'total' | 'count') =>
  parts.reduce((total, part) => total + part[field], 0);
