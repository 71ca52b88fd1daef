import { groupBy } from '../../platform/group-by';
import { zScoreOfLast } from '../../platform/statistics';
import { dayOf, endOfDay } from '../../platform/time/zones';
import { ofGroup, scaleOf } from '../scores/scale';
import { questions, surveys } from '../surveys/records.server';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import type { QuestionDoc } from '../surveys/surveys';
import { questionsOf } from '../surveys/surveys-of.server';
import { type DayPart, partsOfAnswers, partsOfScores, sameTimeOfDays, sampleOf } from './day-parts.server';
import { idsOf } from './team-context.server';

export type QuestionFilter = 'all' | 'body' | 'mind';

export interface RangeOfDays {
  teamId: string;
  startDate: Date;
  numDays: number;
  /** How many days before it each day is held against. */
  sampleSize?: number | undefined;
  questionFilter?: QuestionFilter | undefined;
  /** Each day is told as of its end on the team's calendar, whatever time `startDate` has. */
  wholeDays?: boolean | undefined;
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

/** The days of the whole range are read once, and each scored day's sample slides over them. */
export async function rangeOfZScores({
  teamId,
  startDate,
  numDays,
  sampleSize = 21,
  questionFilter = 'all',
  wholeDays = false,
}: RangeOfDays): Promise<ZScoreRangeRecord> {
  const [all, zone] = await Promise.all([surveys.find({ teamId }), surveyZoneOfTeam(teamId)]);
  const first = wholeDays ? endOfDay(dayOf(startDate, zone), zone) : startDate;
  const instants = sameTimeOfDays(first, zone, sampleSize, numDays - 1);
  const known = await questionsOf(all);
  const questionIds = idsIn(known, questionFilter);
  const asked = { surveyIds: idsOf(all), questionIds, zone, instants };
  const [answers, scores] = await Promise.all([
    partsOfAnswers(asked),
    partsOfScores({ ...asked, scale: scaleOf(all, known) }),
  ]);
  const scoredDays = instants.slice(sampleSize);
  /** One entry for each day that has values in its sample. A day without any of its own is neither better nor worse. */
  const zScoresOf = (parts: readonly DayPart[]): DatedScore[] =>
    scoredDays.flatMap((zScoreDate, index) => {
      const last = index + 1 + sampleSize;
      const sample = sampleOf(parts, index + 1, last);
      if (sample.length === 0) return [];
      const isAnswered = parts.some(({ day, side }) => day === last && side <= 0);
      return { score: isAnswered ? zScoreOfLast(sample) : 0, zScoreDate };
    });
  const ofEveryDay = (group: string): DatedScore[] => {
    const scored = zScoresOf(scores.filter(({ series }) => series === group));
    return scoredDays.map(
      (day) => scored.find(({ zScoreDate }) => zScoreDate === day) ?? { score: 0, zScoreDate: day },
    );
  };
  const [bodyScoreGroup, mindScoreGroup] = [ofEveryDay('body'), ofEveryDay('mind')];
  return {
    scoresByQuestion: await byQuestion(answers, zScoresOf),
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

/** In the order of each question's first scored day. Questions that have been removed can't be shown any more. */
async function byQuestion(
  answers: readonly DayPart[],
  zScoresOf: (parts: readonly DayPart[]) => DatedScore[],
): Promise<Record<string, QuestionZScores>> {
  const parts = groupBy(answers, ({ series }) => series);
  const answered = await questions.find({ _id: { $in: [...parts.keys()] } });
  const firstDay = ({ zScores: [first] }: QuestionZScores) => Number(first?.zScoreDate);
  return Object.fromEntries(
    answered
      .map((questionDoc) => ({ zScores: zScoresOf(parts.get(questionDoc._id) ?? []), questionDoc }))
      .filter(({ zScores }) => zScores.length > 0)
      .sort((a, b) => firstDay(a) - firstDay(b))
      .map((scored) => [scored.questionDoc._id, scored]),
  );
}

/** The ids of the surveys' questions in one group. Without a filter every answer counts, whatever is asked now. */
export const idsIn = (asked: readonly QuestionDoc[], filter: QuestionFilter): string[] | undefined =>
  filter === 'all' ? undefined : idsOf(ofGroup(asked, filter));
