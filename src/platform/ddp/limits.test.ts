/*
 * One endpoint with small limits serves all these tests, and in each a client goes up to a limit
 * or beyond it. What happened shows in the spied log, in the code with which a socket closes, or
 * in what the client has received. A bystander, connected anew before each test, mostly has to get
 * an answer at the end, which proves that the server still works for others. Since the endpoint is
 * shared, tests close the links they opened, and the one that stops it starts it again.
 */
import { once } from 'node:events';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { useEndpoint, WireClient } from '../../../test/wire';
import { log } from '../log.server';
import { ids, number } from './arguments.server';
import { methods, publications } from './contract.server';
import { Feed } from './feed.server';

const anyone = () => true;
/** Long enough for the answer of a client on a busy machine. */
const heartbeat = 2000;
/**
 * Neither count is reset between tests, so the exact numbers expected at the end hold only while a
 * single test calls `slow`.
 */
let begun = 0;
let finished = 0;
const news = new Feed<{ text: string }>('news');

const pages = Array.from({ length: 50 }, (_, nth) => ({ _id: `${nth}`, text: 'x'.repeat(2000) }));
const book = { name: 'pages', find: async () => pages };

const served = useEndpoint({
  methods: [
    methods({
      much: { args: [number], may: anyone, run: (length) => 'much '.repeat(length / 5) },
      take: { args: [z.string()], may: anyone, run: () => true },
      slow: {
        args: [],
        may: anyone,
        run: async () => {
          begun++;
          await setTimeout(200);
          return ++finished;
        },
      },
    }),
  ],
  publications: [
    publications({
      many: { args: [ids], may: anyone, run: () => [] },
      news: { args: [], may: anyone, run: () => news.where() },
      /** Of everybody's, or each with a copy of its own. */
      pages: {
        args: [z.string()],
        may: anyone,
        // No page has such an `_id`, so the selector leaves nothing out. Its use is to differ:
        // clients that pass the same word ask for the same thing, and those that pass their own
        // ask for something of their own.
        run: (whose) => ({ collection: book, selector: { _id: { $ne: whose } }, options: {} }),
      },
    }),
  ],
  limits: {
    frame: 100_000,
    held: 1_000_000,
    behind: 200_000,
    heldByAll: 1_500_000,
    linksOfNetwork: 30,
    sentAtOnce: 500_000,
    sentPerSecond: 500_000,
    messagesPerSecond: 500,
    heartbeat,
  },
});

const told = vi.spyOn(log, 'info').mockImplementation(() => {});
let bystander: WireClient;
beforeEach(async () => {
  bystander = await WireClient.connect(served.url());
});
afterEach(() => {
  // Forgets the calls but keeps the empty implementation, so the log stays silent in the next
  // test.
  told.mockClear();
  bystander.socket.terminate();
});

/**
 * 5 / 5 makes one repetition, hence a single `much `.
 */
const isAnswered = async () => expect((await bystander.call('much', 5)).result).toBe('much ');

test('a client that reads too slowly is dropped', async () => {
  // Uncompressed, since what waits would fit into the sockets' own buffers otherwise.
  const client = await WireClient.connect(served.url(), { perMessageDeflate: false });
  client.socket.pause();
  // Fifty answers of 1,000,000 signs each, against the 200,000 that a client may be behind.
  for (let call = 0; call < 50; call++) {
    client.send({ msg: 'method', id: `${call}`, method: 'much', params: [1_000_000] });
  }
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  expect(told.mock.calls[0]?.[0]).toMatch(/^Dropped a client at \S+: it reads too slowly$/);
  await isAnswered();
});

test('a client that reads a live feed too slowly misses some of it, and is kept', async () => {
  const client = await WireClient.connect(served.url(), { perMessageDeflate: false });
  await client.subscribe('1', 'news');
  await bystander.subscribe('1', 'news');
  client.socket.pause();
  // Together more than the sockets' own buffers take.
  const text = 'x'.repeat(500_000);
  for (let item = 0; item < 30; item++) {
    news.send({ text });
    // The answer follows the item on the same link, so the bystander has read each item before the
    // next is sent. Without this wait it could fall behind like the paused client, as one item
    // alone is over 200,000.
    await bystander.call('much', 5);
  }
  expect(bystander.documents()).toHaveLength(30);
  client.socket.resume();
  // This answer comes after whatever was still waiting for the client, so its documents can be
  // counted now.
  await client.call('much', 5);
  expect(client.documents().length).toBeLessThan(30);
  expect(told).not.toHaveBeenCalled();
  client.socket.terminate();
});

test('an item of a live feed comes once, however often a client has subscribed', async () => {
  // Each subscription listens to the feed by itself, and `hasHeard` is what holds back the
  // repeats. The two `sun` have ids of their own and count as two.
  for (const id of ['1', '2', '3']) await bystander.subscribe(id, 'news');
  for (const text of ['rain', 'sun', 'sun']) news.send({ text });
  await isAnswered();
  expect(bystander.documents()).toHaveLength(3);
});

test('a frame over the limit ends the link, and the client hears why', async () => {
  const client = await WireClient.connect(served.url());
  // The method's name alone takes up the whole 100,000, and the JSON around it goes over. 1009 is
  // the WebSocket code for a message that is too big.
  client.send({ msg: 'method', id: '1', method: 'x'.repeat(100_000), params: [] });
  const [code] = await once(client.socket, 'close');
  expect(code).toBe(1009);
  await isAnswered();
});

test('a client that floods the server is dropped', async () => {
  const client = await WireClient.connect(served.url());
  for (let call = 0; call < 2000; call++) client.send({ msg: 'ping' });
  await once(client.socket, 'close');
  expect(told.mock.calls).toEqual([[expect.stringMatching(/it sends too many messages$/)]]);
  await isAnswered();
});

test.each([
  ['a few with thousands of ids', 5, 3000],
  ['hundreds without any', 200, 0],
])('a client whose subscriptions take too much memory is dropped: %s', async (_, subscriptions, ids) => {
  const client = await WireClient.connect(served.url());
  const players = Array.from({ length: ids }, (_, index) => `player${index}`);
  // The first subscription has to succeed, which shows that it's the sum that is too much. 3000
  // ids make a frame of about 38,000 signs, well below the limit for one frame.
  expect(await client.subscribe('0', 'many', players)).toMatchObject({ msg: 'ready' });
  for (let id = 1; id < subscriptions; id++) client.send({ msg: 'sub', id: `${id}`, name: 'many', params: [players] });
  await once(client.socket, 'close');
  expect(told.mock.calls).toEqual([[expect.stringMatching(/it asks for too much at once$/)]]);
  await isAnswered();
});

test('when all clients together hold too much memory some are dropped, though each keeps to its limit', async () => {
  const clients = await Promise.all(Array.from({ length: 20 }, () => WireClient.connect(served.url())));
  // Next to nothing on the way, and the rest never comes.
  for (const { socket } of clients) socket.send('0'.repeat(90_000), { fin: false, compress: true });
  const open = () => clients.filter(({ socket }) => socket.readyState === socket.OPEN);
  // Each unfinished message unfolds to 90,000 bytes, which a single client may hold. Sixteen make
  // 1,440,000, and a seventeenth would make 1,530,000, over the 1,500,000 for all: four of the
  // twenty have to go.
  await vi.waitFor(() => expect(open()).toHaveLength(16));
  // Looks again after a moment, in case more clients are dropped than needed.
  await setTimeout(50);
  expect(open()).toHaveLength(16);
  expect(told).toHaveBeenCalled();
  for (const { socket } of clients) socket.terminate();
  await isAnswered();
});

test('documents that many clients share count once, and copies of them count until some clients are dropped', async () => {
  const clients = await Promise.all(Array.from({ length: 10 }, () => WireClient.connect(served.url())));
  for (const client of clients) await client.subscribe('1', 'pages', 'all');
  // A little longer than a heartbeat, so that a drop which came with the next one would be seen
  // too.
  await setTimeout(2100);
  expect(told).not.toHaveBeenCalled();
  for (const [nth, client] of clients.entries())
    client.send({ msg: 'sub', id: '2', name: 'pages', params: [`${nth}'s`] });
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(expect.stringMatching(/it holds the most/)));
  for (const { socket } of clients) socket.terminate();
  await isAnswered();
});

test('one network can open only so many links', async () => {
  // With the bystander these make 30, the most for one network.
  const clients = await Promise.all(Array.from({ length: 29 }, () => WireClient.connect(served.url())));
  await expect(WireClient.connect(served.url())).rejects.toThrow('429');
  for (const { socket } of clients) socket.terminate();
  // The server learns of the closed links a little later, so this tries until one is let in.
  await vi.waitFor(async () => (await WireClient.connect(served.url())).socket.terminate());
});

test('a client that sends faster than the server takes it has to wait, and is answered', async () => {
  const client = await WireClient.connect(served.url(), { perMessageDeflate: false });
  const start = performance.now();
  await Promise.all(Array.from({ length: 15 }, () => client.call('take', 'x'.repeat(90_000))));
  // 15 messages of 90,000 are 1,350,000. With 500,000 at once and as much again per second, the
  // rest takes about 1.7 seconds; the test asks for one, which leaves some room.
  expect(performance.now() - start).toBeGreaterThan(1000);
  expect(told).not.toHaveBeenCalled();
});

test('a client whose compressed messages unfold into too much is dropped', async () => {
  const client = await WireClient.connect(served.url());
  // Repeated signs shrink to almost nothing on the way, but unfold to 4,500,000 in all.
  for (let id = 0; id < 50; id++)
    client.send({ msg: 'method', id: `${id}`, method: 'take', params: ['x'.repeat(90_000)] });
  await once(client.socket, 'close');
  expect(told.mock.calls).toEqual([[expect.stringMatching(/it sends too much at once$/)]]);
});

test('a client that no longer answers is given up, and one that does is kept', async () => {
  const client = await WireClient.connect(served.url(), { autoPong: false });
  await once(client.socket, 'close');
  // More than two further heartbeats, through which the bystander, who does answer, must keep its
  // link.
  await setTimeout(2.2 * heartbeat);
  await isAnswered();
});

test('a server that stops lets running calls finish, also of a client that is gone', async () => {
  const gone = await WireClient.connect(served.url());
  gone.send({ msg: 'method', id: '1', method: 'slow' });
  const call = bystander.call('slow');
  // Listens before the server stops, or the event could pass unheard.
  const closed = once(bystander.socket, 'close');
  await vi.waitFor(() => expect(begun).toBe(2));
  gone.socket.terminate();
  // Gives the server time to notice the lost client while its call, which takes 200, is still
  // running.
  await setTimeout(50);
  await served.stop();
  // Checked right after `stop` resolves, so `stop` itself must have waited for both calls. The
  // bystander's link then closes with 1001, the code for an end that goes away.
  expect(finished).toBe(2);
  expect((await call).result).toEqual(expect.any(Number));
  expect((await closed)[0]).toBe(1001);
  await served.start();
});
