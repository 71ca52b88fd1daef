import { isDeepStrictEqual } from 'node:util';
import { log } from '../log.server';
import { mapInPieces } from '../pieces.server';
import { toText } from '../values';
import { type Change, watch } from './changes.server';
import type { Collection } from './collection.server';
import { outsideTransaction } from './database.server';
import { arrange, type Doc, type FindOptions, isPlain, matcher, type Selector } from './documents';

/** A question whose answer is kept up to date. */
export interface LiveQuery {
  collection: Pick<Collection<Doc>, 'name' | 'find'>;
  selector: Selector<Doc>;
  options: FindOptions<Doc>;
}

export type Fields = Readonly<Record<string, unknown>>;

/** How the answer has changed by one document; differences are by top-level field. */
export type Difference =
  | { msg: 'added'; collection: string; id: string; fields: Fields }
  | { msg: 'changed'; collection: string; id: string; fields?: Fields; cleared?: string[] }
  | { msg: 'removed'; collection: string; id: string };

/** A document in memory takes so many times its text. */
const bytesOfCharacter = 4;

/** How long (ms) the answer may stay as it was after a reading that failed. */
const retryAfter = 1000;

/** Hears of a difference, with all that the document holds after it and held before it. */
type Observer = (difference: Difference, after: Fields | undefined, before: Fields | undefined) => void;

/**
 * One live query, shared by all who ask the same. Its documents are read once; after that each change is held against
 * the selector. Only a query with a limit is read again, since what moves up into it is not known here.
 */
export class Observed {
  readonly collection: string;
  readonly docs = new Map<string, Fields>();
  /** Fulfilled when `docs` holds the first answer. */
  readonly ready: Promise<void>;
  /** Fulfilled when a query with a limit has been read again after the last change; nothing when it has. */
  reading: Promise<void> | undefined;
  private isNextWaiting = false;
  private readonly observers = new Set<Observer>();
  private readonly matches;
  private readonly limited: boolean;
  private readonly stopWatching: () => void;
  /** The changes since the first answer was asked for, until it is here. */
  private missed: Change[] | undefined = [];
  /** What the first answer takes in memory, about. What changes later is one document for all queries that hold it. */
  private bytes = 0;

  constructor(
    private readonly query: LiveQuery,
    private readonly ended: () => void,
  ) {
    const { collection, selector, options } = query;
    this.collection = collection.name;
    this.matches = matcher(selector);
    this.limited = Boolean(options.limit || options.skip);
    this.stopWatching = watch({
      collection: collection.name,
      key: keyOf(selector),
      changed: (change) => this.changed(change),
    });
    this.ready = outsideTransaction(() => this.load());
    this.ready.catch(() => this.end());
  }

  /** What each of those who observe it has of the bytes that it keeps. */
  get share(): number {
    return this.bytes / Math.max(1, this.observers.size);
  }

  observe(observer: Observer): () => void {
    this.observers.add(observer);
    return () => {
      this.observers.delete(observer);
      if (this.observers.size === 0) this.end();
    };
  }

  private end(): void {
    this.stopWatching();
    this.ended();
  }

  private async load(): Promise<void> {
    const { collection, selector, options } = this.query;
    await mapInPieces(await collection.find(selector, options), (doc) => {
      this.docs.set(doc._id, fieldsOf(doc));
      this.bytes += bytesOfCharacter * toText(doc).length;
    });
    // What changed while the answer was on its way may or may not be in it.
    const { missed = [] } = this;
    this.missed = undefined;
    for (const change of missed) this.changed(change);
  }

  private changed(change: Change): void {
    const { id, after } = change;
    if (this.missed) this.missed.push(change);
    else if (this.limited) this.readAgain();
    else this.hold(id, after && this.matches(after) ? after : undefined);
  }

  /** Notes the document's newest state, or that it no longer belongs here, and tells the difference. */
  private hold(id: string, doc: Doc | undefined, projected = false): void {
    const { collection } = this;
    const before = this.docs.get(id);
    if (!doc) {
      if (this.docs.delete(id)) this.tell({ msg: 'removed', collection, id }, undefined, before);
      return;
    }
    const [shown = doc] = projected ? [doc] : arrange([doc], { fields: this.query.options.fields });
    const fields = fieldsOf(shown);
    this.docs.set(id, fields);
    if (!before) this.tell({ msg: 'added', collection, id, fields }, fields, before);
    else {
      const difference = compare(before, fields);
      if (difference) this.tell({ msg: 'changed', collection, id, ...difference }, fields, before);
    }
  }

  /** A reading that hasn't begun sees all that is stored until then, so there is never more than one waiting. */
  private readAgain(): void {
    if (this.isNextWaiting) return;
    this.isNextWaiting = true;
    this.reading = outsideTransaction(() => this.readAfter(this.reading));
  }

  private async readAfter(last: Promise<void> | undefined): Promise<void> {
    await last;
    this.isNextWaiting = false;
    try {
      const docs = await this.query.collection.find(this.query.selector, this.query.options);
      const ids = new Set(docs.map(({ _id }) => _id));
      for (const id of [...this.docs.keys()]) if (!ids.has(id)) this.hold(id, undefined);
      for (const doc of docs) this.hold(doc._id, doc, true);
    } catch (error) {
      log.error(`A live query on ${this.collection} could not be read again`, error);
      setTimeout(() => this.observers.size > 0 && this.readAgain(), retryAfter).unref();
    }
    if (!this.isNextWaiting) this.reading = undefined;
  }

  private tell(...news: Parameters<Observer>): void {
    for (const observer of this.observers) observer(...news);
  }
}

const observed = new Map<string, Observed>();

/** The shared live query. Whoever takes it observes it, and lets go when it is no longer needed. */
export function observedQuery(query: LiveQuery): Observed {
  const name = `${query.collection.name} ${toText([query.selector, query.options])}`;
  const known = observed.get(name);
  if (known) return known;
  const fresh = new Observed(query, () => {
    if (observed.get(name) === fresh) observed.delete(name);
  });
  observed.set(name, fresh);
  return fresh;
}

interface Key {
  field: string;
  values: readonly string[];
}

/** Values of which every matching document holds one, by which a change finds its watchers. */
export function keyOf(selector: object): Key | undefined {
  const rank = ({ field, values }: Key) => values.length - (field === '_id' ? 0.5 : 0);
  return keysIn(selector).sort((one, other) => rank(one) - rank(other))[0];
}

const keysIn = (selector: object): Key[] =>
  Object.entries(selector).flatMap(([field, condition]) => {
    if (field === '$and' && Array.isArray(condition)) return condition.flatMap(keysIn);
    const values = isPlain(condition) ? condition.$in : [condition];
    return !/[.$]/.test(field) && Array.isArray(values) && values.every(isText) ? { field, values } : [];
  });

const isText = (value: unknown): value is string => typeof value === 'string';

/** What has to be sent so that `before` becomes `after`, or nothing. */
export function compare(before: Fields, after: Fields): { fields?: Fields; cleared?: string[] } | undefined {
  const changed = Object.entries(after).filter(([name, value]) => !isDeepStrictEqual(value, before[name]));
  const cleared = Object.keys(before).filter((name) => !(name in after));
  if (changed.length === 0 && cleared.length === 0) return undefined;
  return {
    ...(changed.length > 0 && { fields: Object.fromEntries(changed) }),
    ...(cleared.length > 0 && { cleared }),
  };
}

function fieldsOf({ _id, ...fields }: Doc): Fields {
  return fields;
}
