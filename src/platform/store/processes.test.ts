/*
 * Runs the writer program in processes of its own and kills, blocks or doubles them, to see that
 * stored numbers survive and that one process at a time serves a database. Tests follow a process
 * by what it prints: `Writer` collects the lines, and a test waits for a certain one before its
 * next step. The `start` fixture gives each process the test's data folder and ends it after the
 * test. What needs a PostgreSQL server runs only where `TEST_DATABASE_URL` is set.
 */
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { type AddressInfo, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import pg from 'pg';
import { expect, test as plain } from 'vitest';
import { emptyDatabase } from '../../../test/empty-database';
import { newDatabase } from '../../../test/store';
import { openStore } from './store.server';

const program = fileURLToPath(new URL('../../../test/writer.ts', import.meta.url));

/** A process that stores numbers, and the lines that it has written. */
class Writer {
  readonly lines: string[] = [];
  private readonly process: ChildProcessWithoutNullStreams;

  constructor(dataDir: string, url = '') {
    this.process = spawn(process.execPath, ['--import', 'tsx', program, dataDir, url, emptyDatabase]);
    // Errors land in the same list as normal output, so a test can wait for either. The order is
    // kept within each stream, but not between the two.
    for (const input of [this.process.stdout, this.process.stderr]) {
      createInterface(input).on('line', (line) => {
        this.lines.push(line);
        // An event of this class's own, sent through the process object so that `line` can wait
        // for it. The line is stored first, since whoever wakes up searches the list.
        this.process.emit('line');
      });
    }
  }

  /** The first line that begins so, once it is there. */
  async line(beginning: string): Promise<string> {
    for (;;) {
      // Lines printed before the call count too, and the text may stand anywhere in them: "stored
      // 5" is also found in "stored 50".
      const found = this.lines.find((line) => line.includes(beginning));
      if (found) return found;
      // The 90 seconds begin anew with each line that arrives. When none comes for that long, the
      // wait is rejected and the test fails.
      await once(this.process, 'line', { signal: AbortSignal.timeout(90_000) });
    }
  }

  async kept(): Promise<number[]> {
    // What follows the word is a JSON list: "kept [0,1,2]" gives three numbers.
    return JSON.parse((await this.line('kept ')).replace('kept ', ''));
  }

  signal(signal: NodeJS.Signals): void {
    this.process.kill(signal);
  }

  async kill(signal: NodeJS.Signals = 'SIGKILL'): Promise<void> {
    // A process that has ended emits no second `exit`, so waiting for one would hang. After a
    // signal `exitCode` stays null, hence the look at both. This lets the fixture kill again what
    // a test has already killed.
    if (this.process.exitCode !== null || this.process.signalCode !== null) return;
    const ended = once(this.process, 'exit');
    this.process.kill(signal);
    await ended;
  }
}

/** Each test has a data folder of its own, so that they can run at the same time: a process takes seconds to start. */
const test = plain.extend<{ dataDir: string; start: (url?: string) => Writer }>({
  // biome-ignore lint/correctness/noEmptyPattern: what a fixture needs is read from there
  dataDir: async ({}, use) => {
    const dataDir = await mkdtemp(join(tmpdir(), 'writer-'));
    await use(dataDir);
    await rm(dataDir, { recursive: true, force: true });
  },
  start: async ({ dataDir }, use) => {
    const writers: Writer[] = [];
    await use((url) => {
      const writer = new Writer(dataDir, url);
      writers.push(writer);
      return writer;
    });
    // This fixture builds on `dataDir` and is therefore cleaned up before it: the processes are
    // gone when their folder is removed.
    await Promise.all(writers.map((writer) => writer.kill()));
  },
});

test.concurrent('what was stored before a sudden end is there at the next start', async ({ start }) => {
  // Below zero, so that the first run passes with nothing kept.
  let stored = -1;
  for (let run = 0; run < 3; run++) {
    const writer = start();
    const kept = await writer.kept();
    // Each number must equal its place, so a gap, a duplicate or a wrong order fails.
    expect(kept).toEqual(kept.map((_, index) => index));
    expect(kept.length).toBeGreaterThan(stored);
    await writer.line(`stored ${kept.length + 20}`);
    await writer.kill();
    // Numbers count from 0. If the last line was "stored 23", the next run must keep more than 23
    // numbers, which are at least those from 0 to 23.
    stored = Number(writer.lines.at(-1)?.replace('stored ', ''));
  }
});

test.concurrent('a process whose database can’t write any more ends, and the next one has all that was stored', async ({
  dataDir,
  start,
}) => {
  const writer = start();
  await writer.line('stored 5');
  // As on a full disk: the next file of its log can't be made.
  const blocked = join(dataDir, 'database/pg_wal/xlogtemp.42');
  // A folder under that name can't be opened for writing as a file.
  await mkdir(join(blocked, 'full'), { recursive: true });
  writer.signal('SIGHUP');
  await writer.line('this process ends');
  // Other lines, such as the one about the end, may follow the last number, so the search goes
  // backwards for it.
  const stored = Number(writer.lines.findLast((line) => line.startsWith('stored '))?.replace('stored ', ''));
  await rm(blocked, { recursive: true });
  expect((await start().kept()).length).toBeGreaterThan(stored);
});

test.concurrent('a second process on the same folder is refused, until the first has ended', async ({ start }) => {
  const first = start();
  // Only now does the first surely hold the folder. If both started together, either could be the
  // one refused.
  await first.kept();
  expect(await start().line('refused')).toContain('Another process is using the data folder');
  await first.kill();
  await start().kept();
});

test.runIf(process.env.TEST_DATABASE_URL)(
  'a second process on the same PostgreSQL database stands by, and takes over',
  async ({ start }) => {
    const { url, remove } = await newDatabase();
    const first = start(url);
    await first.line('stored 5');
    const second = start(url);
    await second.line('stands by');
    expect(second.lines.join()).not.toContain('kept');
    // The lock belongs to the connection, which breaks with the process, so even a sudden kill
    // frees it.
    await first.kill();
    expect((await second.kept()).length).toBeGreaterThan(5);
    await second.kill('SIGTERM');
    await remove();
  },
  60_000,
);

test.runIf(process.env.TEST_DATABASE_URL)(
  'an operator’s command is refused beside a running server, and a database that can’t hold every name always',
  async ({ start, dataDir }) => {
    const { url, remove } = await newDatabase();
    await start(url).line('stored 5');
    await expect(openStore({ url, dataDir, standsBy: false })).rejects.toThrow('Another process is using the database');
    // PostgreSQL makes a database in another encoding only from `template0`.
    const latin = await newDatabase("encoding 'LATIN1' locale 'C' template template0");
    await expect(openStore({ url: latin.url, dataDir })).rejects.toThrow('The database is in LATIN1');
    await Promise.all([remove(), latin.remove()]);
  },
  60_000,
);

test.runIf(process.env.TEST_DATABASE_URL)(
  'a process that loses its lock on the database stops writing',
  async ({ start }) => {
    const { url, remove } = await newDatabase();
    const writer = start(url);
    await writer.line('stored 5');
    const other = new pg.Client({ connectionString: url });
    await other.connect();
    // `pg_locks` shows the locks of the whole server, so the condition on the database spares
    // whatever runs in others.
    await other.query(
      `select pg_terminate_backend(pid) from pg_locks
       where locktype = 'advisory' and database = (select oid from pg_database where datname = current_database())`,
    );
    await writer.line('this process ends');
    await other.end();
    await remove();
  },
  60_000,
);

test.runIf(process.env.TEST_DATABASE_URL)(
  'a database that comes after the program is waited for',
  async ({ start }) => {
    const { url, remove } = await newDatabase();
    const { hostname, port } = new URL(url);
    const late = createServer((socket) => {
      const database = connect(Number(port), hostname);
      // Either side may break off, and an `error` event that nobody listens to would bring down
      // the test run.
      for (const end of [socket, database]) end.on('error', () => {});
      socket.pipe(database).pipe(socket);
    });
    late.listen(0, '127.0.0.1');
    await once(late, 'listening');
    // The system picks a free port, which has to be read before closing. Until the server listens
    // there again, connections are refused, and that is what the program has to wait out.
    const free = (late.address() as AddressInfo).port;
    late.close();
    const writer = start(Object.assign(new URL(url), { port: free }).href);
    await writer.line('Waiting for the database');
    late.listen(free, '127.0.0.1');
    await writer.line('stored 5');
    await writer.kill('SIGTERM');
    late.close();
    await remove();
  },
  60_000,
);
