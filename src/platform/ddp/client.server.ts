import type { Socket } from 'node:net';
import type { WebSocket } from 'ws';
import { log } from '../log.server';
import { Connection, type Offer } from './connection.server';
import { longestFrame } from './messages';

/** Over one of these, a client is dropped. */
export interface Limits {
  /** Bytes of one message that it sends. */
  frame: number;
  /** Bytes that wait for it because it reads too slowly: far more than a page loads, also over a poor network. */
  unsent: number;
  messagesPerSecond: number;
  /** Milliseconds between two questions whether it is still there. */
  heartbeat: number;
  /** Questions that it may leave open: more while it still has to read what came before them. */
  unanswered: { idle: number; reading: number };
}

const mega = 1024 * 1024;
export const usualLimits: Limits = {
  frame: longestFrame,
  unsent: 128 * mega,
  messagesPerSecond: 5000,
  heartbeat: 25_000,
  unanswered: { idle: 1, reading: 12 },
};

/** A client's socket, and the limits that it keeps to. There may be thousands: each costs little while nothing happens. */
export class Client {
  readonly connection: Connection;
  /** Messages of this second. */
  private received = 0;
  /** Questions since it was last heard. */
  private unanswered = 0;

  constructor(
    private readonly socket: WebSocket,
    private readonly stream: Socket,
    readonly address: string,
    offer: Offer,
    private readonly limits: Limits,
  ) {
    this.connection = new Connection(offer, this);
    socket.on('message', (data) => this.receive(String(data)));
    socket.on('pong', () => this.heard());
    // The link closes by itself then, and the client hears why.
    socket.on('error', () => {});
  }

  send(text: string): void {
    if (this.socket.bufferedAmount > this.limits.unsent) return this.drop('reads too slowly');
    if (!this.isOpen) return;
    this.sendTogether();
    this.socket.send(text);
  }

  /** Ends the link in good order. */
  close(code?: number): void {
    this.socket.close(code);
  }

  /** Ends the link of a client that misbehaves; the reason is for the log. */
  drop(reason: string): void {
    if (this.isOpen) log.info(`Dropped a client at ${this.address}: it ${reason}`);
    this.socket.terminate();
  }

  startSecond(): void {
    this.received = 0;
  }

  /** Asks whether it is still there, or gives it up when it has left too many questions open. */
  ask(): void {
    const { idle, reading } = this.limits.unanswered;
    if (this.unanswered++ >= (this.socket.bufferedAmount > 0 ? reading : idle)) this.socket.terminate();
    else this.socket.ping();
  }

  private get isOpen(): boolean {
    return this.socket.readyState === this.socket.OPEN;
  }

  private heard(): void {
    this.unanswered = 0;
  }

  private receive(text: string): void {
    this.heard();
    if (++this.received > this.limits.messagesPerSecond) this.drop('sends too many messages');
    else if (this.isOpen) this.connection.receive(text);
  }

  /** All that is sent in one turn of the event loop leaves as one packet. */
  private sendTogether(): void {
    if (this.stream.writableCorked > 0) return;
    this.stream.cork();
    process.nextTick(uncork, this.stream);
  }
}

function uncork(stream: Socket): void {
  stream.uncork();
}
