import { longestPiece, turn } from '../pieces.server';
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
  /** Until then, which of them. */
  part: Set<string> | undefined;
  stopObserving: () => void;
}

const isSent = ({ part }: Held, id: string): boolean => !part || part.has(id);

/**
 * What one client has been sent: the union of the live queries that its subscriptions hold. A document in two of them
 * is added once and removed with the last; the query that was held first decides the value of a field. The documents
 * are the queries' own, which all clients share.
 */
export class View {
  private readonly queries = new Map<Observed, Held>();

  constructor(private readonly to: { send(text: string): void }) {}

  /** The client's share of the bytes that are kept for its documents. */
  get held(): number {
    let held = 0;
    for (const query of this.queries.keys()) held += query.share;
    return held;
  }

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
    const { collection, docs } = query;
    for (const [id, fields] of docs) {
      if (isSent(held, id)) this.tell(query, { msg: 'removed', collection, id }, fields, undefined);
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
      part: new Set(),
      // Observing starts at once, so that the query is kept. What it tells of others than those is in its documents then.
      stopObserving: query.observe((difference, after, before) => {
        const { msg, id } = difference;
        if (!isSent(held, id)) return;
        this.tell(query, difference, before, after);
        if (msg === 'removed') held.part?.delete(id);
      }),
      shown: query.ready.then(() => this.show(query, held)),
    };
    this.queries.set(query, held);
    return held;
  }

  /** In pieces, as there may be thousands. What comes or changes meanwhile is sent as it is when its turn has come. */
  private async show(query: Observed, held: Held): Promise<void> {
    const { collection, docs } = query;
    let since = performance.now();
    for (const [id, fields] of docs) {
      if (this.queries.get(query) !== held) return;
      held.part?.add(id);
      this.tell(query, { msg: 'added', collection, id, fields }, undefined, fields);
      if (performance.now() - since < longestPiece) continue;
      await turn();
      since = performance.now();
    }
    held.part = undefined;
  }

  /** Sends what a difference in one query changes for the client, who may have the document from others too. */
  private tell(query: Observed, difference: Difference, before: Fields | undefined, after: Fields | undefined): void {
    const { collection, id } = difference;
    const [earlier, later]: [Fields[], Fields[]] = [[], []];
    let others = earlier;
    let undecided: Set<string> | undefined;
    for (const [other, held] of this.queries) {
      if (other === query) others = later;
      const isOther = other !== query && other.collection === collection && isSent(held, id);
      const fields = isOther && other.docs.get(id);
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
