/** Long work of the processor, cut into pieces: one runs in each turn of the event loop, whoever else has some too. */

/** Milliseconds of a piece. */
const longest = 5;

const waiting: (() => void)[] = [];

function goOn(): void {
  waiting.shift()?.();
  if (waiting.length > 0) setImmediate(goOn);
}

/** Fulfilled when everybody else had a turn. */
export const turn = (): Promise<void> =>
  new Promise((resolve) => {
    waiting.push(resolve);
    if (waiting.length === 1) setImmediate(goOn);
  });

/** `map` for lists that take long. */
export async function mapInPieces<T, R>(items: Iterable<T>, work: (item: T) => R): Promise<R[]> {
  const results: R[] = [];
  let since = performance.now();
  for (const item of items) {
    results.push(work(item));
    if (performance.now() - since < longest) continue;
    await turn();
    since = performance.now();
  }
  return results;
}
