import { collection } from '../../platform/store/collection.server';
import type { Doc } from '../../platform/store/documents';
import { seenPlayers } from '../people/seen.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import type { TeamSessionDoc } from './sessions';

/** Who counts for a session for which a coach has chosen "Specific Players", by the session's id. */
interface ChosenPlayersDoc extends Doc {
  playerIds: string[];
}

/** Beside the session, which many may read who don't see all players. */
export const chosenPlayers = collection<ChosenPlayersDoc>('sessionPlayers');

type OfTeam = Pick<TeamSessionDoc, '_id' | 'teamId'>;

/** The players of the team whose packets count for the session, whichever transmitter they wore, and the others. */
export async function playersFor({ _id, teamId }: OfTeam): Promise<{ counting: string[]; leftOut: string[] }> {
  const [roster, chosen] = await Promise.all([idsOfPlayersIn(teamId), chosenPlayers.get(_id)]);
  const counts = (playerId: string) => !chosen || chosen.playerIds.includes(playerId);
  return { counting: roster.filter(counts), leftOut: roster.filter((playerId) => !counts(playerId)) };
}

/** A coach who sees only some players chooses among these: the others stay as they are. Without any everybody counts. */
export async function choosePlayers(session: OfTeam, selected: readonly string[] = []): Promise<void> {
  if (selected.length === 0) return;
  const [{ counting, leftOut }, seen] = await Promise.all([playersFor(session), seenPlayers(session)]);
  const playerIds = [...counting, ...leftOut].filter((playerId) =>
    (seen.has(playerId) ? selected : counting).includes(playerId),
  );
  await chosenPlayers.upsert({ _id: session._id }, { $set: { playerIds } });
}

/** Where players were chosen, these count too. */
export async function letIn(teamSessionId: string, playerIds: readonly string[]): Promise<void> {
  await chosenPlayers.updateOne({ _id: teamSessionId }, { $addToSet: { playerIds: { $each: [...playerIds] } } });
}

export async function copyChoice(from: string, to: string): Promise<void> {
  const chosen = await chosenPlayers.get(from);
  if (chosen) await chosenPlayers.insert({ ...chosen, _id: to });
}
