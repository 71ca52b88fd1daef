import { AsyncLocalStorage } from 'node:async_hooks';
import { Failure } from '../failure';

/** A question of somebody who may stop waiting for the answer. */
export interface Question {
  isWanted: boolean;
}

const ambient = new AsyncLocalStorage<Question>();

/** Runs work that only reads: it ends with its next look into the database once nobody wants the answer any more. */
export const whileWanted = <T>(question: Question, work: () => T): T => ambient.run(question, work);

export function demandWanted(): void {
  if (ambient.getStore()?.isWanted === false) throw new Failure('interrupted', 'Nobody waits for the answer any more');
}
