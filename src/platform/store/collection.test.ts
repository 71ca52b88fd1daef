/*
 * Runs one collection, `counters`, against an opened database and checks what must hold when
 * writes overlap, fail or grow too large. The tests share that collection, so they mark their
 * documents with a `name` of their own and select by it, or go by `_id`. Overlap comes from
 * starting many calls without awaiting them one by one. Some tests go below the collection, to the
 * pool, raw SQL or `readDocuments`, to see which queries ran or to break a connection.
 */
import type { Duplex } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { useStore } from '../../../test/store';
import { newId } from '../ids';
import { collection } from './collection.server';
import { openedDatabase, query, readDocuments, transaction } from './database.server';
import type { Doc } from './documents';
import { tidyUp } from './housekeeping.server';

interface Counter extends Doc {
  name: string;
  count?: number;
  created?: Date;
  teams?: string[];
  note?: string;
}

/**
 * `name` and `created` get plain indexes and `teams` one by element. `count` and `note` stay
 * unindexed, so a long `note` meets only the limit on the whole document.
 */
const counters = collection<Counter>('counters', { index: ['name', 'created'], lists: ['teams'] });
useStore({ inside: true });

test('two writers of one document never lose a change', async () => {
  const _id = await counters.insert({ name: 'writers', count: 0 });
  // Each update locks the row before reading it, so it starts from the count the one before has
  // stored.
  await Promise.all(Array.from({ length: 50 }, () => counters.updateOne({ _id }, { $inc: { count: 1 } })));
  expect((await counters.get(_id))?.count).toBe(50);
});

test('many documents change at once, each in its own way, and no change is lost', async () => {
  await counters.insertMany([1, 2, 3].map((count) => ({ name: 'doubled', count })));
  // The document with 1 gets an empty modifier and stays; three rounds take 2 to 4, 8, 16 and 3 to
  // 6, 12, 24.
  const double = () =>
    counters.updateMany({ name: 'doubled' }, ({ count = 0 }) => (count > 1 ? { $set: { count: 2 * count } } : {}));
  // Counts the documents found, not those altered: the one left at 1 is included.
  expect(await Promise.all([double(), double(), double()])).toEqual([3, 3, 3]);
  expect((await counters.find({ name: 'doubled' })).map(({ count }) => count)).toEqual([1, 16, 24]);
});

test.each([
  ['of any date', { $ne: null }],
  ['up to now', { $ne: null, $lte: new Date() }],
  ['after a date', { $gt: new Date(0) }],
])('the latest documents %s are found without reading all the others', async (_, created) => {
  const days = Array.from({ length: 30 }, (_, day) => new Date(Date.UTC(2026, 0, day + 1)));
  // The last document has no `created` and must not come up among the latest.
  await counters.insertMany([...days, undefined].map((date) => ({ name: 'dated', ...(date && { created: date }) })));
  // Outside a transaction queries go to the pool itself, so the spy sees what `find` asks; the
  // inserts used a client of their own.
  const asked = vi.spyOn(openedDatabase().pool, 'query');
  const latest = await counters.find({ name: 'dated', created }, { sort: { created: -1 }, limit: 2 });
  const answers = await Promise.all(asked.mock.results.map(({ value }) => value));
  asked.mockRestore();
  expect(latest.map((counter) => counter.created)).toEqual([days[29], days[28]]);
  // One query with two rows: had `find` fallen back to reading in parts, there would be further
  // answers or more rows.
  expect(answers.map(({ rows }) => rows.length)).toEqual([2]);
  // The next case stores the same dates under this name, and a later test expects to count none.
  await counters.remove({ name: 'dated' });
});

test('insert-or-update of one key by many at once leaves one document', async () => {
  // The advisory lock on name and selector lets one call store a count of 1; the other 19 find
  // that document and add to it.
  await Promise.all(Array.from({ length: 20 }, () => counters.upsert({ name: 'key' }, { $inc: { count: 1 } })));
  expect(await counters.find({ name: 'key' })).toMatchObject([{ count: 20 }]);
});

test('of many callers who take a free document at once, each gets another one', async () => {
  await counters.insertMany(Array.from({ length: 12 }, () => ({ name: 'free' })));
  const taken = await Promise.all(
    Array.from({ length: 15 }, () => counters.updateOne({ name: 'free' }, { $set: { name: 'taken' } })),
  );
  // Twelve calls return 1, and the three that find nothing left return 0.
  expect(taken.reduce((sum, count) => sum + count)).toBe(12);
  expect(await counters.count({ name: 'taken' })).toBe(12);
});

test('a document that an insert-or-update stores is found by the same selector', async () => {
  // The conditions that name one value, also inside `$and`, `$eq` or a dotted path, become fields
  // of the new document; `$ne` names none.
  const selector = { $and: [{ name: 'named' }], 'place.row': 3, teams: { $ne: 'a' }, count: { $eq: 1 } };
  const { id } = await counters.upsert(selector, { $setOnInsert: { 'place.seat': 4 }, $set: { teams: [] } });
  expect(await counters.get(id)).toEqual({ _id: id, name: 'named', place: { row: 3, seat: 4 }, count: 1, teams: [] });
  // Raises `count` to 2, after which this selector no longer matches the document.
  expect(await counters.upsert(selector, { $inc: { count: 1 } })).toEqual({ id, inserted: false });
});

test('a transaction that fails stores nothing', async () => {
  await expect(
    transaction(async () => {
      // Joins the surrounding transaction, so the error below takes it back too.
      await counters.insert({ name: 'undone' });
      throw new Error('stop');
    }),
  ).rejects.toThrow('stop');
  expect(await counters.find({ name: 'undone' })).toEqual([]);
});

test('a write that still runs when its transaction has failed stores nothing either', async () => {
  let late: Promise<unknown> | undefined;
  const failing = transaction(async () => {
    late = new Promise((resolve) => setTimeout(resolve, 50)).then(() => counters.insert({ name: 'late' }));
    // `Promise.all` rejects at once, so the rollback comes while `late` still sleeps. Listing
    // `late` here also keeps its rejection from going unhandled.
    await Promise.all([late, Promise.reject(new Error('stop'))]);
  });
  await expect(failing).rejects.toThrow('stop');
  // It still carries the failed transaction, and `current` throws. Were that one merely taken as
  // closed, the insert would run in a new transaction and be stored.
  await expect(late).rejects.toThrow();
  expect(await counters.find({ name: 'late' })).toEqual([]);
});

test('a connection that breaks in a transaction leaves the database to the others', async () => {
  const client = await openedDatabase().pool.connect();
  const _id = newId();
  await client.query('begin');
  await client.query('insert into counters (_id, doc) values ($1, $2)', [_id, { _id, name: 'cut off' }]);
  client.on('error', () => {});
  (client as unknown as { connection: { stream: Duplex } }).connection.stream.destroy();
  // Released with an error, the client is dropped by the pool and not handed out again.
  client.release(new Error('broken'));
  expect(await counters.get(_id)).toBeUndefined();
});

test('a slow query keeps neither the process busy nor, on a PostgreSQL server, other readers waiting', async () => {
  const _id = await counters.insert({ name: 'quick' });
  let done = false;
  const slow = query('select count(*) from generate_series(1, 4000000)').then(() => {
    done = true;
  });
  // On a server a read over another connection must finish first; otherwise it is enough that a
  // timer fires while the query runs.
  if (process.env.TEST_DATABASE_URL) await counters.get(_id);
  else await new Promise((resolve) => setTimeout(resolve, 20));
  expect(done).toBe(false);
  await slow;
});

test('text that the database can’t hold is kept as far as it can', async () => {
  const _id = await counters.insert({ name: 'a\0b\ud800c' });
  expect((await counters.get(_id))?.name).toBe('a\ufffdb\ufffdc');
  expect(await counters.get('a\0')).toBeUndefined();
});

test('a text that is too long to be stored or found is refused with a code', async () => {
  // Random text, because a repeated one could be compressed until it fits the index.
  const random = Array.from({ length: 1000 }, () => newId()).join('');
  await expect(counters.insert({ name: random })).rejects.toMatchObject({ error: 413 });
  const _id = await counters.insert({ name: 'long', note: 'x'.repeat(1_000_000) });
  // The note alone fits, but with 100,000 characters more the document exceeds 1,048,576, and
  // `toStored` refuses it before any SQL runs.
  await expect(counters.updateOne({ _id }, { $set: { teams: ['x'.repeat(100_000)] } })).rejects.toMatchObject({
    error: 413,
  });
});

test('a query for more documents than memory has room for is refused, and others are answered', async () => {
  // With its quotes each text counts 1,000,002 characters, so the 200th passes the 200,000,000
  // that all readers share.
  const many = 'select to_jsonb(repeat($1, 1000000)) as doc from generate_series(1, 210)';
  await expect(readDocuments(many, ['x'], (rows) => rows.length)).rejects.toMatchObject({ error: 413 });
  // Three characters are far below what a single question may read at any time. The value arrives
  // as JSON text, quotes included.
  expect(await readDocuments('select to_jsonb($1::text) as doc', ['x'], (rows) => rows)).toEqual([{ doc: '"x"' }]);
});

test.each([
  ['that is none', 'none'],
  ['from before the database counts', '-005000-01-01T00:00:00Z'],
])('a date %s is refused, not stored as another', async (_, written) => {
  const created = new Date(written);
  // An invalid date is written as null and the early one as a negative number of 15 digits;
  // `toStored` rejects both patterns.
  await expect(counters.insert({ name: 'dated', created })).rejects.toThrow('date');
  expect(await counters.count({ name: 'dated' })).toBe(0);
});

test.skipIf(process.env.TEST_DATABASE_URL)('the embedded database frees the room of changed documents', async () => {
  const wasted = async () =>
    (
      await query<{ rows: number }>(
        "select n_dead_tup::int as rows from pg_stat_user_tables where relname = 'counters'",
      )
    )[0]?.rows;
  await counters.insertMany(Array.from({ length: 1000 }, () => ({ name: 'many' })));
  await counters.updateMany({ name: 'many' }, { $inc: { count: 1 } });
  // Each update leaves the old row version behind, about 1000 here, and the statistics show them
  // only after a delay.
  await vi.waitFor(async () => expect(await wasted()).toBeGreaterThan(900));
  await tidyUp(openedDatabase().pool);
  expect(await wasted()).toBe(0);
});

test('documents that were read don’t stay in memory', async () => {
  const _id = await counters.insert({ name: 'noted', note: 'long '.repeat(200_000) });
  const memoryAfterReads = async (reads: number) => {
    for (let read = 0; read < reads; read++) await counters.get(_id);
    return process.memoryUsage().rss;
  };
  // The first 50 reads let memory settle, so that only growth after them is measured.
  const before = await memoryAfterReads(50);
  // 300 MB pass by.
  expect((await memoryAfterReads(300)) - before).toBeLessThan(100_000_000);
});
