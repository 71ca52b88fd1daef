/*
 * Works out from a team's recent daily averages which questions move together, and which score a
 * given mix of sleep, practice difficulty and nutrition lets expect. The questions come from the
 * team's surveys and the averages from `TeamScores`; `dailyAveragesOf` groups these by question
 * for all the calculations. Callers on the server use `TeamForecast` directly, while
 * `teamForecastMethods` offers the same functions to clients, with checks on arguments and access.
 */
import { date, id, number, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { groupBy } from '../../platform/group-by';
import { correlation, lineThrough, mean } from '../../platform/statistics';
import { dayAt } from '../../platform/time/calendar';
import { daysAfter } from '../../platform/time/spans';
import type { Day } from '../../platform/time/zones';
import { coachOfTeam } from '../people/access.server';
import { nameOf } from '../surveys/question';
import { surveys } from '../surveys/records.server';
import type { QuestionDoc } from '../surveys/surveys';
import { questionsOf } from '../surveys/surveys-of.server';
import { idsOf } from './team-context.server';
import { TeamScores } from './team-scores.server';

interface RecentDays {
  teamId: string;
  startingFrom?: Date | undefined;
  days?: number | undefined;
}

interface GraphPoint {
  value: number;
  /** The team's day on which it was answered. */
  day: Day;
  /** `startingFrom` and so many days more as there are points before it. */
  date: Date;
  /**
   * The same instant as `date`, in milliseconds.
   */
  numDate: number;
}

/** Two questions whose daily averages moved together, or against each other. */
export interface CorrelationRecord {
  questionIdA: string;
  questionIdB: string;
  /**
   * Above 0.7 when the two rise together, below -0.8 when one falls as the other rises; pairs in
   * between are left out.
   */
  corr: number;
  questionALabel: string;
  questionBLabel: string;
  questionAGraphData: GraphPoint[];
  questionBGraphData: GraphPoint[];
  questionAAnswers: number[];
  questionBAnswers: number[];
}

/** A pair is worth telling when it has one of these. */
const tellingLabels = new Set(['Sleep Quality', 'Practice Difficulty', 'Sleep (hrs)', 'Nutrition', 'Stress']);
const forecastLabels = ['Sleep (hrs)', 'Practice Difficulty', 'Nutrition'];

/** What a team's last days let expect. Nothing is kept. */
export const TeamForecast = {
  async teamCorrelations({ teamId, startingFrom = new Date(), days = 7 }: RecentDays): Promise<CorrelationRecord[]> {
    const [asked, averages] = await Promise.all([
      questionsOfTeam(teamId),
      dailyAveragesOf({ teamId, startingFrom, days }),
    ]);
    // Questions without answers in the range have no entry in `averages` and drop out here.
    // Sorting by id fixes which question of a pair becomes A, whatever order the surveys list them
    // in.
    const series = asked
      .flatMap((question) => {
        const days = averages.get(question._id);
        const isTelling = tellingLabels.has(question.reportLabel ?? '');
        return days
          ? [{ id: question._id, label: nameOf(question), isTelling, days, values: days.map(({ average }) => average) }]
          : [];
      })
      .sort((a, b) => (a.id < b.id ? -1 : 1));
    const graph = (days: readonly DayAverage[]): GraphPoint[] =>
      days.map(({ average, day }, index) => {
        const at = daysAfter(startingFrom, index);
        return { value: average, day, date: at, numDate: at.getTime() };
      });
    // Pairing each series only with those after it gives every pair once and none with itself: a,
    // b and c give ab, ac and bc. Values are compared by position, so series of different lengths
    // can't be paired. One telling label is enough. Both comparisons are false for NaN, so a pair
    // without a usable correlation falls out as well. The strongest positive pairs come first and
    // the negative ones last.
    return series
      .flatMap((a, index) => series.slice(index + 1).map((b) => ({ a, b })))
      .filter(({ a, b }) => a.values.length === b.values.length && (a.isTelling || b.isTelling))
      .map(({ a, b }) => ({ a, b, corr: correlation(a.values, b.values) }))
      .filter(({ corr }) => corr < -0.8 || corr > 0.7)
      .sort((first, second) => second.corr - first.corr)
      .map(({ a, b, corr }) => ({
        questionIdA: a.id,
        questionIdB: b.id,
        corr,
        questionALabel: a.label,
        questionBLabel: b.label,
        questionAGraphData: graph(a.days),
        questionBGraphData: graph(b.days),
        questionAAnswers: a.values,
        questionBAnswers: b.values,
      }));
  },

  getTeamCorrelationsForCoachWeeklyReport: (range: RecentDays): Promise<CorrelationRecord[]> =>
    TeamForecast.teamCorrelations(range),

  /** The score that the week's days let expect at `x`, a weighted sum of sleep, practice difficulty and nutrition. */
  async sevenDaySimpleForecast({ teamId, days = 7, x }: RecentDays & { x: number }): Promise<number> {
    // A question without a report label is read as an empty text, which is not among the labels,
    // and so is left out.
    const asked = (await questionsOfTeam(teamId)).filter(({ reportLabel = '' }) =>
      forecastLabels.includes(reportLabel),
    );
    const [averages, scores] = await Promise.all([
      dailyAveragesOf({ teamId, questionIds: idsOf(asked) }),
      TeamScores.getTeamAverageByDay({ teamId }),
    ]);
    // The weight travels with the values, since questions without answers are dropped and
    // positions in `asked` no longer match.
    const answered = asked.flatMap(({ _id, weight }) => {
      const values = averages.get(_id)?.map(({ average }) => average);
      return values ? [{ values, weight }] : [];
    });
    // Without answers there is no line to draw. NaN tells this apart from a forecast of 0.
    if (answered.length === 0) return Number.NaN;
    // Each point joins a day's weighted sum to the team's score at the same position. Averages of
    // 3 and 4 with weights of 10 and 5 give x = 30 + 20 = 50, so the caller's `x` must be a sum on
    // that same weighted scale.
    const points = Array.from({ length: days }, (_, index) => ({
      x: answered.reduce((total, { values, weight }) => total + (values[index] ?? Number.NaN) * weight, 0),
      y: scores[index]?.score ?? Number.NaN,
    }));
    return lineThrough(points)(x);
  },

  /** The week's average of the questions with this label; 0 without answers. */
  async startingPoint({ teamId, reportLabel }: { teamId: string; reportLabel: string }): Promise<number> {
    const asked = (await questionsOfTeam(teamId)).filter((question) => question.reportLabel === reportLabel);
    if (asked.length === 0) return 0;
    const averages = await dailyAveragesOf({ teamId, questionIds: idsOf(asked) });
    // Every daily average counts alike, so a question with more days weighs more: 3 and 4 for one
    // question and 5 for another give 4, not the 4.25 that a mean of their means would give.
    return mean([...averages.values()].flat().map(({ average }) => average));
  },
};

const questionsOfTeam = async (teamId: string): Promise<QuestionDoc[]> => questionsOf(await surveys.find({ teamId }));

interface DayAverage {
  day: Day;
  average: number;
}

/** Each question's daily averages, in day order. */
async function dailyAveragesOf(range: RecentDays & { questionIds?: string[] }): Promise<Map<string, DayAverage[]>> {
  // Questions without rows get no entry at all, and callers take a missing entry as "no answers".
  // Grouping keeps the rows in the order in which they arrive.
  const rows = await TeamScores.getTeamAverageByQuestionByDay(range);
  return new Map(
    [...groupBy(rows, ({ _id }) => _id.question)].map(([question, days]) => [
      question,
      days.map(({ _id, scoreAverage }) => ({ day: dayAt(_id), average: scoreAverage })),
    ]),
  );
}

/**
 * Shared by all the methods below. `days` must be a whole number from 1 to 90, and may be left out
 * in favour of a function's own default.
 */
const range = { teamId: id, startingFrom: optional(date), days: optional(number.int().min(1).max(90)) };
const read = { may: coachOfTeam, again: true } as const;

/**
 * The functions are handed over on their own, so they must not rely on `this`; that is why they
 * call each other through `TeamForecast`. The client's type is derived from this object, so a
 * change of a name or an argument here reaches the pages that call it.
 */
export const teamForecastMethods = methods({
  teamCorrelations: { args: range, ...read, run: TeamForecast.teamCorrelations, onlyReads: true },
  getTeamCorrelationsForCoachWeeklyReport: {
    args: range,
    ...read,
    run: TeamForecast.getTeamCorrelationsForCoachWeeklyReport,
    onlyReads: true,
  },
  sevenDaySimpleForecast: {
    args: { ...range, x: number },
    ...read,
    run: TeamForecast.sevenDaySimpleForecast,
    onlyReads: true,
  },
  startingPoint: { args: { ...range, reportLabel: text }, ...read, run: TeamForecast.startingPoint, onlyReads: true },
});
