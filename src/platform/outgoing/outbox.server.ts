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

/** The files sort by the time of their messages. */
export async function keepInOutbox(message: OutboxMessage): Promise<void> {
  const folder = join(settings().dataDir, 'outbox');
  const time = new Date().toISOString().replaceAll(':', '-');
  const file = join(folder, `${time}-${message.kind}-${newId(6)}.json`);
  // Sign-in codes and links are in these files: only the program's own user may read them.
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(`${file}.new`, `${JSON.stringify(message, null, 2)}\n`, { mode: 0o600 });
  await rename(`${file}.new`, file);
}
