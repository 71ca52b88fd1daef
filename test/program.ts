import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { buildClient } from '../scripts/build.js';
import { type RunningServer, startServer } from '../src/app/server';
import { newLogin } from '../src/platform/accounts/logins.server';
import makeEmptyDatabase, { emptyDatabase } from './empty-database';
import { lag } from './lag';
import { borrowDatabase, haveClientBuilt } from './shared';

export const phone = { width: 390, height: 844 };
export const desktop = { width: 1280, height: 800 };

export interface Visit {
  path: string;
  size?: typeof phone;
  userId?: string;
  /** Sees the page before anything is loaded. */
  onOpen?: (page: Page) => unknown;
}

/** Starts the whole program, as built, on a free port and a new database. `stop` leaves nothing behind. */
export async function startProgram(environment: NodeJS.ProcessEnv = {}): Promise<RunningServer> {
  if (process.env.TEST_LAG) lag(Number(process.env.TEST_LAG));
  await Promise.all([makeEmptyDatabase(), haveClientBuilt()]);
  const dataDir = await mkdtemp(join(tmpdir(), 'program-'));
  const server = await startServer(
    { PORT: String(await freePort()), DATA_DIR: dataDir, ...environment },
    { clientDir: buildClient(), dumpFile: emptyDatabase, running: await borrowDatabase() },
  );
  return {
    ...server,
    stop: async () => {
      await server.stop();
      await rm(dataDir, { recursive: true });
    },
  };
}

/** Each process has its own, below those that the system gives to whatever connects somewhere: a server takes a while to listen. */
let nextPort = 11_000 + (process.pid % 1000) * 20;

export async function freePort(): Promise<number> {
  const port = nextPort++;
  const server = createServer().listen(port, '127.0.0.1');
  const isFree = await once(server, 'listening').then(
    () => true,
    () => false,
  );
  if (!isFree) return freePort();
  server.close();
  await once(server, 'close');
  return port;
}

/** A browser's page of the program, for one person of its own: `userId` is signed in from the start. */
export async function openPage(browser: Browser, url: string, { path, size, userId, onOpen }: Visit): Promise<Page> {
  const context = await browser.newContext({ viewport: size ?? desktop, baseURL: url });
  context.setDefaultTimeout(45_000);
  if (userId) {
    const { token } = await newLogin(userId);
    await context.addInitScript((kept) => localStorage.setItem('signedIn', kept), JSON.stringify({ userId, token }));
  }
  const page = await context.newPage();
  await onOpen?.(page);
  await page.goto(path);
  return page;
}
