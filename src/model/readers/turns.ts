/** Whom the phone links to next, when it holds fewer links than there are transmitters. */
export interface Turn {
  state: 'waiting' | 'linking' | 'linked';
  /** When that began, or for who waits, until when it is to be left alone. In milliseconds. */
  since: number;
  /** It has nothing more to say for the moment. */
  isDone: boolean;
}

/** Phones make few links at a time. */
const mostLinking = 2;
/** Milliseconds after which somebody else has a turn, although there is more to read. */
const longestTurn = 20_000;

/** Who waited longest goes first. Whoever is done makes room, but only for somebody who waits. */
export function nextTurns<T extends Turn>(turns: readonly T[], mostLinks: number, now: number) {
  const bySince = turns.toSorted((one, another) => one.since - another.since);
  const of = (state: Turn['state']) => bySince.filter((turn) => turn.state === state);
  const [waiting, linking, linked] = [of('waiting').filter(({ since }) => since <= now), of('linking'), of('linked')];
  const free = Math.max(0, mostLinks - linking.length - linked.length);
  const ended = linked.filter(({ isDone, since }) => isDone || now - since > longestTurn);
  return {
    link: waiting.slice(0, Math.min(free, mostLinking - linking.length)),
    release: ended.slice(0, Math.max(0, waiting.length - free)),
  };
}
