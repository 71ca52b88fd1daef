import { once } from 'node:events';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useEndpoint, WireClient } from '../../../test/wire';
import { log } from '../log.server';
import { number } from './arguments.server';
import { methods } from './contract.server';

const anyone = () => true;
let finished = 0;

const served = useEndpoint({
  methods: [
    methods({
      much: { args: [number], may: anyone, run: (length) => 'much '.repeat(length / 5) },
      slow: {
        args: [],
        may: anyone,
        run: async () => {
          await setTimeout(200);
          return ++finished;
        },
      },
    }),
  ],
  publications: [],
  limits: { frame: 100_000, unsent: 1_000_000, messagesPerSecond: 500, heartbeat: 100 },
});

const told = vi.spyOn(log, 'info').mockImplementation(() => {});
let bystander: WireClient;
beforeEach(async () => {
  bystander = await WireClient.connect(served.url());
});
afterEach(() => {
  told.mockClear();
  bystander.socket.terminate();
});

const isAnswered = async () => expect((await bystander.call('much', 5)).result).toBe('much ');

test('a client that reads too slowly is dropped', async () => {
  // Uncompressed, since what waits would fit into the sockets' own buffers otherwise.
  const client = await WireClient.connect(served.url(), { perMessageDeflate: false });
  client.socket.pause();
  for (let call = 0; call < 50; call++) {
    client.send({ msg: 'method', id: `${call}`, method: 'much', params: [1_000_000] });
  }
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  expect(told.mock.calls[0]?.[0]).toMatch(/^Dropped a client at \S+: it reads too slowly$/);
  await isAnswered();
});

test('a frame over the limit ends the link, and the client hears why', async () => {
  const client = await WireClient.connect(served.url());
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

test('a client that no longer answers is given up, and one that does is kept', async () => {
  const client = await WireClient.connect(served.url(), { autoPong: false });
  await once(client.socket, 'close');
  await setTimeout(300);
  await isAnswered();
});

test('a server that stops lets running calls finish, also of a client that is gone', async () => {
  const gone = await WireClient.connect(served.url());
  gone.send({ msg: 'method', id: '1', method: 'slow' });
  const call = bystander.call('slow');
  const closed = once(bystander.socket, 'close');
  await setTimeout(50);
  gone.socket.terminate();
  await setTimeout(50);
  await served.stop();
  expect(finished).toBe(2);
  expect((await call).result).toEqual(expect.any(Number));
  expect((await closed)[0]).toBe(1001);
  await served.start();
});
