import { coachOfPlayer, coachOfTeam, isCaller } from '../people/access.server';
import { players } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';

/** The player's coach; where a team is named too, the player must be on it and open to the caller there. */
export async function coachesPlayerOfTeam({ teamId, playerId }: { teamId?: string | undefined; playerId: string }) {
  if (!teamId) return coachOfPlayer({ playerId });
  const [player, seen] = await Promise.all([players.get(playerId), seenPlayers({ teamId })]);
  return player?.teams.includes(teamId) === true && seen.has(playerId);
}

interface AskingCoach {
  teamId: string;
  userId?: string | undefined;
  coachId?: string | undefined;
}

/** The team's coach, who names nobody else as the one who asks. */
export const askingCoachOfTeam = async ({ teamId, userId, coachId }: AskingCoach): Promise<boolean> =>
  isCaller(userId) && isCaller(coachId) && coachOfTeam({ teamId });
