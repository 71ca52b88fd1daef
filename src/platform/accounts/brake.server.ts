import { Failure } from '../failure';

/**
 * Slows down what must not be done often. Each deed is charged under names, such as those of an account and of a network,
 * and paid for with time.
 */

/** So many at once, and then one in each of these times (ms). */
export interface Pace {
  atOnce: number;
  each: number;
}

export interface Charge extends Pace {
  name: string;
}

/** When all that was done under a name will have been paid for, in the time that passes whatever clocks are set to. */
const paidAt = new Map<string, number>();
const mostRemembered = 50_000;

/** How long (ms) until this may be done again; 0 when it may be done now. */
export function waitFor({ name, atOnce, each }: Charge): number {
  return Math.max(0, -performance.now() + (paidAt.get(name) ?? 0) - (atOnce - 1) * each);
}

/** Counts it without asking; with a negative time, takes it back. */
export function add(name: string, time: number): void {
  paidAt.set(name, Math.max(performance.now(), paidAt.get(name) ?? 0) + time);
  if (paidAt.size > mostRemembered) forgetCheapest();
}

/** A tenth goes at a time. Whoever makes up many names gets rid of these, and not of what a name owes that is slowed down. */
function forgetCheapest(): void {
  const bound = Float64Array.from(paidAt.values()).sort()[Math.floor(mostRemembered / 10)] ?? 0;
  for (const [name, paid] of paidAt) if (paid <= Math.max(bound, performance.now())) paidAt.delete(name);
}

/** Counts it if it may be done now. */
export function fits(charges: readonly Charge[]): boolean {
  if (charges.some((charge) => waitFor(charge) > 0)) return false;
  for (const { name, each } of charges) add(name, each);
  return true;
}

/** The same, but fails otherwise, and says of what there are too many. The returned function takes it back. */
export function charge(charges: readonly Charge[], deeds = 'attempts'): () => void {
  const wait = Math.max(...charges.map(waitFor));
  if (!fits(charges)) {
    throw new Failure('too-many-requests', `Too many ${deeds}. Try again in ${Math.ceil(wait / 1000)} seconds.`);
  }
  return () => {
    for (const { name, each } of charges) add(name, -each);
  };
}
