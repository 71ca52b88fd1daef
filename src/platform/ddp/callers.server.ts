import { AsyncLocalStorage } from 'node:async_hooks';
import { networkOf } from '../http/networks.server';
import { SharedPlaces } from '../shared-places.server';
import { Asker } from '../store/questions.server';
import type { Caller } from './caller.server';

/**
 * Who counts as one, on however many links: an account, a gateway, and all others of a network together. Each has some calls
 * running, and the next ones wait.
 */
const kinds = {
  one: {
    running: new SharedPlaces('calls', { each: 10, waiting: 20 }),
    // Opening a large screen takes less.
    allowance: { atOnce: 300, share: 0.1 },
  },
  // All players of a club may answer their surveys at the same time.
  network: {
    running: new SharedPlaces('calls', { each: 40, waiting: 100 }),
    allowance: { atOnce: 10_000, share: 0.5 },
  },
};

/** Named as in the log. */
export const ownerOf = ({ userId, address, connectionId, isGateway }: Caller): string => {
  if (userId) return `user ${userId}`;
  return isGateway ? `gateway ${connectionId}` : `network ${networkOf(address)}`;
};

const kindOf = (owner: string) => kinds[owner.startsWith('network ') ? 'network' : 'one'];

const askers = new Map<string, Asker>();

export function askerOf(owner: string): Asker {
  const known = askers.get(owner);
  if (known) return known;
  if (askers.size >= 1000) for (const [other, asker] of askers) if (asker.isNew) askers.delete(other);
  const asker = new Asker(kindOf(owner).allowance);
  askers.set(owner, asker);
  return asker;
}

const ambient = new AsyncLocalStorage<() => void>();

/** Runs a call, or begins a subscription, when its owner may have one more. */
export async function inPlaceOf<T>(owner: string, work: () => Promise<T>): Promise<T> {
  const leave = await kindOf(owner).running.enter(owner);
  try {
    return await ambient.run(leave, work);
  } finally {
    leave();
  }
}

/** What runs waits for something that isn't this server's work, such as a mail server: others of its owner may go on. */
export const makeWay = (): void => ambient.getStore()?.();
