import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { type WebSocket, WebSocketServer } from 'ws';
import { players, teams, users } from '../src/model/people/records.server';
import { liveFeedMethods, liveFeedPublications } from '../src/model/sensors/live-feeds.server';
import { serveClients } from '../src/platform/ddp/endpoint.server';
import { readSettings, useSettings } from '../src/platform/settings.server';
import { closeStore, openStore } from '../src/platform/store/store.server';
import { emptyDatabase } from '../test/empty-database';
import { becoming } from '../test/people';

/**
 * The server that `live-packets.ts` measures, in a process of its own: the real feed, or a bare `ws` that passes on what it
 * gets and answers its sender. In both, a transmitter's name begins with that of its team. It answers each command of its parent.
 */
const http = createServer();
const created = new Date();

/** The command line names how many teams there are, and how many players. */
const [kind, teamCount = '0', playerCount = '0'] = process.argv.slice(2);
const teamIds = Array.from({ length: Number(teamCount) }, (_, index) => `team${index}`);

async function serveFeed(): Promise<() => Promise<void>> {
  const dataDir = await mkdtemp(join(tmpdir(), 'bench-'));
  useSettings(readSettings({ DATA_DIR: dataDir }));
  await openStore({ dataDir, dumpFile: emptyDatabase });
  const metrics = { distance: 'miles', speed: 'mph' };
  await users.insertMany(teamIds.map((teamId) => ({ _id: `coach of ${teamId}`, created })));
  await teams.insertMany(
    teamIds.map((_id) => ({ _id, teamName: _id, coachId: `coach of ${_id}`, playerIds: null, metrics, created })),
  );
  await players.insertMany(
    Array.from({ length: Number(playerCount) }, (_, index) => {
      const teamId = teamIds[index % teamIds.length] ?? '';
      const _id = `${teamId} ${index}`;
      return { _id, transmitterId: _id, coach: `coach of ${teamId}`, teams: [teamId], created };
    }),
  );
  const endpoint = serveClients(http, { methods: [liveFeedMethods, becoming], publications: [liveFeedPublications] });
  return async () => {
    await endpoint.close();
    await closeStore();
    await rm(dataDir, { recursive: true });
  };
}

/** As many bytes as a phone gets for each packet that it sends. */
const answer = '{"msg":"result","id":"1"}{"msg":"updated","methods":["1"]}';

async function serveBare(): Promise<() => Promise<void>> {
  const server = new WebSocketServer({ server: http });
  const watching = new Map<string, WebSocket[]>();
  server.on('connection', (socket) =>
    socket.on('message', (data) => {
      const text = String(data);
      const team = /"transmitterId":"(\w+)/.exec(text)?.[1];
      const watched = /"teamId":"(\w+)/.exec(text)?.[1];
      if (watched) watching.set(watched, [...(watching.get(watched) ?? []), socket]);
      if (!team || watched) return socket.send(text);
      for (const watcher of watching.get(team) ?? []) watcher.send(text);
      socket.send(answer);
    }),
  );
  return async () => {
    for (const socket of server.clients) socket.terminate();
  };
}

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

const stop = await (kind === 'feed' ? serveFeed() : serveBare());
http.listen(0, '127.0.0.1');
await once(http, 'listening');

const commands: Record<string, () => unknown> = {
  /** Milliseconds of the processor. */
  time: () => {
    const { user, system } = process.cpuUsage();
    return (user + system) / 1000;
  },
  memory: async () => {
    collectGarbage();
    // What lies outside the heap goes a moment after what held it.
    await pause(500);
    collectGarbage();
    const { heapUsed, external } = process.memoryUsage();
    return heapUsed + external;
  },
  stop,
};
process.on('message', async (name: string) => {
  process.send?.((await commands[name]?.()) ?? null);
  if (name === 'stop') process.exit();
});
// Whoever measures may have failed.
process.on('disconnect', () => process.exit());
process.send?.((http.address() as AddressInfo).port);
