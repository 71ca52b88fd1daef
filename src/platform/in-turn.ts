const last = new Map<string, Promise<unknown>>();

/** Runs work on the same thing one after another, in the order in which it was asked for. A failure holds up nobody. */
export function inTurn<T>(thing: string, work: () => Promise<T>): Promise<T> {
  const done = (last.get(thing) ?? Promise.resolve()).then(work);
  const ended = done.then(
    () => {},
    () => {},
  );
  last.set(thing, ended);
  void ended.then(() => {
    if (last.get(thing) === ended) last.delete(thing);
  });
  return done;
}
