import { watchClock } from './clock.server';
import { mergedRunsEnded } from './merged-runs.server';
import { startQueue, stopQueue } from './queue.server';
import { startRecurring, stopAllRecurring } from './recurring.server';

/** Starts working on what is queued. The database is open before and until after. */
export function startJobs(): void {
  startQueue();
  startRecurring('Clock', 10, watchClock);
}

/** Ends all jobs. Running ones finish first. */
export async function stopJobs(): Promise<void> {
  await Promise.all([stopAllRecurring(), stopQueue()]);
  await mergedRunsEnded();
}
