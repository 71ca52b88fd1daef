import { coachOfPlayer, coachOfTeam, isCaller } from '../roster/access.server';
import { players } from '../roster/records.server';

/** The player's coach; where a team is named too, the player must be on it and the caller its coach. */
export const coachesPlayerOfTeam = async ({ teamId, playerId }: { teamId?: string | undefined; playerId: string }) =>
  teamId
    ? (await coachOfTeam({ teamId })) && (await players.get(playerId))?.teams.includes(teamId) === true
    : coachOfPlayer({ playerId });

interface AskingCoach {
  teamId: string;
  userId?: string | undefined;
  coachId?: string | undefined;
}

/** The team's coach, who names nobody else as the one who asks. */
export const askingCoachOfTeam = async ({ teamId, userId, coachId }: AskingCoach): Promise<boolean> =>
  isCaller(userId) && isCaller(coachId) && coachOfTeam({ teamId });
