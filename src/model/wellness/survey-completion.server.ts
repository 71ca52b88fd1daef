import type { PlayerDoc } from '../people/roster';
import { surveyZoneOfTeam } from '../surveys/survey-zones.server';
import type { SurveyCompletionRecord } from './breakdowns';
import { type AskedInstances, everSurveyed, surveyedPlayers } from './survey-sums.server';
import { idsOf, type TeamContext } from './team-context.server';

/**
 * Who of the players has taken the coach's surveys of the span. One that is taken and another one that is open are incomplete. The
 * counts are of all, the lists of those whom the asking coach sees.
 */
export async function surveyCompletion(
  { teamId, surveys, players, seen }: TeamContext,
  asked: readonly PlayerDoc[],
  span: Pick<AskedInstances, 'after' | 'until'>,
): Promise<SurveyCompletionRecord> {
  const [surveyIds, playerIds] = [idsOf(surveys), idsOf(asked)];
  const zone = await surveyZoneOfTeam(teamId, surveys);
  const [surveyed, totalPlayerIdsAlltime] = await Promise.all([
    surveyedPlayers({ zone, surveyIds, playerIds, ...span }),
    everSurveyed(playerIds, surveyIds),
  ]);
  const incompletePlayerIds = surveyed.filter(({ complete }) => !complete).map(({ playerId }) => playerId);
  const completePlayerCount = surveyed.length - incompletePlayerIds.length;
  const listed = incompletePlayerIds.filter(seen.has);
  return {
    completePlayerCount,
    totalPlayerCount: players.length,
    totalPlayersWithRecentSurveys: surveyed.length,
    percentComplete: completePlayerCount / surveyed.length,
    incompletePlayerIds: listed,
    incompleteSiDocs: asked
      .filter(({ _id }) => listed.includes(_id))
      .sort((a, b) => (a.lastName ?? '').localeCompare(b.lastName ?? '')),
    totalPlayerIdsAlltime,
  };
}
