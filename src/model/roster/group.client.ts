import { remote } from '../../platform/server.client';
import { ownsGroup } from '../people/access';
import { groups, users } from '../people/records.client';
import type { GroupDoc, UserId } from '../people/roster';
import { byGroupName, groupsOf } from '../people/visible';
import type { groupMethods } from './group.server';
import { Team } from './team.client';

const server = remote<typeof groupMethods>();
type NewGroup = Parameters<typeof server.addGroup>[0];

/** The groups as screens use them. What returns at once reads what the server has sent, and can be observed. */
export const Group = {
  /** Without a team the group belongs to the one that the device works on. */
  addGroup: (group: Omit<NewGroup, 'teamId'> & { teamId?: string | null }) =>
    server.addGroup({ ...group, teamId: group.teamId ?? Team.getCurrentTeamId() ?? '' }),
  updateGroup: server.updateGroup,
  removeGroup: server.removeGroup,
  getGroupById,
  getPlayerDocsForGroup: server.getPlayerDocsForGroup,
  getPlayerDocsByGroupForTeam: server.getPlayerDocsByGroupForTeam,
  getGroupsListData: server.getGroupsListData,
  getGroupFilteredPlayers: server.getGroupFilteredPlayers,

  /** The groups that a coach works with; none for an assistant without access to the team. */
  getMyGroups(coachId: UserId, teamId: string): GroupDoc[] {
    const user = users().get(coachId);
    const mine = user && groupsOf(user, teamId);
    return mine ? groups().find(...mine) : [];
  },

  getTeamGroups: (teamId: string): GroupDoc[] => groups().find({ teams: teamId }, byGroupName),
  getTeamGroupIds: (teamId: string): GroupDoc[] => Group.getTeamGroups(teamId),
  getTotalGroupCountForTeam: (teamId: string): number => Group.getTeamGroups(teamId).length,
  getGroupsForPlayer: ({ playerId }: { playerId: string }): GroupDoc[] => groups().find({ players: playerId }),
};

/** Asks the server. With the team, whose groups the page then has, it returns at once and can be observed. */
function getGroupById(groupId: string, coachId?: UserId): ReturnType<typeof server.getGroupById>;
function getGroupById(groupId: string, coachId: UserId, teamId: string): GroupDoc | undefined;
function getGroupById(groupId: string, coachId?: UserId, teamId?: string) {
  if (!teamId) return server.getGroupById(groupId, coachId ?? undefined);
  const [user, group] = [users().get(coachId), groups().get(groupId)];
  return user && group && ownsGroup(user, group) ? group : undefined;
}
