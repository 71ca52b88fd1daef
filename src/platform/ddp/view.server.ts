import { toText } from '../values';
import { compare, type Difference, type Fields } from '../store/live.server';

/** Messages about one document go to many: each is written as text once. */
const texts = new WeakMap<Difference, string>();

export function textOf(difference: Difference): string {
  const known = texts.get(difference);
  if (known) return known;
  const text = toText(difference);
  texts.set(difference, text);
  return text;
}

/** Who holds a document for a client, with the fields that each holds. The first holder of a field decides its value. */
type Holders = Map<object, Fields>;

/**
 * What one client has been sent: the union of what its subscriptions hold. A document in two subscriptions is added
 * once and removed with the last.
 */
export class View {
  private readonly collections = new Map<string, Map<string, Holders>>();

  constructor(private send: (text: string) => void) {}

  /** The client is gone. */
  close(): void {
    this.send = () => {};
    this.collections.clear();
  }

  /** Takes in a difference that one holder has seen, with the fields that the document has for it now. */
  apply(holder: object, difference: Difference, fields: Fields | undefined): void {
    const { collection, id } = difference;
    const documents = this.collections.get(collection) ?? new Map<string, Holders>();
    this.collections.set(collection, documents);
    const holders: Holders = documents.get(id) ?? new Map();
    const held = holders.get(holder);

    const alone = holders.size === 0 || (holders.size === 1 && held);
    const before = alone ? undefined : union(holders);
    if (fields) holders.set(holder, fields);
    else if (!holders.delete(holder)) return;
    if (holders.size === 0) documents.delete(id);
    else documents.set(id, holders);

    if (!before) this.send(textOf(difference));
    else {
      const change = compare(before, union(holders));
      if (change) this.send(toText({ msg: 'changed', collection, id, ...change }));
    }
  }
}

function union(holders: Holders): Fields {
  return Object.assign({}, ...[...holders.values()].reverse());
}
