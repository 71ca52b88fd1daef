import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { afterAll, beforeAll } from 'vitest';
import { type ClientOptions, WebSocket } from 'ws';
import { type Endpoint, type EndpointOptions, serveClients } from '../src/platform/ddp/endpoint.server';
import type { ServerMessage } from '../src/platform/ddp/messages';
import { fromText, toText } from '../src/platform/values';

export interface ServedEndpoint {
  url: () => string;
  endpoint: () => Endpoint;
  /** The server's ends of all links so far. */
  sockets: () => Socket[];
  /** Breaks all links without a word, as a lost network does. */
  breakLinks: () => void;
  stop: () => Promise<void>;
  /** Serves again on the same port. */
  start: () => Promise<void>;
}

/** Serves the tables of a test file to real clients on a port of its own. */
export function useEndpoint(options: EndpointOptions): ServedEndpoint {
  const server = createServer();
  const sockets = new Set<Socket>();
  server.on('connection', (socket) => sockets.add(socket));
  let port = 0;
  let endpoint: Endpoint;

  const start = async () => {
    endpoint = serveClients(server, options);
    server.listen(port, '127.0.0.1');
    await once(server, 'listening');
    port = (server.address() as AddressInfo).port;
  };
  const stop = async () => {
    await endpoint.close();
    server.close();
  };
  beforeAll(start);
  afterAll(stop);

  return {
    url: () => `ws://127.0.0.1:${port}/websocket`,
    endpoint: () => endpoint,
    sockets: () => [...sockets],
    breakLinks: () => {
      for (const socket of sockets) socket.destroy();
      sockets.clear();
    },
    stop,
    start,
  };
}

/** A client that shows every message as it came, for tests of the wire itself. */
export class WireClient {
  readonly messages: ServerMessage[] = [];
  private calls = 0;

  private constructor(readonly socket: WebSocket) {
    // Each answer that a test awaits listens.
    socket.setMaxListeners(0);
    socket.on('message', (data) => {
      this.messages.push(fromText(String(data)) as ServerMessage);
      socket.emit('arrived');
    });
  }

  /** Opens a socket on which nothing has been said yet. */
  static async open(url: string, options: ClientOptions = {}): Promise<WireClient> {
    const client = new WireClient(new WebSocket(url, options));
    await once(client.socket, 'open');
    return client;
  }

  static async connect(url: string, options?: ClientOptions): Promise<WireClient> {
    const client = await WireClient.open(url, options);
    client.send({ msg: 'connect', version: '1', support: ['1'] });
    await client.next((message) => message.msg === 'connected');
    return client;
  }

  send(message: object): void {
    this.socket.send(toText(message));
  }

  /** The first message that fits, whether it is here already, not before the place `from`, or still to come. */
  async next<M extends ServerMessage>(fits: (message: ServerMessage) => message is M, from?: number): Promise<M>;
  async next(fits: (message: ServerMessage) => boolean, from?: number): Promise<ServerMessage>;
  async next(fits: (message: ServerMessage) => boolean, from = 0): Promise<ServerMessage> {
    for (;;) {
      const found = this.messages.slice(from).find(fits);
      if (found) return found;
      await once(this.socket, 'arrived', { signal: AbortSignal.timeout(45_000) });
    }
  }

  /** Calls a method and waits until its result and its changes are here. */
  async call(method: string, ...params: unknown[]) {
    const id = `${++this.calls}`;
    // Thousands of earlier answers needn't be looked through.
    const from = this.messages.length;
    this.send({ msg: 'method', id, method, params });
    await this.next((message) => message.msg === 'updated' && message.methods.includes(id), from);
    const answer = await this.next((message) => message.msg === 'result' && message.id === id, from);
    return answer as ServerMessage & { msg: 'result' };
  }

  async subscribe(id: string, name: string, ...params: unknown[]): Promise<ServerMessage> {
    this.send({ msg: 'sub', id, name, params });
    return this.next((message) => (message.msg === 'ready' ? message.subs.includes(id) : message.msg === 'nosub'));
  }

  /** What has come of documents, and forgets it. */
  documents(): ServerMessage[] {
    const all = this.messages.filter(({ msg }) => ['added', 'changed', 'removed'].includes(msg));
    for (const message of all) this.messages.splice(this.messages.indexOf(message), 1);
    return all;
  }
}
