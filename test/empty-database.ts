import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { openEmbedded } from '../src/platform/store/embedded.server';

/** A freshly made embedded database as one file: tests start from it in a fraction of the time. */
export const emptyDatabase = fileURLToPath(new URL('../.cache/empty-database.tar', import.meta.url));

/** Runs once before all tests. */
export default async function makeEmptyDatabase(): Promise<void> {
  if (existsSync(emptyDatabase)) return;
  const dataDir = await mkdtemp(join(tmpdir(), 'empty-database-'));
  const database = await openEmbedded({ dataDir });
  await mkdir(dirname(emptyDatabase), { recursive: true });
  await writeFile(`${emptyDatabase}.new`, await database.dump());
  await rename(`${emptyDatabase}.new`, emptyDatabase);
  await database.close();
  await rm(dataDir, { recursive: true });
}
