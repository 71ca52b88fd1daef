import { once } from 'node:events';
import type { IncomingMessage, Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { log } from '../log.server';
import { Connection, type Offer } from './connection.server';
import { callable, type Methods, type Publications } from './contract.server';
import { longestFrame } from './messages';

export interface EndpointOptions {
  methods: readonly Methods[];
  publications: readonly Publications[];
  /** What every client gets without subscribing. */
  always?: readonly Publications[string][];
  /** The address that a request comes from, which behind a proxy isn't the socket's. */
  addressOf?: (request: IncomingMessage) => string;
  /** Other limits than the usual ones. */
  limits?: Partial<Limits>;
}

export interface Endpoint {
  /** Ends the links of these logins, or all links of a user. */
  signOut: (ended: (session: { userId: string; session: string }) => boolean) => void;
  /** Takes no new calls, waits for the running ones, and ends all links. */
  close: () => Promise<void>;
}

/** Over one of these, a client is dropped. */
interface Limits {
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
const usual: Limits = {
  frame: longestFrame,
  unsent: 128 * mega,
  messagesPerSecond: 5000,
  heartbeat: 25_000,
  unanswered: { idle: 1, reading: 12 },
};

/** What is known of an open link. */
interface Client {
  connection: Connection;
  /** Messages of this second. */
  received: number;
  /** Questions since it was last heard. */
  unanswered: number;
}

/** Serves the wire at `/websocket` of an HTTP server. A client that goes over a limit is dropped; the others don't notice. */
export function serveClients(server: Server, options: EndpointOptions): Endpoint {
  const { addressOf = ({ socket }) => socket.remoteAddress ?? '' } = options;
  const limits = { ...usual, ...options.limits };
  const offer: Offer = {
    methods: byName(options.methods, callable),
    publications: byName(options.publications, callable),
    always: (options.always ?? []).map(callable),
  };
  const sockets = new WebSocketServer({
    server,
    path: '/websocket',
    maxPayload: limits.frame,
    // Small messages aren't worth it, and keeping no dictionary between messages keeps idle links small.
    perMessageDeflate: { threshold: 2048, serverNoContextTakeover: true, clientNoContextTakeover: true },
  });
  // Errors of the HTTP server, which arrive here too, are told by whoever started it.
  sockets.on('error', () => {});
  const clients = new Map<WebSocket, Client>();

  sockets.on('connection', (socket, request) => {
    const address = addressOf(request);
    const isOpen = () => socket.readyState === socket.OPEN;
    const drop = (reason: string) => {
      if (isOpen()) log.info(`Dropped a client at ${address}: it ${reason}`);
      socket.terminate();
    };
    const connection = new Connection(offer, {
      address,
      send: (text) => {
        if (socket.bufferedAmount > limits.unsent) drop('reads too slowly');
        else if (isOpen()) socket.send(text);
      },
      close: () => socket.close(),
      drop,
    });
    const client: Client = { connection, received: 0, unanswered: 0 };
    clients.set(socket, client);

    socket.on('message', (data) => {
      client.unanswered = 0;
      if (++client.received > limits.messagesPerSecond) drop('sends too many messages');
      else if (isOpen()) connection.receive(String(data));
    });
    socket.on('pong', () => {
      client.unanswered = 0;
    });
    // The link closes by itself then, and the client hears why.
    socket.on('error', () => {});
    socket.on('close', () => {
      clients.delete(socket);
      connection.closed();
    });
  });

  const everySecond = setInterval(() => {
    for (const client of clients.values()) client.received = 0;
  }, 1000);
  const heartbeat = setInterval(() => {
    for (const [socket, client] of clients) {
      const { idle, reading } = limits.unanswered;
      if (client.unanswered++ >= (socket.bufferedAmount > 0 ? reading : idle)) socket.terminate();
      else socket.ping();
    }
  }, limits.heartbeat);

  return {
    signOut: (ended) => {
      for (const { connection } of clients.values()) {
        const { userId, session } = connection;
        if (userId && session && ended({ userId, session })) connection.signIn(null);
      }
    },
    close: async () => {
      const closed = once(sockets, 'close');
      sockets.close();
      await Promise.all([...clients.values()].map(({ connection }) => connection.finish()));
      for (const socket of clients.keys()) socket.close(1001);
      const overdue = setTimeout(() => {
        for (const socket of clients.keys()) socket.terminate();
      }, 1000);
      await closed;
      for (const timer of [everySecond, heartbeat, overdue]) clearTimeout(timer);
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
