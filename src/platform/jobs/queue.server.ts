import { setTimeout as pause } from 'node:timers/promises';
import { Logger, runMigrations, runTaskList, type TaskList, type WorkerPool } from 'graphile-worker';
import { newId } from '../ids';
import { log } from '../log.server';
import { sum } from '../statistics';
import { isEmbedded } from '../store/askers.server';
import { afterwards, openedDatabase, query } from '../store/database.server';
import { countStored } from '../store/room.server';
import { prepareToo } from '../store/store.server';
import { fromText, toText } from '../values';
import { watchedNow, whenClockIsPutBack } from './clock.server';
import { onItsOwn } from './on-its-own.server';

/**
 * Work that is done later, or apart from the call that asks for it. What is queued stands in the database: it is part
 * of the transaction that adds it, and survives the end of the process. A job may run more than once, after a failure
 * or when the process ended in the middle of it, so it looks at what is still to be done.
 */
interface JobKind<Details> {
  /**
   * Queues a job, due now or at a time, and returns its key. One with the same key that hasn't begun is replaced; when
   * it has, the new one comes as well.
   */
  add: (details: Details, when?: { at?: Date; key?: string }) => Promise<string>;
  /** Takes back the job with the key. When it is running it comes to its end, but isn't tried again. */
  remove: (key: string) => Promise<void>;
  /** The jobs that haven't ended, or the one with the key, by the time when they are due. */
  list: (key?: string) => Promise<QueuedJob<Details>[]>;
}

interface QueuedJob<Details> {
  key: string;
  details: Details;
  at: Date;
}

/**
 * Notes that the job's work is done. In one transaction with what the work leaves, that is left exactly once: the job isn't
 * run again when the process ends before the job has.
 */
export type Settle = () => Promise<void>;

interface Tries {
  /** When the job was added. */
  since: Date;
  isLast: boolean;
}

export interface JobOptions<Details> {
  /**
   * How often a job is tried, with pauses that grow from seconds to hours. By default that takes four days. A run that
   * the end of the process cuts off counts too.
   */
  attempts?: number;
  /** Seconds before a job that failed is tried again, in place of the usual pauses. */
  pause?: number;
  /**
   * Whose job it is: a job of this kind waits until the one before it of the same name has ended. With `places` they all have
   * the same place.
   */
  inTurn?: (details: Details) => string;
  /** Who has ordered it, such as a coach: however many jobs one has, those of others come in between. */
  owner?: (details: Details) => string | undefined | Promise<string | undefined>;
  /** Kinds with long jobs share a few places, so that there are always some for all others. */
  places?: Places;
}

interface Places {
  of: string;
  atMost: number;
}

/** Jobs that have got one of several places so far. */
let placed = 0;
const placeIn = ({ of, atMost }: Places, whose?: string) =>
  `${of} ${(whose === undefined ? placed++ : sum([...Buffer.from(whose)])) % atMost}`;

const tasks: TaskList = {};

/** Declares a kind of job. Its name is stored with each job, so it never changes. */
export function jobKind<Details extends object>(
  name: string,
  run: (details: Details, settle: Settle, tries: Tries) => Promise<unknown>,
  { attempts = 25, pause: longer, inTurn, owner, places }: JobOptions<Details> = {},
): JobKind<Details> {
  const stored = (key: string) => `${name}:${key}`;
  tasks[name] = async (payload, { job }) => {
    // More may have fallen due with this one.
    wakeWorker();
    const change = async (what: string, ...values: unknown[]) => {
      await query(`update graphile_worker._private_jobs set ${what} where id = $1`, [job.id, ...values]);
    };
    try {
      const settle = () => change('attempts = max_attempts, key = null');
      const tries = { since: job.created_at, isLast: job.attempts >= job.max_attempts };
      await onItsOwn(run, fromText(JSON.stringify(payload)) as Details, settle, tries);
    } catch (error) {
      if (longer) await change('run_at = $2', new Date(Date.now() + longer * 1000));
      throw error;
    } finally {
      // Once the end of this job is stored, which takes a moment, the next in turn can begin.
      if (inTurn || places) setTimeout(wakeWorker, 50);
    }
  };
  return {
    add: async (details, { at, key = newId() } = {}) => {
      const turn = inTurn?.(details);
      const line = places ? placeIn(places, turn) : turn !== undefined ? `${name} ${turn}` : null;
      const whose = (await owner?.(details)) ?? null;
      countStored({ records: 1, texts: toText(details).length });
      const flags = [...(at ? [] : [atOnce]), ...(whose === null ? [] : [whose])];
      // The second job of an owner comes after the first ones of all others, and so on.
      await query(
        `select from graphile_worker.add_job(
          $1, payload => $2::json, run_at => $3, job_key => $4, max_attempts => $5, queue_name => $6, flags => $7,
          priority => (
            select least(count(*), 30000)::int from graphile_worker._private_jobs
            where flags ? $8 and run_at <= $3 and attempts < max_attempts and key is distinct from $4))`,
        [name, toText(details), at ?? watchedNow(), stored(key), attempts, line, flags, whose],
      );
      afterwards(wakeWorker);
      return key;
    },
    remove: async (key) => {
      await query('select from graphile_worker.remove_job($1)', [stored(key)]);
    },
    list: async (key) => {
      const rows = await query<{ key: string; details: string; at: Date }>(
        `select jobs.key, stored.payload::text as details, jobs.run_at as at
        from graphile_worker.jobs join graphile_worker._private_jobs as stored using (id)
        where task_identifier = $1 and jobs.attempts < jobs.max_attempts
          and case when $2::text is null then jobs.key is not null else jobs.key = $2 end
        order by jobs.run_at, id`,
        [name, key === undefined ? null : stored(key)],
      );
      return rows.map(({ key, details, at }) => ({
        key: key.slice(stored('').length),
        details: fromText(details) as Details,
        at,
      }));
    },
  };
}

/** Marks the jobs that are due as soon as they are added. */
const atOnce = 'at once';

/** While the clock was ahead they were put off until it gets there again. */
whenClockIsPutBack(async () => {
  const late = 'update graphile_worker._private_jobs set run_at = $1 where run_at > $1 and flags ? $2';
  await query(late, [new Date(), atOnce]);
  wakeWorker();
});

const options = {
  // On the embedded database all connections share the names of prepared statements.
  noPreparedStatements: true,
  noHandleSignals: true,
  // One clock counts for jobs, the one that documents are dated by.
  useNodeTime: true,
  // One looks for all of them, far more often than each does by itself.
  pollInterval: 60_000,
  logger: new Logger(() => (level, message, meta) => {
    // It warns of fewer connections, which workers need only for a moment.
    if (meta?.concurrency) return;
    if (level === 'error' || level === 'warning') log.error(message);
  }),
  // The end of a job is stored before the worker counts as stopped.
  preset: { worker: { completeJobBatchDelay: 0, failJobBatchDelay: 0 } },
};

prepareToo(() => runMigrations({ ...options, pgPool: openedDatabase().pool }));

/**
 * Two more than kinds with few places have together: reports and mails two each, notices and texts four, surveys eight. On the
 * embedded database, which does one thing at a time, so many would keep everybody else waiting: there it is two more than wait
 * for services outside.
 */
const workers = () => (isEmbedded() ? 12 : 22);

let worker: WorkerPool | undefined;
let looking: NodeJS.Timeout | undefined;
let stopping = new AbortController();
let working = Promise.resolve();

/** Notices of the database don't reach the worker on the embedded one, so whoever adds a job tells it. */
function wakeWorker(): void {
  try {
    onItsOwn(() => worker?.nudge(1));
  } catch {
    // It is giving up, and fails whoever wakes it. The next one finds the job.
  }
}

export function startQueue(): void {
  if (Object.keys(tasks).length === 0) return;
  stopping = new AbortController();
  working = onItsOwn(work, stopping.signal);
  looking = setInterval(wakeWorker, 2000).unref();
}

/** Lets running jobs finish. What waits stays for the next start. */
export async function stopQueue(): Promise<void> {
  stopping.abort();
  clearInterval(looking);
  const ending = worker;
  worker = undefined;
  await ending?.gracefulShutdown();
  await working;
}

/** Works until it is told to stop. After a long failure of the database the worker gives up, so another one follows. */
async function work(stopped: AbortSignal): Promise<void> {
  while (!stopped.aborted) {
    try {
      await releaseJobs();
      if (stopped.aborted) return;
      worker = runTaskList({ ...options, concurrency: workers() }, tasks, openedDatabase().pool);
      await worker.promise;
    } catch (error) {
      log.error('The job queue stopped', error);
    }
    await pause(10_000, undefined, { signal: stopped, ref: false }).catch(() => {});
  }
}

/** Jobs that were given up a month ago: a mail can hold a whole file. */
export async function forgetFailedJobs(): Promise<void> {
  await query(
    `delete from graphile_worker._private_jobs where attempts >= max_attempts and run_at < now() - interval '30 days'`,
  );
}

/** No other process works on this database, so a job that counts as running was left by one that ended. */
async function releaseJobs(): Promise<void> {
  await query(
    `select from graphile_worker.force_unlock_workers(
      array(select distinct locked_by from graphile_worker.jobs where locked_by is not null))`,
  );
}
