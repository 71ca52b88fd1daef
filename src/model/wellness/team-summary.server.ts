/*
 * Gathers the figures of a coach's home screen and of the weekly report. homeSummary adds surveys,
 * coming sessions and loads to what wellnessSummary returns; wellnessSummary reads the team
 * context once and hands it to colorsOf, bodyAndMindOf and completionOf. These three take the
 * context as an argument, so other callers can use them with one they have read themselves. Stored
 * loads must be written before the latest session is read.
 */
import { daysAfter, daysAgo, startOfUtcDay } from '../../platform/time/spans';
import { addDays, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { getDaysWithMissingSessions } from '../biometrics/packet-days.server';
import { SurveyComments } from '../messages/survey-comments.server';
import { ZoneTimes } from '../people/time-utils';
import { getTeamSessionsForTeam } from '../results/session-lists.server';
import { TeamSessionData } from '../results/team-session-data.server';
import { daysOnHome, type TeamSessionDoc } from '../sessions/sessions';
import { runningSessions } from '../sessions/stored-session.server';
import { surveys } from '../surveys/records.server';
import { viewerZone } from '../surveys/survey-zones.server';
import { averageAnswers } from './answer-sums.server';
import { bodyAndMind } from './body-and-mind.server';
import {
  countAnswers,
  countColors,
  type MentalVsPhysicalRecord,
  type SurveyCompletionRecord,
  type TeamBreakdownRecord,
} from './breakdowns';
import { Session } from './session-log.server';
import { surveyCompletion } from './survey-completion.server';
import { justBefore } from './survey-sums.server';
import { contextOf, idsOf, type TeamContext, type TeamOnDay } from './team-context.server';
import { storeTeamLoad } from './team-load.server';

/** The coach's home screen and the figures on it, which all start from one reading of the team's records. */

export interface Since extends TeamOnDay {
  /**
   * Begins the range here, unlike in the daily scores, where it ends it. Without it, colours and
   * body and mind go back seven days, but completion only one. From 1 March 10:00, bodyAndMindOf
   * reaches the end of 8 March in UTC.
   */
  startingFrom?: Date | undefined;
}

interface AskedHome extends Since {
  coachId: string;
  numSessionsForLoad?: number | undefined;
}

export async function homeSummary({ numSessionsForLoad: numSessions = 7, ...team }: AskedHome) {
  const { teamId } = team;
  const timezone = await viewerZone(team);
  // Today is the viewer's day, which may differ from the server's.
  const today = dayOf(new Date(), timezone);
  // Both ends are whole days, so the range covers one day more than `daysOnHome`: a value of 2
  // would mean today and the two days after it.
  const nextDays = { fromDate: startOfDay(today, timezone), toDate: endOfDay(addDays(today, daysOnHome), timezone) };
  const [activeTeamSurveys, wellness, upcomingTeamSessions, loadForRecentSessions, daysWithMissingSessions] =
    await Promise.all([
      surveys.find({ teamId, enableAutoSend: true }, { sort: { created: 1 } }),
      wellnessSummary(team),
      nextSessions({ teamId, ...nextDays }),
      TeamSessionData.getTeamSessionDataForDays({ teamId, numSessions, timezone }),
      getDaysWithMissingSessions({ teamId }),
    ]);
  return {
    activeTeamSurveys,
    ...wellness,
    upcomingTeamSessions,
    timezone,
    loadForRecentSessions,
    daysWithMissingSessions,
  };
}

/** What runs comes first, for whatever day it was planned. */
async function nextSessions(of: { teamId: string; fromDate: Date; toDate: Date }): Promise<TeamSessionDoc[]> {
  // Running sessions are read without a date range, so one planned for yesterday still shows.
  const [running, planned] = await Promise.all([
    runningSessions(of.teamId),
    getTeamSessionsForTeam({ ...of, filterOutCompleted: true, limit: shownSessions }),
  ]);
  // A running session can be in both lists and is kept only once. Reading three planned ones is
  // still enough, because each one dropped already holds a place among the running. With X running
  // and A, B and C planned, the result is X, A and B.
  const others = planned.filter(({ _id }) => !running.some((session) => session._id === _id));
  return [...running, ...others].slice(0, shownSessions);
}

const shownSessions = 3;

/** The loads of the last sessions are brought up to date first, so that the latest session carries its own. */
export async function wellnessSummary(team: Since) {
  const { teamId, coachId } = team;
  // The result of storing isn't used, but the wait is needed: the latest session is read in the
  // next step and would otherwise carry an old load. If storing fails, the whole summary fails.
  const [context] = await Promise.all([contextOf(team), storeTeamLoad({ teamId, coachId })]);
  const [teamBreakdown, mentalVsPhysical, completion, recentTeamComments, lastSession] = await Promise.all([
    colorsOf(context, team),
    bodyAndMindOf(context, team),
    completionOf(context, team),
    SurveyComments.getRecentTeamComments({ teamId, coachId }),
    Session.getLatestSessionForTeam({ teamId }),
  ]);
  return { teamBreakdown, mentalVsPhysical, surveyCompletion: completion, recentTeamComments, lastSession };
}

/** By the players' stored colours; for a coach without players on the team, by a week of answers. */
export async function colorsOf(team: TeamContext, { startingFrom = daysAgo(7) }: Since): Promise<TeamBreakdownRecord> {
  // Stored colours are as they are now, so `startingFrom` has no effect here.
  if (team.players.length > 0) return { ...countColors(team.players), allCount: team.players.length };
  // Grouped by player, so each one counts once however many answers they gave that week.
  const averages = await averageAnswers(
    { surveyIds: idsOf(team.sentSurveys), from: startingFrom, to: daysAfter(startingFrom, 7) },
    'playerId',
  );
  // The 0 says that no players of the coach stand behind these counts.
  return { ...countAnswers(averages), allCount: 0 };
}

/** Over the week from `startingFrom` to the end of its last day. */
export const bodyAndMindOf = (
  { sentSurveys }: TeamContext,
  { startingFrom = daysAgo(7) }: Since,
): Promise<MentalVsPhysicalRecord | null> =>
  bodyAndMind(sentSurveys, { after: startingFrom, until: justBefore(daysAfter(startOfUtcDay(startingFrom), 8)) });

/** Of the last day, or of so many days from `startingFrom` on. */
export async function completionOf(
  team: TeamContext,
  { startingFrom, days = 7 }: Since & { days?: number | undefined },
): Promise<SurveyCompletionRecord> {
  // From 1 March with 7 days the span ends at 8 March. Without a start, `days` is ignored and the
  // span stays open towards now, beginning a day ago in the viewer's zone.
  const span = startingFrom
    ? { after: justBefore(startingFrom), until: daysAfter(startingFrom, days) }
    : { after: ZoneTimes.addDays(new Date(), -1, await viewerZone(team)) };
  // Measured over `teamPlayers`, not the `players` that colorsOf counts.
  return { ...(await surveyCompletion(team, team.teamPlayers, span)), surveyDocs: team.surveys };
}
