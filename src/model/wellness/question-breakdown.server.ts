import { groupBy } from '../../platform/group-by';
import { questionTypes } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import {
  dateRangeLabel,
  type QuestionBreakdownRecord,
  type QuestionScoreRecord,
  sleepLabel,
  weekdayInitial,
} from './breakdowns';
import { averageAnswers, dailyAnswers, dateOf, instantOf } from './daily-averages.server';
import { idsOf, questionsOf } from './team-context.server';

interface Asked {
  surveys: readonly SurveyDoc[];
  /** Only these players' answers. */
  playerIds?: readonly string[];
  from: Date;
  to: Date;
  /** What a question's row shows without answers. */
  without: Pick<QuestionScoreRecord, 'scores' | 'percentage'>;
}

/** The days go on to the newest answer, also where the averages end earlier. */
const endOfTime = new Date(8.64e15);

/** How each question was answered, over all and day by day. Days are UTC days. */
export async function questionBreakdown({
  surveys,
  playerIds,
  from,
  to,
  without,
}: Asked): Promise<QuestionBreakdownRecord> {
  const answers = { surveyIds: idsOf(surveys), playerIds, from };
  const [asked, sleep, averages, days] = await Promise.all([
    questionsOf(surveys),
    questionTypes.findOne({ type: 'sleepLikert' }),
    averageAnswers({ ...answers, to }, 'questionId'),
    dailyAnswers({ ...answers, to: endOfTime }),
  ]);
  const byQuestion = groupBy(days, ({ question }) => question);
  return {
    sevenDayAverages: [...averages].map(([question, scoreAverage]) => ({ _id: { question }, scoreAverage })),
    sevenDayAveragesByDay: days.map(({ question, day, average }) => ({
      _id: { question, ...dateOf(day) },
      scoreAverage: average,
    })),
    questionArray: asked.map(({ _id, reportLabel = '' }) => {
      const rows = byQuestion.get(_id) ?? [];
      const average = averages.get(_id);
      if (average === undefined) return { label: reportLabel, ...without, dateRange: { days: [] } };
      return {
        label: reportLabel,
        scores: rows.map((row) => row.average / 5),
        percentage: (reportLabel === 'Sleep (hrs)' && sleepLabel(average, sleep)) || average / 5,
        dateRange: { days: rows.map(({ day }) => weekdayInitial(instantOf(day))) },
      };
    }),
    dateRangeLabel: dateRangeLabel(from, to),
  };
}
