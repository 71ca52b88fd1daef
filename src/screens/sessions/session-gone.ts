import { Failure } from '../../platform/failure';

/** Another coach has deleted it meanwhile. */
export const sessionIsGone = "This session doesn't exist any more.";

/** Fails where a change has found no session, and returns how many it has found. */
export function unlessGone(found: number | undefined): number | undefined {
  if (found === 0) throw new Failure('no-session', sessionIsGone);
  return found;
}
