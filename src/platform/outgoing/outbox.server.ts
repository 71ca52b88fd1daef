import { mkdir, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { newId } from '../ids';
import { settings } from '../settings.server';

/**
 * A message that goes to nobody: because no service is set up for its kind, or because this isn't a production server.
 * Each becomes one file, so that whoever tries the program can read what would have been sent.
 */
export interface OutboxMessage {
  kind: 'mail' | 'text' | 'push';
  /** The address, number or push token. */
  to: string;
  subject?: string;
  body: string;
  [more: string]: unknown;
}

let latest = 0;

/** The files sort in the order of their messages: no two have the same time. */
export async function keepInOutbox(message: OutboxMessage): Promise<void> {
  const folder = join(settings().dataDir, 'outbox');
  latest = Math.max(latest + 1, Date.now());
  const time = new Date(latest).toISOString().replaceAll(':', '-');
  const file = join(folder, `${time}-${message.kind}-${newId(6)}.json`);
  // Sign-in codes and links are in these files: only the program's own user may read them.
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(`${file}.new`, `${JSON.stringify(message, null, 2)}\n`, { mode: 0o600 });
  await rename(`${file}.new`, file);
}
