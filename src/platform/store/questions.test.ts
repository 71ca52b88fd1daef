/*
 * Lets two clients call a served endpoint, to see that one who keeps the database busy doesn't
 * hold up the other. The methods and the publication read many large pages, store slowly or look
 * often, and the tests judge by elapsed time or by how much was stored meanwhile. Both use the
 * same collection and the counter `stored`.
 */
import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { methods, publications } from '../ddp/contract.server';
import { collection } from './collection.server';
import { query, transaction } from './database.server';
import type { Doc } from './documents';

interface Page extends Doc {
  book: string;
  text: string;
}

const pages = collection<Page>('pages', { index: ['book'] });
const anyone = () => true;
/**
 * 18,000 bytes become 24,000 characters in base64, so 300 pages make `readAll` fetch about 7
 * million.
 */
const newPage = () => ({ book: 'long', text: randomBytes(18_000).toString('base64') });
const readAll = () => pages.find({ book: 'long' });

let stored = 0;

const served = useEndpoint({
  methods: [
    becoming,
    methods({
      count: { args: [], may: anyone, run: async () => (await readAll()).length, onlyReads: true },
      storeLong: {
        args: [],
        may: anyone,
        run: async () => {
          // Keeps the database busy with a million generated rows, without changing a table.
          await transaction(() => query('select count(*) from generate_series(1, 1000000)'));
          stored++;
        },
        unblock: true,
      },
      /** Returns how much others have stored meanwhile. */
      lookOften: {
        args: [],
        may: anyone,
        run: async () => {
          const before = stored;
          // The looks follow one another, so each gap between them is a chance for somebody else's
          // transaction to push in.
          for (let look = 0; look < 60; look++) await pages.count({ book: 'none' });
          return stored - before;
        },
      },
      write: { args: [], may: anyone, run: () => pages.insert(newPage()) },
    }),
  ],
  publications: [
    publications({
      lastPage: { args: [], may: anyone, run: async () => pages.live({ _id: (await readAll()).at(-1)?._id ?? '' }) },
    }),
  ],
});
useStore({ inside: true });

test('whoever changes what subscriptions read much for can read much again at once', async () => {
  await pages.insertMany(Array.from({ length: 300 }, newPage));
  const [ann, bob] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'bob')];
  await bob.subscribe('1', 'lastPage');
  const { result: id } = await ann.call('write');
  // The live query asks for one fixed `_id`, so the new page can reach bob only after the
  // publication has run again and read everything.
  await bob.next((message) => message.msg === 'added' && message.id === id);
  const start = performance.now();
  expect((await ann.call('count')).result).toBe(301);
  // Who waits for others with much to read goes on after 20 seconds.
  expect(performance.now() - start).toBeLessThan(15_000);
});

test('who stores much at a time, again and again, lets others have all of their answer in between', async () => {
  const [ann, bob] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'bob')];
  const storing = Array.from({ length: 12 }, () => bob.call('storeLong'));
  // With one stored, the others are under way. Up to eleven could still finish during the 60
  // looks, and fewer than five may.
  await storing[0];
  expect((await ann.call('lookOften')).result).toBeLessThan(5);
  await Promise.all(storing);
});
