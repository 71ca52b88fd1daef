import { callerId } from '../../platform/ddp/caller.server';
import { log } from '../../platform/log.server';
import { roomForPackets } from '../../platform/store/room.server';
import { toText } from '../../platform/values';
import type { PlayerDoc } from '../people/roster';
import { type IncomingPacket, packetFrom } from './incoming.server';
import { junkTime } from './packet';
import { insertPackets, type NewPacket } from './packet-table.server';
import { originsOf, type Sender } from './wearers.server';

/**
 * How packets get into the store: phones and gateways send them until the server says that it has them, so every packet
 * is answered, also one that came before and one that nobody can use.
 */
export interface HeldPacket {
  clientId: unknown;
  transmitterId: unknown;
}

interface Upload extends Sender {
  newPackets: readonly unknown[];
}

export async function storePacketsArrayFromApp({ newPackets, ...sender }: Upload): Promise<HeldPacket[]> {
  await roomForPackets(newPackets.length);
  await store(usable(newPackets), sender);
  return newPackets.map(heldAs);
}

/** Those that can be stored and have something to say. */
function usable(sent: readonly unknown[]): IncomingPacket[] {
  const packets = sent.map(packetFrom);
  const wrong = sent.filter((_, index) => !packets[index]);
  if (wrong.length > 0) {
    const example = toText(wrong[0]).slice(0, 300);
    log.info(`Of the packets of ${callerId() ?? 'a gateway'} ${wrong.length} can't be stored, such as ${example}`);
  }
  return packets.flatMap((packet) => (packet && packet.totalTime !== junkTime ? packet : []));
}

const heldAs = (sent: unknown): HeldPacket => {
  const { clientId = null, transmitterId = null } = (sent ?? {}) as Partial<HeldPacket>;
  return { clientId, transmitterId };
};

interface OlderPacket {
  /** Who moved, in place of the transmitter's wearer. */
  playerId?: string | undefined;
  packet: unknown;
}

/** What an older phone sends, which builds packets of its own: they say little, and nothing of when. */
export async function storeNewBiometricPacket({ playerId, packet: sent }: OlderPacket) {
  await roomForPackets(1);
  const [packet] = usable([sent]);
  if (packet) {
    const { speed, distance, jumps, acceleration, processedAt, totalTime, clientId, bufferLength } = packet;
    const { transmitterId, gatewayName } = packet;
    const moved = { speed, distance, jumps, acceleration, processedAt, totalTime, clientId, bufferLength };
    await store([{ ...moved, transmitterId, gatewayName, playerId: playerId ?? packet.playerId }]);
  }
  const { clientId } = heldAs(sent);
  return { _id: clientId, clientId };
}

async function store(packets: readonly IncomingPacket[], sender: Sender = {}): Promise<void> {
  const [originOf, stampOf] = await Promise.all([originsOf(packets, sender), runningStamps()]);
  const storedAt = new Date();
  const attributed = packets.map(({ playerId: _named, ...packet }, index): NewPacket => {
    const { wearer, senderId } = originOf(packets[index]);
    if (!wearer) return { ...packet, senderId, storedAt };
    return { ...packet, playerId: wearer._id, ...stampOf(packet, wearer), storedAt };
  });
  const fresh = new Set(await insertPackets(attributed));
  const accepted = attributed.filter(({ clientId }) => fresh.delete(clientId));
  if (accepted.length > 0) tell(accepted);
}

/** The stamp of the session that runs for a team of the wearer, if the packet belongs to it. */
export type StampOf = (
  packet: IncomingPacket,
  wearer: Pick<PlayerDoc, '_id' | 'teams'>,
) => Pick<NewPacket, 'teamId' | 'tag'> | undefined;

let runningStamps = async (): Promise<StampOf> => () => undefined;

/**
 * Has packets stamped as they are stored. To change them afterwards costs the database more than to store them, and leaves
 * holes in a table that nobody can tidy up in passing.
 */
export function stampArrivals(stamps: () => Promise<StampOf>): void {
  runningStamps = stamps;
}

type PacketListener = (packets: readonly NewPacket[]) => void;

const listeners = new Set<PacketListener>();

/** Hears packets as they are stored, each once, until the returned function is called. */
export function hearPackets(listener: PacketListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function tell(packets: readonly NewPacket[]): void {
  for (const hear of listeners) {
    try {
      hear(packets);
    } catch (error) {
      log.error('Stored packets could not be passed on', error);
    }
  }
}
