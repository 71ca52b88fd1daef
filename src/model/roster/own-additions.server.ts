import { Failure } from '../../platform/failure';
import { accessFor, isAssistant } from '../people/access';
import { userIfAny } from '../people/access.server';
import { groups, users } from '../people/records.server';
import type { TeamAccessRecord, UserId } from '../people/roster';

/**
 * What an assistant adds belongs to its head coach, and its own entry may open only a choice of the team. So that it
 * doesn't lose sight of what it has just made, that joins the choice.
 */

interface Adding {
  coachId: UserId;
  teamId: string | undefined;
}

/** Players who have joined a group of the assistant's are in sight by that. */
export async function keepPlayersInSight(
  adding: Adding,
  playerIds: readonly string[],
  areInGroup: boolean,
): Promise<void> {
  const entry = await entryOf(adding);
  if (entry?.playerAccess === 'some_players') await extend(adding, entry, 'playerArray', playerIds);
  if (entry?.playerAccess !== 'player_groups' || areInGroup) return;
  const own = { _id: { $in: entry.groupArray ?? [] }, coachId: entry.adminCoachId, teams: entry.teamId };
  const [first] = await groups.find(own, { limit: 1, fields: { _id: 1 } });
  if (!first) throw new Failure('no-group', 'You see players by group, but have no group yet');
  await groups.updateOne({ _id: first._id }, { $addToSet: { players: { $each: playerIds } } });
}

export async function keepGroupInSight(adding: Adding, groupId: string): Promise<void> {
  const entry = await entryOf(adding);
  if (entry?.playerAccess === 'player_groups') await extend(adding, entry, 'groupArray', [groupId]);
}

async function entryOf({ coachId, teamId }: Adding): Promise<TeamAccessRecord | undefined> {
  const user = await userIfAny(coachId);
  return isAssistant(user) ? accessFor(user, teamId) : undefined;
}

/** The entry is found by what it holds: others may come and go meanwhile. */
async function extend(
  { coachId }: Adding,
  { teamId }: TeamAccessRecord,
  list: 'playerArray' | 'groupArray',
  added: readonly string[],
): Promise<void> {
  const user = coachId ? await users.getLocked(coachId) : undefined;
  const place = user?.access?.findIndex((entry) => entry.teamId === teamId) ?? -1;
  if (user && place >= 0) {
    await users.updateOne({ _id: user._id }, { $addToSet: { [`access.${place}.${list}`]: { $each: added } } });
  }
}
