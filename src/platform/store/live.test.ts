/*
 * Holds live queries against the store while it is written to, and checks what they contain under
 * constant writes, a late commit, a failed reading and a selector that fails. The tests get their
 * queries through `observed`, which keeps the way to release each observer in `letGo`. After a
 * test the spies go first, then the observers, then the documents, so that the next one starts
 * with an empty collection.
 */
import { setTimeout } from 'node:timers/promises';
import pg from 'pg';
import { afterEach, expect, test, vi } from 'vitest';
import { useStore } from '../../../test/store';
import { log } from '../log.server';
import { collection } from './collection.server';
import type { Doc } from './documents';
import { type LiveQuery, type Observed, observedQuery } from './live.server';

interface Player extends Doc {
  speed: number;
}

const runners = collection<Player>('runners');
useStore();

const letGo: (() => void)[] = [];
afterEach(async () => {
  vi.restoreAllMocks();
  // `splice(0)` empties the list as it hands it over, so no observer is released a second time
  // after a later test.
  for (const stop of letGo.splice(0)) stop();
  await runners.remove({});
});

async function observed(query: LiveQuery): Promise<Observed> {
  const shared = observedQuery(query);
  letGo.push(shared.observe(() => {}));
  await shared.ready;
  return shared;
}

test.each([
  ['all', {}],
  ['the fastest', { sort: { speed: -1 as const }, limit: 3 }],
])('a live query for %s is answered and kept right while others write without a pause', async (_, options) => {
  let writing = true;
  const writers = Array.from({ length: 5 }, async () => {
    const _id = await runners.insert({ speed: 0 });
    while (writing) await runners.updateOne({ _id }, { $inc: { speed: Math.random() } });
  });
  const query = await observed(runners.live({}, options));
  // This wait falls while the writers are still busy: a reading that never settled under constant
  // writes would hang here. The one after the last write lets the query catch up before it is
  // compared.
  await query.reading;
  writing = false;
  await Promise.all(writers);
  await query.reading;
  const stored = await runners.find({}, options);
  // Maps are equal whatever the order of their entries, so this compares which documents are held
  // and their fields, not how they are sorted.
  expect(new Map(query.docs)).toEqual(new Map(stored.map(({ _id, ...fields }) => [_id, fields])));
});

test('a write that is confirmed late takes back no newer one in a live query', async () => {
  const _id = await runners.insert({ speed: 0 });
  const query = await observed(runners.live({ _id }));
  const original = pg.Client.prototype.query as (...args: unknown[]) => Promise<unknown>;
  let delay = 200;
  vi.spyOn(pg.Client.prototype, 'query').mockImplementation(async function (this: pg.Client, ...args: unknown[]) {
    const answer = await original.apply(this, args);
    // The database has already committed here, and only the answer is held back. The first write
    // should read a delay of 200 before it is set to 0 at 50 ms, so the second, newer one is
    // confirmed first.
    if (args[0] === 'commit') await setTimeout(delay);
    return answer;
  });
  const first = runners.updateOne({ _id }, { $set: { speed: 1 } });
  await setTimeout(50);
  delay = 0;
  await Promise.all([first, runners.updateOne({ _id }, { $set: { speed: 2 } })]);
  expect(query.docs.get(_id)).toEqual({ speed: 2 });
});

test('a live query whose reading failed is read again', async () => {
  vi.spyOn(log, 'error').mockImplementation(() => {});
  const query = await observed(runners.live({}, { sort: { speed: 1 }, limit: 1 }));
  // Set only after the first reading is done, which would otherwise use up the one failure.
  vi.spyOn(runners, 'find').mockRejectedValueOnce(new Error('The database is away'));
  const _id = await runners.insert({ speed: 1 });
  await vi.waitFor(() => expect([...query.docs.keys()]).toEqual([_id]));
});

test('a live query that fails on every document makes no write fail', async () => {
  const failure = vi.spyOn(log, 'error').mockImplementation(() => {});
  await observed(runners.live({ speed: { $in: undefined } }));
  const right = await observed(runners.live({ speed: 1 }));
  const _id = await runners.insert({ speed: 1 });
  expect([...right.docs.keys()]).toEqual([_id]);
  expect(failure).toHaveBeenCalledOnce();
});
