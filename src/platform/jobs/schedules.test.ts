/*
 * Checks which time a schedule picks next for a record, and whether its work is done once, late,
 * again after a failure, or not at all. Two schedules share `time`, `read`, `work` and `runs`:
 * through these a test sets what the schedules read and sees what they did. A test turns the date,
 * has `follow` take up record 'a', then asks `next` or starts the jobs and waits for `runs`.
 * Afterwards the jobs are stopped before the schedules are ended.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useStore } from '../../../test/store';
import { log } from '../log.server';
import { watchClock } from './clock.server';
import { startJobs, stopJobs } from './jobs.server';
import { type DailyTime, forHours, onTheSameDay, schedule } from './schedules.server';

useStore();

let time: DailyTime | undefined;
let runs: [string, string][] = [];
let work = async () => {};
/** Takes its time with what it has read. */
let read = async () => {};

const options = {
  when: async () => {
    // Taken before the wait, so a test that holds `read` can change `time` while an older value is
    // still on its way.
    const known = time;
    await read();
    return known;
  },
  run: async (recordId: string, due: Date) => {
    await work();
    runs.push([recordId, written(due)]);
  },
};
const soon = schedule('soon', { ...options, helps: forHours(2) });
const today = schedule('today', { ...options, helps: onTheSameDay });

/**
 * Whole minutes lose their seconds and zone, as in '2026-03-07T14:00'. Any other time keeps them,
 * so it can't pass for a whole minute.
 */
const written = (date: Date | undefined) => date?.toISOString().replace(':00.000Z', '') ?? 'never';
/**
 * Only `Date` is faked. Timers stay real, as `pause` and the jobs need them to go on.
 */
const turnClock = (to: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${to}Z`) });

beforeEach(() => {
  runs = [];
  work = async () => {};
  read = async () => {};
  vi.spyOn(log, 'info').mockImplementation(() => {});
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await stopJobs();
  await soon.end();
  await today.end();
});
afterAll(stopJobs);

const newYork = 'America/New_York';
test.each<[string, DailyTime, string, string[]]>([
  [
    'clocks forward',
    { at: '09:00', timezone: newYork },
    '2026-03-07T00:00',
    ['2026-03-07T14:00', '2026-03-08T13:00', '2026-03-09T13:00'],
  ],
  [
    'clocks back',
    { at: '09:00', timezone: 'Europe/Berlin' },
    '2026-10-24T00:00',
    ['2026-10-24T07:00', '2026-10-25T08:00', '2026-10-26T08:00'],
  ],
  [
    'a time that the clocks skip',
    { at: '02:30', timezone: newYork },
    '2026-03-07T00:00',
    ['2026-03-07T07:30', '2026-03-08T07:00', '2026-03-09T06:30'],
  ],
  [
    'a time that they show twice',
    { at: '01:30', timezone: newYork },
    '2026-10-31T00:00',
    ['2026-10-31T05:30', '2026-11-01T05:30', '2026-11-02T06:30'],
  ],
  [
    'weekly, a day ahead of UTC',
    { at: '00:15', timezone: 'Asia/Kolkata', weekday: 1 },
    '2026-06-07T18:45',
    ['2026-06-14T18:45', '2026-06-21T18:45'],
  ],
])('a schedule goes by the clocks of its zone: %s', async (_, at, from, expected) => {
  // New York's 09:00 is 14:00 UTC on 7 March and 13:00 from the 8th, when its clocks go forward.
  // The skipped 02:30 becomes 07:00 UTC, which is 03:00 there, the first minute after the gap. Of
  // two 01:30s the first counts, 05:30 UTC.
  time = at;
  const found: string[] = [];
  // Each time found is the next turn's clock, so `next` has to be later than now, never equal to
  // it: the weekly case starts at a due time and expects the one a week later.
  for (let now = from; found.length < expected.length; found.push(now)) {
    turnClock(now);
    // Without this, `follow` would keep the time that is just due, as the next test shows.
    await soon.end('a');
    await soon.follow('a');
    now = written(await soon.next('a'));
  }
  expect(found).toEqual(expected);
});

test.each([
  ['at its time', soon, '2026-03-08T13:00', ['2026-03-08T13:00']],
  ['an hour late', soon, '2026-03-08T14:00', ['2026-03-08T13:00']],
  ['too late', soon, '2026-03-08T15:01', []],
  ['in the evening, which will do', today, '2026-03-09T03:59', ['2026-03-08T13:00']],
  ['after midnight, which won’t', today, '2026-03-09T04:01', []],
  ['days later, where only the last one counts', soon, '2026-03-11T13:05', ['2026-03-11T13:00']],
])('work due while no server runs is done once, if it still helps: %s', async (_, scheduled, back, expected) => {
  // This is 13:00 UTC on 8 March. `soon` helps for two hours, so 15:01 is too late, while `today`
  // helps until New York's midnight, 04:00 UTC.
  time = { at: '09:00', timezone: newYork };
  turnClock('2026-03-08T12:55');
  await scheduled.follow('a');
  turnClock(back);
  // What a start does, and what somebody saves in that moment, doesn't put it off.
  await scheduled.follow('a');
  startJobs();
  // Comes before the look at `runs`: where nothing is expected, an empty list would pass before
  // the jobs had done anything.
  await vi.waitFor(async () => expect((await scheduled.next('a'))?.getTime()).toBeGreaterThan(Date.now()));
  await vi.waitFor(() => expect(runs).toEqual(expected.map((due) => ['a', due])));
  await stopJobs();
  startJobs();
  // Real time, in which a second start could wrongly do the work again.
  await pause(500);
  expect(runs).toHaveLength(expected.length);
});

test('scheduled work that fails is tried again, beside the next one and only while it helps', async () => {
  vi.spyOn(log, 'error').mockImplementation(() => {});
  // The database's own clock has a say in when a job is tried again.
  const day = `${new Date().getFullYear() + 1}-01-01`;
  time = { at: '09:00', timezone: 'UTC' };
  turnClock(`${day}T08:59`);
  await soon.follow('a');
  // Puts the harmless `work` back before it throws, so only the first try fails. As `run` notes a
  // run after `work`, the failed try leaves nothing in `runs`.
  const fails = vi.fn(async () => {
    work = async () => {};
    throw new Error('no luck');
  });
  work = fails;
  turnClock(`${day}T09:00`);
  startJobs();
  await vi.waitFor(() => expect(fails).toHaveBeenCalledOnce());
  // Half an hour late is within the two hours. The new try still gets 09:00 as its due time, and
  // the next day's time stands beside it.
  turnClock(`${day}T09:30`);
  await vi.waitFor(() => expect(runs).toEqual([['a', `${day}T09:00`]]));
  expect(written(await soon.next('a'))).toBe(`${day.slice(0, -1)}2T09:00`);
});

test('a scheduled time that is changed just as the old one comes is the next one', async () => {
  time = { at: '09:00', timezone: 'UTC' };
  turnClock('2026-01-01T08:59');
  await soon.follow('a');
  turnClock('2026-01-01T09:00');
  // Else the start would follow the record too.
  await watchClock();
  let goOn = () => {};
  // Holds only the first read, the one of the started job, until `goOn` is called. Later reads
  // pass at once.
  const reading = vi.fn(async () => {
    read = async () => {};
    await new Promise<void>((resolve) => {
      goOn = resolve;
    });
  });
  read = reading;
  startJobs();
  await vi.waitFor(() => expect(reading).toHaveBeenCalledOnce());
  time = { at: '10:00', timezone: 'UTC' };
  // Not awaited before `goOn`, since it could be waiting for the very read that is held. The pause
  // lets the two overlap.
  const followed = soon.follow('a');
  await pause(50);
  goOn();
  await followed;
  // The old time's work is still done, but the job's stale 09:00 mustn't overwrite the new time:
  // next is 10:00 the same day, not 09:00 tomorrow.
  await vi.waitFor(() => expect(runs).toEqual([['a', '2026-01-01T09:00']]));
  expect(written(await soon.next('a'))).toBe('2026-01-01T10:00');
});

test('a clock that was a month ahead for a moment puts no scheduled work off', async () => {
  time = { at: '09:00', timezone: newYork };
  turnClock('2026-03-08T13:59');
  await watchClock();
  turnClock('2026-04-08T14:00');
  await soon.follow('a');
  await today.follow('a');
  expect(written(await soon.next('a'))).toBe('2026-04-09T13:00');
  turnClock('2026-03-08T14:00');
  // `today` is put right by being followed again, `soon` only by the watch below. At 14:00 UTC
  // that day's 13:00 is over, so both come to 9 March.
  await today.follow('a');
  expect(written(await today.next('a'))).toBe('2026-03-09T13:00');
  await watchClock();
  expect(written(await soon.next('a'))).toBe('2026-03-09T13:00');
});

test('scheduled work doesn’t come again when the clock is put back by seconds right after it', async () => {
  time = { at: '09:00', timezone: 'UTC' };
  turnClock('2026-01-01T09:00:02');
  await watchClock();
  await soon.follow('a');
  // Five seconds back, 09:00 lies ahead once more. Unlike after the jump of a month, the next time
  // has to stay where it is.
  turnClock('2026-01-01T08:59:57');
  await watchClock();
  expect(written(await soon.next('a'))).toBe('2026-01-02T09:00');
});

test('a record that no longer has a time has no more scheduled work, and an invalid time is refused', async () => {
  time = { at: '09:00', timezone: 'UTC' };
  turnClock('2026-01-01T08:59');
  await soon.follow('a');
  time = { at: '10:00', timezone: 'UTC' };
  await soon.follow('a');
  expect(written(await soon.next('a'))).toBe('2026-01-01T10:00');
  // Each one spoils a single field, and the error has to quote the wrong value.
  for (const wrong of [{ at: '9 am' }, { at: '25:00' }, { timezone: 'Nowhere/Town' }]) {
    time = { at: '10:00', timezone: 'UTC', ...wrong };
    await expect(soon.follow('a')).rejects.toThrow(Object.values(wrong)[0]);
  }
  time = undefined;
  await soon.follow('a');
  // Set without `follow`, so that `next` shows what was stored and not what `when` would say now.
  time = { at: '10:00', timezone: 'UTC' };
  expect(await soon.next('a')).toBeUndefined();
});
