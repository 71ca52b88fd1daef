import { compare, type Difference, type Fields, type Observed } from '../store/live.server';
import { toText } from '../values';

/** Messages about one document go to many: each is written as text once. */
const texts = new WeakMap<Difference, string>();

export function textOf(difference: Difference): string {
  const known = texts.get(difference);
  if (known) return known;
  const text = toText(difference);
  texts.set(difference, text);
  return text;
}

/** A live query as one client holds it. */
interface Held {
  /** How many of its subscriptions do. */
  holders: number;
  /** Fulfilled when the client has the documents. */
  shown: Promise<void>;
  isShown: boolean;
  stopObserving: () => void;
}

/**
 * What one client has been sent: the union of the live queries that its subscriptions hold. A document in two of them
 * is added once and removed with the last; the query that was held first decides the value of a field. The documents
 * are the queries' own, which all clients share.
 */
export class View {
  private readonly queries = new Map<Observed, Held>();

  constructor(private readonly to: { send(text: string): void }) {}

  /** Fulfilled when the client has the query's documents. They stay until the query is released as often as held. */
  hold(query: Observed): Promise<void> {
    const held = this.queries.get(query) ?? this.observe(query);
    held.holders++;
    return held.shown;
  }

  release(query: Observed): void {
    const held = this.queries.get(query);
    if (!held || --held.holders > 0) return;
    held.stopObserving();
    if (held.isShown) {
      const { collection, docs } = query;
      for (const [id, fields] of docs) this.tell(query, { msg: 'removed', collection, id }, fields, undefined);
    }
    this.queries.delete(query);
  }

  /** The client is gone. */
  close(): void {
    for (const { stopObserving } of this.queries.values()) stopObserving();
    this.queries.clear();
  }

  private observe(query: Observed): Held {
    const held: Held = {
      holders: 0,
      isShown: false,
      // Observing starts at once, so that the query is kept. What it tells while it loads is in its documents then.
      stopObserving: query.observe((difference, after, before) => {
        if (held.isShown) this.tell(query, difference, before, after);
      }),
      shown: query.ready.then(() => {
        if (this.queries.get(query) === held) this.show(query, held);
      }),
    };
    this.queries.set(query, held);
    return held;
  }

  private show(query: Observed, held: Held): void {
    held.isShown = true;
    const { collection, docs } = query;
    for (const [id, fields] of docs) this.tell(query, { msg: 'added', collection, id, fields }, undefined, fields);
  }

  /** Sends what a difference in one query changes for the client, who may have the document from others too. */
  private tell(query: Observed, difference: Difference, before: Fields | undefined, after: Fields | undefined): void {
    const { collection, id } = difference;
    const [earlier, later]: [Fields[], Fields[]] = [[], []];
    let others = earlier;
    let undecided: Set<string> | undefined;
    for (const [other, { isShown }] of this.queries) {
      if (other === query) others = later;
      const fields = isShown && other !== query && other.collection === collection && other.docs.get(id);
      if (!fields) continue;
      others.push(fields);
      undecided ??= new Set(Object.keys({ ...before, ...after }));
      for (const name of undecided) if (Object.hasOwn(fields, name)) undecided.delete(name);
      if (undecided.size > 0) continue;
      // Hundreds may hold the document: those that follow decide nothing, and if the query is one of them, nothing changes.
      if (others === earlier) return;
      break;
    }
    if (!undecided) return this.to.send(textOf(difference));

    const unionWith = (own: Fields | undefined): Fields => Object.assign({}, ...[...earlier, own, ...later].reverse());
    const change = compare(unionWith(before), unionWith(after));
    if (change) this.to.send(toText({ msg: 'changed', collection, id, ...change }));
  }
}
