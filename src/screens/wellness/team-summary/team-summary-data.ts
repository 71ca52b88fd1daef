import { answerOf } from '../../../frame/answers';
import { Group } from '../../../model/roster/group.client';
import { TeamScores } from '../../../model/wellness/team-scores.client';

/** How many of the last session days the home screen charts: as many as a wide window has room for. */
export function numSessionsForLoad(width = window.innerWidth): number {
  return width > 500 ? Math.min(21, Math.round(width / 60)) : 7;
}

const orAbsent = <T>(value: T | null | undefined): T | undefined => value ?? undefined;

/** All that the home screen shows, with one call. */
export async function GetTeamSummaryData({ userId, teamId }: { userId: string; teamId: string }) {
  const answer = await answerOf(
    TeamScores.getTeamSummaryData({
      teamId,
      coachId: userId,
      numSessionsForLoad: numSessionsForLoad(),
    }),
  );
  return {
    ...answer,
    activeTeamSurveys: answer.activeTeamSurveys ?? [],
    mentalVsPhysical: orAbsent(answer.mentalVsPhysical),
    surveyCompletion: orAbsent(answer.surveyCompletion),
    recentTeamComments: orAbsent(answer.recentTeamComments),
    upcomingTeamSessions: orAbsent(answer.upcomingTeamSessions),
    loadForRecentSessions: answer.loadForRecentSessions ?? [],
    daysWithMissingSessions: answer.daysWithMissingSessions ?? [],
    teamGroups: { totalCount: Group.getTotalGroupCountForTeam(teamId) },
  };
}

export type TeamSummaryRecord = Awaited<ReturnType<typeof GetTeamSummaryData>>;
