import { callerId } from '../../platform/ddp/caller.server';
import { seesChoice } from '../people/access';
import { callingUser, coachOfPlayer, coachOfTeam } from '../people/access.server';
import { players, teams } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { calyxaDevices } from './records.server';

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

export async function mayReassign({ newPlayerId, ...asked }: Reassignment): Promise<boolean> {
  const user = await callingUser();
  if (!user || (user.profile?.orgId ?? undefined) !== asked.orgId) return false;
  const newPlayer = newPlayerId ? await players.get(newPlayerId) : undefined;
  if (newPlayerId && !(newPlayer && (await isReachable(newPlayer, asked.orgId)))) return false;
  const isWorn = (await players.count({ transmitterId: asked.transmitterId })) > 0;
  return isWorn ? (await reachableWearers(asked)).length > 0 : isFree(asked);
}

/** Nobody wears it, and it is no other club's spare one. */
async function isFree({ orgId, transmitterId }: Reassignment): Promise<boolean> {
  const device = await calyxaDevices.findOne({ transmitterId });
  if (device?.orgId) return device.orgId === orgId;
  const teamId = device?.teamId;
  if (!teamId || (await coachOfTeam({ teamId }))) return true;
  return orgId !== undefined && (await teams.count({ _id: teamId, orgId })) > 0;
}
