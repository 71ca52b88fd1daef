import { DateTime } from 'luxon';
import { date, id, number, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { toText } from '../../platform/values';
import { SurveyComments } from '../messages/survey-comments.server';
import { coachOfTeam, isCaller } from '../roster/access.server';
import { Coach } from '../roster/coach.server';
import { Group } from '../roster/group.server';
import { players } from '../roster/records.server';
import { surveyInstances, surveys } from '../surveys/records.server';
import {
  countAnswers,
  countColors,
  highestGroupScores,
  lastSurveyOf,
  type MentalVsPhysicalRecord,
  type MissingPlayer,
  type ParticipationRecord,
  type QuestionBreakdownRecord,
  type SurveyCompletionRecord,
  type TeamBreakdownRecord,
} from './breakdowns';
import { completion } from './completion';
import { averageAnswers, dailyAnswers, dailyScores, dateOf } from './daily-averages.server';
import { questionBreakdown } from './question-breakdown.server';
import { daysWithMissingSessions, loadOfRecentSessions, upcomingSessions } from './session-figures.server';
import { Session } from './session-log.server';
import { mean } from './statistics';
import { completedShare, everSurveyed, meanScores, surveyedPlayers } from './survey-sums.server';
import { askingCoach, contextOf, idsOf, questionsOf, type TeamContext, type TeamOfCoach } from './team-context.server';
import { localDays, zoneOfTeam } from './team-days.server';
import { storeTeamLoad } from './team-load.server';

const day = 24 * 60 * 60 * 1000;
const later = (instant: Date, days: number) => new Date(instant.getTime() + days * day);
const weekAgo = () => later(new Date(), -7);
/** Spans that begin with their first instant are asked for as "after" the one before. */
const justBefore = (instant: Date) => new Date(instant.getTime() - 1);

interface Since extends TeamOfCoach {
  startingFrom?: Date | undefined;
}

interface LastDays {
  teamId: string;
  days?: number;
  startingFrom?: Date;
}

/** How a team is doing: what the coach's home screen, the team's reports and the analyses ask. */
export const TeamScores = {
  getTeamBreakDown: async (team: Since): Promise<TeamBreakdownRecord> => colorsOf(await contextOf(team), team),

  async getTeamStatus({ teamId }: { teamId: string }): Promise<{ _id: null; teamAVG: number | null }[]> {
    const team = await players.find({ teams: teamId }, { fields: { playerHealth: 1 } });
    const known = team.flatMap(({ playerHealth }) => playerHealth ?? []);
    return team.length === 0 ? [] : [{ _id: null, teamAVG: known.length > 0 ? mean(known) : null }];
  },

  getTeamMentalVsPhysical: async (team: Since): Promise<MentalVsPhysicalRecord | null> =>
    bodyAndMindOf(await contextOf(team), team),

  /** The whole days before the day of `startingFrom`, in the team's zone. */
  async calculateRangeAndOffset({ teamId, startingFrom = new Date(), days = 7 }: LastDays) {
    const { start, lastMidnight, offset } = localDays(await zoneOfTeam(teamId), startingFrom, days);
    return { startRange: start, endRange: lastMidnight, offsetMillisec: offset };
  },

  async getTeamAverageByDay(range: LastDays) {
    const scores = await dailyScores(await teamSpan(range));
    return scores.map(({ day: of, ...averages }) => ({ _id: dateOf(of), ...averages }));
  },

  async getTeamAverageByQuestionByDay({ questionIds, ...range }: LastDays & { questionIds?: readonly string[] }) {
    const answers = await dailyAnswers({
      ...(await teamSpan(range)),
      by: 'instanceCreated',
      questionIds: questionIds?.length ? questionIds : undefined,
    });
    return answers.map(({ question, day: of, average, instances }) => ({
      _id: { question, ...dateOf(of) },
      scoreAverage: average,
      sIds: instances,
    }));
  },

  async getTeamAverageForRange(range: LastDays): Promise<{ _id: null; score: number }[]> {
    const { surveyIds, from, to } = await teamSpan(range);
    const means = await meanScores({ surveyIds, after: justBefore(from), until: to });
    return means ? [{ _id: null, score: means.score }] : [];
  },

  /** The completed share of the last week's surveys, and how it differs from the week before. */
  async getTeamWeeklyParticipation({
    teamId,
    coachId,
    startingFrom = new Date(),
  }: Since): Promise<ParticipationRecord> {
    const sent = await surveys.find(
      { coach: askingCoach(coachId), teamId, enableAutoSend: true },
      { fields: { _id: 1 } },
    );
    const [lastWeek, weekBefore] = [later(startingFrom, -7), later(startingFrom, -14)];
    const [current, previous] = await Promise.all([
      completedShare({ surveyIds: idsOf(sent), after: lastWeek }),
      completedShare({ surveyIds: idsOf(sent), after: weekBefore, until: lastWeek }),
    ]);
    return { currentWeekParticipation: current, changeParticipationFromLastWeek: current - previous };
  },

  getNumberOfPlayersWithIncompleteSurveys: async (team: Since & { days?: number }): Promise<SurveyCompletionRecord> =>
    completionOf(await contextOf(team), team),

  async getTeamBreakDownByQuestion({
    startDate = new Date(),
    days = 7,
    ...team
  }: TeamOfCoach & { startDate?: Date; days?: number }): Promise<QuestionBreakdownRecord> {
    const { sentSurveys } = await contextOf(team);
    return questionBreakdown({
      surveys: sentSurveys,
      from: later(startDate, -days),
      to: startDate,
      without: { scores: [], percentage: 0 },
    });
  },

  /** The last day's unanswered surveys, by player and by group. */
  async getPlayersMissingSurveys(team: TeamOfCoach) {
    const { incompleteSiDocs, surveyDocs } = await TeamScores.getNumberOfPlayersWithIncompleteSurveys(team);
    const since = later(new Date(), -1);
    const [open, groupDocs] = await Promise.all([
      surveyInstances.find(
        { playerId: { $in: idsOf(incompleteSiDocs) }, complete: false, created: { $gt: since } },
        { sort: { created: -1 } },
      ),
      Group.getMyGroups(askingCoach(team.coachId), team.teamId),
    ]);
    const playerDocs: MissingPlayer[] = incompleteSiDocs.map((player) => ({
      ...player,
      lastSurvey: lastSurveyOf(player),
      inCompleteSurveys: open.filter(({ playerId }) => playerId === player._id),
      surveyDocs,
    }));
    return {
      playerDocs,
      groupDocs: groupDocs.map((group) => ({
        ...group,
        players: playerDocs
          .filter(({ _id }) => group.players.includes(_id))
          .map(({ firstName, lastName, playerNumber, lastSurvey }) => ({
            firstName,
            lastName,
            playerNumber,
            lastSurvey,
          })),
      })),
    };
  },

  /** The wellness part of the summary, as the weekly report reads it. */
  async getTeamSummaryData(team: Since) {
    log.info(`[teamscores] getTeamSummaryData ${toText(team)}`);
    return wellnessSummary(team);
  },

  /** All that the coach's home screen shows. */
  async getSummaryOfHome({ numSessionsForLoad, ...team }: Since & { coachId: string; numSessionsForLoad?: number }) {
    log.info('gets summary data');
    const { teamId, coachId } = team;
    const timezone = (await Coach.getTimezoneForCoach(coachId)) ?? (await zoneOfTeam(teamId));
    const today = DateTime.now().setZone(timezone).startOf('day');
    const [activeTeamSurveys, wellness, upcomingTeamSessions, loadForRecentSessions, missing] = await Promise.all([
      surveys.find({ teamId, enableAutoSend: true }, { sort: { created: 1 } }),
      wellnessSummary(team),
      upcomingSessions({ teamId, fromDate: today.toJSDate(), toDate: today.plus({ days: 7 }).endOf('day').toJSDate() }),
      loadOfRecentSessions({ teamId, numSessions: numSessionsForLoad ?? 7, timezone }),
      daysWithMissingSessions({ teamId }),
    ]);
    return {
      activeTeamSurveys,
      ...wellness,
      upcomingTeamSessions,
      timezone,
      loadForRecentSessions,
      daysWithMissingSessions: missing,
    };
  },
};

/** The loads of the last sessions are brought up to date first, so that the latest session carries its own. */
async function wellnessSummary(team: Since) {
  const { teamId, coachId } = team;
  const [context] = await Promise.all([contextOf(team), storeTeamLoad({ teamId, coachId })]);
  const [teamBreakdown, mentalVsPhysical, surveyCompletion, recentTeamComments, lastSession] = await Promise.all([
    colorsOf(context, team),
    bodyAndMindOf(context, team),
    completionOf(context, team),
    SurveyComments.getRecentTeamComments({ teamId, coachId }),
    Session.getLatestSessionForTeam({ teamId }),
  ]);
  return { teamBreakdown, mentalVsPhysical, surveyCompletion, recentTeamComments, lastSession };
}

async function colorsOf(team: TeamContext, { startingFrom = weekAgo() }: Since): Promise<TeamBreakdownRecord> {
  if (team.players.length > 0) return { ...countColors(team.players), allCount: team.players.length };
  const averages = await averageAnswers(
    { surveyIds: idsOf(team.sentSurveys), from: startingFrom, to: later(startingFrom, 7) },
    'playerId',
  );
  return { ...countAnswers(averages), allCount: 0 };
}

async function bodyAndMindOf(
  { sentSurveys }: TeamContext,
  { startingFrom = weekAgo() }: Since,
): Promise<MentalVsPhysicalRecord | null> {
  const until = DateTime.fromJSDate(later(startingFrom, 7)).toUTC().endOf('day').toJSDate();
  const [means, asked] = await Promise.all([
    meanScores({ surveyIds: idsOf(sentSurveys), after: startingFrom, until }),
    questionsOf(sentSurveys),
  ]);
  const highest = highestGroupScores(sentSurveys, asked);
  return means ? { body: means.body / highest.body, mind: means.mind / highest.mind } : null;
}

async function completionOf(
  team: TeamContext,
  { startingFrom, days = 7 }: Since & { days?: number },
): Promise<SurveyCompletionRecord> {
  const surveyIds = idsOf(team.surveys);
  const playerIds = idsOf(team.teamPlayers);
  const span = startingFrom
    ? { after: justBefore(startingFrom), until: later(startingFrom, days) }
    : { after: later(new Date(), -1) };
  const [surveyed, totalPlayerIdsAlltime] = await Promise.all([
    surveyedPlayers({ surveyIds, playerIds, ...span }),
    everSurveyed(playerIds, surveyIds),
  ]);
  return {
    ...completion(surveyed, team.teamPlayers),
    totalPlayerCount: team.players.length,
    surveyDocs: team.surveys,
    totalPlayerIdsAlltime,
  };
}

/** All surveys of the team, over the days before the day of `startingFrom`. */
async function teamSpan({ teamId, ...range }: LastDays) {
  const [all, { startRange, endRange, offsetMillisec }] = await Promise.all([
    surveys.find({ teamId }, { fields: { _id: 1 } }),
    TeamScores.calculateRangeAndOffset({ teamId, ...range }),
  ]);
  return { surveyIds: idsOf(all), from: startRange, to: endRange, offset: offsetMillisec };
}

const team = { teamId: id, coachId: optional(id), startingFrom: optional(date) };
const mayAsk = async ({ teamId, coachId }: TeamOfCoach) => isCaller(coachId) && coachOfTeam({ teamId });
const read = { may: mayAsk, unblock: true, again: true } as const;

export const teamScoresMethods = methods({
  getTeamBreakDownByQuestion: {
    args: team,
    ...read,
    run: ({ teamId, coachId }) => TeamScores.getTeamBreakDownByQuestion({ teamId, coachId }),
  },
  getTeamStatus: { args: team, ...read, run: TeamScores.getTeamStatus },
  getTeamWeeklyParticipation: { args: team, ...read, run: TeamScores.getTeamWeeklyParticipation },
  getPlayersMissingSurveys: { args: team, ...read, run: TeamScores.getPlayersMissingSurveys },
  getTeamSummaryData: {
    args: { ...team, coachId: id, numSessionsForLoad: optional(number.int().min(1).max(100)) },
    ...read,
    run: TeamScores.getSummaryOfHome,
  },
});
