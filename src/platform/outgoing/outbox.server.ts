import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { newId } from '../ids';
import { whenClockIsPutBack } from '../jobs/clock.server';
import { settings } from '../settings.server';
import { daysAgo } from '../time/spans';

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
whenClockIsPutBack(async () => {
  latest = 0;
});

/** The files sort in the order of their messages: no two have the same time. */
export async function keepInOutbox(message: OutboxMessage): Promise<void> {
  const folder = folderOfMessages();
  latest = Math.max(latest + 1, Date.now());
  const file = join(folder, `${nameOf(new Date(latest))}-${message.kind}-${newId(6)}.json`);
  // Sign-in codes and links are in these files: only the program's own user may read them.
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(`${file}.new`, `${JSON.stringify(message, null, 2)}\n`, { mode: 0o600 });
  await rename(`${file}.new`, file);
}

const folderOfMessages = () => join(settings().dataDir, 'outbox');
const nameOf = (time: Date) => time.toISOString().replaceAll(':', '-');

/** They hold numbers, addresses and links of many people, and without a service for texts there are hundreds a day. */
export async function removeOldMessages(): Promise<void> {
  const folder = folderOfMessages();
  const names = await readdir(folder).catch(() => []);
  const old = names.filter((name) => /^\d{4}-/.test(name) && name < nameOf(daysAgo(30)));
  for (const name of old) await rm(join(folder, name), { force: true });
}
