import { isLongCall } from './store/calls.server';

/** Long work of the processor, cut into pieces, between which everybody else has a turn. */

/** Milliseconds of a piece. */
export const longestPiece = 5;

type Line = (() => void)[];

/** What somebody waits for, such as a long list for a screen, has a line of its own beside exports and jobs. */
const brief: Line = [];
const long: Line = [];
let isGoingOn = false;

/** One piece of each line runs in a turn of the event loop. */
function goOn(): void {
  brief.shift()?.();
  long.shift()?.();
  isGoingOn = brief.length + long.length > 0;
  if (isGoingOn) setImmediate(goOn);
}

/** Fulfilled when everybody else in the line had a turn. */
export const turn = (): Promise<void> =>
  new Promise((resolve) => {
    (isLongCall() ? long : brief).push(resolve);
    if (!isGoingOn) setImmediate(goOn);
    isGoingOn = true;
  });

/** `map` for lists that take long. */
export async function mapInPieces<T, R>(items: Iterable<T>, work: (item: T) => R): Promise<R[]> {
  const results: R[] = [];
  let since = performance.now();
  for (const item of items) {
    results.push(work(item));
    if (performance.now() - since < longestPiece) continue;
    await turn();
    since = performance.now();
  }
  return results;
}
