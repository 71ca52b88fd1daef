import { Accounts } from '../../platform/accounts/accounts.server';
import { optional, shortText } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { refuseLongNumber } from '../../platform/phone-number';
import { settings } from '../../platform/settings.server';
import { callingUser, ofOrganisation, signedIn } from '../people/access.server';
import { users } from '../people/records.server';
import type { UserId } from '../people/roster';
import { getTimezoneForCoach } from '../people/zones.server';
import { profileChanges } from './user.server';

interface ContactDetails {
  firstName?: string;
  lastName?: string;
  email?: string;
  phone?: string;
}

/** What coaches say of themselves, and where and when the system reaches them. */
export const Coach = {
  /** Stores somebody who can't sign in. */
  async addProfile({ firstName, lastName, email, phone }: ContactDetails): Promise<void> {
    await users.insert({ created: new Date(), profile: { firstName, lastName, email, phone } });
  },

  /** Changes the signed-in user's own profile; what is absent stays. */
  async updateProfile({ firstName, lastName, phone, orgId }: ContactDetails & { orgId?: string }): Promise<number> {
    refuseLongNumber(phone);
    return users.updateOne(
      { _id: callerId() },
      { $set: profileChanges({ phone, firstName, lastName, orgId: orgId || undefined }) },
    );
  },

  /** Where the coach's mail goes. From a server that isn't in production none of it reaches a coach. */
  async getEmailForCoach(coachId: UserId): Promise<string | undefined> {
    if (!coachId) throw new Failure('Coach.getEmailForCoach requires coachId parameter');
    const { sendExternalEmail, devEmail } = settings();
    if (!sendExternalEmail) {
      log.info(`[getEmailForCoach] NON-PRODUCTION! Using email address: ${devEmail}`);
      return devEmail;
    }
    const address = (await users.get(coachId))?.emails?.[0]?.address;
    log.info(`[getEmailForCoach] Coach email address: ${address}`);
    return address;
  },

  getTimezoneForCoach,
};

/** Without an address for a server that isn't in production the mail only goes to the outbox. */
export const mailAddressOf = async (coachId: string): Promise<string | undefined> =>
  (await Coach.getEmailForCoach(coachId)) ?? (await users.get(coachId))?.emails?.[0]?.address;

const contactDetails = {
  firstName: optional(shortText),
  lastName: optional(shortText),
  email: optional(shortText),
  phone: optional(shortText),
};

export const coachMethods = methods({
  addProfile: { args: contactDetails, may: signedIn, run: Coach.addProfile },
  updateProfile: {
    args: { ...contactDetails, orgId: optional(shortText) },
    may: async ({ orgId }) => {
      const user = await callingUser();
      return user !== undefined && (!orgId || ofOrganisation(user, orgId));
    },
    run: Coach.updateProfile,
    again: 'unless answered',
  },
  /** Mails the signed-in user a link for a new password. */
  sendResetPasswordEmail: {
    args: [],
    may: signedIn,
    run: () => Accounts.sendReset(callerId() ?? ''),
    unblock: true,
  },
});
