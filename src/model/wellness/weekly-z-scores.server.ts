import type { Span } from '../../platform/time/calendar';
import { teams } from '../people/records.server';
import { surveys } from '../surveys/records.server';
import { questionsOf } from '../surveys/surveys-of.server';
import { averageAnswers } from './answer-sums.server';
import { idsOf } from './team-context.server';
import { type QuestionZScores, rangeOfZScores } from './team-z-scores.server';
import { type TwoWeeks, weeksBefore } from './two-weeks';

/** One question of the weekly report. The weeks' fields are there only with answers in the last week. */
export interface ReportZScore {
  chartId: string;
  questionId: string;
  graphData: QuestionZScores;
  currentWeekAvgScore?: number;
  lastWeekAvgScore?: number | null;
  /** In percentage points of the five-point scale. */
  avgScoreWeeklyChange?: number | 'N/A';
  percentWeeklyChange?: number | 'N/A';
  currentWeekAvgScoreDivideBy5?: number;
  lastWeekAvgScoreDivideBy5?: number;
}

const reportedLabels = ['Muscle Soreness', 'Sleep (hrs)', 'Nutrition', 'Practice Difficulty', 'Soreness'];

interface AskedWeek {
  teamId: string;
  /** The first of eight days whose z-scores are told. */
  startDate: Date;
  /** The week whose averages are told, and the one that it is held against; without them, those before `startDate`. */
  weeks?: TwoWeeks;
}

/** How unusual the week was in the questions that coaches ask for most, beside the week before it. */
export async function weeklyZScores({ teamId, startDate, weeks = weeksBefore(startDate) }: AskedWeek) {
  const team = await teams.get(teamId);
  if (!team) throw new Error('getZscoresForCoachWeeklyReport: no teamDoc');
  const all = await surveys.find({ teamId });
  const surveyIds = idsOf(all.filter(({ coach, enableAutoSend }) => coach === team.coachId && enableAutoSend));
  const averagesOf = (week: Span) => averageAnswers({ surveyIds, ...week }, 'questionId');
  const [asked, { scoresByQuestion }, current, last] = await Promise.all([
    questionsOf(all),
    rangeOfZScores({ teamId, startDate, numDays: 8 }),
    averagesOf(weeks.current),
    averagesOf(weeks.last),
  ]);
  const reported = new Set(idsOf(asked.filter(({ reportLabel = '' }) => reportedLabels.includes(reportLabel))));
  const reportZscores = Object.entries(scoresByQuestion)
    .filter(([questionId]) => reported.has(questionId))
    .map(
      ([questionId, graphData]): ReportZScore => ({
        chartId: `graph_${questionId}`,
        questionId,
        graphData,
        ...weeklyChange(current.get(questionId), last.get(questionId)),
      }),
    );
  return { reportZscores };
}

function weeklyChange(current: number | undefined, last: number | undefined): Partial<ReportZScore> {
  if (current === undefined) return {};
  const week = { currentWeekAvgScore: current, currentWeekAvgScoreDivideBy5: current / 5 };
  if (last === undefined) {
    return { ...week, lastWeekAvgScore: null, avgScoreWeeklyChange: 'N/A', percentWeeklyChange: 'N/A' };
  }
  return {
    ...week,
    lastWeekAvgScore: last,
    avgScoreWeeklyChange: (100 / 5) * (current - last),
    percentWeeklyChange: ((current - last) / last) * 100,
    lastWeekAvgScoreDivideBy5: last / 5,
  };
}
