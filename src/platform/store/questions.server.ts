import { AsyncLocalStorage } from 'node:async_hooks';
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
  /** Milliseconds that it has waited for the database so far. */
  private taken = 0;

  ask = <T>(look: () => Promise<T>): Promise<T> =>
    this.taken > brief ? places.run(() => this.timed(look)) : this.timed(look);

  private async timed<T>(look: () => Promise<T>): Promise<T> {
    if (!this.isWanted) throw new Failure('interrupted', 'Nobody waits for the answer any more');
    const start = performance.now();
    try {
      return await look();
    } finally {
      this.taken += performance.now() - start;
    }
  }
}

const brief = 100;

/** For the looks of long questions. */
export const places = new Places(1);

const ambient = new AsyncLocalStorage<Question>();

export const asQuestion = <T>(question: Question, work: () => T): T => ambient.run(question, work);

/** Looks into the database for whatever is running. */
export const ask = <T>(look: () => Promise<T>): Promise<T> => ambient.getStore()?.ask(look) ?? look();
