import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import pg from 'pg';
import { type EmbeddedDatabase, openEmbedded } from '../src/platform/store/embedded.server';
import { emptyDatabase } from './empty-database';

/**
 * The process that lends embedded databases to test files, one after the other: an embedded database takes seconds to start, and
 * a moment to be emptied. Whoever connects reads the port of an empty one, and has it for as long as this connection lasts.
 */
interface Lent {
  database: EmbeddedDatabase;
  server: Server;
}

const folder = await mkdtemp(join(tmpdir(), 'lent-databases-'));
const free: Lent[] = [];
const opened: Promise<Lent>[] = [];

const portOf = (server: Server) => (server.address() as AddressInfo).port;

async function listening(serve: (socket: Socket) => void): Promise<Server> {
  const server = createServer({ noDelay: true }, (socket) => {
    // A test process may end at any time.
    socket.on('error', () => {});
    serve(socket);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return server;
}

async function open(): Promise<Lent> {
  const database = await openEmbedded({ dataDir: join(folder, String(opened.length)), dumpFile: emptyDatabase });
  const server = await listening((socket) => {
    const connection = database.connect();
    socket.on('close', () => connection.destroy());
    socket.pipe(connection).pipe(socket);
  });
  return { database, server };
}

/** Leaves nothing of what the last test file has stored, prepared or set. */
async function empty({ database }: Lent): Promise<void> {
  const client = new pg.Client({ stream: database.connect as () => never, user: 'postgres', database: 'postgres' });
  await client.connect();
  await client.query('discard all');
  await client.query(`do $$ declare name text; begin
    for name in select nspname from pg_namespace where nspname !~ '^pg_' and nspname <> 'information_schema' loop
      execute format('drop schema %I cascade', name);
    end loop;
    create schema public;
  end $$`);
  await client.query('checkpoint');
  await client.end();
}

const lender = await listening(async (borrower) => {
  const given = once(borrower, 'close');
  let lent = free.pop();
  if (!lent) {
    const opening = open();
    opened.push(opening);
    lent = await opening;
  }
  borrower.write(`${portOf(lent.server)}\n`);
  await given;
  await empty(lent);
  free.push(lent);
});

process.send?.(portOf(lender));
process.on('disconnect', async () => {
  for (const { database } of await Promise.all(opened)) await database.close();
  await rm(folder, { recursive: true });
  process.exit();
});
