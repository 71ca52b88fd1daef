/*
 * Keeps the records of teams and serves them to clients, as calls to be answered once and as live
 * subscriptions. `Team` reads and writes the store, mostly without asking who calls, so the access
 * checks sit in the `may` beside each entry of `teamMethods` and `teamPublications`; server code
 * that uses `Team` directly goes past them. A passcode is checked by `takePasscode` in the same
 * transaction that stores it, whether the team is new or changed. Lists of players are narrowed to
 * those whom the coach may see, and a coach's teams come from the one query that `teamsOf` builds.
 */
import { z } from 'zod';
import { countWrongPasscode } from '../../platform/accounts/guesses.server';
import { fieldList, id, ids, number, optional, shortText, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { transaction } from '../../platform/store/database.server';
import type { Fields } from '../../platform/store/documents';
import { isAssistant, teamsOf } from '../people/access';
import {
  administrator,
  anyone,
  callingUser,
  coachOfTeam,
  coachOfTeams,
  ofOrganisation,
  openPlayers,
  signedIn,
  userIfAny,
} from '../people/access.server';
import { players, teams, users } from '../people/records.server';
import type { PlayerDoc, TeamDoc, UserId } from '../people/roster';
import { seenPlayers } from '../people/seen.server';
import { getTimezoneForCoach, getTimezoneForTeam } from '../people/zones.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { takePasscode, teamsWithPasscode } from './passcodes.server';
import { activeThresholdOf, byTeamOrder, highSpeedThreshold, maxJumpHeightOf, playersAgainstTeam } from './team';

type OfTeam = { teamId: string };

interface NewTeam {
  teamName: string;
  /** The head coach, who owns the team. */
  coachId: string;
  /**
   * Null stands for a team that began without a list, and is stored as such when nothing is given.
   */
  playerIds?: string[] | null;
  passcode?: string;
  orgId?: string;
  /** The zone that the coach's device guesses. It counts when the coach's profile has none. */
  _timezone?: string;
}

interface TeamSettings extends OfTeam {
  teamName: string;
  passcode?: string;
  speedMetric: string;
  distanceMetric: string;
  /**
   * Missing means that the whole form counts.
   */
  changed?: readonly string[] | undefined;
}

/** The teams, on which everything else depends. A team belongs to one head coach. */
export const Team = {
  /** Stores the team with its two first surveys, or nothing. */
  addTeam({ teamName, coachId, playerIds = null, orgId, _timezone, ...typed }: NewTeam) {
    // The passcode check, the team and its surveys stand or fall together: if the surveys can't be
    // stored, the team inserted before them goes too.
    return transaction(async () => {
      const passcode = await takePasscode(typed.passcode);
      // Comes before the surveys, which need its id. A passcode or organisation that isn't there
      // is left off the record instead of being stored as a blank.
      const teamId = await teams.insert({
        teamName,
        coachId,
        playerIds,
        ...(passcode && { passcode }),
        metrics: { distance: 'miles', speed: 'mph' },
        created: new Date(),
        ...(orgId && { orgId }),
      });
      // A coach with Europe/Paris in the profile gets surveys in that zone even if the device says
      // Asia/Tokyo.
      const localTimeZone = (await getTimezoneForCoach(coachId)) || _timezone;
      return { teamId, ...(await createInitialSurveys({ coachId, localTimeZone, teamId })) };
    });
  },

  async removeTeam({ teamId }: OfTeam): Promise<void> {
    await teams.remove({ _id: teamId });
  },

  async addPlayersToTeam({ teamId, playerIds }: OfTeam & { playerIds: string[] }): Promise<void> {
    await transaction(async () => {
      // New teams may hold null, to which `$addToSet` can't add, so null becomes an empty list
      // first. Both updates share a transaction.
      await teams.updateOne({ _id: teamId, playerIds: null }, { $set: { playerIds: [] } });
      // Leaves out ids already there: adding leo and lea to a list of kit and leo gives kit, leo,
      // lea.
      await teams.updateOne({ _id: teamId }, { $addToSet: { playerIds: { $each: playerIds } } });
    });
  },

  async removePlayersFromTeam({ teamId, playerIds }: OfTeam & { playerIds: string[] }): Promise<void> {
    // The condition passes over a team whose list is null, on which `$pullAll` would fail.
    await teams.updateOne({ _id: teamId, playerIds: { $ne: null } }, { $pullAll: { playerIds } });
  },

  /** Those whom the coach sees one by one; the caller unless named. */
  async getPlayersInTeam({
    teamId,
    coachId,
    fields,
  }: OfTeam & { coachId?: string | undefined; fields?: Fields<PlayerDoc> }): Promise<PlayerDoc[]> {
    // The roster comes from the `teams` of each player's record, not from the `playerIds` of the
    // team. The two reads don't depend on each other and run side by side.
    const [roster, seen] = await Promise.all([
      players.find({ teams: teamId }, { fields }),
      seenPlayers({ teamId, coachId }),
    ]);
    return roster.filter(({ _id }) => seen.has(_id));
  },

  async getPlayersDistributionInTeam({ teamId }: OfTeam) {
    // Both go on to the chart because the team's level is worked out from the whole roster, while
    // points are drawn for seen players only. An assistant thus compares its players with the full
    // team.
    const [roster, seen] = await Promise.all([players.find({ teams: teamId }), seenPlayers({ teamId })]);
    return playersAgainstTeam(roster, seen);
  },

  /** Players of any of the teams who wear a transmitter; "n/a" stands for none. */
  async getPlayersInTeamWithDevices({ teamIds = [] }: { teamIds?: string[] }): Promise<PlayerDoc[]> {
    if (teamIds.length === 0) return [];
    const user = await callingUser();
    // An assistant gets one more condition, which keeps the answer to players open to it. For a
    // head coach the list is empty and adds nothing to the `$and`.
    const open = user && isAssistant(user) ? [await openPlayers(user)] : [];
    return players.find(
      { $and: [{ teams: { $in: teamIds } }, ...open], transmitterId: { $exists: true, $ne: 'n/a' } },
      { fields: { firstName: 1, lastName: 1, cellPhone: 1, playerNumber: 1, transmitterId: 1 } },
    );
  },

  // A list of one team, or an empty one when the id is unknown; `getOneTeamById` gives the bare
  // record or `undefined`.
  getTeamById: ({ teamId }: OfTeam): Promise<TeamDoc[]> => teams.find({ _id: teamId }),

  getOneTeamById: ({ teamId }: OfTeam): Promise<TeamDoc | undefined> => teams.get(teamId),

  async getTeamsForCoach({ coachId }: { coachId: UserId }): Promise<TeamDoc[]> {
    const user = await userIfAny(coachId);
    return user ? teams.find(teamsOf(user), byTeamOrder) : [];
  },

  getUnitsForTeam: ({ teamId }: OfTeam): Promise<TeamDoc[]> => teams.find({ _id: teamId }, { fields: { metrics: 1 } }),

  getTeamsInOrg: ({ orgId }: { orgId: string }): Promise<TeamDoc[]> => teams.find({ orgId }),

  /** Of all teams there are, for administrators; `null` for everybody else. */
  async getTeamNames(): Promise<TeamDoc[] | null> {
    return (await administrator()) ? teams.find({}, { fields: { orgId: 1, teamName: 1 } }) : null;
  },

  // Goes through the teams of the coach, so an assistant's access counts as well as ownership. The
  // caller stands in only for a missing `coachId`, not for null.
  async hasAccessToTeam({ teamId, coachId = callerId() }: OfTeam & { coachId?: string | null }): Promise<boolean> {
    return (await Team.getTeamsForCoach({ coachId })).some(({ _id }) => _id === teamId);
  },

  /**
   * Without a passcode players can no longer join by themselves. Of a form that names what was changed in it, the rest is left as
   * others have it.
   */
  updateTeamNameAndPasscode: ({ teamId, teamName, speedMetric, distanceMetric, changed, ...typed }: TeamSettings) =>
    transaction(async () => {
      const isMeant = (field: string) => !changed || changed.includes(field);
      // The dotted keys change one unit and leave the other: with `changed` as ['speedMetric'],
      // only `metrics.speed` is written.
      const names = {
        ...(isMeant('teamName') && { teamName }),
        ...(isMeant('distanceMetric') && { 'metrics.distance': distanceMetric }),
        ...(isMeant('speedMetric') && { 'metrics.speed': speedMetric }),
      };
      // Has to return before the passcode is looked at, since a form that didn't touch it would
      // otherwise replace or remove it below.
      if (!isMeant('passcode')) return teams.updateOne({ _id: teamId }, { $set: names });
      // The team's present record goes along so that a team can keep its own passcode, or change
      // its capitals, without being told that it is in use.
      const passcode = await takePasscode(typed.passcode, await teams.get(teamId));
      return teams.updateOne(
        { _id: teamId },
        passcode ? { $set: { ...names, passcode } } : { $set: names, $unset: { passcode: true } },
      );
    }),

  /** Whoever asks isn't on the team yet, and gets what it takes to join. */
  verifyPasscode: async ({
    passcode,
  }: {
    passcode?: string;
  }): Promise<Pick<TeamDoc, '_id' | 'coachId' | 'teamName'>[]> =>
    (await teamsWithPasscode(passcode)).map(({ _id, coachId, teamName }) => ({ _id, coachId, teamName })),

  async completeOnboardingForTeam({ teamId }: OfTeam): Promise<void> {
    await teams.updateOne({ _id: teamId }, { $set: { onboardingCompleted: true } });
  },

  // False for an unknown team and for one without the field, as well as for a stored false.
  checkOnboardingForTeam: async ({ teamId }: OfTeam): Promise<boolean> =>
    (await teams.get(teamId))?.onboardingCompleted === true,

  getTimezoneForTeam,

  /** Minutes from the end of a session to its report. */
  async getSessionReportDelayMinsForTeam(teamId: string): Promise<number | null> {
    const team = await teams.get(teamId);
    // Only a missing setting or team gives 60. A stored 0 stays 0, unlike the thresholds below,
    // where 0 falls back to the default.
    const minutes = team?.sessionReportDelayMins === undefined ? 60 : team.sessionReportDelayMins;
    log.info(`The session reports of team ${teamId} wait ${minutes} minutes`);
    return minutes;
  },

  // Without an id, or for an unknown team, the default of `activeThresholdOf` holds, which is 3.
  getActiveThresholdForTeam: async (teamId?: string) => activeThresholdOf(await teamIfAny(teamId)),

  getMaxJumpHeightForTeam: async (teamId?: string) => maxJumpHeightOf(await teamIfAny(teamId)),

  // The same for every team; the id is accepted but not used.
  getHighSpeedThreshold: (_teamId?: string): number => highSpeedThreshold,
};

const teamIfAny = async (teamId: string | undefined) => (teamId ? teams.get(teamId) : undefined);

/** A head coach adds teams of its own, and to no organisation but its own. */
async function mayAddTeam({ coachId, orgId }: NewTeam): Promise<boolean> {
  const user = await callingUser();
  // Comparing the ids first also turns away a caller who isn't signed in. The organisation is
  // looked at only if one is named.
  return user?._id === coachId && !isAssistant(user) && (!orgId || ofOrganisation(user, orgId));
}

/** Screens hold it as a number until somebody edits it. */
const passcode = optional(z.union([text, number]).transform(String));

export const teamMethods = methods({
  addTeam: {
    args: {
      teamName: shortText,
      coachId: id,
      playerIds: optional(ids),
      passcode,
      orgId: optional(shortText),
      _timezone: optional(shortText),
    },
    may: mayAddTeam,
    run: Team.addTeam,
  },
  updateTeamNameAndPasscode: {
    args: {
      teamId: id,
      teamName: shortText,
      passcode,
      speedMetric: shortText,
      distanceMetric: shortText,
      changed: optional(ids),
    },
    may: coachOfTeam,
    run: Team.updateTeamNameAndPasscode,
    again: 'unless answered',
  },
  completeOnboardingForTeam: {
    args: { teamId: id },
    may: coachOfTeam,
    run: Team.completeOnboardingForTeam,
    unblock: true,
    again: true,
  },
  checkOnboardingForTeam: {
    args: { teamId: id },
    // A signed-in user may also ask about a team that doesn't exist, and is told false instead of
    // being refused.
    may: async ({ teamId }) => signedIn() && ((await coachOfTeam({ teamId })) || !(await teams.get(teamId))),
    run: Team.checkOnboardingForTeam,
    unblock: true,
    again: true,
  },
  getPlayersInTeam: {
    args: { teamId: id, fields: optional(fieldList) },
    may: coachOfTeam,
    run: Team.getPlayersInTeam,
    again: true,
  },
  getPlayersDistributionInTeam: {
    args: { teamId: id },
    may: coachOfTeam,
    run: Team.getPlayersDistributionInTeam,
    again: true,
  },
  getPlayersInTeamWithDevices: {
    args: { teamIds: optional(ids) },
    // One team out of reach refuses the whole call, even if the caller coaches the others.
    may: ({ teamIds = [] }) => coachOfTeams(teamIds),
    run: Team.getPlayersInTeamWithDevices,
    again: true,
  },
  getTeamNames: { args: [], may: anyone, run: Team.getTeamNames, again: true },
  /** Players ask before they have joined anything. */
  verifyPasscode: {
    args: { passcode },
    may: anyone,
    run: async (given) => {
      // Runs before the lookup, and `wasRight` only after a team is found, so an empty answer or a
      // failed lookup never calls it.
      const wasRight = countWrongPasscode();
      const found = await Team.verifyPasscode(given);
      if (found.length > 0) wasRight();
      return found;
    },
    again: true,
  },
});

export const teamPublications = publications({
  getTeamsForCoach: {
    args: [],
    may: signedIn,
    run: async () => {
      const user = await callingUser();
      if (!user) return undefined;
      const seen = teams.live(teamsOf(user), byTeamOrder);
      // A head coach needs no second set of records; only an assistant is also sent the owners.
      if (!isAssistant(user)) return seen;
      // The days of a team are those of its head coach, of whom an assistant's page learns nothing else.
      const owners = (await teams.find(teamsOf(user), { fields: { coachId: 1 } })).map(({ coachId }) => coachId);
      return [seen, users.live({ _id: { $in: owners } }, { fields: { 'profile.timezone': 1 } })];
    },
  },
  getUnitsForTeam: {
    args: [id],
    // Arguments of a subscription come by position, while the check wants an object.
    may: (teamId) => coachOfTeam({ teamId }),
    run: (teamId) => teams.live({ _id: teamId }, { fields: { metrics: 1 } }),
  },
});
