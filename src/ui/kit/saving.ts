import { Failure, reasonOf } from '../../platform/failure';
import { untilThrough } from '../held';
import { notify } from '../notice';

/** After a restart of the server nobody knows how a call ended that was under way. Once more may be once too often. */
const unknownEnd = 'The connection broke. Please check whether it was saved before you try again.';

/**
 * Sends what a form holds, and goes on when the server has it. A failure is told, and the form stays as it is. A refused call
 * returns `undefined`, and one that finds no record 0: where that is `gone`, no other try would help. Returns whether the
 * server has it.
 */
export async function save(
  send: () => Promise<unknown>,
  then: () => void,
  failure: string,
  gone = failure,
): Promise<boolean> {
  try {
    const answer = await untilThrough(send());
    if (answer !== undefined && answer !== 0) {
      then();
      return true;
    }
    notify(answer === 0 ? gone : failure);
  } catch (error) {
    console.error(error);
    notify(error instanceof Failure && error.error === 'interrupted' ? unknownEnd : reasonOf(error, failure));
  }
  return false;
}
