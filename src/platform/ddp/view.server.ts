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
  stopObserving: () => void;
}

/**
 * What one client has been sent: the union of the live queries that its subscriptions hold. A document in two of them
 * is added once and removed with the last; the query that was shown first decides the value of a field. The documents
 * are the queries' own, which all clients share.
 */
export class View {
  private readonly queries = new Map<Observed, Held>();
  /** By collection, those whose documents the client has. */
  private readonly shown = new Map<string, Observed[]>();

  constructor(private readonly send: (text: string) => void) {}

  /** Fulfilled when the client has the query's documents. They stay until the query is released as often as held. */
  hold(query: Observed): Promise<void> {
    const held = this.queries.get(query) ?? this.observe(query);
    held.holders++;
    return held.shown;
  }

  release(query: Observed): void {
    const held = this.queries.get(query);
    if (!held || --held.holders > 0) return;
    this.queries.delete(query);
    held.stopObserving();
    const { collection, docs } = query;
    const shown = this.shownOf(collection);
    if (!shown.includes(query)) return;
    for (const [id, fields] of docs) this.tell(query, { msg: 'removed', collection, id }, fields, undefined);
    this.shown.set(
      collection,
      shown.filter((other) => other !== query),
    );
  }

  /** The client is gone. */
  close(): void {
    for (const { stopObserving } of this.queries.values()) stopObserving();
    this.queries.clear();
  }

  private observe(query: Observed): Held {
    // Observing starts at once, so that the query is kept. What it tells while it loads is in its documents then.
    const stopObserving = query.observe((difference, after, before) => {
      if (this.shownOf(query.collection).includes(query)) this.tell(query, difference, before, after);
    });
    const shown = query.ready.then(() => {
      if (this.queries.get(query) === held) this.show(query);
    });
    const held = { holders: 0, shown, stopObserving };
    this.queries.set(query, held);
    return held;
  }

  private show(query: Observed): void {
    const { collection, docs } = query;
    this.shown.set(collection, [...this.shownOf(collection), query]);
    for (const [id, fields] of docs) this.tell(query, { msg: 'added', collection, id, fields }, undefined, fields);
  }

  private shownOf(collection: string): readonly Observed[] {
    return this.shown.get(collection) ?? [];
  }

  /** Sends what a difference in one query changes for the client, who may have the document from others too. */
  private tell(query: Observed, difference: Difference, before: Fields | undefined, after: Fields | undefined): void {
    const { collection, id } = difference;
    const shown = this.shownOf(collection);
    if (!shown.some((other) => other !== query && other.docs.has(id))) return this.send(textOf(difference));

    const unionWith = (own: Fields | undefined): Fields =>
      Object.assign({}, ...shown.map((other) => (other === query ? own : other.docs.get(id))).reverse());
    const change = compare(unionWith(before), unionWith(after));
    if (change) this.send(toText({ msg: 'changed', collection, id, ...change }));
  }
}
