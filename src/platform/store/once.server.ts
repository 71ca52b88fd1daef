import { query, transaction } from './database.server';
import { prepareToo } from './store.server';

/** Changes to what earlier versions have stored. Each is made once in a database, under a name that never changes. */

prepareToo(async () => {
  await query('create table if not exists "changesMade" (name text primary key)');
});

export const once = (name: string, change: () => Promise<void>): Promise<void> =>
  transaction(async () => {
    const isFirst = await query('insert into "changesMade" values ($1) on conflict do nothing returning name', [name]);
    if (isFirst.length > 0) await change();
  });
