import { expect, vi } from 'vitest';
import { query } from '../src/platform/store/database.server';

/** Has the queue begin now with what it was to do later. */
export const hurryJobs = () => query('update graphile_worker._private_jobs set run_at = now() where run_at > now()');

/** Has it try again now what has failed, once it has noted so. */
export async function hurryRetries(): Promise<void> {
  const late =
    'update graphile_worker._private_jobs set run_at = now() where run_at > now() and attempts > 0 returning id';
  await vi.waitFor(async () => expect(await query(late)).not.toEqual([]));
}
