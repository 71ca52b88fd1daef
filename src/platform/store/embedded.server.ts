import { once } from 'node:events';
import { constants } from 'node:fs';
import { access, mkdir, readdir, readFile, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { Duplex } from 'node:stream';
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import { log } from '../log.server';
import { turn } from '../pieces.server';
import { CannotOpen } from './cannot-open.server';
import type { EmbeddedAnswer, EmbeddedMessage, EmbeddedStart } from './embedded-thread';
import { lockFolder } from './folder-lock.server';

/** A PostgreSQL that runs inside this program, on a folder that no other process may open meanwhile. */
export interface EmbeddedDatabase {
  /** A new connection, as the driver wants it: a stream that carries the wire protocol. */
  connect: () => Duplex;
  /** The whole data folder as one file, from which `openEmbedded` starts much faster than from nothing. */
  dump: () => Promise<Uint8Array>;
  close: () => Promise<void>;
}

interface EmbeddedOptions {
  dataDir: string;
  /** Where a new database starts from. An existing one stays as it is. */
  dumpFile?: string | undefined;
  /** Hears that the database has ended by itself. Nothing can be read or stored from then on. */
  lost?: (reason: string) => void;
}

export async function openEmbedded({ dataDir, dumpFile, lost }: EmbeddedOptions): Promise<EmbeddedDatabase> {
  const folder = join(dataDir, 'database');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const unlock = await lockFolder(dataDir);
  const isNew = (await readdir(folder)).length === 0;
  const dump = dumpFile && isNew ? await readFile(dumpFile) : undefined;
  const worker = new Worker(new URL('./embedded-worker.js', import.meta.url), {
    execArgv: [],
    workerData: { folder, dump } satisfies EmbeddedStart,
  });
  const send = (message: EmbeddedMessage, transfer: MessagePort[] = []) => worker.postMessage(message, transfer);
  const answered = async (): Promise<EmbeddedAnswer> => (await once(worker, 'message'))[0];
  let closing = false;

  try {
    await answered();
  } catch (error) {
    await unlock();
    throw await asReason(error, dataDir);
  }
  worker.on('error', (error) => log.error('The embedded database failed', error));
  worker.on('exit', () => {
    if (!closing) lost?.('The embedded database has ended');
  });
  return {
    connect: () => {
      const { port1, port2 } = new MessageChannel();
      send({ connect: port2 }, [port2]);
      return new PortStream(port1);
    },
    dump: async () => {
      send({ dump: true });
      const answer = await answered();
      if (!('dump' in answer)) throw new Error('The embedded database gave no dump');
      return answer.dump;
    },
    close: async () => {
      closing = true;
      send({ close: true });
      await answered();
      await worker.terminate();
      await unlock();
    },
  };
}

/** Less than a new database takes, or the next piece of log of an old one. */
const fewBytes = 50_000_000;

/** The database itself says neither that it had no room, nor that it may not write. */
async function asReason(error: unknown, dataDir: string): Promise<Error> {
  const foreign = await notOurs(dataDir);
  if (foreign) {
    return new CannotOpen(
      `The database can't start: this user may not write ${foreign}. Somebody else, such as root, has run the program here; ` +
        `give the folder ${dataDir} back with chown -R`,
    );
  }
  const { bavail, bsize } = await statfs(dataDir);
  const free = bavail * bsize;
  if (free < fewBytes) {
    return new CannotOpen(
      `The database can't start: the disk of the data folder ${dataDir} is full (${Math.floor(free / 1e6)} MB are free)`,
    );
  }
  return error instanceof Error ? error : new Error(`The embedded database can't start: ${JSON.stringify(error)}`);
}

/** A file of the database that this process may not write. */
async function notOurs(dataDir: string): Promise<string | undefined> {
  const folder = join(dataDir, 'database');
  for (const name of await readdir(folder, { recursive: true })) {
    const path = join(folder, name);
    if (!(await access(path, constants.R_OK | constants.W_OK).then(() => true, isGone))) return path;
  }
  return undefined;
}

const isGone = ({ code }: NodeJS.ErrnoException) => code === 'ENOENT';

/** Bytes that the driver reads at a time, as from a socket: a long answer would hold up everybody else. */
const atATime = 256 * 1024;

/** A message port in the shape of the socket that the driver expects. */
class PortStream extends Duplex {
  private passed = Promise.resolve();

  constructor(private readonly port: MessagePort) {
    super();
    let waiting = 0;
    const pass = (bytes: Uint8Array | null) => {
      if (waiting === 0 && (bytes?.length ?? 0) <= atATime) return void this.push(bytes);
      waiting++;
      this.passed = this.passed.then(async () => {
        for (let at = 0; bytes && at < bytes.length; at += atATime) {
          this.push(bytes.subarray(at, at + atATime));
          await turn();
        }
        if (!bytes) this.push(null);
        waiting--;
      });
    };
    port.on('message', pass);
    port.on('close', () => pass(null));
  }

  connect(): this {
    setImmediate(() => this.emit('connect'));
    return this;
  }

  setNoDelay(): this {
    return this;
  }

  setKeepAlive(): this {
    return this;
  }

  ref(): this {
    this.port.ref();
    return this;
  }

  unref(): this {
    this.port.unref();
    return this;
  }

  override _read(): void {}

  override _write(chunk: Uint8Array, _encoding: string, done: () => void): void {
    this.port.postMessage(Uint8Array.from(chunk));
    done();
  }

  override _destroy(error: Error | null, done: (error: Error | null) => void): void {
    this.port.close();
    done(error);
  }
}
