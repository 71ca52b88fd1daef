import { expect, test } from 'vitest';
import { useStore } from '../../../test/store';
import { collection } from './collection.server';
import { transaction } from './database.server';
import type { Doc } from './documents';

interface Counter extends Doc {
  name: string;
  count?: number;
  created?: Date;
  teams?: string[];
}

const counters = collection<Counter>('counters', { index: ['name', 'created'], lists: ['teams'] });
useStore();

test('two writers of one document never lose a change', async () => {
  const _id = await counters.insert({ name: 'writers', count: 0 });
  await Promise.all(Array.from({ length: 50 }, () => counters.updateOne({ _id }, { $inc: { count: 1 } })));
  expect((await counters.get(_id))?.count).toBe(50);
});

test('insert-or-update of one key by many at once leaves one document', async () => {
  await Promise.all(Array.from({ length: 20 }, () => counters.upsert({ name: 'key' }, { $inc: { count: 1 } })));
  expect(await counters.find({ name: 'key' })).toMatchObject([{ count: 20 }]);
});

test('a transaction that fails stores nothing', async () => {
  await expect(
    transaction(async () => {
      await counters.insert({ name: 'undone' });
      throw new Error('stop');
    }),
  ).rejects.toThrow('stop');
  expect(await counters.find({ name: 'undone' })).toEqual([]);
});
