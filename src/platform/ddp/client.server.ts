import type { Socket } from 'node:net';
import type { WebSocket } from 'ws';
import { log } from '../log.server';
import { Connection, type Offer } from './connection.server';
import { longestFrame } from './messages';

/** Over one of these, a client is dropped. */
export interface Limits {
  /** Bytes of one message that it sends. */
  frame: number;
  /** Bytes kept for what it asks, and for what it has yet to read: far more than a page needs, also over a poor network. */
  held: number;
  /** Bytes that it may have yet to read and still get the items of feeds. */
  behind: number;
  messagesPerSecond: number;
  /** Milliseconds between two questions whether it is still there. */
  heartbeat: number;
  /** Questions that it may leave open: more while it still has to read what came before them. */
  unanswered: { idle: number; reading: number };
}

export const usualLimits: Limits = {
  frame: longestFrame,
  held: 64 * 1024 * 1024,
  behind: 1024 * 1024,
  messagesPerSecond: 5000,
  heartbeat: 25_000,
  unanswered: { idle: 1, reading: 12 },
};

/** A client's socket, and the limits that it keeps to. There may be thousands: each costs little while nothing happens. */
export class Client {
  readonly connection: Connection;
  /** Hears how much comes with each message, and how much has come in this second. */
  onBytes: (bytes: number, inSecond: number) => void = () => {};
  /** Of this second. */
  private received = { messages: 0, bytes: 0 };
  /** Bytes that came after a pause had begun. */
  private late = 0;
  /** Questions since it was last heard. */
  private unanswered = 0;

  constructor(
    private readonly socket: WebSocket,
    private readonly stream: Socket,
    readonly address: string,
    readonly userAgent: string,
    offer: Offer,
    private readonly limits: Limits,
  ) {
    this.connection = new Connection(offer, this);
    socket.on('message', (data) => this.receive(String(data)));
    socket.on('pong', () => this.heard());
    // The link closes by itself then, and the client hears why.
    socket.on('error', () => {});
  }

  /** Bytes that are kept for it. */
  get held(): number {
    const { held, view } = this.connection;
    return held + view.held + this.socket.bufferedAmount + unfinished(this.socket);
  }

  /** `sent` hears that it has left, or never will. */
  send(text: string | Buffer, sent?: () => void): void {
    if (this.socket.bufferedAmount > this.limits.held) this.drop('reads too slowly');
    if (!this.isOpen) return sent?.();
    this.sendTogether();
    this.socket.send(text, { binary: false }, sent);
  }

  /** Leaves out what is of no use later when the client is behind with reading. */
  sendPassing(text: string): void {
    if (this.socket.bufferedAmount <= this.limits.behind) this.send(text);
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

  /** Leaves what it sends where it is, until a second in which it may go on. */
  pause(): void {
    if (this.socket.isPaused) return;
    this.late = 0;
    this.socket.pause();
  }

  startSecond(mayGoOn: boolean): void {
    this.received = { messages: 0, bytes: 0 };
    if (mayGoOn && this.socket.isPaused) this.socket.resume();
  }

  /** Asks whether it is still there, or gives it up when it has left too many questions open. */
  ask(): void {
    // Its answer would not be heard.
    if (this.socket.isPaused) return;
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
    this.received.bytes += text.length;
    this.onBytes(text.length, this.received.bytes);
    if (++this.received.messages > this.limits.messagesPerSecond) return this.drop('sends too many messages');
    // What was on its way is little, unless it was packed to become much.
    if (this.socket.isPaused) this.late += text.length;
    if (this.late > this.limits.frame) return this.drop('sends too much at once');
    if (this.isOpen) this.connection.receive(text);
    if (this.connection.held > this.limits.held) this.drop('asks for too much at once');
  }

  /** All that is sent in one turn of the event loop leaves as one packet. */
  private sendTogether(): void {
    if (this.stream.writableCorked > 0) return;
    this.stream.cork();
    process.nextTick(uncork, this.stream);
  }
}

/** Bytes of a message that isn't whole yet. The socket counts them, but has no name for them that is meant for others. */
function unfinished(socket: WebSocket): number {
  const receiver: unknown = Reflect.get(socket, '_receiver');
  if (typeof receiver !== 'object' || receiver === null) return 0;
  const { _bufferedBytes, _messageLength } = receiver as Record<string, unknown>;
  return (Number(_bufferedBytes) || 0) + (Number(_messageLength) || 0);
}

function uncork(stream: Socket): void {
  stream.uncork();
}
