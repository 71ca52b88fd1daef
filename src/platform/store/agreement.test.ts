/*
 * Puts the same selectors, arrangements and modifiers to a collection in the database and to mingo
 * on plain objects, and compares the answers. One list of values gives both the fields of the
 * stored documents and the operands of many selectors. `things` is filled once, before the tests,
 * and must stay as it is, because the expected lists are worked out from `documents` again;
 * modifiers therefore work on `changedThings`. What is expected goes through `toText` and
 * `fromText`, so that both sides carry whatever the text form changes.
 */
import { isDeepStrictEqual } from 'node:util';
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

const things = collection<Anything>('things', { index: ['one', 'day'], lists: ['many'] });
const changedThings = collection<Anything>('changedthings');
useStore();

/**
 * The last lies one millisecond before 1970, so its number is negative; the second has a fraction
 * of a second.
 */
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
  // Picked by arithmetic and not by chance, so that the documents are the same in each run: of the
  // 35 values, index 2, Infinity, gets (2 * 7 + 3) % 35 = 17, which is `false`.
  const other = values[(index * 7 + 3) % values.length];
  const day = [undefined, null, ...dates][index % 5];
  return [
    { _id: `a${index}`, one: value, many: value, free: value, day },
    { _id: `b${index}`, one: other, free: value, day },
    { _id: `c${index}`, many: other, free: value },
  ];
});

const fields = ['one', 'many', 'free'];
/** A key with a dollar sign can be stored, but reads as an operator in a question. */
const askable = (value: unknown) => !JSON.stringify(value)?.includes('$');

const single: Selector<Anything>[] = [
  {},
  { _id: 'a3' },
  { _id: undefined },
  { _id: { $regex: '^a1' } },
  ...[/^a1/, { $in: [/^a1/, 'b2'] }].map((_id) => ({ _id }) as Selector<Doc>),
  { _id: { $in: ['a1', 'b2', 'nobody'] } },
  { _id: { $ne: 'a1' } },
  ...fields.flatMap((field): Selector<Anything>[] => [
    ...values.filter(askable).flatMap((value) => [{ [field]: value }, { [field]: { $ne: value } }]),
    ...['$gt', '$gte', '$lt', '$lte'].flatMap((operator) =>
      [0, 1.5, 'a', 'B', ...dates, Infinity, Number.NaN, null].map((value) => ({ [field]: { [operator]: value } })),
    ),
    ...[['a', 'b'], ['a', null], [1, true], [1, dates[0]], [], [null], [/^A/i, 1], ['\0', '\ud800']].flatMap((list) => [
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
    { [`${field}.a`]: { $in: ['a', 'x'] } },
    { [`${field}.b`]: { $nin: ['a', 'x'] } },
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

/** Any two of them together, in an order that is the same each time. */
const combined = single.flatMap((first, index): Selector<Anything>[] => {
  // There are 430 single selectors, and 101 shares no factor with 430, so each of them comes
  // second exactly once: index 5 gets (505 + 17) % 430 = 92. A changed list may lose this.
  const second = single[(index * 101 + 17) % single.length] ?? {};
  return [{ $and: [first, second] }, { $or: [first, second] }, { $or: [{ $and: [second, { free: 'a' }] }, first] }];
});
const selectors = [...single, ...combined];

/**
 * Keeps the order of the list, so that comparing ids also compares the order in which documents
 * are found without a sort.
 */
const order = <T extends Doc>(docs: T[]) => docs.map(({ _id }) => _id);

beforeAll(() => things.insertMany(documents));

test('every selector finds the same documents in the database as among documents in memory', async () => {
  const stored = documents.map((doc) => fromText(toText(doc)) as Anything);
  // Collected instead of failing at the first, so that one run shows each selector that differs,
  // with both answers.
  const differing: unknown[] = [];
  for (const selector of selectors) {
    const query = new Query(selector);
    const expected = order(stored.filter((doc) => query.test(doc)));
    const [found, few, count] = await Promise.all([
      things.find(selector),
      things.find(selector, { skip: 1, limit: 2 }),
      things.count(selector),
    ]);
    const answer = { found: order(found), few: order(few), count };
    // Skipping 1 and taking 2 leaves the places 1 and 2 of the full list; the count ignores both
    // options.
    const right = { found: expected, few: expected.slice(1, 3), count: expected.length };
    if (!isDeepStrictEqual(answer, right)) differing.push({ selector, answer, right });
  }
  // Guards against a list that has shrunk unnoticed and would pass with little compared: 430
  // single ones and three combinations of each make 1720.
  expect(selectors.length).toBeGreaterThan(1000);
  expect(differing).toEqual([]);
});

const arrangements: FindOptions<Anything>[] = [
  { sort: { one: 1 } },
  { sort: { one: -1 } },
  { sort: { free: 1, one: -1 } },
  { sort: { many: 1 }, limit: 7 },
  { sort: { one: -1 }, skip: 5, limit: 4 },
  { sort: { day: 1 } },
  { sort: { day: -1 }, limit: 5 },
  { sort: { day: 1 }, skip: 15, limit: 30 },
  { sort: { day: -1, one: 1 }, limit: 5 },
  { skip: 3, limit: 2 },
  { limit: 1 },
  { fields: { one: 1 } },
  { fields: { one: 0, free: 0 } },
  { fields: { 'free.a': 1 } },
  { fields: { 'free.a': 0 } },
];

/**
 * Several ask for `day`, which is also sorted by. Between `dates[2]` and `dates[1]`, both
 * excluded, only documents with `dates[0]` remain.
 */
const arranged: Selector<Anything>[] = [
  {},
  { one: { $in: ['a', 1, true] } },
  { free: { $ne: 'b' } },
  { day: { $ne: null, $lte: dates[0] } },
  { day: { $gt: dates[2], $lt: dates[1] } },
  { day: null },
  { one: { $ne: null } },
  { one: { $gte: dates[0] }, day: { $ne: null } },
];

test.each(arrangements)('arranged by %j the database gives the same list as documents in memory', async (options) => {
  const { fields: shown, sort, skip = 0, limit } = options;
  for (const selector of arranged) {
    const stored = documents.map((doc) => fromText(toText(doc)) as Anything);
    const cursor = new Query(selector).find<Anything>(stored, shown as object | undefined);
    if (sort) cursor.sort(sort as Record<string, 1 | -1>);
    // Without a limit the end is undefined and the list goes on to its last document; skip 5 with
    // limit 4 gives `slice(5, 9)`.
    const expected = cursor.all().slice(skip, limit && skip + limit);
    // Compares whole documents in order, so ties count too: `b0` and `b5` both have -Infinity in
    // `one` and must come in the same order on both sides.
    expect(await things.find(selector, options)).toEqual(expected);
  }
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

test.each(modifiers)('%j changes a document in the database in the same way as one in memory', async (modifier) => {
  const changed = changedThings;
  // The two starts take different ways through a modifier: `$min` with 1 lowers 5 but leaves -0.5,
  // and `$addToSet` finds 'a' in the first list but adds it to the empty one.
  const starts: Anything[] = [
    { _id: 'full', one: 'a', counted: 5, listed: ['a', 1, 'a', 3], free: { a: 1, b: 2 } },
    { _id: 'dates', one: dates[0], counted: -0.5, listed: [], free: {} },
  ];
  for (const start of starts) {
    // Clears whatever an earlier modifier left under the same `_id`, before the insert.
    await changed.remove({ _id: start._id });
    await changed.insert(start);
    // `update` changes the object it is given, so it gets a copy.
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
])('the store refuses %s, and names it', async (name, attempt) => {
  // The attempt runs inside an async function, so that a refusal thrown at once becomes a
  // rejection like a later one. The name must be part of the message.
  await expect(async () => attempt()).rejects.toThrow(name);
});
