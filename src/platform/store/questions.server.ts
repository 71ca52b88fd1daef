import { AsyncLocalStorage } from 'node:async_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { Failure } from '../failure';
import { Places } from '../places.server';

/**
 * Work that may take long and that nobody else should have to wait for: what a client asks without changing anything, and what
 * the server does by itself. What has kept the database busy for a while takes turns with its like, so that at the most one of
 * its looks into the database, or a few on a large one, stands before what people are waiting for.
 */
export class Question {
  /** Once nobody wants the answer any more, it ends with its next look into the database. */
  isWanted = true;
  /** Milliseconds that it has kept the database busy so far. */
  private taken = 0;

  get isLong(): boolean {
    return this.taken > brief;
  }

  ask<T>(look: () => Promise<T>): Promise<T> {
    if (!this.isLong) return urgent.run(() => this.timed(look));
    // Who has taken little so far goes before those who have kept the database for long.
    return places.run(async () => {
      await urgent.quiet();
      return this.timed(look);
    }, this.taken);
  }

  private async timed<T>(look: () => Promise<T>): Promise<T> {
    if (!this.isWanted) throw new Failure('interrupted', 'Nobody waits for the answer any more');
    const start = performance.now();
    try {
      return await look();
    } finally {
      const end = performance.now();
      // A database that does one thing after the other only began with it when it had answered the one before.
      this.taken += end - (places.atOnce === 1 ? Math.max(start, lastAnswer) : start);
      lastAnswer = end;
    }
  }
}

let lastAnswer = 0;

const brief = 50;

/** What people wait for, mostly several looks one after the other. A long question begins its own in the pauses. */
class Urgent {
  private running = 0;
  private last = 0;

  async run<T>(look: () => Promise<T>): Promise<T> {
    this.running++;
    try {
      return await look();
    } finally {
      this.running--;
      this.last = performance.now();
    }
  }

  /** Where there are no pauses, a long question goes on too, but slowly. */
  async quiet(): Promise<void> {
    const start = performance.now();
    for (let now = start; now - start < 50 && (this.running > 0 || now - this.last < 3); now = performance.now()) {
      await pause(1);
    }
  }
}

const urgent = new Urgent();

/** For the looks of long questions. */
export const places = new Places(1);

const ambient = new AsyncLocalStorage<Question>();

export const asQuestion = <T>(question: Question, work: () => T): T => ambient.run(question, work);

/** Whether what is running may take long and has done so already. */
export const isLongQuestion = (): boolean => ambient.getStore()?.isLong ?? false;

/** Looks into the database for whatever is running. */
export const ask = <T>(look: () => Promise<T>): Promise<T> => ambient.getStore()?.ask(look) ?? urgent.run(look);
