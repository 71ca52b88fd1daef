import { z } from 'zod';
import { id, optional, shortText } from '../ddp/arguments.server';
import { caller, callerId } from '../ddp/caller.server';
import { methods, publications } from '../ddp/contract.server';
import { Failure } from '../failure';
import { newId } from '../ids';
import { isMailAddress } from '../mail-address';
import { transaction } from '../store/database.server';
import { counted } from './counted.server';
import { callersNetwork, countInvitation, countMail, countSignUp, mayMailTo, startGuess } from './guesses.server';
import { hasLink, isOpen, mailLink, openLink, takeLink, withdrawLinks } from './links.server';
import { closeLogins, endLogin, endLogins, enter, isDeviceOf, newLogin, resume, type SignedIn } from './logins.server';
import { isRight, type Password, passwords, secretOf } from './passwords.server';
import {
  type Account,
  addressOf,
  claimName,
  isSame,
  type NameKind,
  releaseNames,
  userNamed,
  users,
} from './users.server';

interface NewAccount {
  username?: string;
  email?: string;
  profile?: Account['profile'];
  /** The SHA-256 of the password, in hex. Without one, the user sets it by a mailed link. */
  digest?: string;
}

/**
 * Who is who: the operations on accounts for server code, which trust their caller. Addresses and user names are
 * changed and accounts removed only here, where they are kept from meeting.
 */
export const Accounts = {
  /** Makes an account and returns its id. An address or user name in use is refused. */
  async create({ username, email, profile = {}, digest }: NewAccount): Promise<string> {
    const name = username?.trim();
    const address = email && checkedAddress(email);
    if (!name && !address) throw new Failure(400, 'Need to set a username or email');
    const secret = digest && (await secretOf(digest));
    const _id = newId();
    await transaction(async () => {
      if (address) await claimName('email', address, _id);
      if (name) await claimName('username', name, _id);
      await users.insert({
        _id,
        ...(name && { username: name }),
        ...(address && { emails: [{ address, verified: false }] }),
        profile,
        created: new Date(),
      });
      if (secret) await passwords.insert({ _id, ...secret });
    });
    return _id;
  },

  async findByEmail(email: string): Promise<Account | undefined> {
    const userId = await userNamed('email', email);
    return userId ? users.get(userId) : undefined;
  },

  /**
   * Changes the address of somebody else's account, and the user name where that is the address. An address in use is
   * refused. Only who reads the mail of the new one can use the account from then on: an invitation goes there, and its
   * password, links and logins end. While `check` runs, nobody else changes the account; it fails where this may not be.
   */
  async setEmail(userId: string, email: string, check = async (): Promise<void> => {}): Promise<void> {
    const address = checkedAddress(email);
    const change = ({ isInvited }: { isInvited: boolean }) =>
      transaction(async () => {
        const user = await users.getLocked(userId);
        const before = addressOf(user);
        if (!user || before === address) return;
        await check();
        await claimName('email', address, userId);
        if (before && !isSame(before, address)) await releaseNames(userId, { kind: 'email', name: before });
        const verified = isSame(before, address) && user.emails?.[0]?.verified === true;
        const emails = [{ address, verified }, ...(user.emails ?? []).slice(1)];
        if (before && isSame(user.username, before)) {
          await claimName('username', address, userId);
          if (!isSame(before, address)) await releaseNames(userId, { kind: 'username', name: before });
          await users.updateOne({ _id: userId }, { $set: { emails, username: address } });
        } else await users.updateOne({ _id: userId }, { $set: { emails } });
        if (isSame(before, address)) return;
        if (!isInvited) throw notInvited;
        await passwords.remove({ _id: userId });
        await withdrawLinks(userId, address);
        await endLogins(userId);
      });
    try {
      await change({ isInvited: false });
    } catch (error) {
      if (error !== notInvited) throw error;
      // Nothing else is in the way of the change. Where this fails, the account stays as it was.
      await invite(userId, address);
      await change({ isInvited: true });
    }
  },

  /** Removes the account with all that belongs to it, and signs the user out everywhere. */
  remove: (userId: string): Promise<void> =>
    transaction(async () => {
      await users.remove({ _id: userId });
      await releaseNames(userId);
      await passwords.remove({ _id: userId });
      await withdrawLinks(userId);
      await closeLogins(userId);
    }),

  /** Mails a new user the link with which to choose the first password. */
  sendEnrolment: async (userId: string, invitation?: string): Promise<void> =>
    invite(userId, await mailedAddress(userId), invitation),

  /** From now on only who reads the mail of the account's address can use it. Nothing changes where that was shown before. */
  async demandProof(userId: string, invitation?: string): Promise<void> {
    const isProved = async () => (await users.get(userId))?.emails?.[0]?.verified;
    if (await isProved()) return;
    if (!(await hasLink(userId))) await Accounts.sendEnrolment(userId, invitation);
    await transaction(async () => {
      // Somebody may have followed the link already.
      if (await isProved()) return;
      await passwords.remove({ _id: userId });
      await endLogins(userId);
    });
  },

  /** Mails a link for a new password. Who has just got some gets no more for a while: those still work. */
  async sendReset(userId: string): Promise<void> {
    const address = await mailedAddress(userId);
    const takeBack = mayMailTo(address);
    if (takeBack) await counted(takeBack, () => mailLink('reset', userId, address));
  },
};

const notInvited = new Error('The invitation goes first');

const invite = (userId: string, address: string, invitation?: string): Promise<void> =>
  counted(countInvitation(address), () => mailLink('enrolment', userId, address, invitation));

/** One address and nothing else, since mail programs take a list of them where they expect one. */
function checkedAddress(email: string): string {
  const address = email.trim();
  if (!isMailAddress(address)) throw new Failure(400, 'Invalid email address');
  return address;
}

async function mailedAddress(userId: string): Promise<string> {
  const address = addressOf(await users.get(userId));
  if (!address) throw new Failure(400, 'The account has no email address');
  return address;
}

/** Makes it the user's password: earlier mailed links and all logins but one are over. */
async function replacePassword(userId: string, secret: Omit<Password, '_id'>, keptLogin?: string): Promise<void> {
  await passwords.upsert({ _id: userId }, { $set: secret });
  await withdrawLinks(userId);
  await endLogins(userId, keptLogin);
}

/** Finds the password right, or fails in the same way whether the user or the password is wrong. */
async function checkPassword(user: { id?: string; name: string }, digest: string, device?: string): Promise<Password> {
  const wasRight = startGuess(user.id ?? user.name, { network: callersNetwork(), device });
  const password = user.id ? await passwords.get(user.id) : undefined;
  if (!(await isRight(digest, password, { ahead: device !== undefined })) || !password) throw wrong();
  wasRight();
  return password;
}

/** Whether it is still the user's password. Until the transaction ends, nobody can change it. */
async function isCurrent({ _id, key }: Password): Promise<boolean> {
  return (await passwords.updateOne({ _id, key }, { $set: { key } })) === 1;
}

const wrong = () => new Failure(403, 'Incorrect user or password');

async function signIn({ user, password: { digest }, device }: PasswordLogin): Promise<SignedIn> {
  const [kind, name] = user.id ? ['id' as const, user.id] : nameIn(user);
  const userId = kind === 'id' ? (await users.get(name))?._id : await userNamed(kind, name);
  const session = device ?? caller()?.session;
  const known = userId && session && (await isDeviceOf(userId, session)) ? session : undefined;
  const password = await checkPassword({ id: userId, name: `${kind} ${name.toLowerCase()}` }, digest, known);
  const signedIn = await transaction(async () => {
    if (!(await isCurrent(password))) throw wrong();
    return newLogin(password._id);
  });
  return enter(signedIn);
}

const nameIn = ({ email, username = '' }: PasswordLogin['user']): [NameKind, string] =>
  email ? ['email', email] : ['username', username];

const password = z.object({ digest: z.string().regex(/^[0-9a-f]{64}$/), algorithm: z.literal('sha-256') });
const passwordLogin = z.object({
  user: z.object({ id: optional(id), email: optional(shortText), username: optional(shortText) }),
  password,
  /** The hash of the last token that the device had: its owner isn't slowed down by what others guess. */
  device: optional(id),
});
type PasswordLogin = z.output<typeof passwordLogin>;

const anyone = () => true;

export const accountMethods = methods({
  createUser: {
    args: [
      z.object({
        email: optional(shortText),
        username: optional(shortText),
        password,
        profile: optional(
          z.object({ firstName: optional(shortText), lastName: optional(shortText), timezone: optional(shortText) }),
        ),
      }),
    ],
    may: anyone,
    run: async ({ password: { digest }, ...account }) => {
      countSignUp();
      const userId = await Accounts.create({ ...account, digest });
      return enter(await newLogin(userId));
    },
  },
  login: {
    args: [z.union([z.object({ resume: id }), passwordLogin])],
    may: anyone,
    run: (login) => ('resume' in login ? resume(login.resume) : signIn(login)),
    again: true,
  },
  logout: {
    args: [],
    may: anyone,
    run: async () => {
      const session = caller()?.session;
      if (session) await endLogin(session);
      caller()?.signIn(null);
    },
    again: true,
  },
  changePassword: {
    args: [password, password],
    may: anyone,
    run: async (old, next) => {
      const { userId, session } = caller() ?? {};
      if (!userId || !session) throw new Failure(401, 'Must be logged in');
      const before = await checkPassword({ id: userId, name: userId }, old.digest, session);
      const secret = await secretOf(next.digest, { ahead: true });
      await transaction(async () => {
        if (!(await isCurrent(before))) throw wrong();
        await replacePassword(userId, secret, session);
      });
      return { passwordChanged: true };
    },
  },
  forgotPassword: {
    args: [z.object({ email: shortText })],
    may: anyone,
    run: ({ email }) =>
      counted(countMail(), async () => {
        const user = await Accounts.findByEmail(email);
        if (user) await Accounts.sendReset(user._id);
      }),
    // Who remembers the password meanwhile needn't wait for the mail server.
    unblock: true,
  },
  /** Tells whoever follows a mailed link whether it still works. */
  isLinkOpen: { args: [shortText], may: anyone, run: isOpen, again: true },
  resetPassword: {
    args: [shortText, password],
    may: anyone,
    run: async (token, { digest }) => {
      await openLink(token);
      const secret = await secretOf(digest, { ahead: true });
      const signedIn = await transaction(async () => {
        const { userId, address } = await takeLink(token);
        await replacePassword(userId, secret);
        // Who has the link reads the mail of its address.
        await users.updateOne({ _id: userId, 'emails.0.address': address }, { $set: { 'emails.0.verified': true } });
        return newLogin(userId);
      });
      return enter(signedIn);
    },
  },
});

/** What every client has without subscribing: the signed-in user's own record. */
export const { ownRecord } = publications({
  ownRecord: {
    args: [],
    may: () => callerId() !== null,
    run: () => users.live({ _id: callerId() ?? '' }, { fields: { username: 1, emails: 1, profile: 1 } }),
  },
});
