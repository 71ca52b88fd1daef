import { caller } from '../ddp/caller.server';
import type { Endpoint } from '../ddp/endpoint.server';
import { Failure } from '../failure';
import { newId } from '../ids';
import { watch } from '../store/changes.server';
import { collection } from '../store/collection.server';
import type { Doc } from '../store/documents';
import { dayLength } from '../time/spans';
import { sha256 } from './passwords.server';

/** A user's login on one device. Its id is the hash of the token that the device keeps. */
interface Login extends Doc {
  userId: string;
  expires: Date;
  /** Signed out. What is left tells that the device is the user's own. */
  ended?: true;
  /** The account is gone. The device hears of it, also when it comes back weeks later. */
  removed?: true;
}

const logins = collection<Login>('logins', { index: ['userId'] });

const lifetime = 90 * dayLength;

/** What a client gets that has signed in. */
export interface SignedIn {
  id: string;
  token: string;
  tokenExpires: Date;
}

const isOpen = (login: Login | undefined): login is Login =>
  login !== undefined && !login.ended && login.expires > new Date();

/** Stores a login, in the transaction that makes sure of the user. `enter` follows when that is committed. */
export async function newLogin(userId: string): Promise<SignedIn> {
  const token = newId(43);
  const tokenExpires = new Date(Date.now() + lifetime);
  await logins.remove({ userId, expires: { $lt: new Date() } });
  await logins.insert({ _id: sha256(token), userId, expires: tokenExpires });
  return { id: userId, token, tokenExpires };
}

/** Makes the caller's connection the user's. */
export async function enter(signedIn: SignedIn): Promise<SignedIn> {
  const session = sha256(signedIn.token);
  caller()?.signIn({ userId: signedIn.id, session });
  // Somebody may have ended the login just before the connection was known to be part of it.
  if (isOpen(await logins.get(session))) return signedIn;
  caller()?.signIn(null);
  throw signedOut();
}

export async function resume(token: string): Promise<SignedIn> {
  const login = await logins.get(sha256(token));
  if (login?.removed) throw new Failure(403, "This account doesn't exist any more.", 'removed');
  if (!isOpen(login)) throw signedOut();
  return enter({ id: login.userId, token, tokenExpires: login.expires });
}

const signedOut = () => new Failure(403, "You've been logged out by the server. Please log in again.");

export async function endLogin(session: string): Promise<void> {
  await logins.updateOne({ _id: session }, { $set: { ended: true } });
}

/** Ends all logins of the user but this one. */
export async function endLogins(userId: string, except = ''): Promise<void> {
  await logins.remove({ userId, _id: { $ne: except } });
}

/** Ends those of an account that is removed. */
export async function closeLogins(userId: string): Promise<void> {
  await logins.updateMany({ userId }, { $set: { ended: true, removed: true } });
}

/** Whether the user has signed in on the device that names this login. */
export async function isDeviceOf(userId: string, session: string): Promise<boolean> {
  return (await logins.get(session))?.userId === userId;
}

/** From now on, a login that ends also ends on the connections that are open. */
export function watchLogins(signOut: Endpoint['signOut']): () => void {
  return watch({
    collection: logins.name,
    changed: ({ id, after }) => {
      if (!after || 'ended' in after) signOut(({ session }) => session === id);
    },
  });
}
