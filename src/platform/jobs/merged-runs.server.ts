import { onItsOwn } from './on-its-own.server';

const running = new Set<Promise<void>>();

/** Fulfilled when no run goes on or waits. */
export async function mergedRunsEnded(): Promise<void> {
  while (running.size > 0) await Promise.allSettled(running);
}

interface Run<Wish> {
  wish: Wish;
  done: Promise<void>;
}

/**
 * Work on one record that many ask for at the same time. One run goes on and at most one waits for its end; the waiting one
 * does for all who ask meanwhile what any of them wants.
 */
export class MergedRuns<Wish> {
  private readonly waiting = new Map<string, Run<Wish>>();
  private readonly last = new Map<string, Promise<void>>();

  constructor(
    private readonly work: (wish: Wish) => Promise<void>,
    private readonly together: (one: Wish, another: Wish) => Wish,
  ) {}

  /** Fulfilled when a run that has begun after this call has ended. */
  ask(key: string, wish: Wish): Promise<void> {
    const known = this.waiting.get(key);
    if (known) {
      known.wish = this.together(known.wish, wish);
      return known.done;
    }
    const before = this.last.get(key);
    const run: Run<Wish> = { wish, done: Promise.resolve() };
    run.done = onItsOwn(async () => {
      if (before) {
        await before.catch(() => {});
        this.waiting.delete(key);
      }
      await this.work(run.wish);
    });
    if (before) this.waiting.set(key, run);
    this.last.set(key, run.done);
    running.add(run.done);
    const end = () => {
      running.delete(run.done);
      if (this.last.get(key) === run.done) this.last.delete(key);
    };
    run.done.then(end, end);
    return run.done;
  }
}
