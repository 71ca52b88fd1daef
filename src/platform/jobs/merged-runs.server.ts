import { onItsOwn } from './on-its-own.server';

const running = new Set<Promise<unknown>>();

/** Fulfilled when no run goes on or waits. */
export async function mergedRunsEnded(): Promise<void> {
  while (running.size > 0) await Promise.allSettled(running);
}

interface Run<Wish, Result> {
  asked: { wish: Wish };
  done: Promise<Result>;
}

/**
 * Work on one record that many ask for at the same time. One run goes on and at most one waits for its end; the waiting one
 * does for all who ask meanwhile what any of them wants.
 */
export class MergedRuns<Wish, Result = void> {
  private readonly waiting = new Map<string, Run<Wish, Result>>();
  private readonly last = new Map<string, Promise<Result>>();

  constructor(
    private readonly work: (wish: Wish) => Promise<Result>,
    private readonly together: (one: Wish, another: Wish) => Wish,
  ) {}

  /** Fulfilled when a run that has begun after this call has ended. */
  ask(key: string, wish: Wish): Promise<Result> {
    const known = this.waiting.get(key);
    if (known) {
      known.asked.wish = this.together(known.asked.wish, wish);
      return known.done;
    }
    const before = this.last.get(key);
    const asked = { wish };
    const done = onItsOwn(async () => {
      if (before) {
        await before.catch(() => {});
        this.waiting.delete(key);
      }
      return this.work(asked.wish);
    });
    if (before) this.waiting.set(key, { asked, done });
    this.last.set(key, done);
    running.add(done);
    const end = () => {
      running.delete(done);
      if (this.last.get(key) === done) this.last.delete(key);
    };
    done.then(end, end);
    return done;
  }
}
