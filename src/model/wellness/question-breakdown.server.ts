import { groupBy } from '../../platform/group-by';
import { averageOf } from '../../platform/statistics';
import { dateOf, dateRangeLabel } from '../../platform/time/calendar';
import { saidDay } from '../../platform/time/said-time';
import { nameOf } from '../surveys/question';
import { questionTypes } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { questionsOf } from '../surveys/surveys-of.server';
import { averageAnswers, dailyAnswers } from './answer-sums.server';
import { answerLabel, type QuestionBreakdownRecord, type QuestionScoreRecord } from './breakdowns';
import { idsOf } from './team-context.server';

interface Asked {
  surveys: readonly SurveyDoc[];
  /** Only these players' answers. */
  playerIds?: readonly string[];
  from: Date;
  to: Date;
  /** Whose calendar the days are of. */
  zone: string;
  /** What the row of a question without answers shows. */
  unanswered?: Pick<QuestionScoreRecord, 'scores' | 'percentage'>;
}

/** How each question was answered, over all and day by day. The days go on to today, also where the averages end earlier. */
export async function questionBreakdown({
  surveys,
  playerIds,
  from,
  to,
  zone,
  unanswered,
}: Asked): Promise<QuestionBreakdownRecord> {
  const answers = { surveyIds: idsOf(surveys), playerIds, from };
  const [asked, types, averages, days] = await Promise.all([
    questionsOf(surveys),
    questionTypes.find(),
    averageAnswers({ ...answers, to }, 'questionId'),
    dailyAnswers({ ...answers, zone, to: new Date(Math.max(Date.now(), to.getTime())) }),
  ]);
  const byQuestion = groupBy(days, ({ question }) => question);
  return {
    sevenDayAverages: [...averages].map(([question, scoreAverage]) => ({ _id: { question }, scoreAverage })),
    sevenDayAveragesByDay: days.map((answered) => ({
      _id: { question: answered.question, ...dateOf(answered.day) },
      scoreAverage: averageOf([answered]),
    })),
    questionArray: asked.map((question): QuestionScoreRecord => {
      const { _id, reportLabel, type } = question;
      const label = nameOf(question);
      const average = averages.get(_id);
      if (average === undefined && unanswered) return { label, ...unanswered, dateRange: { days: [] } };
      const rows = byQuestion.get(_id) ?? [];
      // Hours of sleep are shown as the answer reads, not as a share.
      const hours =
        reportLabel === 'Sleep (hrs)' &&
        answerLabel(
          average,
          types.find((one) => one.type === type),
        );
      return {
        label,
        scores: rows.map((answered) => averageOf([answered]) / 5),
        percentage: hours || (average ?? 0) / 5,
        dateRange: { days: rows.map(({ day }) => saidDay(day, 'ddd').charAt(0)) },
      };
    }),
    dateRangeLabel: dateRangeLabel({ from, to, zone }),
  };
}
