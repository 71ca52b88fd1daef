/*
 * Works out how far a team's days lie from its own usual level, and how heavy its training is.
 * Z-scores come from daily averages of survey answers, with a day held against a sample of days
 * that ends with it; loads come from the sessions around a date. Much of the arithmetic is in
 * imported helpers, and the methods here mainly set default ranges, choose the days and shape the
 * results. Two of them also write: updateTeamStats to the team's record and
 * calculateTeamLoadForLatestSession to its sessions. The table at the end checks arguments and
 * access before pages reach a few of them.
 */
import { z } from 'zod';
import { date, id, number, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { groupBy } from '../../platform/group-by';
import { averageOf, mean, standardDeviation, zScore, zScoreOfLast } from '../../platform/statistics';
import { coachOfTeam } from '../people/access.server';
import { teams } from '../people/records.server';
import { ZoneTimes } from '../people/time-utils';
import { surveys } from '../surveys/records.server';
import { surveyZoneOfTeam, type TeamOfViewer } from '../surveys/survey-zones.server';
import { questionsOf } from '../surveys/surveys-of.server';
import { askingCoachOfTeam } from './access.server';
import { answerBreakdown } from './answer-breakdown.server';
import { dailyAnswers } from './answer-sums.server';
import { exportAverageRPEForTeam } from './export-tools.server';
import { chronicTeamLoad, type LoadsOf, loadsOfGroups, loadsOfPlayers } from './player-loads.server';
import { sessions } from './records.server';
import { idsOf } from './team-context.server';
import { localDays, rangeAndOffset } from './team-days.server';
import { averageDifficulty, storeTeamLoad, type TeamLoadRecord, teamLoad } from './team-load.server';
import { idsIn, type QuestionFilter, type RangeOfDays, rangeOfZScores } from './team-z-scores.server';
import { weeklyZScores } from './weekly-z-scores.server';

interface DaysOfTeam {
  teamId: string;
  startingFrom?: Date;
  days?: number;
}

/**
 * `sampleSize` is a number of days, not of answers. `scoreDate` is the day being judged and falls
 * back to now.
 */
interface SampleOf {
  teamId: string;
  scoreDate?: Date;
  sampleSize: number;
  questionFilter?: QuestionFilter;
}

/** How unusual a team's days are for the team, and how hard it trains. */
export const TeamStats = {
  stats: { mean, standardDeviation, zScore },
  _zScoreFromArray: zScoreOfLast,

  /** Each question's daily averages of the days up to `startingFrom`. */
  async getTeamAverageResponsesByQuestion({
    teamId,
    days = 21,
    startingFrom = new Date(),
    questionFilter = 'all',
  }: DaysOfTeam & { questionFilter?: QuestionFilter }): Promise<{ _id: string; answers: number[] }[]> {
    const [all, zone] = await Promise.all([surveys.find({ teamId }), surveyZoneOfTeam(teamId)]);
    // With the filter 'all', `questionIds` is undefined and every answer to these surveys counts,
    // including answers to questions no longer asked.
    const answers = await dailyAnswers({
      surveyIds: idsOf(all),
      questionIds: idsIn(await questionsOf(all), questionFilter),
      from: ZoneTimes.addDays(startingFrom, -days, zone),
      to: startingFrom,
      zone,
    });
    // A question without answers in the range has no entry. The rows keep the order they come in,
    // which matters to calculateZScoreForTeam: it judges the last value of each list.
    return [...groupBy(answers, ({ question }) => question)].map(([_id, rows]) => ({
      _id,
      answers: rows.map((answered) => averageOf([answered])),
    }));
  },

  async calculateZScoreForTeam({ scoreDate, sampleSize, ...team }: SampleOf): Promise<Record<string, number>> {
    // An undefined `scoreDate` is fine here, because the default of `startingFrom` then applies. A
    // `questionFilter` travels along in `team`.
    const questions = await TeamStats.getTeamAverageResponsesByQuestion({
      ...team,
      days: sampleSize,
      startingFrom: scoreDate,
    });
    return Object.fromEntries(questions.map(({ _id, answers }) => [_id, zScoreOfLast(answers)]));
  },

  async calculateZScoreForTeamByQuestionGroup({ teamId, scoreDate = new Date(), sampleSize }: SampleOf) {
    // One scored day is enough, and its sample includes the day itself: 21 days for 22 March are 2
    // to 22 March. The question filter is left out because it narrows only the scores by question,
    // not those of body and mind.
    const range = await rangeOfZScores({ teamId, startDate: scoreDate, numDays: 1, sampleSize });
    // The zeros match what rangeOfZScores gives a day without values, so callers needn't handle a
    // missing result.
    return range.scoreByQuestionGroup[0]?.questionGroupZScores ?? { mindZScore: 0, bodyZScore: 0 };
  },

  calculateRangeOfZScoresForTeam: rangeOfZScores,
  getZscoresForCoachWeeklyReport: weeklyZScores,
  teamAnswerBreakdownByQuestion: answerBreakdown,

  /** Keeps how unusual the team's days were on its record. */
  async updateTeamStats({
    teamId,
    startDate = new Date(),
    numDays = 7,
    sampleSize = 21,
  }: Partial<RangeOfDays> & Pick<RangeOfDays, 'teamId'>): Promise<void> {
    // Scored days count forward from `startDate` while samples reach back: from 22 March, 7 days
    // score 22 to 28 March, and with samples of 21 the answers are read from 2 March on.
    const range = await rangeOfZScores({ teamId, startDate, numDays, sampleSize });
    const stats = {
      questionStats: range.scoresByQuestion,
      questionGroupStats: range.scoreByQuestionGroup,
      updated: new Date(),
      statsAsOf: startDate,
    };
    // Sets `stats` as a whole, so nothing of an earlier run remains, even for questions that have
    // no score this time. `updated` tells when it ran, `statsAsOf` which day it started from.
    await teams.updateOne({ _id: teamId }, { $set: { stats } });
  },

  /** The days up to the one of `startingFrom`, on the clock of the team's first survey. */
  async calculateRangeAndOffset({ teamId, startingFrom = new Date(), days = 0 }: DaysOfTeam) {
    const range = localDays(await surveyZoneOfTeam(teamId), startingFrom, days);
    // Counts up to the end of the range, so the day of `startingFrom` belongs to it; with the
    // default of 0 days that day is the point of the call.
    return rangeAndOffset(range, range.end);
  },

  async calculateAverageRPEForTeam({
    teamId,
    startingFrom = new Date(),
    daysBackwards = 0,
  }: DaysOfTeam & { daysBackwards?: number }): Promise<Record<string, number>> {
    // The averages come as pairs of key and value and are turned into a plain object.
    return Object.fromEntries(await averageDifficulty(teamId, startingFrom, daysBackwards));
  },

  calculateTeamLoad: ({ sessionDate = new Date(), daysBackwards = 7, ...team }: LoadOfDays): Promise<TeamLoadRecord> =>
    teamLoad(team, sessionDate, daysBackwards),

  // Looks back 21 days by default where calculateTeamLoad takes 7, so the longer load can serve as
  // the background for the recent one. The viewing coach plays no part in it.
  calculateChronicTeamLoad: ({ teamId, sessionDate = new Date(), daysBackwards = 21 }: LoadOfDays) =>
    chronicTeamLoad(teamId, sessionDate, daysBackwards),

  calculateTeamPlayersLoad: (asked: LoadsOf) => loadsOfPlayers(asked),
  calculateTeamGroupsLoad: (asked: LoadsOf) => loadsOfGroups(asked),

  // Zero days backwards narrows the load to the session's own date. The result is undefined when
  // there is no current load.
  calculateTeamLoadForSession: async (session: TeamOfViewer & { sessionDate: Date }): Promise<number | undefined> =>
    (await teamLoad(session, session.sessionDate, 0)).currentTeamLoad,

  async calculateTeamLoadForLatestSession(team: TeamOfViewer): Promise<number | undefined> {
    const latest = await sessions.findOne({ teamId: team.teamId }, { sort: { sessionDate: -1 } });
    // A team without sessions ends here, before anything is written.
    if (!latest) return undefined;
    const { sessionDate } = latest;
    const load = await TeamStats.calculateTeamLoadForSession({ ...team, sessionDate });
    // The load belongs to the date, so each of the team's sessions with exactly this `sessionDate`
    // gets it. A missing load is stored as null, which clears a figure from an earlier run, though
    // the caller still gets undefined.
    await sessions.updateMany({ teamId: team.teamId, sessionDate }, { $set: { sessionTeamLoad: load ?? null } });
    return load;
  },

  calculateAndStoreTeamLoad: storeTeamLoad,
  exportAverageRPEForTeam,
};

/**
 * Both defaults are left to the methods, since they look back over different numbers of days.
 */
interface LoadOfDays extends TeamOfViewer {
  sessionDate?: Date;
  daysBackwards?: number;
}

const viewer = { teamId: id, coachId: optional(id) };

/**
 * The z-scores ask for a coach of the team, the loads use the check that goes with an optional
 * `coachId`. The limits on days are set only here; rangeOfZScores makes one entry per day for
 * whatever number it is given. The load methods aren't marked `onlyReads`; the one for the latest
 * session stores its result.
 */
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
    // Each `zScoreDate` is the last instant of a day in the team's zone and can fall on another
    // date elsewhere. The zone goes along so that a page can name the right day.
    run: async (asked) => ({ ...(await rangeOfZScores(asked)), zone: await surveyZoneOfTeam(asked.teamId) }),
    again: true,
    onlyReads: true,
  },
  getZscoresForCoachWeeklyReport: {
    args: { teamId: id, startDate: date },
    may: coachOfTeam,
    run: TeamStats.getZscoresForCoachWeeklyReport,
    again: true,
    onlyReads: true,
  },
  calculateTeamLoadForSession: {
    args: { ...viewer, sessionDate: date },
    may: askingCoachOfTeam,
    run: TeamStats.calculateTeamLoadForSession,
    again: true,
  },
  calculateTeamLoadForLatestSession: {
    args: viewer,
    may: askingCoachOfTeam,
    run: TeamStats.calculateTeamLoadForLatestSession,
    again: true,
  },
});
