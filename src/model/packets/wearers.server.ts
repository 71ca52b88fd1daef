import { isDeepStrictEqual } from 'node:util';
import { callerId } from '../../platform/ddp/caller.server';
import { groupBy } from '../../platform/group-by';
import { type Change, watch } from '../../platform/store/changes.server';
import { unwatched } from '../../platform/store/reads.server';
import { toText } from '../../platform/values';
import { maySeeTeam } from '../people/access';
import { callingUser } from '../people/access.server';
import { playersIn } from '../people/organisations.server';
import { groups, players, teams, users } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { hasGatewayKey } from '../sensors/gateway-key.server';
import { gateways } from '../sensors/records.server';
import type { IncomingPacket } from './incoming.server';
import { isAhead } from './packet';
import { disputed } from './packet-selection.server';

/** Whose a packet is. */
interface Origin {
  /** Who wore the transmitter. */
  wearer?: PlayerDoc | undefined;
  /** Where nobody knows: the coach or the organisation that may tell later. Without one everybody may. */
  senderId?: string | undefined;
}
type Worn = Pick<IncomingPacket, 'playerId' | 'transmitterId' | 'reportTime'>;

/** What the sender says of itself. */
export interface Sender {
  gatewayName?: string | undefined;
  key?: string | undefined;
}

/** In place of somebody's phone. */
export const isGateway = (sender: Sender): boolean => callerId() === null || hasGatewayKey(sender);

/**
 * Everybody can write the name of another club's transmitter on a packet. It is a player's only if the sender coaches a team of
 * that player, or is a gateway. The phone of an assistant who sees only some players collects for all of them.
 */
export async function originsOf(
  packets: readonly (Worn | undefined)[],
  sender: Sender,
): Promise<(packet: Worn | undefined) => Origin> {
  const named = packets.flatMap((packet) => packet?.playerId ?? []);
  const worn = packets.flatMap((packet) => packet?.transmitterId ?? []);
  const found = await players.find({
    $or: [{ _id: { $in: [...new Set(named)] } }, { transmitterId: { $in: [...new Set(worn)] } }],
  });
  const { own, others, senderOf } = isGateway(sender)
    ? await reachedBy(sender, found)
    : { own: await coached(found), others: [], senderOf: () => callerId() ?? undefined };
  const byId = new Map(own.map((player) => [player._id, player]));
  const byTransmitter = new Map([...others, ...own].map((player) => [player.transmitterId || 'none', player]));
  return (packet) => {
    const { playerId = '', transmitterId = '' } = packet ?? {};
    const wearer = packet && !isAhead(packet) ? (byId.get(playerId) ?? byTransmitter.get(transmitterId)) : undefined;
    return wearer ? { wearer } : { senderId: senderOf(transmitterId) };
  };
}

/** The players whom the caller has or whose teams it coaches. */
export async function coached(found: readonly PlayerDoc[]): Promise<PlayerDoc[]> {
  const teamIds = new Set(found.flatMap((player) => player.teams));
  const [user, known] = await Promise.all([callingUser(), teams.find({ _id: { $in: [...teamIds] } })]);
  if (!user) return [];
  const own = new Set(known.filter((team) => maySeeTeam(user, team)).map(({ _id }) => _id));
  return found.filter((player) => player.coach === user._id || player.teams.some((teamId) => own.has(teamId)));
}

/**
 * Those of these transmitters that only others' players wear. A phone leaves them alone: a transmitter forgets what it has said,
 * and from this phone it would count for nobody.
 */
export async function getForeignTransmitters({ transmitterIds }: { transmitterIds: string[] }): Promise<string[]> {
  const worn = await players.find({ transmitterId: { $in: transmitterIds } });
  const own = new Set((await coached(worn)).map(({ transmitterId }) => transmitterId));
  return transmitterIds.filter((id) => !own.has(id) && worn.some(({ transmitterId }) => transmitterId === id));
}

/**
 * A gateway brings what all players around it wear. Those of the organisation that it serves go first: anybody can give a
 * player of their own the name of a club's transmitter. Somebody else's counts only where nobody there wears the same.
 */
async function reachedBy({ gatewayName }: Sender, found: readonly PlayerDoc[]) {
  const orgId = (gatewayName && (await gateways.findOne({ name: gatewayName }))?.orgId) || undefined;
  const wearers = groupBy(found, ({ transmitterId }) => transmitterId);
  return {
    own: await playersIn(orgId, found),
    others: found.filter(({ transmitterId }) => wearers.get(transmitterId)?.length === 1),
    senderOf: (transmitterId: string) => orgId ?? (wearers.has(transmitterId) ? disputed : undefined),
  };
}

/** More transmitters than clubs have, times those who send for them. */
const mostKnown = 10_000;

interface Known {
  names: readonly (string | undefined)[];
  wearer: Promise<string | undefined>;
}

const known = new Map<string, Known>();

/**
 * The same for one packet of a stream. The answer is kept until a player changes whom the packet names or who has the
 * transmitter, or anything else on which it depends. All have the same watchers: one for each would make changes slow.
 */
export async function wearerOf(packet: Worn, sender: Sender): Promise<string | undefined> {
  if (isAhead(packet)) return undefined;
  watchAll();
  const { transmitterId, playerId } = packet;
  const key = toText([callerId(), isGateway(sender), sender.gatewayName, transmitterId, playerId]);
  let found = known.get(key);
  if (!found) {
    const wearer = unwatched(() => originsOf([packet], sender)).then((originOf) => originOf(packet).wearer?._id);
    found = { names: [transmitterId, playerId], wearer };
    known.set(key, found);
    wearer.catch(() => known.delete(key));
    const [oldest = key] = known.keys();
    if (known.size > mostKnown) known.delete(oldest);
  }
  return found.wearer;
}

let isWatching = false;

function watchAll(): void {
  if (isWatching) return;
  isWatching = true;
  watch({ collection: players.name, changed: forgetPlayer });
  for (const { name } of [users, teams, groups, gateways]) watch({ collection: name, changed: () => known.clear() });
}

function forgetPlayer({ id, before, after }: Change): void {
  const [old, now] = [before, after] as (PlayerDoc | undefined)[];
  const isSame = old && now && old.transmitterId === now.transmitterId && old.coach === now.coach;
  if (isSame && isDeepStrictEqual(old.teams, now.teams)) return;
  const names = [id, old?.transmitterId, now?.transmitterId].filter(Boolean);
  for (const [key, packet] of known) if (packet.names.some((name) => names.includes(name))) known.delete(key);
}
