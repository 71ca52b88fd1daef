/** Work without arguments that one screen leaves for another. */
export type Job = () => unknown;

export interface Queue {
  /** Appends a job; calls chain. */
  run: (job: Job) => Queue;
}

const failed = 'The queued function failed.';

/**
 * Named queues of work for a screen that isn't there yet: a screen that changes data leaves a job, and the screen that
 * shows the data runs the queue when it comes, and then loads again.
 */
export const Later = {
  q(name: string): Queue {
    const waiting = () => queues.get(name) ?? [];
    const queue: Queue = {
      run: (job) => {
        if (typeof job !== 'function') throw new Error(`later.run(func) - expected function. got ${typeof job}`);
        queues.set(name, [...waiting(), job]);
        return queue;
      },
    };
    queues.set(name, waiting());
    return queue;
  },

  /**
   * Takes the queue's jobs out and runs them in their order. Fulfilled when all have ended, refused if one has failed;
   * that one stops none of the others. No job runs twice, and one that comes meanwhile waits for the next time.
   */
  fetch(name: string): (() => Promise<void>) | undefined {
    if (!queues.has(name)) return undefined;
    return async () => {
      const jobs = queues.get(name) ?? [];
      queues.delete(name);
      const ended = await Promise.allSettled(jobs.map(async (job) => job()));
      if (ended.some(({ status }) => status === 'rejected')) throw new Error(failed);
    };
  },

  remove(name: string): void {
    queues.delete(name);
  },
};

const queues = new Map<string, readonly Job[]>();

/** Runs a queue if there is one, so that what is loaded next is up to date. A failure is told in the console. */
export async function runLater(name: string): Promise<boolean> {
  const run = Later.fetch(name);
  await run?.().catch((error) => console.error(error));
  return run !== undefined;
}

/** Runs every queue that still waits, so that no work is lost when the one who left it goes. */
export async function finishLater(): Promise<void> {
  await Promise.all([...queues.keys()].map(runLater));
}

/** Something about a player has changed: the lists of players load again when they are opened next. */
export function reloadPlayerLists(): void {
  for (const queue of ['team-player-list-update', 'group-player-list-update']) Later.q(queue).run(() => {});
}
