import { AsyncLocalStorage } from 'node:async_hooks';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { log } from '../log.server';
import { nextRun, type Recurrence, startRecurring, stopAllRecurring, stopRecurring } from './recurring.server';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(async () => {
  await stopAllRecurring();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const minute = 60_000;
const day = 24 * 60 * minute;

/** Lets the days pass from the date on, and tells when the job ran. */
async function runsFrom(date: string, recurrence: Recurrence, duration: number): Promise<string[]> {
  vi.setSystemTime(new Date(date));
  const runs: string[] = [];
  startRecurring('job', recurrence, async () => runs.push(new Date().toISOString().replace(':00.000Z', '')));
  await vi.advanceTimersByTimeAsync(duration);
  return runs;
}

test.each<[string, string, Recurrence, string[]]>([
  [
    'daily, clocks forward',
    '2026-03-07',
    { at: '09:00', timezone: 'America/New_York' },
    ['2026-03-07T14:00', '2026-03-08T13:00', '2026-03-09T13:00'],
  ],
  [
    'daily, clocks back',
    '2026-10-24',
    { at: '09:00', timezone: 'Europe/Berlin' },
    ['2026-10-24T07:00', '2026-10-25T08:00', '2026-10-26T08:00'],
  ],
  [
    'a time that the clocks skip',
    '2026-03-07',
    { at: '02:30', timezone: 'America/New_York' },
    ['2026-03-07T07:30', '2026-03-08T07:00', '2026-03-09T06:30'],
  ],
  [
    'a time that they show twice',
    '2026-10-31',
    { at: '01:30', timezone: 'America/New_York' },
    ['2026-10-31T05:30', '2026-11-01T05:30', '2026-11-02T06:30'],
  ],
  [
    'weekly, a day ahead of UTC',
    '2026-06-06',
    { at: '00:15', timezone: 'Asia/Kolkata', weekday: 1 },
    ['2026-06-07T18:45'],
  ],
])('%s', async (_, date, recurrence, runs) => {
  expect(await runsFrom(date, recurrence, 3 * day)).toEqual(runs);
});

test('every so many seconds', async () => {
  const runs = await runsFrom('2026-01-01', { everySeconds: 30 }, 5 * minute);
  expect(runs.length).toBeGreaterThanOrEqual(9);
  const gaps = runs.slice(1).map((run, index) => Date.parse(run) - Date.parse(runs[index] ?? ''));
  expect(new Set(gaps)).toEqual(new Set([30_000]));
});

test('a job is found, replaced and removed by its name', async () => {
  vi.setSystemTime(new Date('2026-01-01'));
  const [first, second] = [vi.fn(), vi.fn()];
  startRecurring('job', { at: '10:00', timezone: 'UTC' }, first);
  startRecurring('job', { at: '11:00', timezone: 'UTC' }, second);
  expect(nextRun('job')).toEqual(new Date('2026-01-01T11:00Z'));
  await vi.advanceTimersByTimeAsync(day);
  stopRecurring('job');
  expect(nextRun('job')).toBeUndefined();
  await vi.advanceTimersByTimeAsync(day);
  expect([first, second].map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
});

test('a failed run is logged and the next one comes; a long one is not started twice', async () => {
  const failure = vi.spyOn(log, 'error').mockImplementation(() => {});
  vi.spyOn(log, 'info').mockImplementation(() => {});
  let runs = 0;
  let end = () => {};
  startRecurring('job', { everySeconds: 10 }, async () => {
    runs++;
    if (runs === 1) throw new Error('no luck');
    await new Promise<void>((resolve) => {
      end = resolve;
    });
  });
  await vi.advanceTimersByTimeAsync(minute);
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

test('a job acts for nobody, whoever started it', async () => {
  const caller = new AsyncLocalStorage<string>();
  const seen: unknown[] = [];
  caller.run('ann', () => startRecurring('job', { everySeconds: 1 }, async () => seen.push(caller.getStore())));
  await vi.advanceTimersByTimeAsync(5000);
  expect(new Set(seen)).toEqual(new Set([undefined]));
});

test.each([
  [{ at: '*:*', timezone: 'UTC' }, '*:*'],
  [{ at: '25:00', timezone: 'UTC' }, '25'],
  [{ at: '09:00', timezone: 'Nowhere/Town' }, 'Nowhere/Town'],
])('what is no time is refused and changes nothing: %j', (recurrence, named) => {
  startRecurring('job', { everySeconds: 60 }, async () => {});
  expect(() => startRecurring('job', recurrence, async () => {})).toThrow(named);
  expect(nextRun('job')).toBeDefined();
});
