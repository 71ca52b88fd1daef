import { AsyncLocalStorage } from 'node:async_hooks';

/** One for all: each costs time at every promise. */
const storage = new AsyncLocalStorage<readonly unknown[]>();

/** What a piece of work brings along to all that it starts. */
export class Ambient<T> {
  private static count = 0;
  private readonly index = Ambient.count++;

  run<R>(value: T, work: () => R): R {
    const all = [...(storage.getStore() ?? [])];
    all[this.index] = value;
    return storage.run(all, work);
  }

  get value(): T | undefined {
    return storage.getStore()?.[this.index] as T | undefined;
  }
}
