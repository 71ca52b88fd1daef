import { storedWithin } from '../../../model/packets/packet';
import type { RecordedTotals } from './transmitter-totals';

interface HeardPacket {
  clientId: string;
  transmitterId: string;
  /** What it adds to the figures that the server has, too. */
  counted: RecordedTotals;
}

/**
 * The packets that were heard lately. The server's figures hold most of them, too: each is known by its id, so that it counts
 * once, whichever way it comes first.
 */
export class HeardPackets {
  private readonly heard = new Map<string, HeardPacket & { at: number }>();
  /** Those that the server has counted and that may still come. */
  private expected: ReadonlySet<string> = new Set();
  /** Absent unless the server is being asked for its figures. */
  private askedAt: number | undefined;

  /** From now on the server is asked: until it answers, nothing is forgotten that it may not have stored. */
  ask(): void {
    this.askedAt = Date.now();
  }

  /** Whether the packet is counted already. */
  has = (clientId: string): boolean => this.heard.has(clientId) || this.expected.has(clientId);

  add(packet: HeardPacket): void {
    const at = Date.now();
    for (const [clientId, earlier] of this.heard) {
      if (earlier.at > (this.askedAt ?? at) - storedWithin) break;
      this.heard.delete(clientId);
    }
    this.heard.set(packet.clientId, { ...packet, at });
  }

  /** Those that the server hadn't stored when it was asked for its figures. `latest` are the last ones in there. */
  beside(latest: readonly string[]): HeardPacket[] {
    const { askedAt = Date.now() } = this;
    this.askedAt = undefined;
    this.expected = new Set(latest.filter((clientId) => !this.heard.has(clientId)));
    const stored = new Set(latest);
    return [...this.heard.values()].filter(({ clientId, at }) => at > askedAt - storedWithin && !stored.has(clientId));
  }
}
