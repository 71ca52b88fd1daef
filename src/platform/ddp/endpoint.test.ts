/*
 * Drives an endpoint through its wire protocol and checks which messages come back and in what
 * order. One table of small methods and publications serves the tests: methods change `balls` and
 * `owners`, and the publications built on these collections then send the difference to their
 * subscribers. The tests share the server and the `order` and `remembered` lists, so they choose
 * owners and sizes of their own or look only at the documents they made. Several also rely on
 * `documents()` giving only what has come since it was last asked.
 */
import { once } from 'node:events';
import { setTimeout } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { Failure } from '../failure';
import { log } from '../log.server';
import { collection } from '../store/collection.server';
import type { Doc } from '../store/documents';
import { id, number, optional, text } from './arguments.server';
import { type Caller, caller, callerId } from './caller.server';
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

/**
 * Filled by `wait` and emptied by the method `order`, whose `splice(0)` hands over the entries and
 * leaves none for the next reader.
 */
const order: string[] = [];
/**
 * The pause between the two entries gives another call time to begin, so an overlap shows in the
 * list.
 */
async function wait(name: string): Promise<void> {
  order.push(`${name} begins`);
  await setTimeout(50);
  order.push(`${name} ends`);
}

/**
 * Weak references, so that this list itself doesn't keep a caller in memory.
 */
const remembered: WeakRef<Caller>[] = [];
// The flag is set while the process runs, and `gc` then exists only in contexts made afterwards.
// That is why the function is fetched from a new one.
setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

const served = useEndpoint({
  methods: [
    methods({
      addBall: { args: { owner: text, size: number }, may: anyone, run: (ball) => balls.insert(ball) },
      paint: {
        args: [id, text],
        may: anyone,
        // Returns how many documents were changed, so an id that nobody has gives 0 and no
        // failure.
        run: (_id, color) => balls.updateOne({ _id }, { $set: { color } }),
      },
      drop: { args: [id], may: anyone, run: (_id) => balls.remove({ _id }) },
      rename: { args: [id, text], may: anyone, run: (_id, name) => owners.updateOne({ _id }, { $set: { name } }) },
      secret: { args: [], may: () => callerId() !== null, run: () => 42 },
      signIn: {
        args: [optional(text)],
        may: anyone,
        // Without a user it signs out, by passing `null`.
        run: (userId) => caller()?.signIn(userId ? { userId, session: `${userId}'s` } : null),
      },
      /** Notes when it begins and ends. */
      wait: { args: [text], may: anyone, run: wait },
      /** Its rule takes a while. */
      waitAside: { args: [text], may: () => setTimeout(20, true), run: wait, unblock: true },
      order: { args: [], may: anyone, run: () => order.splice(0) },
      fail: {
        args: [text],
        may: anyone,
        // A plain `Error`, not a `Failure`: its text is for the log, and the client gets only a
        // general 500.
        run: () => {
          throw new Error('The database is on fire');
        },
      },
      remember: { args: [], may: anyone, run: () => void remembered.push(new WeakRef(caller() as Caller)) },
      echo: { args: [z.unknown()], may: anyone, run: (value) => value },
    }),
  ],
  publications: [
    publications({
      ballsOf: { args: [text], may: anyone, run: (owner) => balls.live({ owner }) },
      biggest: { args: [], may: anyone, run: () => balls.live({}, { sort: { size: -1 }, limit: 1 }) },
      sizes: { args: [], may: anyone, run: () => balls.live({}, { fields: { size: 1 } }) },
      mine: {
        args: [],
        may: anyone,
        // Its answer depends on who is signed in, so it has to run again after each sign-in on the
        // link, and it fails once nobody is.
        run: () => {
          const userId = callerId();
          if (!userId) throw new Failure(401, 'Must be logged in');
          return balls.live({ owner: userId });
        },
      },
      /** Depends on a stored name. */
      ballsOfOwner: {
        args: [id],
        may: anyone,
        // The owner is read inside `run`, which makes the publication depend on that document: a
        // new name leads to another query.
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
  // `ready` promises that the documents are there, so it has to come behind them.
  expect(client.messages.map(({ msg }) => msg).slice(-2)).toEqual(['added', 'ready']);

  await client.call('paint', first.result, 'red');
  const order = client.messages.map(({ msg }) => msg);
  // `updated` tells the caller that the effects of its call have arrived. A `changed` behind it
  // would let a page read the old document after its call was fulfilled.
  expect(order.lastIndexOf('changed')).toBeLessThan(order.lastIndexOf('updated'));
  // Only the field that changed is sent, not the whole ball.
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
  // `sizes` adds nothing to what `ballsOf` has already sent of this ball, so no message names it.
  // The filter is needed because `sizes` covers the balls of other tests too.
  expect(client.documents().filter((message) => 'id' in message && message.id === result)).toEqual([]);

  client.send({ msg: 'unsub', id: 'a' });
  await client.next((message) => message.msg === 'nosub' && message.id === 'a');
  // The ball stays because `b` still holds it, but `b` asks only for `size`: `owner` has no
  // subscription left and is cleared.
  expect(client.documents()).toEqual([{ msg: 'changed', collection: 'balls', id: result, cleared: ['owner'] }]);
  client.send({ msg: 'unsub', id: 'b' });
  await client.next((message) => message.msg === 'nosub' && message.id === 'b');
  expect(client.documents()).toContainEqual({ msg: 'removed', collection: 'balls', id: result });
});

test('a publication with a limit sends the document that moves up when another is removed', async () => {
  const client = await WireClient.connect(served.url());
  // Large sizes, so that these two outrank the balls of other tests in `biggest`.
  const small = await client.call('addBall', { owner: 'cid', size: 1000 });
  const big = await client.call('addBall', { owner: 'cid', size: 2000 });
  await client.subscribe('s', 'biggest');
  expect(client.documents()).toMatchObject([{ msg: 'added', id: big.result }]);
  await client.call('drop', big.result);
  // With a limit of 1, removing the ball of 2000 makes room for the one of 1000, though that one
  // hasn't changed itself.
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
  // No ball was changed here. Renaming the owner makes the publication run again, and the query
  // for `eve` replaces the one for `dan`; what is new is added before what is gone is removed.
  expect(client.documents()).toMatchObject([
    { msg: 'added', id: hers.result },
    { msg: 'removed', id: his.result },
  ]);
});

test('a subscription outlives a connection to the database that breaks while it decides again', async () => {
  vi.spyOn(log, 'error').mockImplementation(() => {});
  const owner = await owners.insert({ name: 'ida' });
  const client = await WireClient.connect(served.url());
  const hers = await client.call('addBall', { owner: 'ida', size: 1 });
  const his = await client.call('addBall', { owner: 'jon', size: 1 });
  // Only the next `get` fails, and later ones reach the store again, so the first attempt to
  // subscribe fails and its repetition succeeds.
  const get = vi.spyOn(owners, 'get').mockRejectedValueOnce(new Error('Connection terminated unexpectedly'));
  await client.subscribe('s', 'ballsOfOwner', owner);
  expect(client.documents()).toMatchObject([{ msg: 'added', id: hers.result }]);

  get.mockRejectedValueOnce(new Error('Connection terminated unexpectedly'));
  await client.call('rename', owner, 'jon');
  expect(client.documents()).toMatchObject([
    { msg: 'added', id: his.result },
    { msg: 'removed', id: hers.result },
  ]);
  // Two runs, one for the subscription and one for the new name, each with a failed `get` and a
  // second one that worked.
  expect(get).toHaveBeenCalledTimes(4);
  vi.restoreAllMocks();
});

test('calls run in the order in which they came, unless one lets the next begin', async () => {
  const client = await WireClient.connect(served.url());
  await Promise.all([client.call('wait', 'a'), client.call('waitAside', 'b'), client.call('wait', 'c')]);
  const { result } = await client.call('order');
  // `b` waits for `a`, which doesn't unblock. `c` begins only after `b` has, so the 20 ms that the
  // rule of `b` takes still hold it back; from then on both run side by side.
  expect(result).toEqual(['a begins', 'a ends', 'b begins', 'c begins', 'b ends', 'c ends']);
});

test('hundreds of calls may wait for a slow one, and all are answered', async () => {
  const client = await WireClient.connect(served.url());
  const first = client.call('wait', 'a');
  // Sent while `wait` is still running, so they pile up behind it. No method has this name, and
  // the 404 for the last one shows that the queue was worked through to its end.
  const calls = Array.from({ length: 900 }, () => client.call('nothing'));
  await first;
  expect((await calls.at(-1))?.error).toMatchObject({ error: 404 });
});

test('when another user signs in on a link, no documents of the former one stay', async () => {
  const client = await WireClient.connect(served.url());
  const his = await client.call('addBall', { owner: 'fay', size: 1 });
  const hers = await client.call('addBall', { owner: 'gus', size: 1 });
  // The subscription is sent right behind the sign-in, and sees it.
  void client.call('signIn', 'fay');
  await client.subscribe('s', 'mine');
  expect(client.documents()).toMatchObject([{ msg: 'added', id: his.result }]);
  await client.call('signIn', 'gus');
  // The subscription `s` was not sent again: signing in makes it run for the new user, and the
  // difference between both answers goes out.
  expect(client.documents()).toMatchObject([
    { msg: 'added', id: hers.result },
    { msg: 'removed', id: his.result },
  ]);
  // The publication fails for nobody, which must not leave the last answer there.
  await client.call('signIn');
  // Now `mine` throws its 401. The subscription ends with `nosub`, and the documents of its last
  // answer are taken away with it.
  expect(client.documents()).toMatchObject([{ msg: 'removed', id: hers.result }]);
  expect(client.messages).toContainEqual(expect.objectContaining({ msg: 'nosub', id: 's' }));
});

test('a faulty message is answered with its fault, and the link stays', async () => {
  // Opened without the handshake, because the first rows are about what comes before `connect`.
  const client = await WireClient.open(served.url());
  // One value nested 100,000 lists deep and one object with 20,000 names: both are valid JSON, and
  // both must be refused.
  const deep = '['.repeat(100_000) + ']'.repeat(100_000);
  const wide = JSON.stringify(Object.fromEntries(Array.from({ length: 20_000 }, (_, nth) => [`name ${nth}`, nth])));
  // Each row is a frame and the reason expected for it; a row without a reason must cause no
  // error. The long text full of brackets, quotes and backslashes is such a row: inside a string
  // they count neither as depth nor as width.
  const wrong = [
    ['{"msg":"ping"}', 'Must connect first'],
    [`{"msg":"ping","id":${deep}}`, 'Bad request'],
    ['{"msg":"connect","version":"1","support":["1"]}'],
    ['{"msg":"connect","version":"1","support":["1"]}', 'Already connected'],
    ['no JSON', 'Bad request'],
    ['null', 'Bad request'],
    ['[1]', 'Bad request'],
    ['{}', 'Bad request'],
    ['{"msg":"dance"}', 'Bad request'],
    [`{"msg":"dance","how":${deep}}`, 'Bad request'],
    [`{"msg":"ping","id":${wide}}`, 'Bad request'],
    [String.raw`{"msg":"ping","text":"\\","id":${wide}}`, 'Bad request'],
    [JSON.stringify({ msg: 'ping', id: 'text', text: '{"[,\\'.repeat(100_000) })],
    ['{"msg":"method","method":"order"}', 'Bad request'],
    ['{"msg":"method","id":"1","method":"order","params":{}}', 'Bad request'],
    ['{"msg":"sub","id":"1","name":null}', 'Bad request'],
    ['{"msg":"sub","id":"1"}', 'Bad request'],
    ['{"msg":"method","id":"1","method":""}', 'Bad request'],
    ['{"msg":"unsub"}', 'Bad request'],
    ['{"msg":"ping","id":"last"}'],
  ];
  for (const [frame] of wrong) client.socket.send(String(frame));
  await client.next((message) => message.msg === 'pong');
  const reasons = client.messages.flatMap((message) => (message.msg === 'error' ? message.reason : []));
  // Compared as one list, so the faults must also come in the order of the frames. Rows without a
  // reason add nothing to it.
  expect(reasons).toEqual(wrong.flatMap(([, reason]) => reason ?? []));
  expect(client.messages).toContainEqual({ msg: 'pong', id: 'last' });
});

test('a client of another version hears which one is spoken here', async () => {
  const client = await WireClient.open(served.url());
  client.send({ msg: 'connect', version: 'pre1', support: ['pre1'] });
  // Waiting for the close ensures that nothing can follow, so the list below is complete.
  await once(client.socket, 'close');
  expect(client.messages).toEqual([{ msg: 'failed', version: '1' }]);
});

// The second key spells its first underscore as a JSON escape. It becomes the same name only when
// parsed, so a search of the raw text for `__proto__` would not find it.
test.each(['__proto__', '\\u005f_proto__'])('the key %s of a message does no harm', async (key) => {
  const client = await WireClient.connect(served.url());
  // The key is dropped at each level, while the same word within a text stays. `$date` stands for
  // a date in milliseconds: 5 becomes 00:00:00.005 on the first day of 1970.
  const params = `[{"${key}":{"bad":1},"good":["a __proto__ b",{"$date":5}]}]`;
  client.socket.send(`{"msg":"method","id":"1","method":"echo","${key}":{"bad":1},"params":${params}}`);
  const answer = await client.next((message) => message.msg === 'result');
  expect(JSON.stringify(answer)).toBe(
    '{"msg":"result","id":"1","result":{"good":["a __proto__ b","1970-01-01T00:00:00.005Z"]}}',
  );
});

test('neither arguments nor the text of a failure leave the server, and arguments are not logged', async () => {
  const written: string[] = [];
  for (const stream of [process.stdout, process.stderr]) {
    vi.spyOn(stream, 'write').mockImplementation((text) => written.push(String(text)) > 0);
  }
  const client = await WireClient.connect(served.url());
  const answer = await client.call('fail', 'my secret');
  // A list where a text belongs: the argument check refuses it, and that path must not log the
  // value either.
  await client.call('addBall', { owner: ['my secret'], size: 1 });
  await client.subscribe('s', 'ballsOf', 'my secret');
  // The streams are given back before the expectations, so that nothing printed from here on is
  // caught.
  vi.restoreAllMocks();
  expect(answer.error).toEqual({ error: 500, reason: 'Internal server error', message: expect.any(String) });
  expect(JSON.stringify(answer)).not.toContain('fire');
  expect(written.join('')).toMatch(/The method fail failed for device \w+: Error: The database is on fire/);
  expect(written.join('')).not.toContain('my secret');
});

test('long messages are compressed', async () => {
  const client = await WireClient.connect(served.url());
  const words = 'again and '.repeat(10_000);
  const { result } = await client.call('echo', words);
  expect(result).toBe(words);
  const [connection] = served.sockets().slice(-1);
  // The text has 10 × 10,000 = 100,000 characters, so the server's socket may have written fewer
  // than 10,000 bytes in all, the handshake included. Sent as it is, the answer alone would exceed
  // that.
  expect(connection?.bytesWritten).toBeLessThan(words.length / 10);
});

test('nothing of a client that is gone stays in memory', async () => {
  const stays = await WireClient.connect(served.url());
  for (const userId of ['hal', 'ida', 'jim']) {
    const client = await WireClient.connect(served.url());
    await client.subscribe('biggest', 'biggest');
    await client.call('signIn', userId);
    await client.subscribe('mine', 'mine');
    // The second sign-in makes `mine` run again, now for the owner whose balls `stays` asks for
    // next.
    await client.call('signIn', `${userId} again`);
    // Now both hold a query that was first made for the one that goes.
    await stays.subscribe(userId, 'ballsOf', `${userId} again`);
    await client.call('remember');
    // Cuts the link without a closing handshake, as when a device loses its network.
    client.socket.terminate();
  }
  // Tried repeatedly, since the server needs a moment to notice the end of a link and let go of
  // its client.
  await vi.waitFor(async () => {
    await stays.call('order');
    collectGarbage();
    expect(remembered.map((connection) => connection.deref())).toEqual([undefined, undefined, undefined]);
  });
});

// A refused call looks like one that returned nothing: its answer has neither a result nor an
// error. The last id contains a null character and half of a surrogate pair, and counts as an id
// that nobody has.
test.each([
  ['an unknown method', 'nothing', [], { error: { error: 404 } }],
  ['a wrong argument', 'addBall', [{ owner: 5, size: 1 }], { error: { error: 400, reason: 'Invalid arguments' } }],
  ['a failure without a code', 'paint', ['x'.repeat(10), 'a'], { result: 0 }],
  ['a refused call', 'secret', [], {}],
  ['an id that no database holds', 'paint', ['a\0b\ud800', 'a'], { result: 0 }],
])('the right answer comes to %s', async (_, method, params, answer) => {
  const client = await WireClient.connect(served.url());
  const { msg, id: _id, ...rest } = await client.call(method, ...params);
  expect(rest).toMatchObject(answer);
  // `toMatchObject({})` accepts any object, so the empty answer needs this exact comparison.
  if (Object.keys(answer).length === 0) expect(rest).toEqual({});
});
