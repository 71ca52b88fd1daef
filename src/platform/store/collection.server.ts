import { isDeepStrictEqual } from 'node:util';
import { Failure } from '../failure';
import { newId } from '../ids';
import { mapInPieces } from '../pieces.server';
import { sum } from '../statistics';
import { fromText, isStorable, storableText, toText } from '../values';
import type { Change } from './changes.server';
import { changed, isDuplicate, isTooLong, query, readDocuments, readOn, transaction } from './database.server';
import {
  arrange,
  type Doc,
  type FindOptions,
  isPlain,
  type Modifier,
  matcher,
  modify,
  namedValues,
  type Selector,
} from './documents';
import type { LiveQuery } from './live.server';
import { isList, isOther, Narrowing } from './narrowing.server';
import { noteRead } from './reads.server';
import { countStored } from './room.server';

/** What to change: the same in every document, or in each what it holds decides on. */
type Modifying<T> = Modifier<T> | ((doc: T) => Modifier<T>);

/** A document on its way in: without `_id` it gets a new one. */
export type NewDoc<T extends Doc> = Omit<T, '_id'> & { _id?: string };

interface CollectionOptions {
  /** Fields that selectors often look for: their conditions are answered from an index. */
  index?: readonly string[];
  /** The same for fields that hold a list, found by each of its elements. */
  lists?: readonly string[];
  /** Indexed fields that SQL of our own looks for together, the exact one first. */
  together?: readonly (readonly string[])[];
}

interface Row {
  _id: string;
  doc: string;
}

/** What is read at a time of a long list. Of the first documents nobody knows yet how long they are. */
const part = { first: 100, characters: 300_000, documents: 2000 };

interface Reading {
  /** Keeps others from changing the documents until the current transaction ends. */
  lock?: boolean;
  limit?: number | undefined;
}

/**
 * The documents of one kind, in the order in which they were stored. Reads and writes join the current transaction.
 * What a method returns or takes is a copy: changing it changes nothing in the store.
 */
export class Collection<T extends Doc> {
  private readonly indexes;
  private readonly together;

  constructor(
    readonly name: string,
    { index = [], lists = [], together = [] }: CollectionOptions = {},
  ) {
    this.indexes = { index, lists };
    this.together = together;
  }

  async get(id: string, options: Pick<FindOptions<T>, 'fields'> = {}): Promise<T | undefined> {
    noteRead({ collection: this, selector: { _id: id } as Selector<T> });
    if (!isStorable(id)) return undefined;
    const [row] = await query<Row>(`select doc from "${this.name}" where _id = $1`, [id]);
    return row && arrange([fromText(row.doc) as T], options)[0];
  }

  /** The document, which nobody else changes until the current transaction ends. */
  async getLocked(id: string): Promise<T | undefined> {
    return (await this.matching({ _id: id } as Selector<T>, { lock: true }))[0];
  }

  async find(selector: Selector<T> = {}, options: FindOptions<T> = {}): Promise<T[]> {
    noteRead({ collection: this, selector });
    return arrange((await this.first(selector, options)) ?? (await this.matching(selector)), options);
  }

  async findOne(selector: Selector<T> = {}, options: Omit<FindOptions<T>, 'limit'> = {}): Promise<T | undefined> {
    return (await this.find(selector, { ...options, limit: 1 }))[0];
  }

  /** The same question as `find`, to be answered again with every change: what publications are made of. */
  live(selector: Selector<T> = {}, options: FindOptions<T> = {}): LiveQuery {
    return { collection: this as unknown as LiveQuery['collection'], selector, options };
  }

  async count(selector: Selector<T> = {}): Promise<number> {
    noteRead({ collection: this, selector });
    const { where, values, exact } = new Narrowing(this.indexes, selector);
    if (!exact) return (await this.matching(selector)).length;
    const [row] = await query<{ count: number }>(
      `select count(*)::int as count from "${this.name}" where ${where}`,
      values,
    );
    return row?.count ?? 0;
  }

  /** Stores a new document and returns its id. */
  async insert(doc: NewDoc<T>): Promise<string> {
    const [id] = await this.insertMany([doc]);
    return id as string;
  }

  async insertMany(docs: readonly NewDoc<T>[]): Promise<string[]> {
    if (docs.length === 0) return [];
    const rows = docs.map((doc) => {
      const _id = doc._id ?? newId();
      return { _id, text: toStored({ ...doc, _id }) };
    });
    const ids = rows.map(({ _id }) => _id);
    countStored({ records: rows.length, texts: sum(rows.map(({ text }) => text.length)) });
    await transaction(async () => {
      await query(
        `insert into "${this.name}" (_id, doc)
         select _id, doc from unnest($1::text[], $2::jsonb[]) with ordinality as new (_id, doc, place) order by place`,
        [ids, rows.map(({ text }) => text)],
      ).catch(refuse);
      changed(rows.map(({ _id, text }) => ({ collection: this.name, id: _id, after: fromText(text) as T })));
    });
    return ids;
  }

  /** Changes the first matching document and tells how many it found, 0 or 1. */
  updateOne(selector: Selector<T>, modifier: Modifier<T>): Promise<number> {
    return this.update(selector, modifier, 1);
  }

  /** Changes every matching document, all in the same way or each in its own, and tells how many there are. */
  updateMany(selector: Selector<T>, modifier: Modifying<T>): Promise<number> {
    return this.update(selector, modifier);
  }

  /**
   * Changes the first matching document, or stores a new one made of the selector's plain values and the modifier.
   * Of two that do so at once with the same selector, one stores and the other changes.
   */
  upsert(selector: Selector<T>, modifier: Modifier<T>): Promise<{ id: string; inserted: boolean }> {
    return transaction(async () => {
      await query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [this.name + toText(selector)]);
      const [found] = await this.matching(selector, { lock: true, limit: 1 });
      if (found) {
        await this.write([found], modifier);
        return { id: found._id, inserted: false };
      }
      const { _id = newId(), ...named } = Object.fromEntries(namedValues(selector));
      const doc = { _id } as T;
      const { $setOnInsert, ...changes } = modifier;
      for (const $set of [named, $setOnInsert]) if ($set) modify(doc, { $set });
      modify(doc, changes);
      return { id: await this.insert(doc), inserted: true };
    });
  }

  /** Removes every matching document and tells how many there were. */
  remove(selector: Selector<T>): Promise<number> {
    return transaction(async () => {
      const docs = await this.matching(selector, { lock: true });
      if (docs.length > 0) {
        await query(`delete from "${this.name}" where _id = any($1::text[])`, [docs.map(({ _id }) => _id)]);
        changed(docs.map((before) => ({ collection: this.name, id: before._id, before })));
      }
      return docs.length;
    });
  }

  private update(selector: Selector<T>, modifier: Modifying<T>, limit?: number): Promise<number> {
    return transaction(async () => {
      const found = (await this.matching(selector, { lock: true, limit })).slice(0, limit);
      await this.write(found, modifier);
      return found.length;
    });
  }

  private async write(found: T[], modifier: Modifying<T>): Promise<void> {
    const texts: string[] = [];
    const changes: Change[] = [];
    let growth = 0;
    for (const doc of found) {
      const old = toText(doc);
      const before = fromText(old) as T;
      if (!modify(doc, typeof modifier === 'function' ? modifier(doc) : modifier)) continue;
      const text = toStored(doc);
      const after = fromText(text) as T;
      if (isDeepStrictEqual(before, after)) continue;
      texts.push(text);
      growth += Math.max(0, text.length - old.length);
      changes.push({ collection: this.name, id: doc._id, before, after });
    }
    if (changes.length === 0) return;
    countStored({ texts: growth });
    await query(
      `update "${this.name}" as old set doc = new.doc
       from unnest($1::text[], $2::jsonb[]) as new (_id, doc) where old._id = new._id`,
      [changes.map(({ id }) => id), texts],
    ).catch(refuse);
    changed(changes);
  }

  /** All that match, in stored order, some at a time: so a long list holds up nobody. */
  async *parts(selector: Selector<T>, limit = Number.POSITIVE_INFINITY): AsyncGenerator<T[]> {
    const matches = matcher(selector);
    const narrowing = new Narrowing(this.indexes, selector);
    const most = narrowing.exact ? limit : Number.POSITIVE_INFINITY;
    const read = (text: string, values: unknown[]) =>
      readDocuments(text, values, async (rows: (Row & { place?: string })[]) => ({
        docs: (await documentsIn<T>(rows)).filter(matches),
        last: rows[part.first - 1]?.place,
        characters: rows.reduce((sum, { doc }) => sum + doc.length, 0),
      }));
    const { where, values } = narrowing;
    const [one, two] = [`$${values.length + 1}`, `$${values.length + 2}`];
    const first = await read(`select doc, place from "${this.name}" where ${where} order by place limit ${one}`, [
      ...values,
      Math.min(most, part.first),
    ]);
    yield first.docs;
    if (!first.last || most === part.first) return;

    const others = await query<Listed>(
      `select _id as id, pg_column_size(doc) as bytes from "${this.name}"
       where ${where} and place > ${one} order by place limit ${two}`,
      [...values, first.last, Number.isFinite(most) ? most - part.first : null],
    );
    let { characters } = first;
    // Stored texts are packed, some to little.
    for (let at = 0, perByte = 1; at < others.length; ) {
      await readOn(characters);
      const next = fitting(others, at, part.characters / perByte);
      at += next.length;
      const found = await read(
        `select doc from unnest($1::text[]) with ordinality as wanted (id, nth) join "${this.name}" on _id = id order by nth`,
        [next.map(({ id }) => id)],
      );
      characters = found.characters;
      perByte = Math.max(1, characters / next.reduce((sum, { bytes }) => sum + bytes, 0));
      yield found.docs;
    }
  }

  /** The same together, or to be changed. With a limit there may still be more than that. */
  private async matching(selector: Selector<T>, { lock = false, limit }: Reading = {}): Promise<T[]> {
    if (!lock) {
      const found: T[] = [];
      for await (const some of this.parts(selector, limit)) for (const doc of some) found.push(doc);
      return found;
    }
    const matches = matcher(selector);
    const narrowing = new Narrowing(this.indexes, selector);
    const cut = limit && narrowing.exact ? ` limit ${narrowing.parameter(limit)}` : '';
    return readDocuments(
      `select doc from "${this.name}" where ${narrowing.where} order by place${cut} for update`,
      narrowing.values,
      async (rows: Row[]) => (await documentsIn<T>(rows)).filter(matches),
    );
  }

  /** Those that a limit leaves, where SQL can tell: in stored order, or by an indexed field that holds nothing but dates. */
  private async first(selector: Selector<T>, { sort, skip = 0, limit }: FindOptions<T>): Promise<T[] | undefined> {
    // Many are better read in parts, and then sorted.
    if (!limit || skip + limit > part.first) return undefined;
    const [[field, direction] = [], another] = Object.entries(sort ?? {});
    if (!field) return this.matching(selector, { limit: skip + limit });
    const narrowing = new Narrowing(this.indexes, selector);
    if (!narrowing.exactBesideLists || another || !this.indexes.index.includes(field)) return undefined;
    const unsure = [isOther(`"${field}"`), ...[...narrowing.listed].map(isList)];
    return readDocuments(
      `select doc, coalesce(${unsure.join(' or ')}, false) as other from "${this.name}" where ${narrowing.where}
       order by other desc, nullif("${field}", 'null') ${direction === 1 ? 'nulls first' : 'desc nulls last'}, place
       limit ${narrowing.parameter(skip + limit)}`,
      narrowing.values,
      (rows: (Row & { other: boolean })[]) => (rows[0]?.other ? undefined : documentsIn<T>(rows)),
    );
  }

  /** The table with its columns and indexes, made or brought up to date when the program starts. */
  schema(): string {
    const columns = [...new Set([...this.indexes.index, ...this.indexes.lists])];
    return [
      `create table if not exists "${this.name}" (
         _id text primary key, place bigint generated always as identity, doc jsonb not null)`,
      ...columns.map(
        (field) =>
          `alter table "${this.name}" add column if not exists "${field}" jsonb generated always as (doc -> '${field}') stored`,
      ),
      ...this.indexes.index.map(
        (field) => `create index if not exists "${this.name}_${field}" on "${this.name}" ("${field}")`,
      ),
      ...this.indexes.lists.map(
        (field) =>
          `create index if not exists "${this.name}_${field}" on "${this.name}" using gin ("${field}" jsonb_path_ops) with (fastupdate = off)`,
      ),
      ...this.together.map(
        (fields) =>
          `create index if not exists "${[this.name, ...fields].join('_')}" on "${this.name}" (${fields.map((field) => `"${field}"`).join(', ')})`,
      ),
    ].join(';\n');
  }
}

interface Listed {
  id: string;
  bytes: number;
}

/** As many as have room, and one in any case. */
function fitting(listed: readonly Listed[], from: number, room: number): Listed[] {
  let to = from;
  let held = 0;
  do held += listed[to++]?.bytes ?? 0;
  while (to < listed.length && to - from < part.documents && held + (listed[to]?.bytes ?? 0) <= room);
  return listed.slice(from, to);
}

const documentsIn = <T extends Doc>(rows: readonly Row[]): Promise<T[]> =>
  mapInPieces(rows, ({ doc }) => fromText(doc) as T);

const collections = new Map<string, Collection<never>>();

/** Declares a collection. The store makes its table when it opens. */
export function collection<T extends Doc>(name: string, options?: CollectionOptions): Collection<T> {
  if (collections.has(name)) throw new Error(`The collection ${name} is declared twice`);
  const declared = new Collection<T>(name, options);
  collections.set(name, declared as unknown as Collection<never>);
  return declared;
}

export async function prepareCollections(): Promise<void> {
  for (const declared of collections.values()) await query(declared.schema());
}

/** Gives what is wrong with a document a code. */
function refuse(error: unknown): never {
  if (isDuplicate(error)) throw new Failure(409, 'A document with this id exists already');
  if (isTooLong(error)) throw new Failure(413, 'A text is too long for the field that documents are found by');
  throw error;
}

/** Characters of a document. Whoever reads or changes one has all of it in memory, often many times. */
const longestDocument = 1024 * 1024;

function toStored(doc: object): string {
  const text = toText(doc);
  if (text.length > longestDocument) throw new Failure(413, 'The store takes no document of more than a megabyte');
  if (/\{"\$date":(null|-\d{15,})\}/.test(text)) {
    throw new Failure(400, 'The store takes no date that is none, or that the database has no name for');
  }
  return /\\u(0000|d[89a-f])/i.test(text) ? toText(withoutBrokenText(doc)) : text;
}

function withoutBrokenText(value: unknown): unknown {
  if (typeof value === 'string') return storableText(value);
  if (Array.isArray(value)) return value.map(withoutBrokenText);
  if (!isPlain(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, inner]) => [withoutBrokenText(key), withoutBrokenText(inner)]),
  );
}
