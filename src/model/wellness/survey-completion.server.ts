import type { PlayerDoc } from '../people/roster';
import type { SurveyCompletionRecord } from './breakdowns';
import { type AskedInstances, everSurveyed, surveyedPlayers } from './survey-sums.server';
import { idsOf, type TeamContext } from './team-context.server';

/**
 * Who of the players has completed the coach's surveys of the span. One complete and one open survey are incomplete. The
 * counts are of all, the lists of those whom the asking coach sees.
 */
export async function surveyCompletion(
  { surveys, players, seen }: TeamContext,
  asked: readonly PlayerDoc[],
  span: Pick<AskedInstances, 'after' | 'until'>,
): Promise<SurveyCompletionRecord> {
  const [surveyIds, playerIds] = [idsOf(surveys), idsOf(asked)];
  const [surveyed, totalPlayerIdsAlltime] = await Promise.all([
    surveyedPlayers({ surveyIds, playerIds, ...span }),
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
