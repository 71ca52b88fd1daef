import { type Collection, collection } from '../store/collection.server';
import type { Doc } from '../store/documents';

/**
 * Somebody who can sign in. The record may be shown to its owner as it stands: what proves who one is (passwords,
 * logins, mailed links) lives in collections of its own, so no publication of users can leak it.
 */
export interface Account extends Doc {
  username?: string;
  emails?: { address: string; verified: boolean }[];
  profile?: { firstName?: string; lastName?: string; timezone?: string };
  created: Date;
}

export const users = collection<Account>('users');

/** The same collection, seen with the fields that the rest of the system adds to its users. */
export const usersAs = <T extends Account>(): Collection<T> => users as unknown as Collection<T>;
