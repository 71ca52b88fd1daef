import { caller } from '../ddp/caller.server';
import { neighbourhoodOf, networkOf } from '../http/networks.server';
import { tellOf } from '../shared-places.server';
import { add, type Charge, charge, chargeInTurn, fits, type Pace, waitFor } from './brake.server';

/** What strangers may try, and how often they may have messages sent: for each account or phone, and for each network. */

const minute = 60_000;
const hour = 60 * minute;
const paces = {
  /** Wrong passwords from one device or network for one account. */
  account: { atOnce: 10, each: minute / 2 },
  /** The same from an unknown device while many networks are after the account. Both are paid for in the same time. */
  accountUnderAttack: { atOnce: 2, each: 4.5 * minute },
  attack: { atOnce: 40, each: minute / 4 },
  /** Wrong passwords from one network for all accounts together. A whole club may share one. */
  network: { atOnce: 100, each: minute / 20 },
  /** What an account may do, a stranger could do with many. */
  accountsFromNetwork: { atOnce: 30, each: hour / 20 },
  mailsFromNetwork: { atOnce: 20, each: minute },
  mailsToAddress: { atOnce: 3, each: 20 * minute },
  /** A club invites all its assistants on one day. */
  invitationsFromNetwork: { atOnce: 100, each: hour / 100 },
  /** Files that a coach sends to whatever address, such as the recordings of a whole team. */
  mailsWithFile: { atOnce: 30, each: hour / 30 },
  /** Reports that a coach has sent at once: some kinds of several teams. */
  reports: { atOnce: 30, each: hour / 30 },
  /** Texts to one phone, asked for from one network, or by a device that was its owner's before. */
  textsToPhone: { atOnce: 5, each: 12 * minute },
  textsToPhoneFromAll: { atOnce: 15, each: 4 * minute },
  /** Phone numbers with which somebody wants to sign in. On a school's first morning 500 players do, with a passcode twice. */
  numbersFromNetwork: { atOnce: 1500, each: hour / 1500 },
  /**
   * Anybody can put numbers on a roster. Phones that have never signed in as a player of the head coach get few texts: sign-in
   * codes for a whole school on one morning, and surveys with their reminders, for all together and for each.
   */
  codesForCoach: { atOnce: 1000, each: hour / 250 },
  surveysForCoach: { atOnce: 1000, each: hour / 120 },
  surveysToPhone: { atOnce: 6, each: 4 * hour },
  /** Weights that a phone without a sign-in sends of its player. One that was offline for weeks sends them together. */
  weightsOfPlayer: { atOnce: 200, each: 5 * minute },
  /** Lines that devices write into the log. Each of a school's phones has some at its sign-in. */
  reportsFromNetwork: { atOnce: 10_000, each: minute / 300 },
  wrongCodesFromNetwork: { atOnce: 300, each: hour / 300 },
  wrongPasscodesFromNetwork: { atOnce: 200, each: hour / 200 },
} satisfies Record<string, Pace>;

/** The network from which the current call comes. */
export const callersNetwork = (): string => networkOf(caller()?.address ?? '');

/**
 * Counts a guess as wrong before it is checked, so that many at once gain nothing; whoever finds it right calls the
 * returned function. Nothing that others do can keep the owner out: a device that was signed in to the account before
 * is counted on its own, and any other only together with its own network.
 */
export function startGuess(account: string, { network, device }: { network: string; device?: string | undefined }) {
  const attack: Charge = { name: `at ${account}`, ...paces.attack };
  const underAttack = waitFor(attack) > 0;
  const pace = underAttack ? paces.accountUnderAttack : paces.account;
  const charges: Charge[] = device
    ? [{ name: `${device} at ${account}`, ...paces.account }]
    : [{ name: `${network} at ${account}`, ...pace }, ...chargesOf('', paces.network, network)];
  const takeBack = charge(charges);
  if (device || underAttack) return takeBack;
  add(attack.name, attack.each);
  return () => {
    takeBack();
    add(attack.name, -attack.each);
  };
}

/**
 * What is tried from a network, whoever it is about. Some strangers have hundreds of networks side by side, so these share
 * a limit too, which leaves room for several clubs.
 */
const chargesOf = (kind: string, { atOnce, each }: Pace, network = callersNetwork()): Charge[] => [
  { name: `${kind} from ${network}`, atOnce, each },
  { name: `${kind} from around ${neighbourhoodOf(network)}`, atOnce: 10 * atOnce, each: each / 10 },
];

/** The returned function takes it back. Whoever comes too early gets a turn, and keeps it as long as the device is known. */
const fromNetwork =
  (kind: string, pace: Pace) =>
  (device = caller()?.connectionId ?? '') =>
    chargeInTurn(device, chargesOf(kind, pace));

/** A sign-up tells whether an address is in use, so it counts like a guess. */
export const countSignUp = (): (() => void) =>
  charge([...chargesOf('', paces.network), ...chargesOf('account', paces.accountsFromNetwork)]);

export const countMail = fromNetwork('mail', paces.mailsFromNetwork);

export const mayReport = (): boolean => fits(chargesOf('report', paces.reportsFromNetwork));

/** Whoever finds the code or the passcode right takes it back. */
export const countWrongCode = fromNetwork('code', paces.wrongCodesFromNetwork);
export const countWrongPasscode = fromNetwork('passcode', paces.wrongPasscodesFromNetwork);

/** Whether a number is on a roster is told to nobody who asks for thousands. */
export function countNumber(device?: string): () => void {
  try {
    return countedNumber(device);
  } catch (error) {
    tellOf(`network ${callersNetwork()}`, 'asks for more sign-in codes than a school: whoever comes next waits');
    throw error;
  }
}
const countedNumber = fromNetwork('number', paces.numbersFromNetwork);

/** What follows a plus sign in the first part makes no other mailbox. */
const mailTo = (address: string): Charge => ({
  name: `mail to ${address.toLowerCase().replace(/\+[^@]*@/, '@')}`,
  ...paces.mailsToAddress,
});

/** Anybody can have a team, and invite any address to it. */
export const countInvitation = (address: string): (() => void) =>
  charge([mailTo(address), ...chargesOf('invitation', paces.invitationsFromNetwork)]);

/** The returned function takes it back. */
export const countFileMail = (userId: string): (() => void) =>
  charge([{ name: `file mailed by ${userId}`, ...paces.mailsWithFile }], 'mails');

export const countReport = (userId: string): (() => void) =>
  charge([{ name: `report for ${userId}`, ...paces.reports }], 'mails');

type TakeBack = () => void;

const chargeIfFits = (charges: readonly Charge[]): TakeBack | false =>
  charges.some((one) => waitFor(one) > 0) ? false : charge(charges);

/** Counts another mail about a password, unless the address has enough of them already. The returned function takes it back. */
export const mayMailTo = (address: string): TakeBack | false => chargeIfFits([mailTo(address)]);

interface Text {
  phone: string;
  /** One that was signed in with this number before. */
  device?: string | undefined;
}

/** The same for a phone and its sign-in codes. What others ask for leaves the owner's device its own share. */
export function mayTextTo({ phone, device }: Text): TakeBack | false {
  const share: Charge = { name: `text to ${phone} for ${device ?? callersNetwork()}`, ...paces.textsToPhone };
  const fromAll: Charge = { name: `text to ${phone}`, ...paces.textsToPhoneFromAll };
  return chargeIfFits(device ? [share] : [share, fromAll]);
}

/** A sign-in code for a phone that has never signed in as a player of this head coach. */
export const countFirstCode = (device: string, coachId: string): (() => void) =>
  chargeInTurn(device, [{ name: `code for ${coachId}`, ...paces.codesForCoach }]);

export const countWeightOf = (playerId: string): (() => void) =>
  charge([{ name: `weight of ${playerId}`, ...paces.weightsOfPlayer }]);

/** Whether a phone gets another survey that has never signed in as a player of this head coach. */
export const mayTextSurvey = ({ phone, coachId }: { phone: string; coachId: string }): boolean =>
  fits([
    { name: `survey text for ${coachId}`, ...paces.surveysForCoach },
    { name: `survey text to ${phone}`, ...paces.surveysToPhone },
  ]);
