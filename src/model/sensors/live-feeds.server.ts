import { z } from 'zod';
import { id, ids, optional, text } from '../../platform/ddp/arguments.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Feed } from '../../platform/ddp/feed.server';
import { type IncomingPacket, packetFrom } from '../packets/incoming.server';
import { junkTime } from '../packets/packet';
import { hearPackets } from '../packets/upload.server';
import { type Sender, wearerOf } from '../packets/wearers.server';
import { administrator, signedIn } from '../people/access.server';
import { hasGatewayKey } from './gateway-key.server';
import { all, allSources, type Source, sourcesFor } from './live-sources.server';
import { streamsOf, whileStreamed } from './muscle-streams.server';
import type { EmgChannelsRecord, HrSamplesRecord, ModuleReadingRecord, TapStreamRecord } from './sensors';

/**
 * What sensors say as they say it, for the coaches who watch. Nothing of it is kept here. Each item is about the player who
 * wears the sensor, and reaches only those who may see that player.
 */

const packetFeed = new Feed<{ data: TapStreamRecord }, Source>('memoryTAPFeed');
/** What gateways pass on of these three comes by `sendLiveReadings`. */
export const readingFeed = new Feed<{ data: { data: ModuleReadingRecord } }, Source>('memoryGatewayFeed');
export const muscleFeed = new Feed<{ data: EmgChannelsRecord }, Source>('memoryRealTimeEMGFeed');
export const heartFeed = new Feed<{ data: HrSamplesRecord }>('memoryRealTimeHRFeed');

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
      readingFeed.where(await (modules && !playerIds ? allSources() : sourcesFor({ playerIds }))),
  },
  memoryRealTimeEMGFeed: {
    args: { playerId: id, deviceName: optional(id) },
    may: signedIn,
    run: async ({ playerId, deviceName = all }) => {
      const asked = playerId === 'any' ? { transmitterId: deviceName } : { playerIds: [playerId] };
      const wanted = await sourcesFor(asked);
      return whileStreamed(muscleFeed.where(wanted), await streamsOf(asked, wanted));
    },
  },
  memoryRealTimeHRFeed: { args: {}, may: administrator, run: () => heartFeed.where() },
});
