import { deviceKeys, deviceStorage } from '../../platform/device.client';
import { account } from '../../platform/server.client';
import type { StoragePacket } from '../packets/packet';
import { countKey, countSuffix, packetKey, packetPrefix } from './packet-keys';

type Kept = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** A packet as the device keeps it. Its times are texts. */
type QueuedPacket = Partial<Record<keyof StoragePacket, unknown>> & {
  /** The coach whose phone read it: from anybody else the server wouldn't take it for the players. */
  collectedBy?: string;
};

/** A packet that the server has. */
interface Held {
  clientId: unknown;
  transmitterId: unknown;
}

/**
 * The packets that this phone has read from transmitters and that the server doesn't have yet. They outlive the app. How
 * many there are is known without a look at the storage, since it is asked with each read.
 */
export class PacketQueue {
  /** Who collected each, in the order in which they go out. */
  private readonly waiting = new Map<string, string | undefined>();

  constructor(
    private readonly storage: Kept = deviceStorage,
    keys: readonly string[] = deviceKeys(),
    private readonly userId: () => string | null | undefined = () => account.userId,
  ) {
    const counts = new Map<string, number>();
    for (const key of keys) {
      if (key.endsWith(countSuffix)) counts.set(key, counts.get(key) ?? 0);
      const packet = key.startsWith(packetPrefix) ? this.read(key) : undefined;
      if (!packet) continue;
      this.waiting.set(key.slice(packetPrefix.length), packet.collectedBy);
      const count = countKey(String(packet.transmitterId));
      counts.set(count, (counts.get(count) ?? 0) + 1);
    }
    // The app may have ended between a packet and its count.
    for (const [key, count] of counts) this.write(key, count);
  }

  /** Those that can go out now. */
  get length(): number {
    return this.own().length;
  }

  /** Of one transmitter. */
  countOf = (transmitterId: string): number => Number(this.storage.getItem(countKey(transmitterId))) || 0;

  add(packet: StoragePacket): void {
    const { clientId, transmitterId } = packet;
    const collectedBy = this.userId() ?? undefined;
    this.storage.setItem(packetKey(clientId), JSON.stringify({ ...packet, collectedBy } satisfies QueuedPacket));
    this.waiting.set(clientId, collectedBy);
    this.write(countKey(transmitterId), this.countOf(transmitterId) + 1);
  }

  first(most: number): QueuedPacket[] {
    return this.own()
      .slice(0, most)
      .flatMap((clientId) => this.read(packetKey(clientId)) ?? []);
  }

  /** The server has these. Returns how many of them were still here. */
  remove(held: readonly Held[]): number {
    const gone = held.filter(({ clientId }) => this.waiting.delete(String(clientId)));
    for (const { clientId, transmitterId } of gone) {
      this.storage.removeItem(packetKey(String(clientId)));
      const key = String(transmitterId);
      this.write(countKey(key), this.countOf(key) - 1);
    }
    return gone.length;
  }

  private own(): string[] {
    const userId = this.userId();
    return [...this.waiting].flatMap(([clientId, collectedBy]) =>
      userId && (!collectedBy || collectedBy === userId) ? clientId : [],
    );
  }

  /** What can't be read can't be sent either, and goes. */
  private read(key: string): QueuedPacket | undefined {
    try {
      const packet: unknown = JSON.parse(this.storage.getItem(key) ?? '');
      if (typeof packet === 'object' && packet !== null) return packet;
    } catch {}
    this.storage.removeItem(key);
    this.waiting.delete(key.slice(packetPrefix.length));
    return undefined;
  }

  private write(key: string, count: number): void {
    if (count > 0) this.storage.setItem(key, String(count));
    else this.storage.removeItem(key);
  }
}

/** The one queue of this phone. */
export const packetQueue = new PacketQueue();
