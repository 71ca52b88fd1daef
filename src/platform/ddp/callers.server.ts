import { setTimeout as pause } from 'node:timers/promises';
import { Ambient } from '../ambient.server';
import { networkOf } from '../http/networks.server';
import { SharedPlaces } from '../shared-places.server';
import { Asker } from '../store/askers.server';
import type { Caller } from './caller.server';

/**
 * Who counts as one, on however many links: an account, a gateway, and all others of a network together. Each has some calls
 * running, fewer once it has taken much of the server, and the next ones wait.
 */
const kinds = {
  user: {
    running: new SharedPlaces('calls', { each: fewerOfMany(10), waiting: 20 }),
    // Opening a large screen takes less.
    allowance: { atOnce: 500, share: 0.25 },
  },
  gateway: {
    running: new SharedPlaces('calls', { each: 10, waiting: 20 }),
    allowance: { atOnce: 10_000, share: 0.5 },
  },
  // All players of a club may answer their surveys at the same time.
  network: {
    running: new SharedPlaces('calls', { each: fewerOfMany(40), waiting: 100 }),
    allowance: { atOnce: 10_000, share: 0.5 },
  },
};

function fewerOfMany(most: number): (owner: string) => number {
  return (owner) => (askerOf(owner).asked.excess > 0 ? Math.ceil(0.4 * most) : most);
}

/** Named as in the log. */
export const ownerOf = ({ userId, address, connectionId, isGateway }: Caller): string => {
  if (userId) return `user ${userId}`;
  return isGateway ? `gateway ${connectionId}` : `network ${networkOf(address)}`;
};

const kindOf = (owner: string) => kinds[owner.slice(0, owner.indexOf(' ')) as keyof typeof kinds];

const askers = new Map<string, Asker>();

export function askerOf(owner: string): Asker {
  const known = askers.get(owner);
  if (known) return known;
  if (askers.size >= 1000) for (const [other, asker] of askers) if (asker.isNew) askers.delete(other);
  const asker = new Asker(owner, kindOf(owner).allowance);
  askers.set(owner, asker);
  return asker;
}

const ambient = new Ambient<() => void>();

/** Milliseconds that the least of calls takes here and there. */
const least = 0.5;
/** Milliseconds that each waits whose owner has taken too much, while others ask as well. */
const pauseOfMany = 10;

/** Runs a call, or begins a subscription, when its owner may have one more. */
export async function inPlaceOf<T>(owner: string, work: () => Promise<T>): Promise<T> {
  const leave = await kindOf(owner).running.enter(owner);
  try {
    const { asked } = askerOf(owner);
    asked.add(least);
    if (asked.excess > 0 && Object.values(kinds).some(({ running }) => running.hasOthersThan(owner))) {
      await pause(pauseOfMany);
    }
    return await ambient.run(leave, work);
  } finally {
    leave();
  }
}

/** For subscriptions that decide again what they show. */
export const decisions = new SharedPlaces('subscriptions to be renewed', { each: 50, waiting: 5000 });

/** For answers of many megabytes: each is in memory until its client has read it. */
export const largeAnswers = new SharedPlaces('large answers', { each: 1, waiting: 3 });

/** What runs waits for something that isn't this server's work, such as a mail server: others of its owner may go on. */
export const makeWay = (): void => ambient.value?.();
