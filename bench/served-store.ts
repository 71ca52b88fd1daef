/*
 * Gives a measurement a fresh store in a temporary directory and a local server in front of it,
 * then takes both down again, also when the measurement throws. Settings are in place before the
 * store opens, and clients are closed before the store they use.
 */
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Methods } from '../src/platform/ddp/contract.server';
import { serveClients } from '../src/platform/ddp/endpoint.server';
import { readSettings, useSettings } from '../src/platform/settings.server';
import { closeStore, openStore } from '../src/platform/store/store.server';
import makeEmptyDatabase, { emptyDatabase } from '../test/empty-database';

/** Runs a measurement on an empty store, which clients reach at the address meanwhile. */
export async function onServedStore<T>(methods: Methods[], measure: (url: string) => Promise<T>): Promise<T> {
  await makeEmptyDatabase();
  const dataDir = await mkdtemp(join(tmpdir(), 'bench-'));
  useSettings(readSettings({ DATA_DIR: dataDir }));
  await openStore({ dataDir, dumpFile: emptyDatabase });
  const server = createServer();
  const clients = serveClients(server, { methods, publications: [] });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  try {
    return await measure(`ws://127.0.0.1:${(server.address() as AddressInfo).port}/websocket`);
  } finally {
    await clients.close();
    server.close();
    await closeStore();
    await rm(dataDir, { recursive: true });
  }
}
