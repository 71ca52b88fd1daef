import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import pg from 'pg';
import { afterAll, beforeAll } from 'vitest';
import { newId } from '../src/platform/ids';
import { closeStore, openStore } from '../src/platform/store/store.server';
import { emptyDatabase } from './empty-database';
import { borrowDatabase } from './shared';

/**
 * Gives the tests of a file a store of their own: an embedded database, or, with `TEST_DATABASE_URL`, a new database
 * on that PostgreSQL server. The embedded one is lent, unless the tests are about how it runs `inside` a program.
 */
export function useStore({ inside = false } = {}): void {
  let dataDir = '';
  let remove = async () => {};

  beforeAll(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'store-'));
    if (process.env.TEST_DATABASE_URL) {
      const database = await newDatabase();
      remove = database.remove;
      await openStore({ dataDir, url: database.url });
    } else await openStore({ dataDir, dumpFile: emptyDatabase, running: inside ? undefined : await borrowDatabase() });
  });

  afterAll(async () => {
    await closeStore();
    await remove();
    await rm(dataDir, { recursive: true });
  });
}

/** A new database on the PostgreSQL server of `TEST_DATABASE_URL`, made in a way of its own if one is named. */
export async function newDatabase(way = ''): Promise<{ url: string; remove: () => Promise<void> }> {
  const server = process.env.TEST_DATABASE_URL ?? '';
  const name = `test_${newId()}`;
  await onServer(server, `create database "${name}" ${way}`);
  const url = new URL(server);
  url.pathname = name;
  return { url: url.href, remove: () => onServer(server, `drop database "${name}" with (force)`) };
}

async function onServer(url: string, sql: string): Promise<void> {
  const client = new pg.Client({ connectionString: url });
  await client.connect();
  await client.query(sql);
  await client.end();
}
