import { callerId } from '../../platform/ddp/caller.server';
import { matcher, type Selector } from '../../platform/store/documents';
import { whileCurrent } from '../../platform/store/reads.server';
import { callingUser, openPlayers } from '../roster/access.server';
import { players, teams } from '../roster/records.server';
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
const known = new Map<string, Promise<{ result: string | undefined; stop: () => void }>>();

/** The same for one packet of a stream. The answer is kept until something changes on which it depends. */
export async function wearerOf(packet: IncomingPacket, gatewayName?: string): Promise<string | undefined> {
  const { transmitterId, playerId } = packet;
  const key = [callerId(), gatewayName, transmitterId, playerId].join('\n');
  let found = known.get(key);
  if (!found) {
    found = whileCurrent(
      async () => (await wearersOf([packet], gatewayName))(packet)?._id,
      () => known.delete(key),
    );
    known.set(key, found);
    found.catch(() => known.delete(key));
    forgetOldest();
  }
  return (await found).result;
}

function forgetOldest(): void {
  const [oldest] = known;
  if (known.size <= mostKnown || !oldest) return;
  known.delete(oldest[0]);
  oldest[1].then(({ stop }) => stop()).catch(() => {});
}
