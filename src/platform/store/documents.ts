// Each from its own part of the library: the whole of it would be a tenth of what a page loads.
import { Context } from 'mingo/core';
import { $filter } from 'mingo/operators/expression/array';
import { $eq as $isEqual } from 'mingo/operators/expression/comparison';
import { $setIntersection } from 'mingo/operators/expression/set';
import * as library from 'mingo/operators/query';
import { Query } from 'mingo/query';
import { update } from 'mingo/updater';
import { MingoError, resolve } from 'mingo/util';
import { Failure } from '../failure';

/** Every stored document has a text id that never changes. */
export interface Doc {
  readonly _id: string;
}

type Path = `${string}.${string}`;
type Element<V> = V extends readonly (infer E)[] ? E : V;
type Value<V> = V | Element<V> | null;

interface Operators<V> {
  $eq?: Value<V>;
  $ne?: Value<V>;
  $gt?: Value<V>;
  $gte?: Value<V>;
  $lt?: Value<V>;
  $lte?: Value<V>;
  $in?: readonly Value<V>[];
  $nin?: readonly Value<V>[];
  $exists?: boolean;
  $not?: Operators<V>;
  $all?: readonly Element<V>[];
  $size?: number;
  $elemMatch?: Record<string, unknown>;
  $regex?: string | RegExp;
  $options?: string;
}

/** Which documents: conditions by field or dotted path, read by the server's store and the client's cache alike. */
export type Selector<T> = { [K in keyof T]?: Value<T[K]> | Operators<T[K]> } & {
  [path: Path]: unknown;
  $and?: readonly Selector<T>[];
  $or?: readonly Selector<T>[];
  $nor?: readonly Selector<T>[];
};

/** What to change in a document. */
export interface Modifier<T> {
  $set?: Partial<T> | Record<Path, unknown>;
  $unset?: { [K in keyof T]?: true | 1 | '' } | Record<Path, true | 1 | ''>;
  $inc?: { [K in keyof T]?: number } | Record<Path, number>;
  $min?: Partial<T> | Record<Path, unknown>;
  $max?: Partial<T> | Record<Path, unknown>;
  $push?: { [K in keyof T]?: Element<T[K]> | { $each: readonly Element<T[K]>[] } } | Record<Path, unknown>;
  $addToSet?: { [K in keyof T]?: Element<T[K]> | { $each: readonly Element<T[K]>[] } } | Record<Path, unknown>;
  $pull?: { [K in keyof T]?: unknown } | Record<Path, unknown>;
  $pullAll?: { [K in keyof T]?: T[K] } | Record<Path, unknown[]>;
  /** Set only when an `upsert` inserts the document. */
  $setOnInsert?: Partial<T> | Record<Path, unknown>;
}

export type Fields<T> = { [K in keyof T]?: 0 | 1 | Common | Those } | Record<string, 0 | 1>;

/** Of a stored list, only what the given one holds too. */
export interface Common {
  $setIntersection: readonly [field: `$${string}`, given: { $literal: readonly unknown[] }];
}

/** Of a stored list of records, only those whose field has this value. */
export interface Those {
  $filter: {
    input: `$${string}`;
    cond: { $eq: readonly [field: `$$this.${string}`, value: { $literal: unknown }] };
  };
}

export type Sort<T> = { [K in keyof T]?: 1 | -1 } | Record<Path, 1 | -1>;

export interface FindOptions<T> {
  /** Only these fields (and `_id`), or all but these. */
  fields?: Fields<T>;
  /** Without it, documents come in the order in which they were stored. */
  sort?: Sort<T>;
  skip?: number;
  limit?: number;
}

/** As the library's own, except that a thousand wanted texts aren't gone through again for each document. */
const $in: typeof library.$in = (path, wanted, options) => {
  if (!Array.isArray(wanted) || !wanted.every((value) => typeof value === 'string')) {
    return library.$in(path, wanted, options);
  }
  const texts = new Set<unknown>(wanted);
  return (doc) => [resolve(doc, path, { unwrapArray: true })].flat().some((value) => texts.has(value));
};

const $nin: typeof library.$nin = (path, unwanted, options) => {
  const isOneOf = $in(path, unwanted, options);
  return (doc) => !isOneOf(doc);
};

const { $eq, $ne, $gt, $gte, $lt, $lte, $exists, $not, $all, $size, $elemMatch, $regex, $and, $or, $nor } = library;
const comparisons = { $eq, $ne, $gt, $gte, $lt, $lte, $in, $nin };
const conditions = { ...comparisons, $exists, $not, $all, $size, $elemMatch, $regex, $and, $or, $nor };
/** The library has it only in a part with 150 files, which each start would read. */
const $literal: typeof $setIntersection = (_, value) => value;
const context = Context.init({ query: conditions, expression: { $literal, $setIntersection, $filter, $eq: $isEqual } });
const modifiers = new Set('$set $unset $inc $min $max $push $addToSet $pull $pullAll $setOnInsert'.split(' '));

/** A test of documents against the selector. An operator that the store doesn't take is refused with its name. */
export function matcher<T extends object>(selector: Selector<T>): (doc: T) => boolean {
  refuseUnknown(selector);
  const condition = new Query(record(selector), { context });
  return (doc) => condition.test(record(doc));
}

/** Sorts, cuts and projects documents that already match. Equal ones keep their order. */
export function arrange<T extends Doc>(docs: T[], { sort, skip = 0, limit, fields }: FindOptions<T>): T[] {
  const sorted = sort && Object.keys(sort).length > 0 ? inOrder(docs, sort) : docs;
  const few = skip || limit ? sorted.slice(skip, limit ? skip + limit : undefined) : sorted;
  if (!fields) return few;
  // To leave out a part of a value, the library takes it out of the document itself, which others may share.
  const cutsInside = Object.entries(fields).some(([path, shown]) => !shown && path.includes('.'));
  return sensible(() => everything.find<T>(cutsInside ? structuredClone(few) : few, fields as object).all());
}

/** What contradicts itself, such as a field that is both added to and replaced, is the mistake of whoever asked for it. */
function sensible<R>(work: () => R): R {
  try {
    return work();
  } catch (error) {
    throw error instanceof MingoError ? new Failure(400, error.message) : error;
  }
}

const everything = new Query({}, { context });

function inOrder<T extends Doc>(docs: T[], sort: Sort<T>): T[] {
  return (
    byDate(docs, sort) ??
    everything
      .find<T>(docs)
      .sort({ ...sort })
      .all()
  );
}

/** Most is sorted by one date, which takes a tenth of the library's time here. `undefined` if there are other values. */
function byDate<T extends Doc>(docs: T[], sort: Sort<T>): T[] | undefined {
  const [[field = '', direction = 1] = [], another] = Object.entries(sort);
  if (another || field.includes('.')) return undefined;
  const dated = docs.map((doc) => ({ doc, time: timeOf(record(doc)[field]) }));
  if (dated.some(({ time }) => Number.isNaN(time))) return undefined;
  return dated.sort((a, b) => direction * (a.time - b.time) || 0).map(({ doc }) => doc);
}

function timeOf(value: unknown): number {
  if (value instanceof Date) return value.getTime();
  return value === undefined || value === null ? Number.NEGATIVE_INFINITY : Number.NaN;
}

/** The values that a selector names outright: what a document has to hold from the start to be found by it. */
export function namedValues(selector: object): [path: string, value: unknown][] {
  return Object.entries(selector).flatMap(([path, condition]): [string, unknown][] => {
    if (path === '$and' && Array.isArray(condition)) return condition.flatMap(namedValues);
    if (path.startsWith('$') || condition instanceof RegExp) return [];
    if (!isPlain(condition) || !Object.keys(condition).some((key) => key.startsWith('$'))) return [[path, condition]];
    return '$eq' in condition ? [[path, condition.$eq]] : [];
  });
}

/** Applies the modifier to the document in place and tells whether anything changed. */
export function modify<T extends Doc>(doc: T, modifier: Modifier<T>): boolean {
  for (const [operator, changes] of Object.entries(modifier)) {
    if (!modifiers.has(operator)) throw new Failure(400, `The store takes no ${operator}`);
    for (const path of Object.keys(changes)) {
      if (path === '_id') throw new Failure(400, 'The _id of a document never changes');
      if (path.split('.').includes('__proto__')) throw new Failure(400, `The store takes no field ${path}`);
    }
  }
  refuseUnknown(modifier.$pull);
  const { $setOnInsert, ...changes } = modifier;
  if (Object.keys(changes).length === 0) return false;
  const changed = sensible(() => update(record(doc), changes as Changes));
  for (const path of changed) refuseGaps(doc, path);
  return changed.length > 0;
}

/** A value set far behind the end of a list would fill it up with nothing, perhaps a thousand million times. */
function refuseGaps(doc: object, path: string): void {
  let value: unknown = doc;
  for (const name of path.split('.')) {
    if (Array.isArray(value) && Object.keys(value).length < value.length) {
      throw new Failure(400, `The store takes no list with gaps, as ${path} would make`);
    }
    value = typeof value === 'object' && value !== null ? record(value)[name] : undefined;
  }
}

type Changes = Parameters<typeof update>[1];

/** The library reads any object by its keys, which an interface type doesn't promise. */
const record = (value: object) => value as Record<string, unknown>;

function refuseUnknown(selector: unknown): void {
  if (Array.isArray(selector)) for (const part of selector) refuseUnknown(part);
  else if (isPlain(selector)) {
    for (const [key, value] of Object.entries(selector)) {
      if (key.startsWith('$') && key !== '$options' && !Object.hasOwn(conditions, key)) {
        throw new Failure(400, `The store takes no ${key}`);
      }
      refuseUnknown(value);
    }
  }
}

export function isPlain(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}
