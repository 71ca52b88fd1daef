import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { WebSocketServer } from 'ws';
import { id } from '../src/platform/ddp/arguments.server';
import { methods, publications } from '../src/platform/ddp/contract.server';
import { serveClients } from '../src/platform/ddp/endpoint.server';
import { collection } from '../src/platform/store/collection.server';
import type { Doc } from '../src/platform/store/documents';
import { closeStore, openStore } from '../src/platform/store/store.server';
import { toText } from '../src/platform/values';
import { emptyDatabase } from '../test/empty-database';

/**
 * The server that `ddp.ts` measures, in a process of its own: the whole wire, or a bare `ws` that moves the same bytes.
 * It does what the messages of its parent name, and answers when that is done.
 */
interface Served {
  port: number;
  /** Changes one document that all clients see. */
  change: () => unknown;
  stop: () => Promise<void>;
}

interface Member extends Doc {
  team: string;
  name: string;
  weight: number;
}

const anyone = () => true;
const membersInTeam = 25;
const http = createServer();

async function serveWire(): Promise<Served> {
  const members = collection<Member>('members', { index: ['team'] });
  const dataDir = await mkdtemp(join(tmpdir(), 'bench-'));
  await openStore({ dataDir, dumpFile: emptyDatabase });
  await members.insertMany(
    Array.from({ length: membersInTeam }, (_, index) => ({
      _id: `member${index}`,
      team: 'team',
      name: `Member ${index}`,
      weight: 70,
    })),
  );
  const endpoint = serveClients(http, {
    // Each client is somebody else: one network that asks without a pause would be held up.
    addressOf: ({ socket }) => String(socket.remotePort),
    methods: [methods({ hello: { args: [id], may: anyone, run: (name) => name } })],
    publications: [publications({ members: { args: [id], may: anyone, run: (team) => members.live({ team }) } })],
  });
  return {
    port: await listen(),
    change: () => members.updateOne({ _id: 'member0' }, { $inc: { weight: 1 } }),
    stop: async () => {
      await endpoint.close();
      await closeStore();
      await rm(dataDir, { recursive: true });
    },
  };
}

async function serveBare(): Promise<Served> {
  const sockets = new WebSocketServer({ server: http });
  sockets.on('connection', (socket) => socket.on('message', (data) => socket.send(String(data))));
  let weight = 70;
  return {
    port: await listen(),
    change: () => {
      weight++;
      const text = toText({ msg: 'changed', collection: 'members', id: 'member0', fields: { weight } });
      for (const socket of sockets.clients) socket.send(text);
    },
    stop: async () => {
      for (const socket of sockets.clients) socket.terminate();
    },
  };
}

async function listen(): Promise<number> {
  http.listen(0, '127.0.0.1');
  await once(http, 'listening');
  return (http.address() as AddressInfo).port;
}

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

const served = await (process.argv[2] === 'wire' ? serveWire() : serveBare());
const commands: Record<string, () => unknown> = {
  change: served.change,
  memory: () => {
    collectGarbage();
    // What is in use, since the size of the process changes in leaps.
    const { heapUsed, external } = process.memoryUsage();
    return heapUsed + external;
  },
  stop: served.stop,
};
process.on('message', async (name: string) => {
  process.send?.((await commands[name]?.()) ?? null);
  if (name === 'stop') process.exit();
});
process.send?.(served.port);
