import { log } from '../log.server';
import { onItsOwn } from './on-its-own.server';

/**
 * Jobs that come every so many seconds for as long as the process lasts, from its start on, each known by its name. What
 * comes at a time of the day is a `schedule`.
 */
interface Recurring {
  timer: NodeJS.Timeout;
  run?: Promise<void> | undefined;
}

const jobs = new Map<string, Recurring>();
const running = new Set<Promise<void>>();

/**
 * Starts the job, in place of one with the same name. A run that fails is logged and the next one still comes; while a
 * run is going on, no second one starts.
 */
export function startRecurring(name: string, everySeconds: number, work: () => Promise<unknown>): void {
  const job: Recurring = { timer: setInterval(() => begin(), everySeconds * 1000).unref() };
  const begin = () => {
    if (job.run) return log.info(`The job ${name} is still running, so it isn't started again`);
    const run = onItsOwn(async () => void (await work()))
      .catch((error) => log.error(`The job ${name} failed`, error))
      .finally(() => {
        job.run = undefined;
        running.delete(run);
      });
    job.run = run;
    running.add(run);
  };
  stopRecurring(name);
  jobs.set(name, job);
  begin();
}

/** Ends the job of that name, if there is one. A run that is going on comes to its end. */
export function stopRecurring(name: string): void {
  clearInterval(jobs.get(name)?.timer);
  jobs.delete(name);
}

/** Ends all of them and waits for their runs. */
export async function stopAllRecurring(): Promise<void> {
  for (const name of jobs.keys()) stopRecurring(name);
  await Promise.all(running);
}
