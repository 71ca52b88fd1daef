import { Query } from 'mingo';
import { update } from 'mingo/updater';
import { beforeAll, expect, test } from 'vitest';
import { useStore } from '../../../test/store';
import { fromText, toText } from '../values';
import { collection } from './collection.server';
import type { Doc, FindOptions, Modifier, Selector } from './documents';

/**
 * The store answers as the query library does alone, whether a field is indexed, indexed by the elements of its lists, or
 * not at all.
 */

type Anything = Doc & Record<string, unknown>;

const things = collection<Anything>('things', { index: ['one'], lists: ['many'] });
const changedThings = collection<Anything>('changedthings');
useStore();

const dates = [new Date('2026-03-08T07:00:00Z'), new Date('2026-11-01T06:00:00.001Z'), new Date(-1)];
const plain = [
  null,
  Number.NaN,
  Infinity,
  -Infinity,
  0,
  -1,
  1,
  1.5,
  2,
  10,
  '',
  'a',
  'b',
  'B',
  '1',
  'é',
  true,
  false,
  ...dates,
];
const nested = [{ a: 1, b: 2 }, { a: { b: 'a' } }, { a: [1, 2] }, {}, { $date: 'no date' }];
const lists = [
  [],
  ['a'],
  ['a', 'b'],
  [1, 2, 10],
  [null],
  [dates[0]],
  [['a'], 'b'],
  [{ a: 1 }, { a: 2, b: 'x' }],
  [Number.NaN, 1],
];
const values: unknown[] = [...plain, ...nested, ...lists];

/** Every value in every kind of field, and documents without some of the fields. */
const documents: Anything[] = values.flatMap((value, index) => {
  const other = values[(index * 7 + 3) % values.length];
  return [
    { _id: `a${index}`, one: value, many: value, free: value },
    { _id: `b${index}`, one: other, free: value },
    { _id: `c${index}`, many: other, free: value },
  ];
});

const fields = ['one', 'many', 'free'];
/** A key with a dollar sign can be stored, but reads as an operator in a question. */
const askable = (value: unknown) => !JSON.stringify(value)?.includes('$');

const selectors: Selector<Anything>[] = [
  {},
  { _id: 'a3' },
  { _id: { $in: ['a1', 'b2', 'nobody'] } },
  { _id: { $ne: 'a1' } },
  ...fields.flatMap((field): Selector<Anything>[] => [
    ...values.filter(askable).flatMap((value) => [{ [field]: value }, { [field]: { $ne: value } }]),
    ...['$gt', '$gte', '$lt', '$lte'].flatMap((operator) =>
      [0, 1.5, 'a', 'B', ...dates, Infinity, Number.NaN, null].map((value) => ({ [field]: { [operator]: value } })),
    ),
    ...[['a', 'b'], ['a', null], [1, dates[0]], [], [null]].flatMap((list) => [
      { [field]: { $in: list } },
      { [field]: { $nin: list } },
    ]),
    { [field]: { $gte: dates[0], $lte: dates[1] } },
    { [field]: { $exists: true } },
    { [field]: { $exists: false } },
    { [field]: { $not: { $gt: 1 } } },
    { [field]: { $all: ['a', 'b'] } },
    { [field]: { $size: 2 } },
    { [field]: { $elemMatch: { a: 2 } } },
    { [field]: { $elemMatch: { $gte: 2, $lt: 11 } } },
    { [field]: { $regex: '^A', $options: 'i' } },
    { [`${field}.a`]: 1 },
    { [`${field}.0`]: 'a' },
    { [`${field}.a.b`]: 'a' },
  ]),
  { one: 'a', many: 'b' },
  { $and: [{ one: 'a' }, { many: { $exists: true } }] },
  { $or: [{ one: 'a' }, { many: 'b' }] },
  { $or: [{ one: 'a' }, { free: 'b' }] },
  { $or: [] },
  { one: 'a', $and: [{ $or: [] }] },
  { $or: [{ one: 'a' }, { _id: 'a1' }], many: { $ne: null } },
  { $nor: [{ one: 'a' }, { many: 'b' }] },
];

const order = <T extends Doc>(docs: T[]) => docs.map(({ _id }) => _id);

beforeAll(() => things.insertMany(documents));

test('every selector finds the same documents in the same order', async () => {
  const stored = documents.map((doc) => fromText(toText(doc)) as Anything);
  const differing: unknown[] = [];
  for (const selector of selectors) {
    const query = new Query(selector);
    const expected = order(stored.filter((doc) => query.test(doc)));
    const found = order(await things.find(selector));
    if (found.join() !== expected.join()) differing.push({ selector, found, expected });
    if ((await things.count(selector)) !== expected.length) differing.push({ selector, counts: 'otherwise' });
  }
  expect(selectors.length).toBeGreaterThan(250);
  expect(differing).toEqual([]);
});

const arrangements: FindOptions<Anything>[] = [
  { sort: { one: 1 } },
  { sort: { one: -1 } },
  { sort: { free: 1, one: -1 } },
  { sort: { many: 1 }, limit: 7 },
  { sort: { one: -1 }, skip: 5, limit: 4 },
  { skip: 3, limit: 2 },
  { limit: 1 },
  { fields: { one: 1 } },
  { fields: { one: 0, free: 0 } },
  { fields: { 'free.a': 1 } },
];

test.each(arrangements)('arranged by %j it is the same list', async (options) => {
  const stored = documents.map((doc) => fromText(toText(doc)) as Anything);
  const selector = { free: { $ne: 'b' } };
  const { fields: shown, sort, skip = 0, limit } = options;
  const cursor = new Query(selector).find<Anything>(stored, shown as object | undefined);
  if (sort) cursor.sort(sort as Record<string, 1 | -1>);
  const expected = cursor.all().slice(skip, limit && skip + limit);
  expect(await things.find(selector, options)).toEqual(expected);
});

const modifiers: Modifier<Anything>[] = [
  { $set: { one: 'new', 'free.a': 1 } },
  { $unset: { one: true, 'free.a': true } },
  { $inc: { counted: 2 } },
  { $min: { counted: 1 } },
  { $max: { counted: 9 } },
  { $push: { listed: 'x' } },
  { $push: { listed: { $each: ['x', 'y'] } } },
  { $addToSet: { listed: 'a' } },
  { $pull: { listed: 'a' } },
  { $pull: { listed: { $gte: 2 } } },
  { $pullAll: { listed: ['a', 1] } },
  { $set: { one: null }, $inc: { counted: 1 }, $push: { listed: null } },
];

test.each(modifiers)('%j changes a document in the same way', async (modifier) => {
  const changed = changedThings;
  const starts: Anything[] = [
    { _id: 'full', one: 'a', counted: 5, listed: ['a', 1, 'a', 3], free: { a: 1, b: 2 } },
    { _id: 'dates', one: dates[0], counted: -0.5, listed: [], free: {} },
  ];
  for (const start of starts) {
    await changed.remove({ _id: start._id });
    await changed.insert(start);
    const expected = structuredClone(start);
    update(expected, modifier as Parameters<typeof update>[1]);
    await changed.updateOne({ _id: start._id }, modifier);
    expect(await changed.get(start._id)).toEqual(fromText(toText(expected)));
  }
});

test.each([
  ['$where', () => things.find({ $where: 'true' } as Selector<Anything>)],
  ['$near', () => things.find({ one: { $near: 1 } } as Selector<Anything>)],
  ['$rename', () => things.updateOne({}, { $rename: { one: 'two' } } as Modifier<Anything>)],
  ['_id', () => things.updateOne({}, { $set: { _id: 'other' } })],
  ['many.999999999', () => things.updateOne({ many: { $size: 2 } }, { $set: { 'many.999999999': 1 } })],
])('%s is refused with its name', async (name, attempt) => {
  await expect(async () => attempt()).rejects.toThrow(name);
});
