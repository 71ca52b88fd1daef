import { z } from 'zod';
import { flag, id, ids, longText, optional, shortText, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { sendPush } from '../../platform/outgoing/push.server';
import { refuseLongNumber } from '../../platform/phone-number';
import { transaction } from '../../platform/store/database.server';
import type { Selector } from '../../platform/store/documents';
import { headCoachOf, mayChangeGroup, seesChoice, teamsOf } from '../people/access';
import {
  administrator,
  callingUser,
  changerOfGroup,
  coachOfPlayer,
  coachOfTeam,
  coachOfTeams,
  isCaller,
  openPlayers,
  phoneOrCoach,
  signedIn,
  userIfAny,
} from '../people/access.server';
import { groups, outdated, players, teams } from '../people/records.server';
import { type PlayerDoc, transmitterOf, type UserId } from '../people/roster';
import { byLastName, concerning, openablePlayers, openingGroups, type PlayerRule, rosterOf } from '../people/visible';
import { mayReassign } from '../sensors/transmitter-access.server';
import { surveyInstances } from '../surveys/records.server';
import type { SurveyInstanceDoc } from '../surveys/surveys';
import { addPlayer, addPlayerByCSV, joinTeam, loadFixture } from './new-players.server';
import { forgetPhone, type PhoneDoc, phoneOf, savePhone } from './phones.server';
import { pushSurvey, sendPlayerSurveyNotification } from './survey-notice.server';

/** The athletes of a head coach. Assistants see them through their entries for the teams. */
export const Player = {
  addPlayer,
  addPlayerByCSV,
  loadFixture,

  getPlayerById: ({ playerId }: { playerId: string }) => players.get(playerId),

  /** Of the caller's own: players of another club may wear one of the same name. */
  async getPlayerByTransmitterId({ transmitterId }: { transmitterId: string }): Promise<PlayerDoc | undefined> {
    return players.findOne({ transmitterId, $and: [await openPlayers(await callingUser())] });
  },

  getPlayerByPhone: (cellPhone: string) => players.findOne({ cellPhone }),

  async getMyPlayers(coachId: UserId = callerId(), teamId?: string): Promise<PlayerDoc[]> {
    return players.find(await playersOf(rosterOf, coachId, teamId), byLastName);
  },

  getMyPlayersCS: (coachId: UserId, teamId?: string, _mode?: string) => Player.getMyPlayers(coachId, teamId),

  async getTotalPlayerCount(coachId: UserId, teamId?: string): Promise<number> {
    return (await Player.getMyPlayers(coachId, teamId)).length;
  },

  /** Those whose latest answers were low. */
  async getMyPlayersOfConcern(coachId: UserId = callerId(), teamId?: string): Promise<PlayerDoc[]> {
    return players.find(concerning(await playersOf(rosterOf, coachId, teamId), teamId), byLastName);
  },

  /** The player, if the coach may see it. */
  async getPlayer(playerId: string, coachId: UserId = callerId(), teamId?: string): Promise<PlayerDoc | undefined> {
    return players.findOne({ _id: playerId, $and: [await playersOf(openablePlayers, coachId, teamId)] });
  },

  /**
   * The players of the teams that the user sees, and of all other teams of the user's organisation. An assistant who sees
   * only some players of a team gets no others.
   */
  async getPlayersInOrg({ userId }: { userId?: string }): Promise<PlayerDoc[] | null> {
    const user = await userIfAny(userId);
    if (!user) return null;
    if (seesChoice(user)) return players.find(await openPlayers(user));
    const orgId = user.profile?.orgId;
    const seen = await teams.find(orgId ? { $or: [teamsOf(user), { orgId }] } : teamsOf(user), { fields: { _id: 1 } });
    return players.find({ teams: { $in: seen.map(({ _id }) => _id) } });
  },

  /**
   * Returns how many players it found, 0 or 1, as do the others that change one. In another team other surveys tell how the
   * player is.
   */
  async updatePlayer(playerId: string, fields: Partial<Omit<PlayerDoc, '_id'>>): Promise<number> {
    refuseLongNumber(fields.cellPhone);
    return players.updateMany({ _id: playerId }, ({ teams: [team] = [] }) => {
      const moves = fields.teams !== undefined && fields.teams[0] !== team;
      return { $set: { ...fields, ...(moves && { wellnessUntil: outdated }) } };
    });
  },

  /** What the player has answered and worn stays. */
  removePlayer: (playerId: string): Promise<number> =>
    transaction(async () => {
      await forgetPhone(playerId);
      await groups.updateMany({ players: playerId }, { $pull: { players: playerId } });
      return players.remove({ _id: playerId });
    }),

  addPlayerToGroup: (groupId: string, playerId: string): Promise<number> =>
    groups.updateOne({ _id: groupId }, { $addToSet: { players: playerId } }),

  removePlayerFromGroup: (groupId: string, playerId: string): Promise<number> =>
    groups.updateOne({ _id: groupId }, { $pull: { players: playerId } }),

  getSurveys: (playerId: string): Promise<SurveyInstanceDoc[]> =>
    surveyInstances.find({ playerId }, { sort: { created: -1 }, limit: 7 }),

  saveToken: (playerId: string, token: string, service: PhoneDoc['service']): Promise<void> =>
    savePhone({ _id: playerId, token, service }),

  logoutPlayer: forgetPhone,

  async getPlayerTransmitterId({ playerId }: { playerId: string }): Promise<string | null> {
    return transmitterOf(await players.get(playerId));
  },

  async getPlayerTransmitterIdAndExternalHR({ playerId }: { playerId: string }) {
    const player = await players.get(playerId);
    const transmitterId = transmitterOf(player);
    return transmitterId && { transmitterId, externalHRName: player?.externalDevices?.hr ?? null };
  },

  sendPlayerSurveyNotification,

  /** For trying a phone: the notice of a new survey, which opens the player's latest one. */
  async sendPlayerPush(playerId: string): Promise<string | undefined> {
    const phone = await phoneOf(playerId);
    if (!phone) {
      log.info(`so i lost my push token ${playerId}`);
      return 'no token available';
    }
    const [latest] = await Player.getSurveys(playerId);
    await pushSurvey(phone, latest?.surveyId ?? '', latest?._id ?? '');
    return undefined;
  },

  /** For trying an Android phone by its token. */
  sendMe: (token: string): Promise<void> =>
    sendPush({ token, service: 'GCM', title: 'Hello', text: 'world', badge: 1 }),
};

/** One of the rules of what a coach sees, with the stored groups that it depends on. */
async function playersOf(rule: PlayerRule, coachId: UserId, teamId: string | undefined): Promise<Selector<PlayerDoc>> {
  const user = await userIfAny(coachId);
  return user ? rule(user, teamId, await groups.find(openingGroups(user, teamId))) : { _id: { $in: [] } };
}

/** The fields that are known are of their kind; others are free, but nothing inside them is set by itself. */
const changes = z
  .looseObject({
    firstName: shortText.optional(),
    lastName: shortText.optional(),
    cellPhone: shortText.optional(),
    playerNumber: shortText.nullish(),
    transmitterId: shortText.nullish(),
    surveysEnabled: flag.optional(),
    announcementsEnabled: flag.optional(),
    coach: id.optional(),
    teams: ids.optional(),
  })
  .refine((fields) => Object.keys(fields).every((name) => /^[a-z]\w*$/i.test(name)));

/**
 * Whoever may see a player may change it, but hands it only to teams and coaches that it acts for itself, and gives it no
 * transmitter that it couldn't move. Of a player who is gone the operation finds none, and says so.
 */
async function mayUpdate(playerId: string, fields: z.output<typeof changes>): Promise<boolean> {
  const { coach, teams: teamIds = [] } = fields;
  const [user, player] = await Promise.all([callingUser(), players.get(playerId)]);
  if (!user || !player) return user !== undefined;
  if (!(await coachOfPlayer({ playerId }))) return false;
  const [transmitterId, worn] = [transmitterOf(fields), transmitterOf(player)];
  const orgId = user.profile?.orgId ?? undefined;
  const isNew = transmitterId !== null && transmitterId !== worn;
  if (isNew && !(await mayReassign({ orgId, transmitterId, newPlayerId: playerId }))) return false;
  const owners = [player.coach, ...player.teams.map((teamId) => headCoachOf(user, teamId))];
  if (coach && !owners.includes(coach)) return false;
  return coachOfTeams(teamIds.filter((teamId) => !player.teams.includes(teamId)));
}

/** Of those that are still there. */
async function changerOfGroups(groupIds: readonly string[] = []): Promise<boolean> {
  const [user, found] = await Promise.all([callingUser(), groups.find({ _id: { $in: [...groupIds] } })]);
  return user !== undefined && found.every((group) => mayChangeGroup(user, group));
}

const inGroup = async (groupId: string, playerId: string): Promise<boolean> =>
  (await changerOfGroup({ groupId })) && (await coachOfPlayer({ playerId }));

const phoneWith = (playerId: string): Promise<boolean> => phoneOrCoach({ playerId });

export const playerMethods = methods({
  getPlayerById: { args: { playerId: id }, may: phoneOrCoach, run: Player.getPlayerById, unblock: true, again: true },
  getSurveys: { args: [id], may: phoneWith, run: Player.getSurveys, again: true },
  saveToken: {
    args: [id, text, z.enum(['GCM', 'APN'])],
    may: phoneWith,
    run: Player.saveToken,
    unblock: true,
    again: true,
  },
  logoutPlayer: { args: [id], may: phoneWith, run: Player.logoutPlayer, again: true },

  addPlayer: {
    args: {
      firstName: optional(shortText),
      lastName: optional(shortText),
      cellPhone: optional(shortText),
      playerNumber: shortText.nullish(),
      coachId: optional(id),
      teamId: id,
      surveysEnabled: optional(flag),
      announcementsEnabled: optional(flag),
      clientToken: optional(id),
      groupIds: optional(ids),
      unlessKnown: optional(flag),
    },
    may: async (player) =>
      !signedIn() || (isCaller(player.coachId) && (await coachOfTeam(player)) && changerOfGroups(player.groupIds)),
    run: ({ clientToken, groupIds, unlessKnown, ...player }) =>
      signedIn() ? Player.addPlayer({ ...player, groupIds, unlessKnown }) : joinTeam({ ...player, clientToken }),
  },
  addPlayerByCSV: { args: { contents: longText, teamId: id }, may: coachOfTeam, run: Player.addPlayerByCSV },
  updatePlayer: { args: [id, changes], may: mayUpdate, run: Player.updatePlayer, again: 'unless answered' },
  removePlayer: {
    args: [id],
    may: async (playerId) => signedIn() && (!(await players.get(playerId)) || coachOfPlayer({ playerId })),
    run: Player.removePlayer,
    again: 'unless answered',
  },
  addPlayerToGroup: { args: [id, id], may: inGroup, run: Player.addPlayerToGroup, again: 'unless answered' },
  removePlayerFromGroup: { args: [id, id], may: inGroup, run: Player.removePlayerFromGroup, again: 'unless answered' },

  getMyPlayersCS: {
    args: [optional(id), optional(id), optional(shortText)],
    may: isCaller,
    run: Player.getMyPlayersCS,
    again: true,
  },
  getPlayersInOrg: {
    args: { userId: optional(id) },
    may: ({ userId }) => isCaller(userId),
    run: Player.getPlayersInOrg,
    again: true,
  },
  getPlayerByTransmitterId: {
    args: { transmitterId: id },
    may: signedIn,
    run: Player.getPlayerByTransmitterId,
    unblock: true,
    again: true,
  },
  sendPlayerPush: { args: [id], may: (playerId) => coachOfPlayer({ playerId }), run: Player.sendPlayerPush },
  sendMe: { args: [text], may: administrator, run: Player.sendMe },
  getPlayerTransmitterId: {
    args: { playerId: id },
    may: coachOfPlayer,
    run: Player.getPlayerTransmitterId,
    unblock: true,
    again: true,
  },
  getPlayerTransmitterIdAndExternalHR: {
    args: { playerId: id },
    may: coachOfPlayer,
    run: Player.getPlayerTransmitterIdAndExternalHR,
    unblock: true,
    again: true,
  },
});

export const playerPublications = publications({
  /** Whether a phone's player is still on the roster: the id alone. */
  getPlayerOfPhone: {
    args: [id],
    may: phoneWith,
    run: (playerId) => players.live({ _id: playerId }, { fields: { _id: 1 } }),
  },
  getMyPlayers: {
    args: [optional(id)],
    may: signedIn,
    run: async (teamId) => players.live(await playersOf(rosterOf, callerId(), teamId), byLastName),
  },
});
