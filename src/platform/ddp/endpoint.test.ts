import { expect, test } from 'vitest';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { collection } from '../store/collection.server';
import type { Doc } from '../store/documents';
import { id, number, text } from './arguments.server';
import { callerId } from './caller.server';
import { methods, publications } from './contract.server';

interface Ball extends Doc {
  owner: string;
  size: number;
  color?: string;
}

interface Owner extends Doc {
  name: string;
}

const balls = collection<Ball>('balls', { index: ['owner'] });
const owners = collection<Owner>('owners');
const anyone = () => true;

const served = useEndpoint({
  methods: [
    methods({
      addBall: { args: { owner: text, size: number }, may: anyone, run: (ball) => balls.insert(ball) },
      paint: {
        args: [id, text],
        may: anyone,
        run: (_id, color) => balls.updateOne({ _id }, { $set: { color } }),
      },
      drop: { args: [id], may: anyone, run: (_id) => balls.remove({ _id }) },
      rename: { args: [id, text], may: anyone, run: (_id, name) => owners.updateOne({ _id }, { $set: { name } }) },
      secret: { args: [], may: () => callerId() !== null, run: () => 42 },
    }),
  ],
  publications: [
    publications({
      ballsOf: { args: [text], may: anyone, run: (owner) => balls.live({ owner }) },
      biggest: { args: [], may: anyone, run: () => balls.live({}, { sort: { size: -1 }, limit: 1 }) },
      sizes: { args: [], may: anyone, run: () => balls.live({}, { fields: { size: 1 } }) },
      /** Depends on a stored name. */
      ballsOfOwner: {
        args: [id],
        may: anyone,
        run: async (_id) => balls.live({ owner: (await owners.get(_id))?.name ?? '' }),
      },
    }),
  ],
});
useStore();

test('a subscriber sees documents before ready, and the changes of its own call before updated', async () => {
  const client = await WireClient.connect(served.url());
  const first = await client.call('addBall', { owner: 'ann', size: 1 });
  await client.subscribe('s', 'ballsOf', 'ann');
  expect(client.messages.map(({ msg }) => msg).slice(-2)).toEqual(['added', 'ready']);

  await client.call('paint', first.result, 'red');
  const order = client.messages.map(({ msg }) => msg);
  expect(order.lastIndexOf('changed')).toBeLessThan(order.lastIndexOf('updated'));
  expect(client.documents().at(-1)).toEqual({
    msg: 'changed',
    collection: 'balls',
    id: first.result,
    fields: { color: 'red' },
  });
});

test('a document in two subscriptions is added once and removed with the last', async () => {
  const client = await WireClient.connect(served.url());
  const { result } = await client.call('addBall', { owner: 'bob', size: 2 });
  await client.subscribe('a', 'ballsOf', 'bob');
  client.documents();
  await client.subscribe('b', 'sizes');
  expect(client.documents().filter((message) => 'id' in message && message.id === result)).toEqual([]);

  client.send({ msg: 'unsub', id: 'a' });
  await client.next((message) => message.msg === 'nosub' && message.id === 'a');
  expect(client.documents()).toEqual([{ msg: 'changed', collection: 'balls', id: result, cleared: ['owner'] }]);
  client.send({ msg: 'unsub', id: 'b' });
  await client.next((message) => message.msg === 'nosub' && message.id === 'b');
  expect(client.documents()).toContainEqual({ msg: 'removed', collection: 'balls', id: result });
});

test('a query with a limit follows what moves up', async () => {
  const client = await WireClient.connect(served.url());
  const small = await client.call('addBall', { owner: 'cid', size: 1000 });
  const big = await client.call('addBall', { owner: 'cid', size: 2000 });
  await client.subscribe('s', 'biggest');
  expect(client.documents()).toMatchObject([{ msg: 'added', id: big.result }]);
  await client.call('drop', big.result);
  expect(client.documents()).toMatchObject([
    { msg: 'removed', id: big.result },
    { msg: 'added', id: small.result },
  ]);
});

test('a publication decides again when a document changes that it has read', async () => {
  const owner = await owners.insert({ name: 'dan' });
  const client = await WireClient.connect(served.url());
  const his = await client.call('addBall', { owner: 'dan', size: 1 });
  const hers = await client.call('addBall', { owner: 'eve', size: 1 });
  await client.subscribe('s', 'ballsOfOwner', owner);
  expect(client.documents()).toMatchObject([{ msg: 'added', id: his.result }]);
  await client.call('rename', owner, 'eve');
  expect(client.documents()).toMatchObject([
    { msg: 'added', id: hers.result },
    { msg: 'removed', id: his.result },
  ]);
});

test.each([
  ['an unknown method', 'nothing', [], { error: { error: 404 } }],
  ['a wrong argument', 'addBall', [{ owner: 5, size: 1 }], { error: { error: 400, reason: 'Invalid arguments' } }],
  ['a failure without a code', 'paint', ['x'.repeat(10), 'a'], { result: 0 }],
  ['a refused call', 'secret', [], {}],
])('%s has its answer', async (_, method, params, answer) => {
  const client = await WireClient.connect(served.url());
  const { msg, id: _id, ...rest } = await client.call(method, ...params);
  expect(rest).toMatchObject(answer);
  if (Object.keys(answer).length === 0) expect(rest).toEqual({});
});
