import { log } from '../log.server';

/**
 * A clock can be weeks ahead for a moment, as after a power cut. What was worked out by it then, such as when something comes
 * next, is wrong for as long, so whoever keeps such times hears when the clock is put back.
 */
export const whenClockIsPutBack = (work: () => Promise<unknown>): void => void listeners.push(work);

const listeners: (() => Promise<unknown>)[] = [];
let latest = 0;

/** The time, for those who work out by it what they keep: a clock that was ahead only while they asked is noticed too. */
export function watchedNow(): Date {
  const now = Date.now();
  latest = Math.max(latest, now);
  return new Date(now);
}

/** Runs every few seconds. */
export async function watchClock(): Promise<void> {
  const now = Date.now();
  const back = latest - now;
  latest = now;
  // Clocks are set right by a part of a second all the time.
  if (back < 1000) return;
  log.info(`The clock was put back by ${Math.round(back / 1000)} seconds`);
  for (const work of listeners) await work();
}
