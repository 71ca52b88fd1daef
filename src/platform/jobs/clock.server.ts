import { log } from '../log.server';

/**
 * A clock can be weeks ahead for a moment, as after a power cut. What was worked out by it then, such as when something comes
 * next, is wrong for as long, so whoever keeps such times hears when the clock is put back.
 */
export const whenClockIsPutBack = (work: () => Promise<unknown>): void => void listeners.push(work);

const listeners: (() => Promise<unknown>)[] = [];
let latest = 0;

/** Runs every few seconds. */
export async function watchClock(): Promise<void> {
  const now = Date.now();
  const back = latest - now;
  latest = now;
  if (back <= 0) return;
  log.info(`The clock was put back by ${Math.round(back / 1000)} seconds`);
  for (const work of listeners) await work();
}
