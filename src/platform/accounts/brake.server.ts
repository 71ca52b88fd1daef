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
  /** How often it is done now; once, unless given. */
  times?: number;
}

const priceOf = ({ each, times = 1 }: Charge): number => times * each;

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
  for (const charge of charges) add(charge.name, priceOf(charge));
  return true;
}

/** The same, but fails otherwise, and says of what there are too many. The returned function takes it back. */
export function charge(charges: readonly Charge[], deeds = 'attempts'): () => void {
  const wait = longestWait(charges);
  if (!fits(charges)) throw tooMany(wait, deeds);
  return () => takeBack(charges);
}

function takeBack(charges: readonly Charge[]): void {
  for (const charge of charges) add(charge.name, -priceOf(charge));
}

const longestWait = (charges: readonly Charge[]): number => Math.max(...charges.map(waitFor));

/** The details are the seconds, for a page that tries again by itself. */
function tooMany(wait: number, deeds = 'attempts'): Failure {
  const seconds = Math.ceil(wait / 1000);
  const time = seconds > 120 ? `${Math.ceil(seconds / 60)} minutes` : `${seconds} seconds`;
  return new Failure('too-many-requests', `Too many ${deeds}. Try again in ${time}.`, String(seconds));
}

/** When those have their turn who came too early. It is counted already. */
const turns = new Map<string, number>();

/**
 * The same for what many people want at the same time, as a school does that shares a network. Whoever comes too early gets a
 * turn of its own: the time that it is told stays true, however many others wait.
 */
export function chargeInTurn(who: string, charges: readonly Charge[]): () => void {
  const name = [who, ...charges.map((charge) => charge.name)].join(' ');
  const now = performance.now();
  const own = turns.get(name);
  if (own !== undefined && own > now) throw tooMany(own - now);
  if (turns.delete(name)) return () => takeBack(charges);
  const wait = longestWait(charges);
  // Behind so many others nobody waits, unless a stranger has made them up.
  const isHopeless = charges.some((charge) => waitFor(charge) > charge.atOnce * charge.each);
  if (wait === 0 || isHopeless) return charge(charges);
  for (const charge of charges) add(charge.name, priceOf(charge));
  turns.set(name, now + wait);
  if (turns.size > mostRemembered) for (const [other, at] of turns) if (at < now) turns.delete(other);
  throw tooMany(wait);
}
