/*
 * Answers role questions synchronously from the client's user records; a user not found there gets
 * false.
 */
import { users } from '../people/records.client';
import type { UserDoc, UserId } from '../people/roster';

/** Tells the signed-in user's role. */
export const User = {
  hasRole: (userId: UserId, role: NonNullable<UserDoc['role']>): boolean => users().get(userId)?.role === role,
  isBrovikAdmin: (userId: UserId): boolean => User.hasRole(userId, 'brovik-admin'),
};
