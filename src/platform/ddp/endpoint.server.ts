import { once } from 'node:events';
import type { IncomingMessage, Server } from 'node:http';
import { WebSocketServer } from 'ws';
import { Client, type Limits, usualLimits } from './client.server';
import { Clients, type SharedLimits, usualSharedLimits } from './clients.server';
import type { Offer } from './connection.server';
import { callable, type Methods, type Publications } from './contract.server';

export interface EndpointOptions {
  methods: readonly Methods[];
  publications: readonly Publications[];
  /** What every client gets without subscribing. */
  always?: readonly Publications[string][];
  /** The address that a request comes from, which behind a proxy isn't the socket's. */
  addressOf?: (request: IncomingMessage) => string;
  /** Whether the page that opens a link may do so. */
  isOwnPage?: (request: IncomingMessage) => boolean;
  /** Other limits than the usual ones. */
  limits?: Partial<Limits & SharedLimits>;
}

export interface Endpoint {
  /** Ends the links of these logins, or all links of a user. */
  signOut: (ended: (session: { userId: string; session: string }) => boolean) => void;
  /** Takes no new calls, waits for the running ones, and ends all links. */
  close: () => Promise<void>;
}

/** Serves the wire at `/websocket` of an HTTP server. A client that goes over a limit is dropped; the others don't notice. */
export function serveClients(server: Server, options: EndpointOptions): Endpoint {
  const { addressOf = ({ socket }) => socket.remoteAddress ?? '', isOwnPage = () => true } = options;
  const limits = { ...usualLimits, ...usualSharedLimits, ...options.limits };
  const clients = new Clients(limits);
  const offer: Offer = {
    methods: byName(options.methods, callable),
    publications: byName(options.publications, callable),
    always: (options.always ?? []).map((row) => callable(row, 'for everyone')),
  };
  const sockets = new WebSocketServer({
    server,
    path: '/websocket',
    maxPayload: limits.frame,
    verifyClient: ({ req }, answer) => {
      if (!isOwnPage(req)) answer(false, 403);
      else answer(clients.hasRoomFor(addressOf(req)), 429);
    },
    // Small messages aren't worth it, and keeping no dictionary between messages keeps idle links small.
    perMessageDeflate: { threshold: 2048, serverNoContextTakeover: true, clientNoContextTakeover: true },
  });
  // Errors of the HTTP server, which arrive here too, are told by whoever started it.
  sockets.on('error', () => {});

  sockets.on('connection', (socket, request) => {
    const userAgent = request.headers['user-agent'] ?? '';
    const client = new Client(socket, request.socket, addressOf(request), userAgent, offer, limits);
    const remove = clients.add(client);
    socket.on('close', async () => {
      await client.connection.closed();
      remove();
    });
  });

  const everySecond = setInterval(() => clients.startSecond(), 1000);
  const heartbeat = setInterval(() => {
    for (const client of clients) client.ask();
  }, limits.heartbeat);

  return {
    signOut: (ended) => {
      for (const { connection } of clients) {
        const { userId, session } = connection;
        if (userId && session && ended({ userId, session })) connection.signIn(null);
      }
    },
    close: async () => {
      const closed = once(sockets, 'close');
      sockets.close();
      await Promise.all([...clients].map(({ connection }) => connection.finish()));
      for (const client of clients) client.close(1001);
      const overdue = setTimeout(() => {
        for (const socket of sockets.clients) socket.terminate();
      }, 1000);
      await closed;
      for (const timer of [everySecond, heartbeat, overdue]) clearTimeout(timer);
    },
  };
}

function byName<T, R>(tables: readonly Record<string, T>[], prepare: (row: T, name: string) => R): Map<string, R> {
  const rows = new Map<string, R>();
  for (const [name, row] of tables.flatMap((table) => Object.entries(table))) {
    if (rows.has(name)) throw new Error(`Two rows are named ${name}`);
    rows.set(name, prepare(row, name));
  }
  return rows;
}
