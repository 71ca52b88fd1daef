import { constants } from 'node:fs';
import { access, mkdir } from 'node:fs/promises';
import { removeUnfinishedExports } from './export-files.server';
import { forgetFailedJobs } from './jobs/queue.server';
import { startRecurring } from './jobs/recurring.server';
import { removeOldMessages } from './outgoing/outbox.server';
import { settings, WrongSetting } from './settings.server';
import { dayLength } from './time/spans';

/** Makes the folders that the program writes into. One that it can't write to would lose an export or a message, weeks later. */
export async function prepareFolders(): Promise<void> {
  const { dataDir, exportDir } = settings();
  for (const [name, folder, mode] of [
    ['DATA_DIR', dataDir, 0o700],
    ['EXPORT_DIR', exportDir, 0o777],
  ] as const) {
    try {
      await mkdir(folder, { recursive: true, mode });
      await access(folder, constants.W_OK);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      throw new WrongSetting(`The setting ${name} must name a folder that this program can write to: ${reason}`);
    }
  }
}

/** Takes away, from now on once a day, what is of use only for a while. */
export function startUpkeep(): void {
  startRecurring('Upkeep', dayLength / 1000, () =>
    Promise.all([forgetFailedJobs(), removeOldMessages(), removeUnfinishedExports()]),
  );
}
