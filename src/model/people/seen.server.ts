import { caller, callerId } from '../../platform/ddp/caller.server';
import { accessFor, isAssistant, maySeeTeam } from './access';
import { playerIdsOpenTo } from './assistants.server';
import { teams, users } from './records.server';
import type { GroupDoc, UserId } from './roster';

/**
 * Which players of a team somebody sees one by one. An assistant's entry may open only some of them; sums and averages
 * of the team are for all its coaches. Whatever names single players asks here.
 */
export interface SeenPlayers {
  has(playerId: string): boolean;
  /** The same for SQL; `null` stands for everybody. */
  ids: readonly string[] | null;
}

interface Viewer {
  teamId: string;
  /** The caller unless named. What the server does by itself sees everybody. */
  coachId?: UserId;
}

export async function seenPlayers({ teamId, coachId = callerId() }: Viewer): Promise<SeenPlayers> {
  if (!coachId) return caller() ? only([]) : everybody;
  const [user, team] = await Promise.all([users.get(coachId), teams.get(teamId)]);
  if (!user || !team || !maySeeTeam(user, team)) return only([]);
  if (!isAssistant(user) || accessFor(user, teamId)?.playerAccess === 'all_players') return everybody;
  return only((await playerIdsOpenTo(user, teamId)) ?? []);
}

const everybody: SeenPlayers = { has: () => true, ids: null };

function only(ids: readonly string[]): SeenPlayers {
  const known = new Set(ids);
  return { has: (playerId) => known.has(playerId), ids };
}

/** The group as it is shown to whoever sees these players. */
export const shownTo = (seen: SeenPlayers, group: GroupDoc): GroupDoc => ({
  ...group,
  players: group.players.filter(seen.has),
});

/**
 * As many ids as there are, since screens divide by their number. Those of players whom the caller isn't to see are empty.
 */
export const idsShownTo = (seen: SeenPlayers, playerIds: readonly string[]): string[] =>
  playerIds.map((playerId) => (seen.has(playerId) ? playerId : ''));
