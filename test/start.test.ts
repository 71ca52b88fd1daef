import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { freePort } from './program';
import { WireClient } from './wire';

const script = fileURLToPath(new URL('../scripts/start.js', import.meta.url));
let dataDir = '';
let port = 0;
let running: Started;

interface Started {
  process: ChildProcess;
  output: () => string;
  ended: Promise<number | null>;
}

function start(environment: NodeJS.ProcessEnv): Started {
  const started = spawn(process.execPath, [script], {
    env: { ...process.env, NODE_ENV: undefined, PORT: String(port), DATA_DIR: dataDir, ...environment },
  });
  let output = '';
  for (const stream of [started.stdout, started.stderr]) stream.on('data', (chunk) => (output += chunk));
  return { process: started, output: () => output, ended: once(started, 'close').then(([code]) => code) };
}

async function ready({ ended, output }: Started): Promise<void> {
  const failed = ended.then(() => {
    throw new Error(`The server ended: ${output()}`);
  });
  while (!output().includes('Ready')) await Promise.race([failed, pause(50)]);
  failed.catch(() => {});
}

beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'start-'));
  port = await freePort();
  running = start({});
  await ready(running);
});

afterAll(async () => {
  running.process.kill('SIGKILL');
  await running.ended;
  await rm(dataDir, { recursive: true });
});

// These leave the running server alone, so that they needn't wait for each other.
test.concurrent.each([
  ['a wrong setting', async () => ({ PORT: 'eighty' }), 'The setting PORT must be a port number'],
  ['a data folder in use', async () => ({}), `Another process is using the data folder ${'dataDir'}. End it first`],
  [
    'a port that is taken',
    async () => {
      const other = createServer().listen(0, '127.0.0.1').unref();
      await once(other, 'listening');
      const taken = (other.address() as AddressInfo).port;
      return { PORT: String(taken), DATA_DIR: await mkdtemp(join(dataDir, 'other-')) };
    },
    /^Port \d+ is taken by another program; choose one with PORT=…$/,
  ],
])('%s stops the start with one line', async (_, environment, line) => {
  const { output, ended } = start(await environment());
  expect(await ended).toBe(1);
  expect(output().trim()).toEqual(
    typeof line === 'string' ? line.replace('dataDir', dataDir) : expect.stringMatching(line),
  );
});

test.concurrent('a database that does not answer yet is waited for', async () => {
  const { process, output, ended } = start({
    DATABASE_URL: `postgres://club:secret@127.0.0.1:${await freePort()}/club`,
  });
  await vi.waitFor(() => expect(output()).toMatch(/Waiting for the database.*ECONNREFUSED/));
  await pause(1500);
  expect(output().match(/Waiting/g)).toHaveLength(1);
  process.kill('SIGTERM');
  await ended;
});

test('a signal lets a running call finish, and what it stored is there after the next start', async () => {
  const client = await WireClient.connect(`ws://127.0.0.1:${port}/websocket`);
  const password = { digest: 'a'.repeat(64), algorithm: 'sha-256' };
  const signUp = client.call('createUser', { email: 'ann@club.example', password });
  // The server has the call as soon as it has answered a later ping.
  client.send({ msg: 'ping' });
  await client.next(({ msg }) => msg === 'pong');
  // On this one nobody ever says anything.
  await once(
    connect(port, '127.0.0.1').on('error', () => {}),
    'connect',
  );
  running.process.kill('SIGTERM');
  expect(await signUp).toMatchObject({ result: { id: expect.any(String) } });
  expect(await running.ended).toBe(0);

  running = start({});
  await ready(running);
  const again = await WireClient.connect(`ws://127.0.0.1:${port}/websocket`);
  const login = await again.call('login', { user: { email: 'ann@club.example' }, password });
  expect(login).toMatchObject({ result: { id: expect.any(String) } });
});
