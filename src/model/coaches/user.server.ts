/*
 * Checks a user's role against stored records, turns a partial profile into dotted update paths,
 * and publishes to signed-in users their own record. When no user is found the role checks give
 * false.
 */
import { callerId } from '../../platform/ddp/caller.server';
import { publications } from '../../platform/ddp/contract.server';
import { signedIn, userIfAny } from '../people/access.server';
import { users } from '../people/records.server';
import type { UserDoc, UserId } from '../people/roster';

/** What sets administrators and assistant coaches apart from head coaches, who have no role. */
export const User = {
  hasRole: async (userId: UserId, role: NonNullable<UserDoc['role']>): Promise<boolean> =>
    (await userIfAny(userId))?.role === role,

  isBrovikAdmin: (userId: UserId): Promise<boolean> => User.hasRole(userId, 'brovik-admin'),
};

/** What sets a profile's given fields. Absent ones stay. */
export const profileChanges = (given: NonNullable<UserDoc['profile']>): Record<`profile.${string}`, string> =>
  Object.fromEntries(
    Object.entries(given).flatMap(([name, value]) => (value === undefined ? [] : [[`profile.${name}`, value]])),
  );

export const userPublications = publications({
  userData: {
    args: [],
    may: signedIn,
    // The caller's id picks the record, not an argument, so a subscription can't ask for another
    // user's. A new field reaches the client only once it is listed here.
    run: () =>
      users.live(
        { _id: callerId() },
        {
          fields: {
            username: 1,
            emails: 1,
            profile: 1,
            role: 1,
            adminCoachId: 1,
            access: 1,
            isKioskModeProtected: 1,
          },
        },
      ),
  },
});
