import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { OutboxMessage } from '../src/platform/outgoing/outbox.server';
import { useSettingsOf } from './settings';

/** Keeps all that leaves in a folder of its own. The returned function gives what has come since it was last asked. */
export function useOutbox(environment: NodeJS.ProcessEnv = {}): () => Promise<OutboxMessage[]> {
  const { dataDir } = useSettingsOf(environment);
  return () => takeOutbox(dataDir());
}

/** What has come into the outbox of a data folder, which is empty afterwards. */
export async function takeOutbox(dataDir: string): Promise<OutboxMessage[]> {
  const folder = join(dataDir, 'outbox');
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.json')).sort();
  const texts = await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')));
  await Promise.all(names.map((name) => rm(join(folder, name))));
  return texts.map((text) => JSON.parse(text));
}
