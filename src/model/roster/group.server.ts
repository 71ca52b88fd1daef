import { id, ids, optional, shortText } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { transaction } from '../../platform/store/database.server';
import { arrange, type Selector } from '../../platform/store/documents';
import { toText } from '../../platform/values';
import { mayAddGroup, ownsGroup } from '../people/access';
import {
  callingUser,
  changerOfGroup,
  coachOfGroup,
  coachOfPlayers,
  coachOfTeam,
  isCaller,
  ownerFor,
  signedIn,
  userIfAny,
} from '../people/access.server';
import { groups, players } from '../people/records.server';
import type { GroupDoc, PlayerDoc, UserId } from '../people/roster';
import { seenPlayers, shownTo } from '../people/seen.server';
import { byGroupName, byLastName, groupsOf } from '../people/visible';
import { byColor } from './filtered-players';
import { type PlayerOrder, playerOrder, shownInLists } from './filtered-players.server';
import { type InGroup, inGroups } from './in-groups';
import { keepGroupInSight } from './own-additions.server';

interface ChangedGroup {
  groupId: string;
  /** Stays as it is where none is given: another coach may have changed it. */
  groupName?: string | undefined;
  players: string[];
  /** Who was in the group when the change began. Whoever others have added or removed since then stays so. */
  before?: string[] | undefined;
}

interface NewGroup extends Pick<ChangedGroup, 'players'> {
  groupName: string;
  teamId: string;
  /** Whoever adds the group; the signed-in user unless named. */
  coachId?: string;
}

/** A form without players sends none. */
const members = optional(ids).transform((listed) => listed ?? []);

/** The named parts of a team: position groups, squads. They belong to the head coach. */
export const Group = {
  /** An assistant with a choice of groups gets the new one too: it would lose sight of what it has just made. */
  async addGroup({ groupName, players: playerIds, coachId = callerId() ?? '', teamId }: NewGroup) {
    const owner = await ownerFor(coachId, teamId);
    if (!owner) return undefined;
    log.info(`addGroup server called ${toText({ groupName, players: playerIds, coachId: owner })}`);
    return transaction(async () => {
      const groupId = await groups.insert({ groupName, players: playerIds, coachId: owner, teams: [teamId] });
      await keepGroupInSight({ coachId, teamId }, groupId);
      return groupId;
    });
  },

  removeGroup: ({ groupId }: { groupId: string }): Promise<number> => groups.remove({ _id: groupId }),

  updateGroup: ({ groupId, groupName, players: wanted, before }: ChangedGroup): Promise<number> =>
    groups.updateMany({ _id: groupId }, ({ players: present }) => {
      const known = before ?? present;
      const staying = present.filter((id) => wanted.includes(id) || !known.includes(id));
      const added = wanted.filter((id) => !known.includes(id) && !present.includes(id));
      return { $set: { ...(groupName !== undefined && { groupName }), players: [...staying, ...added] } };
    }),

  /** The groups that a coach works with; none for an assistant without access to the team. */
  async getMyGroups(coachId: UserId, teamId: string): Promise<GroupDoc[]> {
    const user = await userIfAny(coachId);
    const mine = user && groupsOf(user, teamId);
    return mine ? groups.find(...mine) : [];
  },

  getTeamGroups: (teamId: string): Promise<GroupDoc[]> => groups.find({ teams: teamId }, byGroupName),

  getTeamGroupIds: (teamId: string): Promise<GroupDoc[]> => Group.getTeamGroups(teamId),

  getTotalGroupCountForTeam: (teamId: string): Promise<number> => groups.count({ teams: teamId }),

  getGroupsForPlayer: ({ playerId }: { playerId: string }): Promise<GroupDoc[]> => groups.find({ players: playerId }),

  /** The group, if it belongs to the coach or to the assistant's head coach. */
  async getGroupById(groupId: string, coachId: UserId): Promise<GroupDoc | undefined> {
    const [user, group] = await Promise.all([userIfAny(coachId), groups.get(groupId)]);
    return user && group && ownsGroup(user, group) ? group : undefined;
  },

  async getGroupsListData(coachId: UserId, teamId: string) {
    const [teamGroups, myGroups, seen] = await Promise.all([
      Group.getTeamGroups(teamId),
      Group.getMyGroups(coachId, teamId),
      seenPlayers({ teamId, coachId }),
    ]);
    return { teamGroups: teamGroups.map((group) => shownTo(seen, group)), myGroups };
  },

  async getPlayerDocsForGroup({ groupId }: { groupId: string }) {
    const groupDoc = await shownGroup(await groups.get(groupId));
    if (!groupDoc) return undefined;
    const fields = { firstName: 1, lastName: 1, cellPhone: 1, playerHealth: 1, playerColor: 1 } as const;
    return { groupDoc, playerDocs: await players.find(membersOf([groupDoc]), { fields }) };
  },

  /** The group's players on the team: all by last name, and by colour in the given order. */
  async getGroupFilteredPlayers(
    groupId: string,
    coachId: UserId,
    teamId: string,
    order: PlayerOrder = { lastName: 1 },
  ) {
    const [group, seen] = await Promise.all([Group.getGroupById(groupId, coachId), seenPlayers({ teamId, coachId })]);
    if (!group) return undefined;
    const allPlayerDocs = await players.find(
      { _id: { $in: group.players.filter(seen.has) }, coach: group.coachId, teams: teamId },
      { ...byLastName, fields: shownInLists },
    );
    return byColor(allPlayerDocs, arrange(allPlayerDocs, { sort: order }));
  },

  /** The team's groups with their players, and last the players whom no group has. */
  async getPlayerDocsByGroupForTeam({ teamId }: { teamId: string }): Promise<InGroup<PlayerDoc>[]> {
    const [teamGroups, seen] = await Promise.all([Group.getTeamGroups(teamId), seenPlayers({ teamId })]);
    if (teamGroups.length === 0) return [];
    const [listed, roster] = await Promise.all([
      players.find(membersOf(teamGroups), {
        fields: { playerHealth: 1, lastName: 1, firstName: 1, cellPhone: 1, scoreDetail: 1 },
      }),
      players.find({ teams: teamId }),
    ]);
    const isSeen = ({ _id }: PlayerDoc) => seen.has(_id);
    return inGroups(teamId, teamGroups, listed.filter(isSeen), roster.filter(isSeen));
  },
};

/** The players of groups of one team. A list can name anybody: only players of the team or of its coaches count. */
const membersOf = (listed: readonly GroupDoc[]): Selector<PlayerDoc> => ({
  _id: { $in: [...new Set(listed.flatMap((group) => group.players))] },
  $or: [
    { teams: { $in: [...new Set(listed.flatMap((group) => group.teams))] } },
    { coach: { $in: [...new Set(listed.map(({ coachId }) => coachId))] } },
  ],
});

const shownGroup = async (group: GroupDoc | undefined): Promise<GroupDoc | undefined> =>
  group && shownTo(await seenPlayers({ teamId: group.teams[0] ?? '' }), group);

/** Whether the caller may see the players who are new on a list. */
const mayList = (playerIds: readonly string[], before: readonly string[] = []): Promise<boolean> =>
  coachOfPlayers(playerIds.filter((playerId) => !before.includes(playerId)));

/** Of a group that is gone the operation finds none, and says so. */
const changerIfThere = async ({ groupId }: { groupId: string }): Promise<boolean> =>
  signedIn() && (!(await groups.get(groupId)) || changerOfGroup({ groupId }));

export const groupMethods = methods({
  addGroup: {
    args: { groupName: shortText, players: members, coachId: optional(id), teamId: id },
    may: async (group) => {
      const user = await callingUser();
      const isOpen = user !== undefined && isCaller(group.coachId) && (await coachOfTeam(group));
      return isOpen && mayAddGroup(user, group.teamId) && mayList(group.players);
    },
    run: Group.addGroup,
  },
  updateGroup: {
    args: { groupId: id, groupName: optional(shortText), players: members, before: optional(ids) },
    may: async (group) =>
      (await changerIfThere(group)) && mayList(group.players, (await groups.get(group.groupId))?.players),
    run: Group.updateGroup,
    again: 'unless answered',
  },
  removeGroup: { args: { groupId: id }, may: changerIfThere, run: Group.removeGroup, again: true },
  getGroupById: {
    args: [id, optional(id)],
    may: async (groupId, coachId) => isCaller(coachId) && coachOfGroup({ groupId }),
    run: async (groupId, coachId) => shownGroup(await Group.getGroupById(groupId, coachId ?? callerId())),
    again: true,
  },
  getPlayerDocsForGroup: { args: { groupId: id }, may: coachOfGroup, run: Group.getPlayerDocsForGroup, again: true },
  getPlayerDocsByGroupForTeam: {
    args: { teamId: id },
    may: coachOfTeam,
    run: Group.getPlayerDocsByGroupForTeam,
    unblock: true,
    again: true,
  },
  getGroupsListData: {
    args: [id, id],
    may: async (coachId, teamId) => isCaller(coachId) && coachOfTeam({ teamId }),
    run: Group.getGroupsListData,
    unblock: true,
    again: true,
  },
  getGroupFilteredPlayers: {
    args: [id, id, id, playerOrder],
    may: async (groupId, coachId) => isCaller(coachId) && coachOfGroup({ groupId }),
    run: Group.getGroupFilteredPlayers,
    unblock: true,
    again: true,
  },
});

export const groupPublications = publications({
  getMyGroups: {
    args: [optional(id)],
    may: signedIn,
    run: async (teamId) => {
      const user = await callingUser();
      const mine = user && teamId && groupsOf(user, teamId);
      return mine ? groups.live(...mine) : [];
    },
  },
});
