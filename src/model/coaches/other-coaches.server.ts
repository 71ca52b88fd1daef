import { z } from 'zod';
import { Accounts } from '../../platform/accounts/accounts.server';
import { id, ids, optional, shortText } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { MayHaveArrived } from '../../platform/outgoing/mail.server';
import { transaction } from '../../platform/store/database.server';
import type { Those } from '../../platform/store/documents';
import { accessFor, headCoachOf, isAssistant } from '../people/access';
import { callingUser, coachOfTeam, isCaller, signedIn } from '../people/access.server';
import { assistantsOf, canOutgrow } from '../people/assistants';
import {
  getAccessForTeam,
  getAdminCoach,
  getOtherCoachById,
  getOtherCoaches,
  getPlayerIdsToView,
  isOtherCoach,
  playerIdsOpenTo,
} from '../people/assistants.server';
import { teams, users } from '../people/records.server';
import { fullNameOf, type PlayerAccess, type TeamAccessRecord, type TeamDoc, type UserDoc } from '../people/roster';
import { seenPlayers } from '../people/seen.server';
import { profileChanges } from './user.server';

/** How much of one team an assistant is to see. */
interface Access {
  teamId: string;
  playerAccess: PlayerAccess;
  playerArray?: string[];
  groupArray?: string[];
}

interface Assistant extends Access {
  firstName?: string;
  lastName?: string;
  emailAddress: string;
  timezone?: string;
}

interface NewAssistant extends Assistant {
  addedBy: string;
}

interface ChangedAssistant extends Assistant {
  otherCoachId: string;
  updatingCoachId: string;
}

/** The assistant coaches: users who see of a head coach's teams what their access entries open. */
export const OtherCoaches = {
  getOtherCoaches,
  getOtherCoachById,
  isOtherCoach,
  getAdminCoach,
  getAccessForTeam,
  getPlayerIdsToView,

  /**
   * Opens the team to whoever reads the mail of the address, and invites somebody who has no account yet. An account that
   * another club has made is no proof of that.
   */
  async addCoach(assistant: NewAssistant): Promise<void> {
    const { emailAddress, firstName, lastName, timezone, addedBy, ...access } = assistant;
    const { teamId } = access;
    const team = await teams.get(teamId);
    if (!team) return;
    const entry = entryOf(access, team.coachId);
    const invitation = invitationTo(team, await users.get(addedBy));
    const known = await Accounts.findByEmail(emailAddress);
    if (known) {
      if (isAssistant(known)) await Accounts.demandProof(known._id, invitation);
      // Meanwhile the account may have got another address, and with it another owner.
      const same = { _id: known._id, 'emails.0.address': known.emails?.[0]?.address };
      if (!(await users.updateOne(same, { $addToSet: { access: entry } }))) return OtherCoaches.addCoach(assistant);
      return note({ status: 'Adding current coach to new team.', addedBy, teamId, otherCoachId: known._id });
    }
    const profile = { firstName, lastName, timezone, ...(team.orgId && { orgId: team.orgId }) };
    const newCoachId = await transaction(async () => {
      const _id = await Accounts.create({ username: emailAddress, email: emailAddress, profile });
      await users.updateOne({ _id }, { $set: { role: 'other_coach', adminCoachId: team.coachId, access: [entry] } });
      return _id;
    });
    try {
      await Accounts.sendEnrolment(newCoachId, invitation);
    } catch (error) {
      // Nobody could ever sign in to it, unless the link has arrived after all.
      if (!(error instanceof MayHaveArrived)) await Accounts.remove(newCoachId);
      throw error;
    }
    note({ status: 'Adding new coach to system and team.', addedBy, newCoachId, teamId });
  },

  /**
   * Changes the access to one team and, when the assistant's own head coach asks, also name and address. Returns how many
   * assistants of the team it found, 0 or 1.
   */
  async updateCoach({ otherCoachId, updatingCoachId, ...changed }: ChangedAssistant): Promise<number> {
    const { teamId, firstName, lastName, emailAddress } = changed;
    const coach = await users.get(otherCoachId);
    const before = accessFor(coach, teamId);
    if (!coach?.access || !before || !isAssistant(coach)) return 0;
    note({ status: 'Updating coach for team.', updatedBy: updatingCoachId, teamId, coachChanged: otherCoachId });
    const isOwn = coach.adminCoachId === updatingCoachId;
    if (isOwn) await Accounts.setEmail(otherCoachId, emailAddress, () => refuseShared(otherCoachId, updatingCoachId));
    const place = coach.access.indexOf(before);
    // Whoever changes the list may not see all who are on it.
    const seen = await seenPlayers({ teamId, coachId: updatingCoachId });
    const unseen = before.playerArray?.filter((playerId) => !seen.has(playerId)) ?? [];
    const playerArray = [...unseen, ...(changed.playerArray ?? [])];
    return users.updateOne(
      { _id: otherCoachId, [`access.${place}.teamId`]: teamId },
      {
        $set: {
          ...(isOwn && profileChanges({ firstName, lastName })),
          [`access.${place}`]: entryOf({ ...changed, playerArray }, before.adminCoachId),
        },
      },
    );
  },

  /** Removes the assistant of a head coach. One who works for another too only loses the teams that this one has opened. */
  removeCoach: ({ otherCoachId, adminCoachId }: { otherCoachId: string; adminCoachId: string }): Promise<void> =>
    transaction(async () => {
      const coach = await users.getLocked(otherCoachId);
      if (!coach || !isAssistant(coach)) return;
      const [other] = givenByOthers(coach, adminCoachId);
      const isOwn = coach.adminCoachId === adminCoachId;
      if (isOwn && !other) return Accounts.remove(otherCoachId);
      await users.updateOne({ _id: otherCoachId }, { $pull: { access: { adminCoachId } } });
      if (!isOwn || !other) return;
      // The organisation goes with the head coach: its teams show each other their players.
      const orgId = (await teams.get(other.teamId))?.orgId;
      await users.updateOne(
        { _id: otherCoachId },
        { $set: { adminCoachId: other.adminCoachId }, $unset: { 'profile.orgId': true } },
      );
      if (orgId) await users.updateOne({ _id: otherCoachId }, { $set: { 'profile.orgId': orgId } });
    }),
};

/** Names come from whoever likes to sign up: in a mail they are words, and never a link. */
const inMail = (name: string): string => name.replace(/[^\p{L}\p{M}\p{N}'& -]+/gu, ' ').slice(0, 60);

function invitationTo({ teamName }: TeamDoc, coach: UserDoc | undefined): string {
  const from = inMail(fullNameOf(coach?.profile ?? {})).trim() || 'a coach';
  return `${from} invites you to Brovik, to see how the players of the team "${inMail(teamName)}" are.`;
}

const givenByOthers = ({ access = [] }: UserDoc, adminCoachId: string): TeamAccessRecord[] =>
  access.filter((entry) => entry.adminCoachId !== adminCoachId);

/** Whoever has the address has the account, and with it what other clubs have opened to it. */
async function refuseShared(otherCoachId: string, adminCoachId: string): Promise<void> {
  const coach = await users.get(otherCoachId);
  if (coach && givenByOthers(coach, adminCoachId).length > 0) {
    throw new Failure('shared-coach', 'This coach works for another club too, so nobody else can change the address.');
  }
}

const entryOf = (
  { teamId, playerAccess, groupArray = [], playerArray = [] }: Access,
  adminCoachId: string,
): TeamAccessRecord => ({
  teamId,
  playerAccess,
  groupArray,
  playerArray,
  adminCoachId,
});

const note = (status: object): void => log.info(JSON.stringify(status));

/** A head coach opens its teams as it likes. An assistant hands on no more than it sees, and nothing to itself. */
async function refuseMore(access: Access, to: UserDoc | undefined): Promise<void> {
  const user = await callingUser();
  const own = isAssistant(user) ? accessFor(user, access.teamId) : undefined;
  if (!user || !own) return;
  if (to?._id === user._id) throw new Failure('own-access', 'Only the head coach can change what you can view.');
  const entry = entryOf(access, own.adminCoachId);
  const seen = new Set(await playerIdsOpenTo(user, access.teamId));
  const opened = await playerIdsOpenTo({ ...user, access: [entry] }, access.teamId);
  if (!canOutgrow(own, entry) && opened?.every((playerId) => seen.has(playerId))) return;
  throw new Failure('more-than-own', 'You can only choose players whom you can view yourself.');
}

/** Whoever has teams keeps to them, so that the invitation opens nothing. */
const seesOwnTeams = 'This address belongs to a head coach, who sees only their own teams. Please use another address.';

/** Somebody who is invited to see nobody finds an empty program, and asks the coach why. */
function refuseNobody({ playerAccess: who, playerArray = [], groupArray = [] }: Omit<Access, 'teamId'>): void {
  const chosen = { all_players: undefined, some_players: playerArray, player_groups: groupArray }[who];
  if (chosen?.length === 0) throw new Failure('nobody-open', 'Please choose whom this coach can view.');
}

const playerAccess = z.enum(['all_players', 'some_players', 'player_groups']);

const assistant = {
  teamId: id,
  firstName: optional(shortText),
  lastName: optional(shortText),
  emailAddress: shortText,
  playerArray: optional(ids),
  groupArray: optional(ids),
  timezone: optional(shortText),
};

export const otherCoachesMethods = methods({
  addCoach: {
    args: { ...assistant, playerAccess: playerAccess.default('all_players'), mainCoach: optional(id), addedBy: id },
    may: async ({ addedBy, mainCoach, teamId }) =>
      isCaller(addedBy) && (isCaller(mainCoach) || isAssistant(await callingUser())) && coachOfTeam({ teamId }),
    run: async ({ mainCoach: _, ...added }) => {
      refuseNobody(added);
      await refuseMore(added, await Accounts.findByEmail(added.emailAddress));
      await OtherCoaches.addCoach(added);
      const coach = await Accounts.findByEmail(added.emailAddress);
      if (coach && !isAssistant(coach)) throw new Failure('head-coach', seesOwnTeams);
      return true;
    },
    // The mail server may keep the invitation waiting.
    unblock: true,
  },
  updateCoach: {
    args: { ...assistant, playerAccess, otherCoachId: id, updatingCoachId: id },
    may: ({ updatingCoachId, teamId }) => isCaller(updatingCoachId) && coachOfTeam({ teamId }),
    run: async (changed) => {
      await refuseMore(changed, await users.get(changed.otherCoachId));
      return OtherCoaches.updateCoach(changed);
    },
    unblock: true,
    again: 'unless answered',
  },
  removeCoach: {
    args: { otherCoachId: id },
    may: async () => signedIn() && !isAssistant(await callingUser()),
    run: async ({ otherCoachId }) => {
      await OtherCoaches.removeCoach({ otherCoachId, adminCoachId: callerId() ?? '' });
      return true;
    },
    again: true,
  },
});

/** What an assistant who sees only some players learns of the others' access. */
const withoutPlayers = {
  'access.teamId': 1,
  'access.playerAccess': 1,
  'access.groupArray': 1,
  'access.adminCoachId': 1,
} as const;

/** Of an assistant's access what this head coach has given. What another club has opened to it names that one's players. */
const givenBy = (headCoachId: string | undefined): Those => ({
  $filter: { input: '$access', cond: { $eq: ['$$this.adminCoachId', { $literal: headCoachId ?? '' }] } },
});

export const otherCoachesPublications = publications({
  getOtherCoachesForTeam: {
    args: [id],
    may: (teamId) => coachOfTeam({ teamId }),
    run: async (teamId) => {
      const coach = await callingUser();
      const assistants = coach && assistantsOf(coach, teamId);
      if (!assistants) return undefined;
      const fields = { username: 1, emails: 1, profile: 1, role: 1, adminCoachId: 1 } as const;
      const seesAll = (await seenPlayers({ teamId })).ids === null;
      const opened = seesAll ? { access: givenBy(headCoachOf(coach, teamId)) } : withoutPlayers;
      return [
        users.live({ $and: [assistants], _id: coach._id }, { fields: { ...fields, access: 1 } }),
        users.live({ $and: [assistants], _id: { $ne: coach._id } }, { fields: { ...fields, ...opened } }),
      ];
    },
  },
});
