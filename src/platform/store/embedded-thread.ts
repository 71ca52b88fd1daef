import { fdatasyncSync } from 'node:fs';
import { type MessagePort, parentPort, workerData } from 'node:worker_threads';
import { PGlite } from '@electric-sql/pglite';
import { NodeFS } from '@electric-sql/pglite/nodefs';

/**
 * The embedded PostgreSQL, in a thread of its own so that no query holds up the event loop. Each connection is a
 * message port that carries the ordinary wire protocol. All of them share one session of the database, so a request
 * always runs whole, from its first message to its `Sync`, and an open transaction keeps the others waiting.
 */
export interface EmbeddedStart {
  folder: string;
  /** The dump of a freshly made database, which loads faster than a new one is written. */
  dump?: Uint8Array;
}

export type EmbeddedMessage = { connect: MessagePort } | { close: true } | { dump: true };
export type EmbeddedAnswer = { ready: true } | { closed: true } | { dump: Uint8Array };

const sync = 'S'.charCodeAt(0);
const simpleQuery = 'Q'.charCodeAt(0);
const terminate = 'X'.charCodeAt(0);
const readyForQuery = 'Z'.charCodeAt(0);
const farewell = Uint8Array.of(terminate, 0, 0, 0, 4);

interface Request {
  from: Connection;
  bytes: Uint8Array;
}

class Connection {
  private received = Buffer.alloc(0);
  private started = false;

  constructor(readonly port: MessagePort) {}

  /** The whole requests that the received bytes complete. */
  take(bytes: Uint8Array): Buffer[] {
    this.received = this.received.length > 0 ? Buffer.concat([this.received, bytes]) : Buffer.from(bytes);
    const requests: Buffer[] = [];
    let start = 0;
    let at = 0;
    while (at < this.received.length) {
      // The first message of a connection has no type in front of its length.
      const head = this.started ? 1 : 0;
      if (this.received.length < at + head + 4) break;
      const end = at + head + this.received.readInt32BE(at + head);
      if (this.received.length < end) break;
      const type = this.started ? this.received[at] : sync;
      this.started = true;
      at = end;
      if (type === sync || type === simpleQuery || type === terminate) {
        requests.push(this.received.subarray(start, end));
        start = end;
      }
    }
    this.received = this.received.subarray(start);
    return requests;
  }
}

/** A folder in which what was stored is on the disk, and not only on its way there when the power fails. */
class DurableFolder extends NodeFS {
  override async init(...[database, options]: Parameters<NodeFS['init']>): ReturnType<NodeFS['init']> {
    const { emscriptenOpts } = await super.init(database, options);
    const fsync = ({ nfd }: { nfd?: number }) => {
      if (nfd !== undefined) fdatasyncSync(nfd);
      return 0;
    };
    const preRun = [emscriptenOpts.preRun ?? []].flat();
    preRun.push(({ NODEFS }: PGlite['Module']) => Object.assign(NODEFS.stream_ops, { fsync }));
    return { emscriptenOpts: { ...emscriptenOpts, preRun } };
  }
}

const { folder, dump } = workerData as EmbeddedStart;
const database = await PGlite.create({
  fs: new DurableFolder(folder),
  // By itself it never waits for the disk, which is what -F says.
  startParams: [...PGlite.defaultStartParams.filter((param) => param !== '-F'), '-c', 'wal_sync_method=fsync'],
  ...(dump && { loadDataDir: new Blob([Buffer.from(dump)]) }),
});

const waiting: Request[] = [];
let inTransaction: Connection | undefined;
let running = false;

async function run(): Promise<void> {
  if (running) return;
  running = true;
  for (let next = takeNext(); next; next = takeNext()) {
    const { from, bytes } = next;
    if (bytes[0] === terminate && bytes.length === 5) {
      if (inTransaction === from) await database.exec('rollback');
      from.port.close();
    } else {
      const answer = await answerTo(bytes);
      const isOver = !isWhole(answer);
      const reason =
        isOver &&
        Buffer.from(answer)
          .toString('latin1')
          .replace(/[^ -~]+/g, ' ');
      from.port.postMessage(answer, [answer.buffer]);
      if (isOver) throw new Error(`The database has given up: ${reason}`);
    }
    inTransaction = database.isInTransaction() ? from : undefined;
  }
  running = false;
}

/**
 * Every answer ends with the database being ready for the next request. One that couldn't write its log, on a full disk, says why
 * and would keep whoever asks next waiting for ever: this thread ends then, and a new start finds all that was stored.
 */
const isWhole = (answer: Uint8Array): boolean => answer.at(-6) === readyForQuery;

/** The library's other ways to ask keep each row that they ever read in memory. */
async function answerTo(bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  const pieces: Uint8Array[] = [];
  // A piece lies in the database's own memory, which the next one writes over.
  await database.execProtocolRawStream(bytes, { onRawData: (piece) => pieces.push(Uint8Array.from(piece)) });
  const answer = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    answer.set(piece, at);
    at += piece.length;
  }
  return answer;
}

function takeNext(): Request | undefined {
  const index = inTransaction ? waiting.findIndex(({ from }) => from === inTransaction) : 0;
  return index < 0 ? undefined : waiting.splice(index, 1)[0];
}

function connect(port: MessagePort): void {
  const connection = new Connection(port);
  port.on('message', (bytes: Uint8Array) => {
    for (const request of connection.take(bytes)) waiting.push({ from: connection, bytes: request });
    void run();
  });
  // One that breaks says no farewell, and would keep the others waiting for the end of its transaction.
  port.on('close', () => {
    waiting.push({ from: connection, bytes: farewell });
    void run();
  });
}

function answer(message: EmbeddedAnswer): void {
  parentPort?.postMessage(message);
}

parentPort?.on('message', async (message: EmbeddedMessage) => {
  if ('connect' in message) connect(message.connect);
  else if ('dump' in message)
    answer({ dump: new Uint8Array(await (await database.dumpDataDir('none')).arrayBuffer()) });
  else {
    await database.close();
    answer({ closed: true });
  }
});
answer({ ready: true });
