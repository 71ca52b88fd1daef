import { z } from 'zod';
import { date, id, number, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { groupBy } from '../../platform/group-by';
import { coachOfTeam, isCaller } from '../roster/access.server';
import { teams } from '../roster/records.server';
import { surveys } from '../surveys/records.server';
import { type DailyAnswer, dailyAnswers, dateOf, instantOf } from './daily-averages.server';
import { chronicTeamLoad, type LoadsOf, loadsOfGroups, loadsOfPlayers } from './player-loads.server';
import { sessions } from './records.server';
import { mean, zScoreOfLast } from './statistics';
import { exportAverageRPEForTeam } from './survey-exports.server';
import { idsOf, questionsOf } from './team-context.server';
import { localDays, zoneOfTeam } from './team-days.server';
import { averageDifficulty, storeTeamLoad, type TeamLoadRecord, type TeamOfViewer, teamLoad } from './team-load.server';
import { TeamScores } from './team-scores.server';
import { type QuestionFilter, type QuestionZScores, type RangeOfDays, rangeOfZScores } from './team-z-scores.server';

const day = 24 * 60 * 60 * 1000;
const later = (instant: Date, days: number) => new Date(instant.getTime() + days * day);

interface SampleOf {
  teamId: string;
  scoreDate?: Date;
  sampleSize: number;
  questionFilter?: QuestionFilter;
}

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

const counted = ['oneReponses', 'twoReponses', 'threeReponses', 'fourReponses', 'fiveReponses'] as const;
type Counted = (typeof counted)[number];

/** How often a question was answered with each value. */
export type AnswerBreakdownRow = {
  _id: { question: string; day?: number; week?: number };
  totalResponses: number;
  teamAverage: number;
} & Record<Counted | `${Counted}_percent`, number>;

const reportedLabels = ['Muscle Soreness', 'Sleep (hrs)', 'Nutrition', 'Practice Difficulty', 'Soreness'];

/** How unusual a team's days are for the team, and how hard it trains. */
export const TeamStats = {
  stats: { mean, zScoreOfLast },
  _zScoreFromArray: zScoreOfLast,

  /** Each question's daily averages of the days up to `startingFrom`. */
  async getTeamAverageResponsesByQuestion({
    teamId,
    days,
    startingFrom = new Date(),
    questionFilter = 'all',
  }: {
    teamId: string;
    days: number;
    startingFrom?: Date;
    questionFilter?: QuestionFilter;
  }): Promise<{ _id: string; answers: number[] }[]> {
    const all = await surveys.find({ teamId });
    const asked = questionFilter === 'all' ? undefined : await questionsOf(all);
    const answers = await dailyAnswers({
      surveyIds: idsOf(all),
      questionIds: asked && idsOf(asked.filter(({ questionGroup }) => questionGroup === questionFilter)),
      from: later(startingFrom, -days),
      to: startingFrom,
    });
    return [...groupBy(answers, ({ question }) => question)].map(([_id, rows]) => ({
      _id,
      answers: rows.map(({ average }) => average),
    }));
  },

  async calculateZScoreForTeam({ scoreDate, sampleSize, ...team }: SampleOf): Promise<Record<string, number>> {
    const questions = await TeamStats.getTeamAverageResponsesByQuestion({
      ...team,
      days: sampleSize,
      startingFrom: scoreDate,
    });
    return Object.fromEntries(questions.map(({ _id, answers }) => [_id, zScoreOfLast(answers)]));
  },

  async calculateZScoreForTeamByQuestionGroup({ teamId, scoreDate = new Date(), sampleSize }: SampleOf) {
    const range = await rangeOfZScores({ teamId, startDate: scoreDate, numDays: 1, sampleSize });
    return range.scoreByQuestionGroup[0]?.questionGroupZScores ?? { mindZScore: 0, bodyZScore: 0 };
  },

  calculateRangeOfZScoresForTeam: rangeOfZScores,

  async getZscoresForCoachWeeklyReport({ teamId, startDate }: { teamId: string; startDate: Date }) {
    const team = await teams.get(teamId);
    if (!team) throw new Error('getZscoresForCoachWeeklyReport: no teamDoc');
    const week = { teamId, coachId: team.coachId };
    const [{ scoresByQuestion }, current, last] = await Promise.all([
      rangeOfZScores({ teamId, startDate, numDays: 8 }),
      TeamScores.getTeamBreakDownByQuestion({ ...week, startDate }),
      TeamScores.getTeamBreakDownByQuestion({ ...week, startDate: later(startDate, -7) }),
    ]);
    const averageIn = ({ sevenDayAverages }: typeof current, questionId: string) =>
      sevenDayAverages.find(({ _id }) => _id.question === questionId)?.scoreAverage;
    const reportZscores = Object.entries(scoresByQuestion)
      .filter(([, { questionDoc }]) => reportedLabels.includes(questionDoc?.reportLabel ?? ''))
      .map(
        ([questionId, graphData]): ReportZScore => ({
          chartId: `graph_${questionId}`,
          questionId,
          graphData,
          ...weeklyChange(averageIn(current, questionId), averageIn(last, questionId)),
        }),
      );
    if (reportZscores.length === 0) {
      throw new Error("getZscoresForCoachWeeklyReport error: reportZscores doesn't exist");
    }
    return { reportZscores };
  },

  /** How often each question was answered with each value, by day, by week or over all. */
  async teamAnswerBreakdownByQuestion({
    teamId,
    startDate,
    numDays = 1,
    groupBy: span = 'day',
  }: {
    teamId: string;
    startDate: Date;
    numDays?: number;
    groupBy?: string;
  }): Promise<Record<string, AnswerBreakdownRow[]>> {
    const all = await surveys.find({ teamId }, { fields: { _id: 1 } });
    const answers = await dailyAnswers({ surveyIds: idsOf(all), from: later(startDate, -numDays), to: startDate });
    const rows = [...groupBy(answers, (row) => JSON.stringify([row.question, spanOf(row, span)]))].map(([, parts]) =>
      breakdownRow(parts, span),
    );
    return Object.fromEntries(groupBy(rows, ({ _id }) => _id.question));
  },

  /** Keeps how unusual the team's days were on its record. */
  async updateTeamStats({
    teamId,
    startDate = new Date(),
    numDays = 7,
    sampleSize = 21,
  }: Partial<RangeOfDays> & {
    teamId: string;
  }): Promise<void> {
    const range = await rangeOfZScores({ teamId, startDate, numDays, sampleSize });
    const stats = {
      questionStats: range.scoresByQuestion,
      questionGroupStats: range.scoreByQuestionGroup,
      updated: new Date(),
      statsAsOf: startDate,
    };
    await teams.updateOne({ _id: teamId }, { $set: { stats } });
  },

  /** The days up to the one of `startingFrom`, on the clock of the team's first survey. */
  async calculateRangeAndOffset({
    teamId,
    startingFrom = new Date(),
    days = 0,
  }: {
    teamId: string;
    startingFrom?: Date;
    days?: number;
  }) {
    const { start, end, offset } = localDays(await zoneOfTeam(teamId), startingFrom, days);
    return { startRange: start, endRange: end, offsetMillisec: offset };
  },

  async calculateAverageRPEForTeam({
    teamId,
    startingFrom = new Date(),
    daysBackwards = 0,
  }: {
    teamId: string;
    startingFrom?: Date;
    daysBackwards?: number;
  }): Promise<Record<string, number>> {
    return Object.fromEntries(await averageDifficulty(teamId, startingFrom, daysBackwards));
  },

  calculateTeamLoad: ({ sessionDate = new Date(), daysBackwards = 7, ...team }: LoadOfDays): Promise<TeamLoadRecord> =>
    teamLoad(team, sessionDate, daysBackwards),

  calculateChronicTeamLoad: ({ teamId, sessionDate = startOfToday(), daysBackwards = 21 }: LoadOfDays) =>
    chronicTeamLoad(teamId, sessionDate, daysBackwards),

  calculateTeamPlayersLoad: (asked: LoadsOf) => loadsOfPlayers(asked),
  calculateTeamGroupsLoad: (asked: LoadsOf) => loadsOfGroups(asked),

  calculateTeamLoadForSession: async (session: TeamOfViewer & { sessionDate: Date }): Promise<number | undefined> =>
    (await teamLoad(session, session.sessionDate, 0)).currentTeamLoad,

  async calculateTeamLoadForLatestSession(team: TeamOfViewer): Promise<number | undefined> {
    const latest = await sessions.findOne({ teamId: team.teamId }, { sort: { sessionDate: -1 } });
    if (!latest) return undefined;
    const { sessionDate } = latest;
    const load = await TeamStats.calculateTeamLoadForSession({ ...team, sessionDate });
    await sessions.updateMany({ teamId: team.teamId, sessionDate }, { $set: { sessionTeamLoad: load ?? null } });
    return load;
  },

  calculateAndStoreTeamLoad: storeTeamLoad,
  exportAverageRPEForTeam,
};

interface LoadOfDays extends TeamOfViewer {
  sessionDate?: Date;
  daysBackwards?: number;
}

const startOfToday = () => new Date(Math.floor(Date.now() / day) * day);

function weeklyChange(current: number | undefined, last: number | undefined): Partial<ReportZScore> {
  if (current === undefined) return {};
  const week = { currentWeekAvgScore: current, currentWeekAvgScoreDivideBy5: current / 5 };
  if (last === undefined) {
    return { ...week, lastWeekAvgScore: null, avgScoreWeeklyChange: 'N/A', percentWeeklyChange: 'N/A' };
  }
  return {
    ...week,
    lastWeekAvgScore: last,
    avgScoreWeeklyChange: 100 * (current / 5 - last / 5),
    percentWeeklyChange: ((current - last) / last) * 100,
    lastWeekAvgScoreDivideBy5: last / 5,
  };
}

/** The day or the week of the year that a row belongs to. Weeks begin on Sunday; the days before the first are week 0. */
function spanOf({ day: of }: DailyAnswer, span: string): { day?: number; week?: number } {
  const { year } = dateOf(of);
  const dayOfYear = of - Date.UTC(year, 0, 1) / day + 1;
  if (span === 'day') return { day: dayOfYear };
  return span === 'week' ? { week: Math.floor((dayOfYear + 6 - instantOf(of).getUTCDay()) / 7) } : {};
}

function breakdownRow(parts: readonly DailyAnswer[], span: string): AnswerBreakdownRow {
  const [first] = parts as [DailyAnswer];
  const totalResponses = parts.reduce((total, { count }) => total + count, 0);
  const counts = counted.map((name, index): [Counted, number] => [
    name,
    parts.reduce((total, { values }) => total + (values[index] ?? 0), 0),
  ]);
  return {
    _id: { question: first.question, ...spanOf(first, span) },
    totalResponses,
    teamAverage: parts.reduce((total, { average, count }) => total + average * count, 0) / totalResponses,
    ...Object.fromEntries(counts),
    ...Object.fromEntries(counts.map(([name, count]) => [`${name}_percent`, count / totalResponses])),
  } as AnswerBreakdownRow;
}

const viewer = { teamId: id, coachId: optional(id) };
const mayAsk = async ({ teamId, coachId }: TeamOfViewer) => isCaller(coachId) && coachOfTeam({ teamId });

export const teamStatsMethods = methods({
  calculateRangeOfZScoresForTeam: {
    args: {
      teamId: id,
      startDate: date,
      numDays: number.int().min(1).max(120),
      sampleSize: optional(number.int().min(1).max(120)),
      questionFilter: optional(z.enum(['all', 'body', 'mind'])),
    },
    may: coachOfTeam,
    run: rangeOfZScores,
    again: true,
  },
  getZscoresForCoachWeeklyReport: {
    args: { teamId: id, startDate: date },
    may: coachOfTeam,
    run: TeamStats.getZscoresForCoachWeeklyReport,
    again: true,
  },
  calculateTeamLoadForSession: {
    args: { ...viewer, sessionDate: date },
    may: mayAsk,
    run: TeamStats.calculateTeamLoadForSession,
    again: true,
  },
  calculateTeamLoadForLatestSession: {
    args: viewer,
    may: mayAsk,
    run: TeamStats.calculateTeamLoadForLatestSession,
    again: true,
  },
});
