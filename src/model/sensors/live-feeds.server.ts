import { z } from 'zod';
import { id, ids, optional, text } from '../../platform/ddp/arguments.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Feed } from '../../platform/ddp/feed.server';
import type { Selector } from '../../platform/store/documents';
import { type IncomingPacket, packetFrom } from '../packets/incoming.server';
import { junkTime } from '../packets/packet';
import { hearPackets } from '../packets/upload.server';
import { type Sender, wearerOf } from '../packets/wearers.server';
import { administrator, callingUser, openPlayers, signedIn } from '../roster/access.server';
import { players } from '../roster/records.server';
import type { PlayerDoc } from '../roster/roster';
import { hasGatewayKey } from './gateway-key.server';
import type { EmgChannelsRecord, HrSamplesRecord, ModuleReadingRecord, TapStreamRecord } from './sensors';

/**
 * What sensors say as they say it, for the coaches who watch. Nothing of it is kept here. Each item is about the player who
 * wears the sensor, and reaches only those who may see that player.
 */

interface Source {
  transmitterId?: string | undefined;
  playerId?: string | undefined;
}

const packetFeed = new Feed<{ data: TapStreamRecord }, Source>('memoryTAPFeed');
/** These three have no source yet. */
export const readingFeed = new Feed<{ data: { data: ModuleReadingRecord } }, Source>('memoryGatewayFeed');
const muscleFeed = new Feed<{ data: EmgChannelsRecord }, Source>('memoryRealTimeEMGFeed');
const heartFeed = new Feed<{ data: HrSamplesRecord }>('memoryRealTimeHRFeed');

/** What passed lately. Phones send each packet twice, at once and to be stored: whichever comes first is passed on. */
class Passed {
  private newer = new Set<string>();
  private older = new Set<string>();

  /** `most` is half of what is remembered at the most. */
  constructor(private readonly most: number) {}

  isFirst(id: string): boolean {
    if (this.newer.has(id) || this.older.has(id)) return false;
    if (this.newer.size >= this.most) [this.newer, this.older] = [new Set(), this.newer];
    this.newer.add(id);
    return true;
  }
}

const passed = new Passed(200_000);

function pass({ playerId, ...storagePacket }: IncomingPacket, gatewayName = storagePacket.gatewayName): void {
  if (!passed.isFirst(storagePacket.clientId)) return;
  const { transmitterId } = storagePacket;
  packetFeed.send({ data: { gatewayName, data: { storagePacket, gatewayName } } }, { transmitterId, playerId });
}

hearPackets((packets) => {
  for (const { storedAt: _storedAt, teamId: _teamId, tag: _tag, ...packet } of packets) pass(packet);
});

interface Streamed extends Sender {
  data: { storagePacket?: unknown };
}

/** Passes a packet on before it is stored. What isn't one is left out: the upload tells its sender. */
async function tapPacketStream({ data, ...sender }: Streamed): Promise<void> {
  const packet = packetFrom(data.storagePacket);
  if (!packet || packet.totalTime === junkTime) return;
  pass({ ...packet, playerId: await wearerOf(packet, sender) }, sender.gatewayName);
}

export const liveFeedMethods = methods({
  tapPacketStream: {
    args: {
      gatewayName: optional(id),
      key: optional(text),
      data: z.object({ storagePacket: z.unknown() }),
    },
    may: (asked) => signedIn() || hasGatewayKey(asked),
    run: tapPacketStream,
    unblock: true,
    again: true,
  },
});

interface Asked {
  transmitterId?: string | undefined;
  teamId?: string | undefined;
  playerIds?: readonly string[] | undefined;
}

type Wanted = (source: Source) => boolean;

const all = 'all';
const nothing: Wanted = () => false;

/** What somebody gets of what was asked for: the players whom a coach sees one by one. Administrators get any transmitter. */
async function sourcesFor({ transmitterId, teamId, playerIds }: Asked): Promise<Wanted> {
  const isNamed = transmitterId !== undefined && transmitterId !== all;
  if (transmitterId && !teamId && !playerIds && (await administrator())) {
    return (source) => !isNamed || source.transmitterId === transmitterId;
  }
  if (!isNamed && !teamId && !playerIds) return nothing;
  const asked: Selector<PlayerDoc> = {
    ...(isNamed && { transmitterId }),
    ...(teamId && { teams: teamId }),
    ...(playerIds && { _id: { $in: playerIds } }),
  };
  const open = await openPlayers(await callingUser());
  const seen = await players.find({ $and: [open, asked] }, { fields: { _id: 1 } });
  const wanted = new Set(seen.map(({ _id }) => _id));
  return (source) =>
    source.playerId !== undefined &&
    wanted.has(source.playerId) &&
    (!isNamed || source.transmitterId === transmitterId);
}

export const liveFeedPublications = publications({
  memoryTAPFeed: {
    args: { transmitterId: optional(id), teamId: optional(id), playerIds: optional(ids) },
    may: signedIn,
    run: async (asked) => packetFeed.where(await sourcesFor(asked)),
  },
  memoryGatewayFeed: {
    args: { modules: optional(z.literal(all)), playerIds: optional(ids) },
    may: signedIn,
    run: async ({ modules, playerIds }) =>
      readingFeed.where(await sourcesFor(playerIds ? { playerIds } : { transmitterId: modules })),
  },
  memoryRealTimeEMGFeed: {
    args: { playerId: id, deviceName: optional(id) },
    may: signedIn,
    run: async ({ playerId, deviceName = all }) =>
      muscleFeed.where(
        await sourcesFor(playerId === 'any' ? { transmitterId: deviceName } : { playerIds: [playerId] }),
      ),
  },
  memoryRealTimeHRFeed: { args: {}, may: administrator, run: () => heartFeed.where() },
});
