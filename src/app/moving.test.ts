/*
 * Saves a database to a file, changes what is stored, loads the file and expects the earlier state
 * back, with records, jobs and packets in their order. Afterwards it writes more, since a loaded
 * database has to stay usable. The second test gives the loader a wrong file and a missing one,
 * and compares the records before and after.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { useSettingsOf } from '../../test/settings';
import { useStore } from '../../test/store';
import { insertPackets } from '../model/packets/packet-table.server';
import { SimulatedWearer } from '../model/packets/simulated-wearer';
import { jobKind } from '../platform/jobs/queue.server';
import { collection } from '../platform/store/collection.server';
import { query } from '../platform/store/database.server';
import { loadDatabase, saveDatabase } from '../platform/store/moving.server';

interface Ball {
  _id: string;
  size: number;
  owner?: string;
  bought?: Date;
}

const balls = collection<Ball>('balls', { index: ['owner'] });
const letters = jobKind<{ text: string }>('letters', async () => {});
useStore();
const { dataDir } = useSettingsOf({});

const allPackets = () => query('select * from playerbiometrics order by "clientId"');

test('what one database has saved another one takes, with its order, jobs and packets, and goes on from there', async () => {
  const file = join(dataDir(), 'club.data');
  const at = new Date('2026-03-08T09:00:00.123Z');
  // These values are easily lost on the way through text: NaN, which JSON lacks,
  // 0.30000000000000004, milliseconds, quotes, a backslash and a line break. 'z' goes in before
  // 'a', so sorting by id would show up as a wrong order.
  await balls.insertMany([
    { _id: 'z', size: Number.NaN, owner: 'Åsa\n"O\'Neill" \\ 球', bought: at },
    { _id: 'a', size: 0.1 + 0.2 },
  ]);
  await balls.updateOne({ _id: 'z' }, { $set: { owner: 'x'.repeat(100_000) } });
  await letters.add({ text: 'line\nbreak' }, { key: 'later', at });
  const packets = new SimulatedWearer('tap', 1).packets({ from: at, to: new Date(at.getTime() + 90_000), effort: 1 });
  await insertPackets(packets.map((packet) => ({ ...packet, storedAt: at })));
  const before = [await balls.find(), await letters.list(), await allPackets()];
  // Without this, two empty lists of packets would pass as equal below.
  expect(before[2]).toHaveLength(packets.length);

  await saveDatabase(file);
  // The mask keeps the bits of group and others: 0o600 gives 0, while 0o644 would give 0o044.
  expect((await stat(file)).mode & 0o077).toBe(0);
  await expect(saveDatabase(file)).rejects.toThrow('EEXIST');
  // Loading has to replace and not add: 'new' must vanish as surely as 'z' must return.
  await balls.remove({ _id: 'z' });
  await balls.insert({ _id: 'new', size: 5 });
  await letters.remove('later');
  await query('truncate playerbiometrics');
  await loadDatabase(file);
  expect([await balls.find(), await letters.list(), await allPackets()]).toEqual(before);

  await balls.insert({ _id: 'b', size: 1 });
  await letters.add({ text: 'next' });
  // 'b' comes after the loaded records, so the order of insertion goes on from where the file
  // ended.
  expect((await balls.find()).map(({ _id }) => _id)).toEqual(['z', 'a', 'b']);
  expect(await balls.find({ owner: 'x'.repeat(100_000) })).toHaveLength(1);
});

test('a file that is no such file changes nothing', async () => {
  const before = await balls.find();
  await expect(loadDatabase(fileURLToPath(import.meta.url))).rejects.toThrow('incorrect header');
  await expect(loadDatabase(join(dataDir(), 'gone'))).rejects.toThrow('ENOENT');
  expect(await balls.find()).toEqual(before);
});
