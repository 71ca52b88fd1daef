import type { Pool } from 'pg';
import { log } from '../log.server';

const everyTenMinutes = 10 * 60_000;

/** Looks after an embedded database until the returned function is called. */
export function keepHouse(pool: Pool): () => Promise<void> {
  let running = Promise.resolve();
  const timer = setInterval(() => {
    running = tidyUp(pool).catch((error) => log.error('The embedded database could not be tidied up', error));
  }, everyTenMinutes);
  timer.unref();
  return () => {
    clearInterval(timer);
    return running;
  };
}

/**
 * Does what a PostgreSQL server does by itself in the background, and the embedded one doesn't: gives the room of changed
 * and removed rows to new ones, learns how values are spread, so that questions find the right index, and lets go of the
 * log that only a restart would need. Each table is a request of its own, so that others are answered in between.
 */
export async function tidyUp(pool: Pool): Promise<void> {
  const { rows } = await pool.query<{ name: string }>(
    `select relid::regclass::text as name from pg_stat_user_tables
     where greatest(n_dead_tup, n_mod_since_analyze) > 500 + n_live_tup / 10`,
  );
  for (const { name } of rows) await pool.query(`vacuum (analyze) ${name}`);
  await pool.query('checkpoint');
}
