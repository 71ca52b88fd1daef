import { Failure } from '../failure';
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

/** Where the account's mail goes. */
export const addressOf = (user: Account | undefined): string | undefined => user?.emails?.[0]?.address;

export const isSame = (one: string | undefined, other: string): boolean => one?.toLowerCase() === other.toLowerCase();

/** The same collection, seen with the fields that the rest of the system adds to its users. */
export const usersAs = <T extends Account>(): Collection<T> => users as unknown as Collection<T>;

/** Each address and user name in use. Its id holds it without regard to case, so it can only be one user's. */
interface Name extends Doc {
  userId: string;
}

const names = collection<Name>('accountNames', { index: ['userId'] });

export type NameKind = 'email' | 'username';

const nameId = (kind: NameKind, name: string) => `${kind} ${name.trim().normalize().toLowerCase()}`;

const taken = { email: 'Email already exists.', username: 'Username already exists.' };

/** Makes the name this user's, in the transaction that writes it to the record. */
export async function claimName(kind: NameKind, name: string, userId: string): Promise<void> {
  const _id = nameId(kind, name);
  const { inserted } = await names.upsert({ _id }, { $setOnInsert: { userId } });
  if (!inserted && (await names.get(_id))?.userId !== userId) throw new Failure(403, taken[kind]);
}

/** Lets go of the user's names, or only of this one. */
export async function releaseNames(userId: string, only?: { kind: NameKind; name: string }): Promise<void> {
  await names.remove({ userId, ...(only && { _id: nameId(only.kind, only.name) }) });
}

export async function userNamed(kind: NameKind, name: string): Promise<string | undefined> {
  return (await names.get(nameId(kind, name)))?.userId;
}
