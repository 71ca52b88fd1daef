/*
 * Checks the rules for direct writes from end to end: a `Link` calls an endpoint over a WebSocket,
 * and the outcome is read from the answer, from the documents that the link holds, or from the
 * store behind them. The shared link subscribes to `wishes` once before the tests, because its
 * documents come only from what the server sends. Where a test needs a document that the insert
 * rule would refuse, it writes to the store directly.
 */
import { when } from 'mobx';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { z } from 'zod';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { newId } from '../ids';
import { collection } from '../store/collection.server';
import type { Doc } from '../store/documents';
import { publications } from './contract.server';
import { directWrites } from './direct-writes.server';
import { Link } from './link.client';

interface Wish extends Doc {
  size: number;
  done?: boolean | null;
  tags?: string[];
}

const wishes = collection<Wish>('wishes');
/**
 * Its rules name only `insert`, so `update` and `remove` fall back to refusing.
 */
const sealed = collection<Wish>('sealedWishes');

const fields = { size: z.number(), done: z.boolean().nullish(), tags: z.array(z.string()).optional() };

const served = useEndpoint({
  methods: [
    directWrites(wishes, {
      fields,
      insert: ({ size }) => size < 10,
      // A wish never shrinks.
      update: { of: ({ size }) => size < 100, to: async (before, after) => before.size <= after.size },
      // A wish whose `done` is missing or `null` can't be removed.
      remove: ({ done }) => done === true,
    }),
    directWrites(sealed, { fields, insert: () => true }),
  ],
  publications: [publications({ wishes: { args: [], may: () => true, run: () => wishes.live() } })],
});
useStore();

const newLink = () =>
  new Link({ url: served.url(), open: (url) => new WebSocket(url) as unknown as globalThis.WebSocket });
let link: Link;
beforeAll(async () => {
  link = newLink();
  await when(() => link.subscribe('wishes').ready);
});
afterAll(() => link.close());

const denied = { error: 403, reason: 'Access denied' };

test('a page writes where the rules allow it, and keeps the id that it chose', async () => {
  const page = link.documents<Wish>('wishes');
  const _id = newId();
  expect(await page.insert({ _id, size: 1 })).toBe(_id);
  expect(page.get(_id)).toEqual({ _id, size: 1 });
  expect(await page.update(_id, { $set: { size: 2, done: null, tags: ['a', 'b'] } })).toBe(1);
  expect(await page.update(_id, { $set: { done: true }, $pull: { tags: 'a' } })).toBe(1);
  expect(page.get(_id)).toEqual({ _id, size: 2, done: true, tags: ['b'] });
  // Awaited one after another: the first call removes, and the other two find no document, which
  // counts as 0 and isn't a failure.
  expect([await page.remove(_id), await page.remove(_id), await page.update(_id, { $set: { size: 5 } })]).toEqual([
    1, 0, 0,
  ]);
  expect(page.ids()).toEqual([]);
});

test('a refused write changes nothing', async () => {
  const page = link.documents<Wish>('wishes');
  await expect(page.insert({ size: 10 })).rejects.toMatchObject(denied);
  const _id = await page.insert({ size: 5 });
  // `of` lets size 5 pass and the change is written; then `to` finds that 5 <= 4 is false, and its
  // failure takes the write back.
  await expect(page.update(_id, { $set: { size: 4 } })).rejects.toMatchObject(denied);
  await expect(page.remove(_id)).rejects.toMatchObject(denied);
  expect(await wishes.find()).toEqual([{ _id, size: 5 }]);

  const other = await link.documents<Wish>('sealedWishes').insert({ size: 1 });
  await expect(link.documents<Wish>('sealedWishes').remove(other)).rejects.toMatchObject(denied);
});

test('of many who change a document at once, each is judged by what the others have left', async () => {
  const _id = await wishes.insert({ size: 1 });
  // A link for each, as calls on one link would wait for each other.
  const links = Array.from({ length: 9 }, newLink);
  // The sizes 1 to 9, each once and out of order: 1, 5, 9, 4, 8, 3, 7, 2, 6. The 9 is accepted
  // whenever it comes, and smaller ones are refused after it. Were a change judged by what was
  // read before another's write, a smaller size could replace the 9.
  const sizes = links.map((_, index) => ((index * 4) % 9) + 1);
  await Promise.allSettled(
    links.map((own, index) => own.documents<Wish>('wishes').update(_id, { $set: { size: sizes[index] } })),
  );
  expect(await wishes.get(_id)).toMatchObject({ size: 9 });
  for (const own of links) own.close();
});

// Most rows fail the check of the arguments, before `run`. The last one fits the schema and fails
// only when the change is applied.
test.each([
  ['another selector', 'update', [{ size: 1 }, { $set: { size: 2 } }]],
  ['operators for an id', 'remove', [{ _id: { $ne: '' } }]],
  ['more than the id', 'remove', [{ _id: 'a', size: 1 }]],
  ['a whole document for a modifier', 'update', [{ _id: 'a' }, { size: 2 }]],
  ['insert-or-update', 'update', [{ _id: 'a' }, { $set: { size: 2 } }, { upsert: true }]],
  ['an operator that no page sends', 'update', [{ _id: 'a' }, { $pullAll: { tags: ['a'] } }]],
  ['a pattern for a value', 'update', [{ _id: 'a' }, { $pull: { tags: { $regex: '(a+)+$' } } }]],
  ['a field that no page writes', 'update', [{ _id: 'a' }, { $set: { owner: 'me' } }]],
  ['a part of a field', 'update', [{ _id: 'a' }, { $set: { 'tags.9': 'a' } }]],
  ['a field that no page writes, in a new document', 'insert', [{ size: 1, owner: 'me' }]],
  ['one field changed in two ways', 'update', [{ _id: 'a' }, { $set: { tags: [] }, $pull: { tags: 'a' } }]],
])('a page’s write is refused with %s', async (_, write, params) => {
  await wishes.upsert({ _id: 'a' }, { $set: { size: 1 } });
  await expect(link.call(`/wishes/${write}`, ...params)).rejects.toMatchObject({ error: 400 });
});

test('whoever may not change a document learns nothing from what it sends', async () => {
  // Size 100 fails `of`, which is asked before the change is applied. The table above shows the
  // same change answered with 400 where `of` agrees, so the 403 here proves that order.
  const _id = await wishes.insert({ size: 100 });
  const impossible = { $set: { tags: [] }, $pull: { tags: 'a' } };
  await expect(link.call('/wishes/update', { _id }, impossible)).rejects.toMatchObject(denied);
});
