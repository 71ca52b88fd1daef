/*
 * Checks the recurring jobs on fake timers, so that minutes pass without waiting. The jobs stand
 * in a state that all tests here share, so each test has to let its runs end: the cleanup waits
 * for them.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { log } from '../log.server';
import { startRecurring, stopAllRecurring, stopRecurring } from './recurring.server';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(async () => {
  // Comes before the real timers are back, since the intervals were set on the fake ones and have
  // to be cleared there.
  await stopAllRecurring();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const minute = 60_000;

test('a recurring job comes at once and every so many seconds, until it is replaced or removed by its name', async () => {
  const [first, second] = [vi.fn(), vi.fn()];
  startRecurring('job', 30, first);
  await vi.advanceTimersByTimeAsync(5 * minute);
  // One run at the start and one after each 30 of the 300 seconds: 1 + 10.
  expect(first).toHaveBeenCalledTimes(11);
  startRecurring('job', 60, second);
  await vi.advanceTimersByTimeAsync(2 * minute);
  stopRecurring('job');
  await vi.advanceTimersByTimeAsync(minute);
  expect([first, second].map(({ mock }) => mock.calls.length)).toEqual([11, 3]);
});

test('a recurring job that fails is logged and comes again, and a long one is not started twice', async () => {
  const failure = vi.spyOn(log, 'error').mockImplementation(() => {});
  vi.spyOn(log, 'info').mockImplementation(() => {});
  let runs = 0;
  let end = () => {};
  startRecurring('job', 10, async () => {
    runs++;
    if (runs === 1) throw new Error('no luck');
    await new Promise<void>((resolve) => {
      end = resolve;
    });
  });
  await vi.advanceTimersByTimeAsync(minute);
  // The first fails at 0 seconds, the second hangs from 10 on, and the ticks from 20 to 60 find it
  // running.
  expect(runs).toBe(2);
  expect(failure).toHaveBeenCalledExactlyOnceWith('The job job failed', new Error('no luck'));

  let stopped = false;
  const stopping = stopAllRecurring().then(() => {
    stopped = true;
  });
  await vi.advanceTimersByTimeAsync(minute);
  expect(stopped).toBe(false);
  end();
  await stopping;
  expect(runs).toBe(2);
});

test('a recurring job acts for no user, whoever started it', async () => {
  const caller = new AsyncLocalStorage<string>();
  const seen: unknown[] = [];
  // The first run begins inside this call and the timer is set in it, so without a context of
  // their own all runs would see 'ann'.
  caller.run('ann', () => startRecurring('job', 1, async () => seen.push(caller.getStore())));
  await vi.advanceTimersByTimeAsync(5000);
  expect(new Set(seen)).toEqual(new Set([undefined]));
});
