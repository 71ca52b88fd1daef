import { z } from 'zod';
import { recordsOfCsv } from '../../platform/csv';
import { flag, id, ids, longText, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { sendPush } from '../../platform/outgoing/push.server';
import { isTooLong, nationalDigits, refuseLongNumber } from '../../platform/phone-number';
import type { NewDoc } from '../../platform/store/collection.server';
import { transaction } from '../../platform/store/database.server';
import type { Selector } from '../../platform/store/documents';
import { toText } from '../../platform/values';
import { headCoachOf, seesChoice, teamsOf } from '../people/access';
import {
  administrator,
  callingUser,
  changerOfGroup,
  coachOfPlayer,
  coachOfTeam,
  coachOfTeams,
  isCaller,
  openPlayers,
  ownerFor,
  phoneOrCoach,
  signedIn,
  userIfAny,
} from '../people/access.server';
import { groups, players, teams } from '../people/records.server';
import { fullNameOf, type PlayerDoc, transmitterOf, type UserId } from '../people/roster';
import { byLastName, concerning, openablePlayers, openingGroups, type PlayerRule, rosterOf } from '../people/visible';
import { mayReassign } from '../sensors/transmitter-access.server';
import { surveyInstances } from '../surveys/records.server';
import type { SurveyInstanceDoc } from '../surveys/surveys';
import { keepPlayersInSight } from './own-additions.server';
import { forgetPhone, type PhoneDoc, phoneOf, savePhone } from './phones.server';
import { takeProof } from './player-verification.server';
import { pushSurvey, sendPlayerSurveyNotification } from './survey-notice.server';

interface NewPlayer {
  firstName?: string;
  lastName?: string;
  cellPhone?: string;
  playerNumber?: string | null;
  surveysEnabled?: boolean;
  announcementsEnabled?: boolean;
  /** Whoever adds the player; the signed-in user unless named. */
  coachId?: string;
  teamId?: string;
}

/** The athletes of a head coach. Assistants see them through their entries for the teams. */
export const Player = {
  getPlayerById: ({ playerId }: { playerId: string }) => players.get(playerId),

  getPlayerByTransmitterId: ({ transmitterId }: { transmitterId: string }) => players.findOne({ transmitterId }),

  getPlayerByPhone: (cellPhone: string) => players.findOne({ cellPhone }),

  async addPlayer({ coachId, teamId, ...player }: NewPlayer): Promise<string> {
    refuseLongNumber(player.cellPhone);
    const [playerId = ''] = await addPlayers([player], { coachId: coachId ?? callerId(), teamId });
    return playerId;
  },

  /**
   * Adds the rows of a file with the columns "FirstName", "LastName" and "PhoneNumber", in any order, and returns how many
   * players that were.
   */
  async addPlayerByCSV({ contents, teamId }: { contents: string; teamId: string }): Promise<number> {
    const rows = recordsOfCsv(contents);
    const named = rows.filter(({ FirstName, LastName, PhoneNumber }) => FirstName || LastName || PhoneNumber);
    if (rows.length > 0 && named.length === 0) {
      throw new Failure('unreadable-table', 'The file has no column "LastName", "FirstName" or "PhoneNumber"');
    }
    const isLong = (row: Record<string, string | undefined>) =>
      Object.values(row).some((cell = '') => cell.length > 1000);
    if (named.some(isLong)) throw new Failure('large-table', 'The file holds a text that is no name');
    const listed = named.map(({ FirstName: firstName, LastName: lastName, PhoneNumber: cellPhone }) => ({
      firstName,
      lastName,
      cellPhone: nationalDigits(cellPhone ?? ''),
      playerNumber: null,
    }));
    const wrong = listed.filter(({ cellPhone }) => isTooLong(cellPhone)).map(fullNameOf);
    if (wrong.length > 0) {
      throw new Failure(
        'long-number',
        `No players were imported: the phone number of ${wrong[0]} has more than 10 digits`,
      );
    }
    // A row that stands in the file twice is one player.
    const different = new Map(listed.map((player) => [toText(player), player]));
    return (await addPlayers([...different.values()], { coachId: callerId(), teamId })).length;
  },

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

  /** Returns how many players it found, 0 or 1, as do the others that change one. */
  async updatePlayer(playerId: string, fields: Partial<Omit<PlayerDoc, '_id'>>): Promise<number> {
    refuseLongNumber(fields.cellPhone);
    return players.updateOne({ _id: playerId }, { $set: fields });
  },

  /** What the player has answered and worn stays. */
  removePlayer: (playerId: string): Promise<number> =>
    transaction(async () => {
      await forgetPhone(playerId);
      await groups.updateMany({ players: playerId }, { $pull: { players: playerId } });
      return players.remove({ _id: playerId });
    }),

  addPlayerToGroup: (groupId: string, playerId: string): Promise<number> =>
    groups.updateOne({ _id: groupId }, { $push: { players: playerId } }),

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

  /** Three players to try things with. */
  loadFixture: (coachId: string): Promise<string[]> =>
    players.insertMany(
      [
        { firstName: 'Sam', lastName: 'Sample', playerNumber: '17' },
        { firstName: 'Tom', lastName: 'Trial', playerNumber: '22' },
        { firstName: 'Max', lastName: 'Model', playerNumber: '45' },
      ].map((player) => newPlayer(player, coachId)),
    ),
};

const newPlayer = (
  player: Omit<NewPlayer, 'coachId' | 'teamId'>,
  coach: string,
  teamId?: string,
): NewDoc<PlayerDoc> => ({
  ...player,
  coach,
  teams: teamId ? [teamId] : [],
  created: new Date(),
});

/** Of a head coach, on all teams: several times those of a large club. Screens and notices go through them all. */
const mostPlayers = 3000;

const addPlayers = (
  added: readonly Omit<NewPlayer, 'coachId' | 'teamId'>[],
  { coachId, teamId }: { coachId: UserId; teamId: string | undefined },
): Promise<string[]> =>
  transaction(async () => {
    const coach = await coachFor(coachId, teamId);
    if ((await players.count({ coach })) + added.length > mostPlayers) {
      throw new Failure('too-many-players', `A coach has ${mostPlayers} players at most`);
    }
    const playerIds = await players.insertMany(added.map((player) => newPlayer(player, coach, teamId)));
    await keepPlayersInSight({ coachId, teamId }, playerIds);
    return playerIds;
  });

async function coachFor(userId: UserId, teamId: string | undefined): Promise<string> {
  const owner = await ownerFor(userId, teamId);
  if (!owner) throw new Failure('unknown-coach', 'A player belongs to a coach');
  return owner;
}

/** One of the rules of what a coach sees, with the stored groups that it depends on. */
async function playersOf(rule: PlayerRule, coachId: UserId, teamId: string | undefined): Promise<Selector<PlayerDoc>> {
  const user = await userIfAny(coachId);
  return user ? rule(user, teamId, await groups.find(openingGroups(user, teamId))) : { _id: { $in: [] } };
}

/** The fields that are known are of their kind; others are free, but nothing inside them is set by itself. */
const changes = z
  .looseObject({
    firstName: text.optional(),
    lastName: text.optional(),
    cellPhone: text.optional(),
    playerNumber: text.nullish(),
    transmitterId: text.nullish(),
    surveysEnabled: flag.optional(),
    announcementsEnabled: flag.optional(),
    coach: id.optional(),
    teams: ids.optional(),
  })
  .refine((fields) => Object.keys(fields).every((name) => /^[a-z]\w*$/i.test(name)));

/**
 * Whoever may see a player may change it, but hands it only to teams and coaches that it acts for itself, and gives it no
 * transmitter that it couldn't move.
 */
async function mayUpdate(playerId: string, fields: z.output<typeof changes>): Promise<boolean> {
  const { coach, teams: teamIds = [] } = fields;
  const [user, player] = await Promise.all([callingUser(), players.get(playerId)]);
  if (!user || !player || !(await coachOfPlayer({ playerId }))) return false;
  const [transmitterId, worn] = [transmitterOf(fields), transmitterOf(player)];
  const orgId = user.profile?.orgId ?? undefined;
  const isNew = transmitterId !== null && transmitterId !== worn;
  if (isNew && !(await mayReassign({ orgId, transmitterId, newPlayerId: playerId }))) return false;
  const owners = [player.coach, ...player.teams.map((teamId) => headCoachOf(user, teamId))];
  if (coach && !owners.includes(coach)) return false;
  return coachOfTeams(teamIds.filter((teamId) => !player.teams.includes(teamId)));
}

/** Whoever isn't signed in joins a team as its player, with a phone number that was proved for it. */
const join = ({ clientToken, ...player }: NewPlayer & { teamId: string; clientToken?: string | undefined }) =>
  transaction(async () => {
    const { teamId, cellPhone: phoneNumber } = player;
    const team = await teams.get(teamId);
    if (!team || !(await takeProof({ phoneNumber, clientToken, teamId }))) return undefined;
    return Player.addPlayer({ ...player, coachId: team.coachId });
  });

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
      firstName: optional(text),
      lastName: optional(text),
      cellPhone: optional(text),
      playerNumber: text.nullish(),
      coachId: optional(id),
      teamId: id,
      surveysEnabled: optional(flag),
      announcementsEnabled: optional(flag),
      clientToken: optional(id),
    },
    may: async (player) => !signedIn() || (isCaller(player.coachId) && (await coachOfTeam(player))),
    run: ({ clientToken, ...player }) => (signedIn() ? Player.addPlayer(player) : join({ ...player, clientToken })),
  },
  addPlayerByCSV: { args: { contents: longText, teamId: id }, may: coachOfTeam, run: Player.addPlayerByCSV },
  updatePlayer: { args: [id, changes], may: mayUpdate, run: Player.updatePlayer, again: true },
  removePlayer: {
    args: [id],
    may: (playerId) => coachOfPlayer({ playerId }),
    run: Player.removePlayer,
    again: 'unless answered',
  },
  addPlayerToGroup: { args: [id, id], may: inGroup, run: Player.addPlayerToGroup },
  removePlayerFromGroup: { args: [id, id], may: inGroup, run: Player.removePlayerFromGroup, again: true },

  getMyPlayersCS: {
    args: [optional(id), optional(id), optional(text)],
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
    may: async ({ transmitterId }) => {
      const player = await players.findOne({ transmitterId });
      return player !== undefined && coachOfPlayer({ playerId: player._id });
    },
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
  getMyPlayers: {
    args: [optional(id)],
    may: signedIn,
    run: async (teamId) => players.live(await playersOf(rosterOf, callerId(), teamId), byLastName),
  },
});
