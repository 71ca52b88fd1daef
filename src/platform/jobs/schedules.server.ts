import { inTurn } from '../in-turn';
import { log } from '../log.server';
import { transaction } from '../store/database.server';
import { hoursAfter, minutesAfter } from '../time/spans';
import { addDays, type Day, dayOf, endOfDay, instantOf } from '../time/zones';
import { watchedNow, whenClockIsPutBack } from './clock.server';
import { type JobOptions, jobKind, type Settle } from './queue.server';

/**
 * Work that comes for a record at a time of the day, by the clocks of a zone, whatever they are changed to. When it comes
 * next stands in the database. What fell due while no server ran is made up for at the next start: once, and only while it
 * still helps.
 */
export interface Schedule {
  /** Brings the stored time in line with the record. Whatever changes the record calls this afterwards, and each start. */
  follow: (recordId: string) => Promise<void>;
  /** Ends the work for the record, or for all, until it is followed again. */
  end: (recordId?: string) => Promise<void>;
  /** When the work for the record comes next. */
  next: (recordId: string) => Promise<Date | undefined>;
}

/** The time ("HH:mm") that clocks in the zone show. */
export interface DailyTime {
  at: string;
  timezone: string;
  /** From 0, Sunday, to 6. Without it the work comes every day. */
  weekday?: number | undefined;
}

interface Due {
  recordId: string;
  /** When the clocks showed the time. */
  due: Date;
}

interface ScheduledWork extends Omit<JobOptions<Due>, 'inTurn'> {
  /** The record's time as it is now, or nothing when no work is to come. */
  when: (recordId: string) => Promise<DailyTime | null | undefined>;
  /** Fails to be tried again, for as long as the work helps. Tried again, it does what is still to be done. */
  run: (recordId: string, due: Date, settle: Settle) => Promise<unknown>;
  /** Until when work that was due still helps. */
  helps: (due: Date, timezone: string) => Date;
  inTurn?: (recordId: string) => string;
}

export const forHours =
  (hours: number): ScheduledWork['helps'] =>
  (due) =>
    hoursAfter(due, hours);

export const onTheSameDay: ScheduledWork['helps'] = (due, timezone) => endOfDay(dayOf(due, timezone), timezone);

/** Declares work that comes again and again. Its name is stored, so it never changes. */
export function schedule(name: string, { when, run, helps, inTurn: turn, ...options }: ScheduledWork): Schedule {
  const runs = jobKind<Due & { until: Date }>(
    name,
    async ({ recordId, due, until }, settle) => {
      if (until.getTime() < Date.now()) return log.info(`Too late for ${name} ${recordId} of ${due.toISOString()}`);
      await run(recordId, due, settle);
    },
    { ...options, ...(turn && { inTurn: ({ recordId }) => turn(recordId) }) },
  );

  /** Whoever has read the record's time stores what follows before anybody else reads it. */
  const alone = <T>(recordId: string, work: () => Promise<T>) => inTurn(`${name} ${recordId}`, work);

  /** `since` tells up to when all work was taken care of: days may pass before a server runs again. */
  const clocks = jobKind<{ recordId: string; since: Date }>(`${name}Time`, ({ recordId, since }) =>
    alone(recordId, async () => {
      const time = await when(recordId);
      if (!time) return;
      const { last } = timesAround(time, watchedNow());
      await transaction(async () => {
        await wait(recordId, time);
        if (last <= since) return;
        const until = helps(last, time.timezone);
        await runs.add({ recordId, due: last, until }, { key: `${recordId} ${last.toISOString()}` });
      });
    }),
  );

  const wait = (recordId: string, time: DailyTime) => {
    const since = watchedNow();
    return clocks.add({ recordId, since }, { key: recordId, at: timesAround(time, since).next });
  };

  /**
   * Whether the stored time is the right one. One that is due already, and waits for its turn, isn't put off; nor does one come
   * again when the clock is put back by seconds right after it.
   */
  const isNext = (time: DailyTime, at: Date) =>
    isTimeOf(time, at) && at <= timesAround(time, minutesAfter(watchedNow(), 1)).next;

  const waiting = async (recordId: string) => (await clocks.list(recordId))[0]?.at;

  const followed: Schedule = {
    follow: (recordId) =>
      alone(recordId, async () => {
        const time = await when(recordId);
        if (!time) return clocks.remove(recordId);
        const known = await waiting(recordId);
        if (!known || !isNext(time, known)) await wait(recordId, time);
      }),
    async end(recordId) {
      if (recordId !== undefined) return clocks.remove(recordId);
      for (const kind of [clocks, runs]) for (const { key } of await kind.list()) await kind.remove(key);
    },
    next: async (recordId) => ((await when(recordId)) ? waiting(recordId) : undefined),
  };
  whenClockIsPutBack(async () => {
    for (const { key } of await clocks.list()) await followed.follow(key);
  });
  return followed;
}

const weekdayOf = (day: Day): number => new Date(day).getUTCDay();

/** Whether it comes at that instant. */
function isTimeOf({ at, timezone, weekday }: DailyTime, instant: Date): boolean {
  const day = dayOf(instant, timezone);
  return (weekday ?? weekdayOf(day)) === weekdayOf(day) && Number(instantOf(day, at, timezone)) === Number(instant);
}

/** The last time that has come, and the next one. */
function timesAround({ at, timezone, weekday }: DailyTime, now: Date): { last: Date; next: Date } {
  const step = weekday === undefined ? 1 : 7;
  const today = dayOf(now, timezone);
  let day = addDays(today, weekday === undefined ? -1 : weekday - weekdayOf(today) - step);
  let last = instantOf(day, at, timezone);
  for (;;) {
    day = addDays(day, step);
    const next = instantOf(day, at, timezone);
    if (next > now) return { last, next };
    last = next;
  }
}
