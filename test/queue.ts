import { query } from '../src/platform/store/database.server';

/** Has the queue begin now with what it was to do later. */
export const hurryJobs = () => query('update graphile_worker._private_jobs set run_at = now() where run_at > now()');
