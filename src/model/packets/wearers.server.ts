import { isDeepStrictEqual } from 'node:util';
import { callerId } from '../../platform/ddp/caller.server';
import { type Change, watch } from '../../platform/store/changes.server';
import { matcher, type Selector } from '../../platform/store/documents';
import { unwatched } from '../../platform/store/reads.server';
import { toText } from '../../platform/values';
import { callingUser, openPlayers } from '../roster/access.server';
import { groups, players, teams, users } from '../roster/records.server';
import type { PlayerDoc } from '../roster/roster';
import { gateways } from '../sensors/records.server';
import type { IncomingPacket } from './incoming.server';

/** Who wore the transmitter of a packet. */
type Wearers = (packet: Pick<IncomingPacket, 'playerId' | 'transmitterId'> | undefined) => PlayerDoc | undefined;

/**
 * A player whom a packet names counts only where the sender may see it; of two who have the same transmitter, the sender's
 * own goes first.
 */
export async function wearersOf(packets: readonly IncomingPacket[], gatewayName?: string): Promise<Wearers> {
  const named = packets.flatMap(({ playerId }) => playerId ?? []);
  const worn = packets.flatMap(({ transmitterId }) => transmitterId ?? []);
  const [own, found] = await Promise.all([
    ownPlayers(gatewayName),
    players.find({ $or: [{ _id: { $in: [...new Set(named)] } }, { transmitterId: { $in: [...new Set(worn)] } }] }),
  ]);
  const isOwn = matcher(own);
  const [seen, others] = [found.filter(isOwn), found.filter((player) => !isOwn(player))];
  const bySeenId = new Map(seen.map((player) => [player._id, player]));
  const byTransmitter = new Map([...others, ...seen].map((player) => [player.transmitterId || 'none', player]));
  return (packet) => bySeenId.get(packet?.playerId ?? '') ?? byTransmitter.get(packet?.transmitterId ?? '');
}

/** The players of the signed-in sender, or of the organisation that the gateway serves. */
async function ownPlayers(gatewayName: string | undefined): Promise<Selector<PlayerDoc>> {
  if (callerId() || !gatewayName) return openPlayers(await callingUser());
  const orgId = (await gateways.findOne({ name: gatewayName }))?.orgId;
  const served = orgId ? await teams.find({ orgId }, { fields: { _id: 1 } }) : [];
  return { teams: { $in: served.map(({ _id }) => _id) } };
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
export async function wearerOf(packet: IncomingPacket, gatewayName?: string): Promise<string | undefined> {
  watchAll();
  const { transmitterId, playerId } = packet;
  const key = toText([callerId(), gatewayName, transmitterId, playerId]);
  let found = known.get(key);
  if (!found) {
    const wearer = unwatched(() => wearersOf([packet], gatewayName)).then((wearers) => wearers(packet)?._id);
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
