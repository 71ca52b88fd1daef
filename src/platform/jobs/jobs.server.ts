import { mergedRunsEnded } from './merged-runs.server';
import { startQueue, stopQueue } from './queue.server';
import { stopAllRecurring } from './recurring.server';

/** Starts working on what is queued. The database is open before and until after. */
export const startJobs = startQueue;

/** Ends all jobs. Running ones finish first. */
export async function stopJobs(): Promise<void> {
  await Promise.all([stopAllRecurring(), stopQueue()]);
  await mergedRunsEnded();
}
