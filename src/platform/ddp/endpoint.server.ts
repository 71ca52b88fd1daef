import type { IncomingMessage, Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { log } from '../log.server';
import { Connection, type Offer } from './connection.server';
import { callable, type Methods, type Publications } from './contract.server';

export interface EndpointOptions {
  methods: readonly Methods[];
  publications: readonly Publications[];
  /** What every client gets without subscribing. */
  always?: readonly Publications[string][];
  /** The address that a request comes from, which behind a proxy isn't the socket's. */
  addressOf?: (request: IncomingMessage) => string;
}

export interface Endpoint {
  /** Ends the links of these logins, or all links of a user. */
  signOut: (ended: (session: { userId: string; session: string }) => boolean) => void;
  /** Takes no new calls and waits for the running ones. */
  close: () => Promise<void>;
}

const mega = 1024 * 1024;
const limits = {
  frame: 5 * mega,
  /** What may wait for a client that reads too slowly. */
  unsent: 16 * mega,
  messagesPerSecond: 5000,
  heartbeat: 25_000,
};

/** Serves the wire at `/websocket` of an HTTP server. A client that goes over a limit is dropped; the others don't notice. */
export function serveClients(server: Server, { methods, publications, always = [], addressOf }: EndpointOptions): Endpoint {
  const offer: Offer = {
    methods: byName(methods, callable),
    publications: byName(publications, callable),
    always: always.map(callable),
  };
  const sockets = new WebSocketServer({
    server,
    path: '/websocket',
    maxPayload: limits.frame,
    // Small messages aren't worth it, and keeping no dictionary between messages keeps idle links small.
    perMessageDeflate: { threshold: 2048, serverNoContextTakeover: true, clientNoContextTakeover: true },
  });
  const connections = new Map<WebSocket, { connection: Connection; alive: boolean; received: number }>();

  sockets.on('connection', (socket, request) => {
    const address = addressOf?.(request) ?? request.socket.remoteAddress ?? '';
    const drop = (reason: string) => {
      log.info(`Dropped a client at ${address}: it ${reason}`);
      socket.terminate();
    };
    const connection = new Connection(offer, {
      address,
      send: (text) => {
        if (socket.readyState !== socket.OPEN) return;
        socket.send(text);
        if (socket.bufferedAmount > limits.unsent) drop('reads too slowly');
      },
      close: () => socket.close(),
      drop,
    });
    const state = { connection, alive: true, received: 0 };
    connections.set(socket, state);
    socket.on('message', (data, isBinary) => {
      state.alive = true;
      if (++state.received > limits.messagesPerSecond) drop('sends too many messages');
      else if (!isBinary) connection.receive(String(data));
    });
    socket.on('pong', () => {
      state.alive = true;
    });
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      connections.delete(socket);
      connection.closed();
    });
  });

  const everySecond = setInterval(() => {
    for (const state of connections.values()) state.received = 0;
  }, 1000);
  const heartbeat = setInterval(() => {
    for (const [socket, state] of connections) {
      if (!state.alive) socket.terminate();
      state.alive = false;
      socket.ping();
    }
  }, limits.heartbeat);

  return {
    signOut: (ended) => {
      for (const { connection } of connections.values()) {
        const { userId, session } = connection;
        if (userId && session && ended({ userId, session })) connection.signIn(null);
      }
    },
    close: async () => {
      clearInterval(everySecond);
      clearInterval(heartbeat);
      await Promise.all([...connections.values()].map(({ connection }) => connection.finish()));
      for (const socket of connections.keys()) socket.close(1001);
      sockets.close();
      setTimeout(() => {
        for (const socket of connections.keys()) socket.terminate();
      }, 1000).unref();
    },
  };
}

function byName<T, R>(tables: readonly Record<string, T>[], prepare: (row: T) => R): Map<string, R> {
  const rows = new Map<string, R>();
  for (const [name, row] of tables.flatMap((table) => Object.entries(table))) {
    if (rows.has(name)) throw new Error(`Two rows are named ${name}`);
    rows.set(name, prepare(row));
  }
  return rows;
}
