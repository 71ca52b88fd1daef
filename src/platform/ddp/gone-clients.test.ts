/*
 * A call that only reads stops when its client goes, while one that changes something runs to its
 * end. Both methods run the same loop of small queries and tell `ended` how it went: `done` after
 * the last one, `given up` as soon as one throws.
 */
import { expect, test, vi } from 'vitest';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { query } from '../store/database.server';
import { number } from './arguments.server';
import { methods } from './contract.server';

const ended = vi.fn();

/** Looks into the database again and again. */
const look = (name: string) => async (times: number) => {
  try {
    for (let time = 0; time < times; time++) await query('select 1');
    ended(name, 'done');
  } catch {
    ended(name, 'given up');
  }
};

const served = useEndpoint({
  methods: [
    methods({
      ask: { args: [number], may: () => true, run: look('question'), unblock: true, onlyReads: true },
      change: { args: [number], may: () => true, run: look('change'), unblock: true },
    }),
  ],
  publications: [],
});
useStore();

test('when a client goes, its running questions are given up, and its running changes are finished', async () => {
  const client = await WireClient.connect(served.url());
  client.send({ msg: 'method', id: 'question', method: 'ask', params: [Number.MAX_SAFE_INTEGER] });
  client.send({ msg: 'method', id: 'change', method: 'change', params: [300] });
  await client.call('ask', 1);
  client.socket.terminate();
  // Three, since the short `ask` with 1 reports `done` as well. The long one has too many rounds
  // to finish, so that it ends at all means that a query threw.
  await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(3));
  expect(ended.mock.calls).toEqual(
    expect.arrayContaining([
      ['question', 'given up'],
      ['change', 'done'],
    ]),
  );
});
