/*
 * Runs the daily upkeep once against a real outbox, export folder and job table, each holding
 * things to remove beside things to keep, and then looks at what is left. A second test checks
 * that prepareFolders names the setting at fault.
 */
import { mkdir, readdir, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { useSettingsOf } from '../../test/settings';
import { useStore } from '../../test/store';
import { jobKind } from './jobs/queue.server';
import { stopAllRecurring } from './jobs/recurring.server';
import { keepInOutbox } from './outgoing/outbox.server';
import { readSettings, useSettings } from './settings.server';
import { query } from './store/database.server';
import { daysAgo } from './time/spans';
import { prepareFolders, startUpkeep } from './upkeep.server';

useStore();
const { dataDir } = useSettingsOf({});
const letters = jobKind<{ to: string }>('letters', async () => {});

beforeEach(prepareFolders);

test('old messages, old failed jobs and cut-off exports are removed, and new or whole ones stay', async () => {
  const [outbox, exports] = ['outbox', 'exports'].map((name) => join(dataDir(), name)) as [string, string];
  await keepInOutbox({ kind: 'text', to: '+1', body: 'New survey' });
  const [fresh = ''] = await readdir(outbox);
  await writeFile(join(outbox, '2020-01-02T03-04-05.678Z-text-abcdef.json'), '{}');
  await writeFile(join(outbox, 'notes.txt'), 'of the operator');
  // The second name looks like the cut-off export below but keeps its fresh time, as an export
  // still being written would.
  const whole = ['team.csv', 'team.csv.running7890123456'];
  for (const name of [...whole, 'team.csv.cutoff78901234567']) await writeFile(join(exports, name), 'a,b');
  // The finished export is made just as old as the cut-off one, so age alone must not remove it.
  for (const name of ['team.csv', 'team.csv.cutoff78901234567']) await utimes(join(exports, name), 0, daysAgo(400));
  for (const [to, day] of Object.entries({ old: daysAgo(40), recent: daysAgo(20), waiting: daysAgo(50) })) {
    await letters.add({ to }, { key: to, at: day });
  }
  // Using up the attempts makes these jobs count as failed. The waiting one is the oldest, at 50
  // days, but has attempts left and must stay.
  await query(`update graphile_worker._private_jobs set attempts = max_attempts where key <> 'letters:waiting'`);

  startUpkeep();
  // startUpkeep gives back nothing to wait for, so the expectations below rely on the first round
  // having ended here.
  await stopAllRecurring();
  expect((await readdir(outbox)).sort()).toEqual([fresh, 'notes.txt'].sort());
  expect((await readdir(exports)).sort()).toEqual(whole);
  const left = await query<{ key: string }>('select key from graphile_worker._private_jobs order by key');
  expect(left.map(({ key }) => key)).toEqual(['letters:recent', 'letters:waiting']);
});

test('a folder that can’t be written to stops the start with its setting', async () => {
  // A plain file stands where the folder should be, so mkdir fails even with the recursive option,
  // and its reason carries the path that the pattern looks for.
  const taken = join(dataDir(), 'taken');
  await writeFile(taken, 'a file');
  const usual = readSettings({ DATA_DIR: dataDir() });
  useSettings(readSettings({ DATA_DIR: dataDir(), EXPORT_DIR: taken }));
  await expect(prepareFolders()).rejects.toThrow(/^The setting EXPORT_DIR must name a folder.*taken/);
  useSettings(usual);
  await mkdir(join(dataDir(), 'exports'), { recursive: true });
});
