import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import pg from 'pg';
import { type EmbeddedDatabase, openEmbedded } from '../src/platform/store/embedded.server';
import { emptyDatabase } from './empty-database';

/**
 * The process that does once what each test file would take seconds for. It lends embedded databases to one file after the
 * other, as a database is emptied much faster than started: whoever asks for one reads the port of an empty one, and has it
 * for as long as the connection lasts.
 */
interface Lent {
  database: EmbeddedDatabase;
  server: Server;
}

const folder = await mkdtemp(join(tmpdir(), 'lent-databases-'));
const free: Lent[] = [];
let opened = 0;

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
  const database = await openEmbedded({ dataDir: join(folder, `${opened++}`), dumpFile: emptyDatabase });
  const server = await listening((socket) => {
    const connection = database.connect();
    socket.on('close', () => connection.destroy());
    socket.pipe(connection).pipe(socket);
  });
  const lent = { database, server };
  await empty(lent);
  return lent;
}

/** Leaves nothing of what the last test file has stored, prepared or set. */
async function empty({ database }: Lent): Promise<void> {
  const client = new pg.Client({ stream: database.connect as () => never, user: 'postgres', database: 'postgres' });
  await client.connect();
  await client.query('discard all');
  // What is stored needn't outlive a power cut, and each write would wait for the disk.
  await client.query('set synchronous_commit = off');
  await client.query(`do $$ declare name text; begin
    for name in select nspname from pg_namespace where nspname !~ '^pg_' and nspname <> 'information_schema' loop
      execute format('drop schema %I cascade', name);
    end loop;
    create schema public;
  end $$`);
  await client.query('checkpoint');
  await client.end();
}

async function lend(borrower: Socket): Promise<void> {
  const given = once(borrower, 'close');
  const lent = free.pop() ?? (await open());
  borrower.write(`${portOf(lent.server)}\n`);
  await given;
  // One that has ended by itself is lent no more.
  await empty(lent).then(() => free.push(lent), console.error);
}

let building: Promise<unknown> | undefined;

/** The test files that come first all need the client, and each would build it. */
async function build(asking: Socket): Promise<void> {
  const script = `import('${new URL('../scripts/build.js', import.meta.url)}').then((build) => build.buildClient())`;
  building ??= once(spawn(process.execPath, ['-e', script], { stdio: 'inherit' }), 'exit');
  await building;
  asking.end('built\n');
}

const lender = await listening((asking) => {
  asking.once('data', (wanted) => (String(wanted) === 'client' ? build(asking) : lend(asking)));
});

process.send?.(portOf(lender));
// Nobody needs what they hold, so they needn't end in good order.
process.on('disconnect', () => {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  process.exit();
});
