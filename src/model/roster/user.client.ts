/*
 * Tells from the user records at hand whether somebody has a role; an unknown user has none.
 */
import { users } from './records.client';
import type { UserDoc } from './roster';

type UserId = string | null | undefined;

/** Tells the signed-in user's role. */
export const User = {
  hasRole: (userId: UserId, role: NonNullable<UserDoc['role']>): boolean => users().get(userId)?.role === role,
  isBrovikAdmin: (userId: UserId): boolean => User.hasRole(userId, 'brovik-admin'),
};
