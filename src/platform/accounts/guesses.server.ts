import { isIPv4, isIPv6 } from 'node:net';
import { Failure } from '../failure';

/** So many at once, and then one in each of these times (ms). */
interface Pace {
  atOnce: number;
  each: number;
}

const minute = 60_000;
const paces = {
  /** Wrong passwords from one device or network for one account. */
  account: { atOnce: 10, each: minute / 2 },
  /** The same from an unknown device while many networks are after the account. Both are paid for in the same time. */
  accountUnderAttack: { atOnce: 2, each: 4.5 * minute },
  attack: { atOnce: 40, each: minute / 4 },
  /** Wrong passwords from one network for all accounts together. A whole club may share one. */
  network: { atOnce: 100, each: minute / 20 },
  mailsFromNetwork: { atOnce: 20, each: minute },
  mailsToAccount: { atOnce: 3, each: 20 * minute },
  /** Texts to one phone, asked for from one network, or by a device that was its owner's before. */
  textsToPhone: { atOnce: 5, each: 12 * minute },
  textsToPhoneFromAll: { atOnce: 15, each: 4 * minute },
} satisfies Record<string, Pace>;

/** When all that was done under a name will have been paid for with time. What was touched last comes last. */
const paidAt = new Map<string, number>();
const mostRemembered = 50_000;

interface Charge extends Pace {
  name: string;
}

/** How long (ms) until this may be done again; 0 when it may be done now. */
function waitFor({ name, atOnce, each }: Charge): number {
  return Math.max(0, (paidAt.get(name) ?? 0) - Date.now() - (atOnce - 1) * each);
}

function add(name: string, time: number): void {
  const paid = Math.max(paidAt.get(name) ?? 0, Date.now()) + time;
  paidAt.delete(name);
  paidAt.set(name, paid);
  for (const [oldest, end] of paidAt) {
    if (end > Date.now() && paidAt.size <= mostRemembered) break;
    paidAt.delete(oldest);
  }
}

function charge(charges: readonly Charge[]): void {
  const wait = Math.max(...charges.map(waitFor));
  if (wait > 0) {
    throw new Failure('too-many-requests', `Too many attempts. Try again in ${Math.ceil(wait / 1000)} seconds.`);
  }
  for (const { name, each } of charges) add(name, each);
}

/**
 * Counts a guess as wrong before it is checked, so that many at once gain nothing; whoever finds it right calls the
 * answered function. Nothing that others do can keep the owner out: a device that was signed in to the account before
 * is counted on its own, and any other only together with its own network.
 */
export function startGuess(account: string, { network, device }: { network: string; device?: string | undefined }) {
  const attack: Charge = { name: `at ${account}`, ...paces.attack };
  const underAttack = waitFor(attack) > 0;
  const pace = underAttack ? paces.accountUnderAttack : paces.account;
  const charges: Charge[] = device
    ? [{ name: `${device} at ${account}`, ...paces.account }]
    : [
        { name: `${network} at ${account}`, ...pace },
        { name: `from ${network}`, ...paces.network },
      ];
  charge(charges);
  if (!device && !underAttack) {
    add(attack.name, attack.each);
    charges.push(attack);
  }
  return () => {
    for (const { name, each } of charges) add(name, -each);
  };
}

/** A sign-up tells whether an address is in use, so it counts like a guess. */
export const countSignUp = (network: string): void => charge([{ name: `from ${network}`, ...paces.network }]);

export const countMailFrom = (network: string): void =>
  charge([{ name: `mail from ${network}`, ...paces.mailsFromNetwork }]);

/** Whether the account gets another mail about its password now, or has enough of them already. */
export const mayMailTo = (account: string): boolean => fits([{ name: `mail to ${account}`, ...paces.mailsToAccount }]);

/** The same for a phone and its sign-in codes. What others ask for leaves the owner's device its own share. */
export function mayTextTo(
  phone: string,
  { network, device }: { network: string; device?: string | undefined },
): boolean {
  const share: Charge = { name: `text to ${phone} for ${device ?? network}`, ...paces.textsToPhone };
  return fits(device ? [share] : [share, { name: `text to ${phone}`, ...paces.textsToPhoneFromAll }]);
}

/** Counts it if it may be done now. */
function fits(charges: readonly Charge[]): boolean {
  if (charges.some((charge) => waitFor(charge) > 0)) return false;
  for (const { name, each } of charges) add(name, each);
  return true;
}

/** Who has one address of the newer kind has 2^64 of them, which count as one. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:/i, '');
  if (isIPv4(plain) || !isIPv6(plain)) return plain;
  const [head = [], tail] = plain.split('::').map((part) => (part ? part.split(':') : []));
  const groups = [...head, ...(tail ? Array(8 - head.length - tail.length).fill('0') : []), ...(tail ?? [])];
  return groups.slice(0, 4).join(':');
}
