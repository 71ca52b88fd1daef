/*
 * Times the read of one document by its id through the collection, beside a bare select and
 * JSON.parse of the same row. The store lives in a temporary folder that goes when the measurement
 * ends, also after an error. Each way runs 4000 reads one after the other in each of six rounds,
 * and its quickest round counts.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { collection } from '../src/platform/store/collection.server';
import { openedDatabase } from '../src/platform/store/database.server';
import type { Doc } from '../src/platform/store/documents';
import { closeStore, openStore } from '../src/platform/store/store.server';
import makeEmptyDatabase, { emptyDatabase } from '../test/empty-database';
import type { Measurement } from './measurement';

const teams = collection<Doc>('benchteams', { index: ['coachId', 'orgId'] });
const reads = 4000;

/** One document read by its id, beside the same row through the driver alone. */
export async function measureStore(): Promise<Measurement[]> {
  await makeEmptyDatabase();
  const dataDir = await mkdtemp(join(tmpdir(), 'bench-'));
  await openStore({ dataDir, dumpFile: emptyDatabase });
  try {
    const metrics = { distance: 'miles', speed: 'mph' };
    const team = {
      teamName: 'Lions',
      coachId: 'ann',
      playerIds: null,
      passcode: '123456',
      metrics,
      created: new Date(),
    };
    const id = await teams.insert(team);
    const { pool } = openedDatabase();
    // The parse belongs to the comparison, because a caller needs the document as an object and
    // not as text.
    const plain = async () =>
      JSON.parse((await pool.query('select doc from benchteams where _id = $1', [id])).rows[0].doc);
    // Both warm up, then take turns, so that neither has the better machine.
    const times = { ours: Infinity, raw: Infinity };
    for (let round = 0; round < 6; round++) {
      times.raw = Math.min(times.raw, await timeOf(plain));
      times.ours = Math.min(times.ours, await timeOf(() => teams.get(id)));
    }
    return [{ what: 'one document by its id', ...times, unit: 'µs', aim: 1.5 * times.raw }];
  } finally {
    // The store closes first, since it works with files in the folder that is removed next.
    await closeStore();
    await rm(dataDir, { recursive: true });
  }
}

/** In microseconds for each. */
async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  for (let index = 0; index < reads; index++) await work();
  // Milliseconds become microseconds: a loop of 200 ms gives 200 * 1000 / 4000 = 50 for each read.
  return ((performance.now() - start) * 1000) / reads;
}
