/*
 * Counts how often each question of a team's surveys was answered with 1 to 5, per day, per week
 * or over the whole span. The database sums by question and day in the team's zone, and those
 * daily sums are then merged into the asked periods and sorted by question.
 */
import { groupBy } from '../../platform/group-by';
import { averageOf } from '../../platform/statistics';
import { dayOfYear, weekOfYear } from '../../platform/time/calendar';
import { daysAfter } from '../../platform/time/spans';
import type { Day } from '../../platform/time/zones';
import { surveys } from '../surveys/records.server';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import { type DailyAnswers, dailyAnswers } from './answer-sums.server';
import { idsOf } from './team-context.server';

/**
 * The order matters: a name's place is its place in `values`, so `fourReponses`, at index 3,
 * counts the answers of 4.
 */
const counted = ['oneReponses', 'twoReponses', 'threeReponses', 'fourReponses', 'fiveReponses'] as const;
type Counted = (typeof counted)[number];

/** How often a question was answered with each value. */
export type AnswerBreakdownRow = {
  _id: { question: string; day?: number; week?: number };
  totalResponses: number;
  teamAverage: number;
} & Record<Counted | `${Counted}_percent`, number>;

interface AskedBreakdown {
  teamId: string;
  startDate: Date;
  /** How far it counts back from `startDate`. */
  numDays?: number;
  /** "day", "week", or anything else for the whole span together. */
  groupBy?: string;
}

/** Each question's rows, by date. */
export async function answerBreakdown({
  teamId,
  startDate,
  numDays = 1,
  groupBy: span = 'day',
}: AskedBreakdown): Promise<Record<string, AnswerBreakdownRow[]>> {
  const [all, zone] = await Promise.all([surveys.find({ teamId }, { fields: { _id: 1 } }), surveyZoneOfTeam(teamId)]);
  // Both ends count, and the span needn't start at midnight. With the default of one day, a
  // `startDate` at noon reaches back to noon the day before and can give rows for two days.
  const range = { from: daysAfter(startDate, -numDays), to: startDate, zone };
  const answers = await dailyAnswers({ surveyIds: idsOf(all), ...range });
  // Turned into text for grouping, since two equal objects would be different keys.
  const keyOf = ({ question, day }: DailyAnswers) => ({ question, ...placeInYear(day, span) });
  const rows = [...groupBy(answers, (answer) => JSON.stringify(keyOf(answer))).values()].map((parts) => ({
    _id: keyOf(parts[0] as DailyAnswers),
    ...countsOf(parts),
  }));
  return Object.fromEntries(groupBy(rows, ({ _id }) => _id.question));
}

function placeInYear(day: Day, span: string): { day?: number; week?: number } {
  if (span === 'day') return { day: dayOfYear(day) };
  // Without day or week, the key is the question alone, which leaves one row for each.
  return span === 'week' ? { week: weekOfYear(day) } : {};
}

function countsOf(parts: readonly DailyAnswers[]): Omit<AnswerBreakdownRow, '_id'> {
  // Includes numbers other than 1 to 5, so the five shares can add up to less than 1.
  const totalResponses = parts.reduce((total, { count }) => total + count, 0);
  // Days with `values` of [0, 1, 2, 0, 1] and [1, 0, 3, 0, 0] give a `threeReponses` of 5, and
  // with 8 answers in all a `threeReponses_percent` of 0.625.
  const counts = counted.map((name, index): [Counted, number] => [
    name,
    parts.reduce((total, { values }) => total + (values[index] ?? 0), 0),
  ]);
  return {
    totalResponses,
    teamAverage: averageOf(parts),
    ...Object.fromEntries(counts),
    ...Object.fromEntries(counts.map(([name, count]) => [`${name}_percent`, count / totalResponses])),
  } as Omit<AnswerBreakdownRow, '_id'>;
}
