import { callerId } from '../../platform/ddp/caller.server';
import { Failure } from '../../platform/failure';
import { coached } from '../packets/wearers.server';
import { seesChoice } from '../people/access';
import { callingUser, coachOfPlayer } from '../people/access.server';
import { playersIn } from '../people/organisations.server';
import { players, teams } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';

/** Who may give which transmitter to whom: its packets go with it. */

export interface Reassignment {
  /** A coach may have none. */
  orgId?: string | undefined;
  transmitterId: string;
  newPlayerId?: string | undefined;
}

/**
 * Two clubs may claim one transmitter. Only those count whom the caller may change; for the server itself all do.
 */
export async function reachableWearers({ orgId, transmitterId }: Reassignment): Promise<PlayerDoc[]> {
  const wearers = await players.find({ transmitterId });
  if (!callerId()) return wearers;
  const reachable = await Promise.all(wearers.map((player) => isReachable(player, orgId)));
  return wearers.filter((_, index) => reachable[index]);
}

/** Whom the caller coaches, or who is of its organisation. An assistant who sees only some players gets at no others. */
async function isReachable(player: PlayerDoc, orgId: string | undefined): Promise<boolean> {
  if (await coachOfPlayer({ playerId: player._id })) return true;
  if (!orgId) return false;
  const user = await callingUser();
  if (!user || seesChoice(user)) return false;
  return (await teams.count({ _id: { $in: player.teams }, orgId })) > 0;
}

/**
 * Anybody can say that a player of theirs wears a club's transmitter, so that keeps nobody from assigning it. Only who works for
 * the same club can be in the way. A refusal says why.
 */
export async function mayReassign({ newPlayerId, ...asked }: Reassignment): Promise<boolean> {
  const user = await callingUser();
  if (!user) return false;
  if ((user.profile?.orgId ?? undefined) !== asked.orgId) {
    throw new Failure(
      'other-organization',
      'Your organization has changed. Please open the devices from the settings again.',
    );
  }
  const newPlayer = newPlayerId ? await players.get(newPlayerId) : undefined;
  if (newPlayerId && !(newPlayer && (await isReachable(newPlayer, asked.orgId)))) {
    throw new Failure('unknown-player', 'This player is no longer on any of your teams.');
  }
  if ((await reachableWearers(asked)).length === 0 && (await wearersInClub([asked.transmitterId])).length > 0) {
    throw new Failure('worn-by-other', 'Another player wears this device. Please ask a coach who sees that player.');
  }
  return true;
}

/** The players of the caller's own teams and organisation who wear one of these. */
export async function wearersInClub(transmitterIds: readonly string[]): Promise<PlayerDoc[]> {
  const wearers = await players.find({ transmitterId: { $in: transmitterIds } });
  const [user, own] = await Promise.all([callingUser(), coached(wearers)]);
  const inOrganisation = await playersIn(user?.profile?.orgId, wearers);
  return wearers.filter((player) => own.includes(player) || inOrganisation.includes(player));
}
