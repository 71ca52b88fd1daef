import pg from 'pg';
import { Ambient } from '../ambient.server';
import { Failure } from '../failure';
import { log } from '../log.server';
import { places } from './askers.server';
import { ask, currentCall, transact } from './calls.server';
import { type Change, publish } from './changes.server';
import { type EmbeddedDatabase, openEmbedded } from './embedded.server';
import { keepHouse } from './housekeeping.server';
import { becomeTheServer } from './one-server.server';

/**
 * The one connection pool of this process, to a PostgreSQL server or to the embedded one. The current transaction is
 * ambient: whatever runs inside `transaction` uses its connection without being handed it.
 */
export interface DatabaseOptions {
  /** A PostgreSQL server. Without it the embedded database runs in `dataDir`. */
  url?: string | undefined;
  dataDir: string;
  /** The dump of an empty embedded database, for a quicker first start. */
  dumpFile?: string | undefined;
  /** An embedded database that runs already, in place of one in `dataDir`. */
  running?: Pick<EmbeddedDatabase, 'connect' | 'close'> | undefined;
  /** Whether to wait for another process that serves the PostgreSQL database, as servers do. */
  standsBy?: boolean;
  /** Hears that this process may no longer serve the database. By default it ends. */
  lost?: (reason: string) => void;
}

interface Database {
  pool: pg.Pool;
  /** Ends what is done in the background. */
  rest?: () => Promise<void>;
  /** Lets others have the database. */
  release: () => Promise<void>;
}

interface Transaction {
  client: pg.ClientBase;
  changes: Change[];
  afterwards: (() => void)[];
  state: 'open' | 'stored' | 'failed';
  /** Fulfilled when its changes are published or taken back. */
  over: Promise<void>;
  /** The same of those that changed its documents before: they have ended, but may not have heard it yet. */
  earlier: Set<Promise<void>>;
}

// A document's text is read by the store itself, which knows dates and not-a-number.
pg.types.setTypeParser(pg.types.builtins.JSONB, (text) => text);

let database: Database | undefined;
const ambient = new Ambient<Transaction | undefined>();
/** By document, the transaction that changed it last and isn't over. */
const changing = new Map<string, Transaction>();

export async function openDatabase(options: DatabaseOptions): Promise<void> {
  if (database) throw new Error('The database is open already');
  const { url, running, lost = endProcess, standsBy = true, ...folder } = options;
  places.atOnce = url ? 4 : 1;
  if (url) {
    const release = await becomeTheServer(url, { lost, standsBy });
    database = {
      pool: poolOf({ connectionString: url, max: 10, keepAlive: true, keepAliveInitialDelayMillis: 10_000 }),
      release,
    };
  } else {
    const { connect, close } = running ?? (await openEmbedded({ ...folder, lost }));
    const pool = poolOf({ stream: connect as () => never, user: 'postgres', database: 'postgres', max: 4 });
    database = { pool, release: close, rest: keepHouse(pool) };
  }
}

function poolOf(options: pg.PoolConfig): pg.Pool {
  const pool = new pg.Pool({ ...options, pipeline: true });
  pool.on('connect', (client) => {
    client.on('error', ({ message }) => log.error(`A database connection failed: ${message}`));
    // With the usual 4 MB the packets of a day are sorted on the disk before they are summed.
    client.query("set work_mem = '16MB'").catch(() => {});
  });
  pool.on('error', () => {});
  return pool;
}

/** What can't store any longer must not go on answering. */
function endProcess(reason: string): never {
  log.end(`${reason}: this process ends`);
  process.exit(1);
}

export async function closeDatabase(): Promise<void> {
  const closing = database;
  database = undefined;
  await closing?.rest?.();
  await closing?.pool.end();
  await closing?.release();
}

export function openedDatabase(): Database {
  if (!database) throw new Error('The database is not open');
  return database;
}

/** Runs SQL in the current transaction, or on its own. Values only ever travel as parameters. */
export async function query<Row extends object>(text: string, values: unknown[] = []): Promise<Row[]> {
  const { rows } = await look((database) => database.query<Row>(text, values));
  return rows;
}

/** A transaction has a connection of its own, and others may wait for its end: it is never held up. */
function look<T>(at: (database: pg.Pool | pg.ClientBase) => Promise<T>): Promise<T> {
  const client = current()?.client;
  return client ? at(client) : ask(() => at(openedDatabase().pool));
}

/** Characters of documents that are being read at a time, for all who ask. A question for few always passes. */
const room = { forAll: 200_000_000, always: 5_000_000 };
let beingRead = 0;

/**
 * Runs SQL that returns whole documents, and has `take` make something of them. What asks for more than memory has room for
 * fails alone: the process would end otherwise, for everybody.
 */
export async function readDocuments<Row extends object, T>(
  text: string,
  values: unknown[],
  take: (rows: Row[]) => T | Promise<T>,
): Promise<T> {
  let own = 0;
  const counted = (document: string) => {
    own += document.length;
    beingRead += document.length;
    if (own > room.always && beingRead > room.forAll) throw new Failure(413, 'These are too many documents at once');
    return document;
  };
  const types: pg.CustomTypesConfig = {
    getTypeParser: (type, format) =>
      type === pg.types.builtins.JSONB ? counted : pg.types.getTypeParser(type, format),
  };
  try {
    const { rows } = await look((database) => database.query<Row>({ text, values, types }));
    return await take(rows);
  } finally {
    beingRead -= own;
  }
}

/** Before more is read of a long list. Nobody waits in a transaction, for whose end others may wait. */
export async function readOn(characters: number): Promise<void> {
  if (!current()) await currentCall()?.hasRead(characters);
}

/**
 * Runs the work with all that it reads and writes as one change: all of it is stored, or nothing. Inside another
 * transaction it becomes part of that one. The work may run a second time when two transactions wait for each other,
 * so it only reads and writes the store.
 */
export async function transaction<T>(work: () => Promise<T>): Promise<T> {
  if (current()) return work();
  return transact(() => attempted(work));
}

async function attempted<T>(work: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await attemptTransaction(work);
    } catch (error) {
      if (attempt === 5 || !isConflict(error)) throw error;
    }
  }
}

async function attemptTransaction<T>(work: () => Promise<T>): Promise<T> {
  const client = await openedDatabase().pool.connect();
  let end = () => {};
  const over = new Promise<void>((resolve) => {
    end = resolve;
  });
  const own: Transaction = { client, changes: [], afterwards: [], state: 'open', over, earlier: new Set() };
  let broken: Error | undefined;
  try {
    // The driver sends the first query of the work right behind this one, without waiting for the answer.
    const begun = client.query('begin');
    begun.catch(() => {});
    const result = await ambient.run(own, work);
    await begun;
    own.state = 'stored';
    const ended = await client.query('commit');
    // A failed query whose error the work swallowed has already ended the transaction.
    if (ended.command !== 'COMMIT') throw new Error('A query of the transaction failed, so nothing was stored');
    await Promise.all(own.earlier);
    publish(own.changes);
    for (const work of own.afterwards) work();
    return result;
  } catch (error) {
    own.state = 'failed';
    await client.query('rollback').catch((failure: Error) => {
      broken = failure;
    });
    throw error;
  } finally {
    client.release(broken);
    for (const change of own.changes) if (changing.get(nameOf(change)) === own) changing.delete(nameOf(change));
    end();
  }
}

const nameOf = ({ collection, id }: Change) => `${collection} ${id}`;

/** Has watchers told about changes when the current transaction is committed, each document's in the order made. */
export function changed(changes: readonly Change[]): void {
  const own = current();
  if (!own) throw new Error('Documents change only in a transaction');
  for (const change of changes) {
    const last = changing.get(nameOf(change));
    if (last && last !== own) own.earlier.add(last.over);
    changing.set(nameOf(change), own);
    own.changes.push(change);
  }
}

/** Does the work once the current transaction is stored, and never if it fails. Without one, at once. */
export function afterwards(work: () => void): void {
  const running = current();
  if (running) running.afterwards.push(work);
  else work();
}

/** Runs work that belongs to nobody's transaction, such as a query that many share. */
export const outsideTransaction = <T>(work: () => T): T => ambient.run(undefined, work);

function current(): Transaction | undefined {
  const running = ambient.value;
  // What is still under way in one that failed must not store its part after all.
  if (running?.state === 'failed') throw new Error('The transaction has failed, so nothing more belongs to it');
  // Work that a transaction started and did not wait for goes on outside it.
  return running?.state === 'open' ? running : undefined;
}

/** Whether a write failed because of a value that may exist only once. */
export const isDuplicate = (error: unknown): boolean => error instanceof pg.DatabaseError && error.code === '23505';

/** Whether a write failed because an index can't hold a value. */
export const isTooLong = (error: unknown): boolean => error instanceof pg.DatabaseError && error.code === '54000';

/** Deadlocks, and two that changed the same rows at once. */
function isConflict(error: unknown): boolean {
  return error instanceof pg.DatabaseError && (error.code === '40P01' || error.code === '40001');
}
