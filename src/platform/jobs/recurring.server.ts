import { Cron } from 'croner';
import { log } from '../log.server';
import { isZone } from '../time/zone-names';
import { onItsOwn } from './on-its-own.server';

/**
 * Jobs that come again and again, each known by its name. They last as long as the process, so the start makes them
 * anew. Time is what `Date` and `setTimeout` say, which a test can replace.
 */
export type Recurrence = DailyTime | { everySeconds: number };

/** The time ("HH:mm") that clocks in the zone show, whatever they are changed to. */
export interface DailyTime {
  at: string;
  timezone: string;
  /** From 0, Sunday, to 6. Without it the job comes every day. */
  weekday?: number | undefined;
}

const jobs = new Map<string, Cron>();
const running = new Set<Promise<unknown>>();

/**
 * Starts the job, in place of one with the same name. A run that fails is logged and the next one still comes; while a
 * run is going on, no second one starts.
 */
export function startRecurring(name: string, recurrence: Recurrence, work: () => Promise<unknown>): void {
  const { pattern, ...when } = schedule(recurrence);
  const job = new Cron(
    pattern,
    {
      ...when,
      unref: true,
      protect: () => log.info(`The job ${name} is still running, so it isn't started again`),
      catch: (error) => log.error(`The job ${name} failed`, error),
    },
    async () => {
      const run = onItsOwn(async () => work());
      running.add(run);
      await run.finally(() => running.delete(run));
    },
  );
  stopRecurring(name);
  jobs.set(name, job);
}

/** When the job comes next; nothing when there is no such job. */
export const nextRun = (name: string): Date | undefined => jobs.get(name)?.nextRun() ?? undefined;

/** Ends the job of that name, if there is one. A run that is going on comes to its end. */
export function stopRecurring(name: string): void {
  jobs.get(name)?.stop();
  jobs.delete(name);
}

/** Ends all of them and waits for their runs. */
export async function stopAllRecurring(): Promise<void> {
  for (const name of jobs.keys()) stopRecurring(name);
  await Promise.allSettled(running);
}

function schedule(recurrence: Recurrence) {
  if ('everySeconds' in recurrence) return { pattern: '* * * * * *', interval: recurrence.everySeconds };
  const { at, timezone, weekday = '*' } = recurrence;
  const [, hour, minute] = /^(\d\d):(\d\d)$/.exec(at) ?? [];
  if (!hour) throw new Error(`"${at}" is no time of the day`);
  if (!isZone(timezone)) throw new Error(`There is no time zone "${timezone}"`);
  return { pattern: `${minute} ${hour} * * ${weekday}`, timezone };
}
