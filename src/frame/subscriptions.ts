import { useEffect, useState } from 'react';
import type { Subscription } from '../platform/ddp/link.client';
import { subscribe } from '../platform/server.client';
import { toText } from '../platform/values';

type Asked = readonly [name: string, ...params: unknown[]];

/**
 * Has the server send these publications for as long as a screen is there, and returns whether all that they hold has
 * arrived: call it in an observer, which then follows. What misses a parameter, such as a team that isn't chosen yet,
 * waits for it.
 */
export function useSubscriptions(...asked: readonly Asked[]): boolean {
  const [held, setHeld] = useState<{ same: string; subscriptions: readonly Subscription[] }>();
  const same = toText(asked);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `same` stands for all that is asked
  useEffect(() => {
    const complete = asked.filter((one) => one.every((value) => value !== null && value !== undefined));
    const subscriptions = complete.map(([name, ...params]) => subscribe(name, ...params));
    setHeld({ same, subscriptions: complete.length === asked.length ? subscriptions : [] });
    return () => {
      for (const subscription of subscriptions) subscription.stop();
    };
  }, [same]);
  return (
    held?.same === same &&
    held.subscriptions.length === asked.length &&
    held.subscriptions.every(({ ready, failure }) => ready || failure !== undefined)
  );
}

/** Milliseconds in which the code of a screen loads, even in a weak network. */
const patience = 15_000;

/** Has the server send already what a screen will ask for once its code is here. */
export function subscribeAhead(...asked: readonly Asked[]): void {
  const subscriptions = asked.map(([name, ...params]) => subscribe(name, ...params));
  setTimeout(() => {
    for (const subscription of subscriptions) subscription.stop();
  }, patience);
}
