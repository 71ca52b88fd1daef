import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { Failure } from '../failure';
import { Places } from '../places.server';
import { collection } from '../store/collection.server';
import type { Doc } from '../store/documents';

/** What is kept of a password, each with the cost that it was made with, so that the cost can grow. */
interface Secret {
  salt: string;
  key: string;
  cost: { N: number; r: number; p: number };
}

/** A user's password, under the user's id. */
export interface Password extends Doc, Secret {}

export const passwords = collection<Password>('passwords');

const cost = { N: 2 ** 14, r: 8, p: 5 };

export const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex');

const digestOfNothing = sha256('');

interface Urgency {
  /** Goes before those who may be anybody. */
  ahead: boolean;
}

/** Passwords reach the server as their SHA-256 digest, and so does the one that server code sets. */
export async function secretOf(digest: string, urgency?: Urgency): Promise<Secret> {
  if (digest === digestOfNothing) throw new Failure(400, 'Password may not be empty');
  const salt = randomBytes(16).toString('base64url');
  return { salt, key: await keyOf(digest, { salt, cost }, urgency), cost };
}

/** For somebody who has no password, or doesn't exist, the answer is no, and takes as long. */
export async function isRight(digest: string, secret: Secret = nobodys, urgency?: Urgency): Promise<boolean> {
  const key = await keyOf(digest, secret, urgency);
  return timingSafeEqual(Buffer.from(key), Buffer.from(secret.key));
}

const nobodys: Secret = { salt: 'nobody', key: randomBytes(32).toString('base64url'), cost };

function keyOf(digest: string, { salt, cost }: Omit<Secret, 'key'>, { ahead = false } = {}): Promise<string> {
  const derive = () =>
    new Promise<string>((resolve, reject) => {
      scrypt(digest, salt, 32, cost, (error, key) => (error ? reject(error) : resolve(key.toString('base64url'))));
    });
  return places.run(derive, ahead ? -longestWait : 0);
}

/** The process has four threads for work like this, which files, compression and look-ups of names need too. */
const places = new Places(2);
/** Milliseconds. Nobody waits so long, so who goes ahead goes before all others. */
const longestWait = 3_600_000;
