import { setTimeout as pause } from 'node:timers/promises';
import type { WorkerPool } from 'graphile-worker';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useStore } from '../../../test/store';
import { log } from '../log.server';
import { query, transaction } from '../store/database.server';
import { watchClock } from './clock.server';
import { startJobs, stopJobs } from './jobs.server';
import { forgetFailedJobs, jobKind } from './queue.server';

/** The worker of the moment, to have it give up as it does after a long failure of the database. */
let worker: WorkerPool | undefined;
vi.mock('graphile-worker', async (load) => {
  const library = await load<typeof import('graphile-worker')>();
  const runTaskList: typeof library.runTaskList = (...start) => {
    worker = library.runTaskList(...start);
    return worker;
  };
  return { ...library, runTaskList };
});

// After a failure the next worker comes in ten seconds, and here in one.
vi.mock('node:timers/promises', async (load) => {
  const timers = await load<typeof import('node:timers/promises')>();
  const setTimeout: typeof timers.setTimeout = (milliseconds = 0, ...rest) =>
    timers.setTimeout(Math.min(milliseconds, 1000), ...rest);
  return { ...timers, setTimeout };
});

useStore();

interface Letter {
  text: string;
  to?: string;
  written?: Date;
}

let delivered: Letter[] = [];
let deliver = async (_: Letter): Promise<void> => {};

const letters = jobKind('letters', async (letter: Letter) => {
  await deliver(letter);
  delivered.push(letter);
});
const parcels = jobKind('parcels', (letter: Letter) => deliver(letter), {
  inTurn: ({ to = 'all' }) => to,
  attempts: 1,
});

const slips = jobKind('slips', async (letter: Letter, settle) => {
  await transaction(async () => {
    await letters.add(letter);
    await settle();
  });
  throw new Error('cut off');
});
const crates = jobKind('crates', (letter: Letter) => deliver(letter), {
  pause: 600,
  places: { of: 'crates', atMost: 2 },
});

const presents = jobKind(
  'presents',
  async (letter: Letter) => {
    await deliver(letter);
    delivered.push(letter);
  },
  { owner: ({ to }) => to, places: { of: 'presents', atMost: 1 } },
);

const later = () => new Date(Date.now() + 60_000);
const arrived = (...texts: string[]) =>
  vi.waitFor(() => expect(delivered.map(({ text }) => text).sort()).toEqual(texts.sort()));

beforeAll(startJobs);
afterAll(stopJobs);
beforeEach(() => {
  delivered = [];
  deliver = async () => {};
});
afterEach(() => vi.restoreAllMocks());

test('a job begins at once, with its details as they were', async () => {
  const written = new Date('2026-01-01');
  // The worker has nothing to do and would look again only after two seconds.
  await pause(500);
  const begin = Date.now();
  await letters.add({ text: 'hello', written });
  await arrived('hello');
  expect(Date.now() - begin).toBeLessThan(1400);
  expect(delivered).toEqual([{ text: 'hello', written }]);
  await vi.waitFor(async () => expect(await letters.list()).toEqual([]));
});

test('a job begins only when the transaction that adds it is stored', async () => {
  const add = (text: string, failure?: Error) =>
    transaction(async () => {
      await letters.add({ text });
      await pause(50);
      expect(delivered).toEqual([]);
      if (failure) throw failure;
    });
  await expect(add('withdrawn', new Error('changed my mind'))).rejects.toThrow('changed my mind');
  await add('sent');
  await arrived('sent');
});

test('a job waits for its time; until then it is listed, replaced by its key and taken back', async () => {
  const at = later();
  await letters.add({ text: 'first thought' }, { at, key: 'a' });
  await letters.add({ text: 'second thought' }, { at, key: 'a' });
  await letters.add({ text: 'regretted' }, { at: new Date(), key: 'b' }).then(() => arrived('regretted'));
  await parcels.add({ text: 'of another kind' }, { at, key: 'a' });
  // The end of a job is stored a moment after its work is done.
  await vi.waitFor(async () =>
    expect(await letters.list()).toEqual([{ key: 'a', details: { text: 'second thought' }, at }]),
  );

  await letters.remove('a');
  expect(await letters.list()).toEqual([]);
  expect(await parcels.list()).toHaveLength(1);
  await parcels.remove('a');
});

test('a job is due by the clock of this process, not of the database', async () => {
  await letters.add({ text: 'tomorrow' }, { at: new Date(Date.now() + 24 * 60 * 60_000) });
  await pause(2500);
  expect(delivered).toEqual([]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 25 * 60 * 60_000 });
  await arrived('tomorrow').finally(() => vi.useRealTimers());
});

test('a job that is added while the clock is a month ahead for a moment begins when it is put right', async () => {
  await transaction(async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31 * 24 * 60 * 60_000 });
    await letters.add({ text: 'now' });
    vi.useRealTimers();
  });
  await letters.add({ text: 'planned' }, { at: later(), key: 'planned' });
  await watchClock();
  await arrived('now');
  await letters.remove('planned');
});

test('a failed job is tried again', async () => {
  const failure = vi.spyOn(log, 'error').mockImplementation(() => {});
  deliver = async () => {
    deliver = async () => {};
    throw new Error('nobody at home');
  };
  await letters.add({ text: 'twice' });
  await arrived('twice');
  expect(failure).toHaveBeenCalledOnce();
  expect(failure.mock.lastCall?.[0]).toContain('nobody at home');
});

test('a job that is added while one with its key is running comes after it, where jobs go in turn', async () => {
  let atOnce = 0;
  let most = 0;
  let end = () => {};
  deliver = async (letter) => {
    most = Math.max(most, ++atOnce);
    if (letter.text === 'old') await new Promise<void>((resolve) => (end = resolve));
    atOnce--;
    delivered.push(letter);
  };
  await parcels.add({ text: 'old' }, { key: 'a' });
  await vi.waitFor(() => expect(atOnce).toBe(1));
  await parcels.add({ text: 'outdated' }, { key: 'a' });
  await parcels.add({ text: 'new' }, { key: 'a' });
  end();
  await arrived('old', 'new');
  expect(most).toBe(1);
});

test('a long job holds up only the jobs that go in turn with it', async () => {
  let end = () => {};
  deliver = async (letter) => {
    if (letter.text === 'long') await new Promise<void>((resolve) => (end = resolve));
    delivered.push(letter);
  };
  await parcels.add({ text: 'long', to: 'leo' });
  await parcels.add({ text: 'next', to: 'leo' });
  await parcels.add({ text: 'short', to: 'lea' });
  await arrived('short');
  end();
  await arrived('short', 'long', 'next');
});

test('stopping the queue lets a running job finish, and waiting jobs come after the next start', async () => {
  let end = () => {};
  deliver = () =>
    new Promise((resolve) => {
      end = resolve;
    });
  await letters.add({ text: 'running' });
  await vi.waitFor(async () =>
    expect((await query('select from graphile_worker.jobs where locked_at is not null')).length).toBe(1),
  );
  const stopping = stopJobs();
  await letters.add({ text: 'waiting' });
  await pause(100);
  expect(delivered).toEqual([]);
  deliver = async () => {};
  end();
  await stopping;
  await arrived('running');
  expect(await letters.list()).toMatchObject([{ details: { text: 'waiting' } }]);

  // What a process leaves that ends in the middle of a job.
  await query(`update graphile_worker._private_jobs set locked_at = now(), locked_by = 'gone', attempts = 1`);
  startJobs();
  await arrived('running', 'waiting');
});

test('a job that has said that it is done isn’t run again, whatever happens to it then', async () => {
  const failure = vi.spyOn(log, 'error').mockImplementation(() => {});
  await slips.add({ text: 'bill' });
  await vi.waitFor(() => expect(failure).toHaveBeenCalledOnce());
  expect(await slips.list()).toEqual([]);
  await arrived('bill');

  // Nor does what it held stay for good. The queue may still be noting the failure.
  await vi.waitFor(async () => {
    await query(`update graphile_worker._private_jobs set run_at = now() - interval '31 days'`);
    await forgetFailedJobs();
    expect(await query('select from graphile_worker._private_jobs')).toEqual([]);
  });
});

test('long jobs leave places for others, and a failed one is tried again after its pause', async () => {
  vi.spyOn(log, 'error').mockImplementation(() => {});
  const ends: (() => void)[] = [];
  deliver = async ({ text }) => {
    if (text === 'heavy') await new Promise<void>((resolve) => ends.push(resolve));
    if (text === 'lost') throw new Error('nobody at home');
  };
  for (let each = 0; each < 6; each++) await crates.add({ text: 'heavy' });
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  await letters.add({ text: 'light' });
  await arrived('light');
  expect(ends).toHaveLength(2);
  await vi.waitFor(async () => {
    for (const end of ends) end();
    expect(await crates.list()).toEqual([]);
  });
  await crates.add({ text: 'lost' });
  await vi.waitFor(async () => expect((await crates.list())[0]?.at.getTime()).toBeGreaterThan(Date.now() + 500_000));
});

test('somebody who has ordered many jobs waits for them, and the first of another user comes next', async () => {
  let end = () => {};
  deliver = () => new Promise((resolve) => (end = resolve));
  for (const text of ['first', 'second', 'third']) await presents.add({ text, to: 'eve' });
  await vi.waitFor(async () => expect((await presents.list()).length).toBe(3));
  await presents.add({ text: 'only', to: 'ann' });
  deliver = async () => {};
  await vi.waitFor(() => {
    end();
    expect(delivered.map(({ text }) => text)).toEqual(['first', 'only', 'second', 'third']);
  });
});

test('while a worker gives up, jobs can be added and come to their end; the next worker does them', async () => {
  const ends = new Map<string, () => void>();
  deliver = async (letter) => {
    await new Promise<void>((resolve) => ends.set(letter.text, resolve));
    delivered.push(letter);
  };
  await parcels.add({ text: 'short', to: 'lea' });
  await parcels.add({ text: 'long', to: 'leo' });
  await vi.waitFor(() => expect(ends.size).toBe(2));

  const givenUp = worker?.gracefulShutdown('The database is away');
  deliver = async (letter) => void delivered.push(letter);
  await parcels.add({ text: 'added' });
  ends.get('short')?.();
  await pause(200);
  ends.get('long')?.();
  await givenUp;
  await arrived('short', 'long', 'added');
});
