import { expect, vi } from 'vitest';
import { jobKind } from '../src/platform/jobs/queue.server';
import { query } from '../src/platform/store/database.server';

/** Whoever adds a job wakes those who work on them. */
const nothing = jobKind('nothing', async () => {});

/** Waits until all is done that is due by this process's clock, which may have been turned. */
export async function dueJobsDone(): Promise<void> {
  await nothing.add({});
  const due = 'select 1 from graphile_worker._private_jobs where run_at <= $1 and attempts < max_attempts';
  // A clock that a test has turned goes on by a little with each look: what one job adds may be due just after the question.
  const soon = () => new Date(Date.now() + 1000);
  await vi.waitFor(async () => expect(await query(due, [soon()])).toEqual([]), { timeout: 10_000 });
}
