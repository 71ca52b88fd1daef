import { reaction } from 'mobx';
import { partsOf } from '../../platform/parts';
import { account } from '../../platform/server.client';
import { type GatewayServer, gatewayServer } from './gateway-server.client';
import { type PacketQueue, packetQueue } from './packet-queue.client';

/** Milliseconds after a failure, and for which packets gather: each alone would be a call a second for each player. */
const pause = 2000;

/** Batches that go out together: in a weak network a team sends more in the time of one answer than one batch holds. */
const mostTogether = 4;

/**
 * Brings the packets that wait on this phone to the server, in batches: the next leave when the last are answered. It goes on
 * for as long as the app is open, whoever collects.
 */
export class PacketUpload {
  private isSending = false;
  private hasFailed = false;
  private next: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly queue: PacketQueue = packetQueue,
    private readonly server: GatewayServer = gatewayServer,
    private readonly numPacketsToSendToServer = 50,
  ) {}

  /** A packet more waits. */
  added(): void {
    if (this.queue.length >= this.numPacketsToSendToServer && !this.hasFailed) void this.send();
    else this.next ??= setTimeout(this.send, pause);
  }

  /** All that waits. Called again meanwhile it does nothing. */
  send = async (): Promise<void> => {
    clearTimeout(this.next);
    // Also while another one is under way: a timer that has rung would keep the next one from being set.
    this.next = undefined;
    if (this.isSending) return;
    this.isSending = true;
    try {
      while (await this.sendBatches());
      this.hasFailed = false;
    } catch (error) {
      console.error(error);
      this.hasFailed = true;
    } finally {
      this.isSending = false;
    }
    // What failed, or has come meanwhile.
    if (this.queue.length > 0) this.next ??= setTimeout(this.send, pause);
  };

  /** Returns whether there was or is a whole one: then the rest goes, too. */
  private async sendBatches(): Promise<boolean> {
    const size = this.numPacketsToSendToServer;
    const packets = this.queue.first(mostTogether * size);
    const batches = [...partsOf(packets, size)].map((batch) => this.sendBatch(batch));
    for (const end of await Promise.allSettled(batches)) if (end.status === 'rejected') throw end.reason;
    return Math.max(packets.length, this.queue.length) >= size;
  }

  private async sendBatch(newPackets: ReturnType<PacketQueue['first']>): Promise<void> {
    const held = await this.server.storePacketsArrayFromApp({ newPackets });
    // A server that confirms nothing would be asked for ever.
    if (!held || this.queue.remove(held) === 0) throw new Error('The server has not taken the packets');
  }
}

/** The one upload of this phone. What an earlier visit left goes out as soon as its coach is signed in. */
export const packetUpload = new PacketUpload();
reaction(
  () => account.userId,
  () => void packetUpload.send(),
  { fireImmediately: true },
);
