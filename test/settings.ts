import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { readSettings, useSettings } from '../src/platform/settings.server';

/** Gives the tests of a file these settings, and a data folder of their own. */
export function useSettingsOf(environment: NodeJS.ProcessEnv): { dataDir: () => string } {
  let dataDir = '';

  beforeAll(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'settings-'));
    useSettings(readSettings({ DATA_DIR: dataDir, ...environment }));
  });

  afterAll(() => rm(dataDir, { recursive: true }));

  return { dataDir: () => dataDir };
}
