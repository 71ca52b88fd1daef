import type { Selector } from '../../platform/store/documents';
import type { GroupDoc, TeamAccessRecord, TeamDoc, UserDoc } from './roster';

/**
 * Who may see what, for server and client alike. A head coach owns teams, players and groups. An assistant coach owns
 * nothing and acts through one access entry for each team.
 */

export const isAssistant = (user: UserDoc | undefined): boolean => user?.role === 'other_coach';

/** Whether the user is an assistant who sees only some players of a team. */
export const seesChoice = (user: UserDoc): boolean =>
  isAssistant(user) && (user.access ?? []).some(({ playerAccess }) => playerAccess !== 'all_players');

/**
 * The head coach that a user works for: itself, unless it is an assistant. An assistant can have access to teams of
 * several head coaches, so name the team where there is one.
 */
export const headCoachOf = (user: UserDoc, teamId?: string): string | undefined =>
  isAssistant(user) ? (accessFor(user, teamId)?.adminCoachId ?? user.adminCoachId) : user._id;

/** The assistant's entry for a team. Of two for one team the first counts. */
export const accessFor = (user: UserDoc | undefined, teamId: string | undefined): TeamAccessRecord | undefined =>
  user?.access?.find((entry) => entry.teamId === teamId);

/** The teams that a user sees. */
export function teamsOf(user: UserDoc): Selector<TeamDoc> {
  return isAssistant(user) && user.access
    ? { _id: { $in: user.access.map(({ teamId }) => teamId) } }
    : { coachId: user._id };
}

export const maySeeTeam = (user: UserDoc, team: TeamDoc): boolean =>
  team.coachId === user._id || hasEntry(user, [team._id]);

/** Its name and its figures. Which of its players somebody sees is another question (`seen.server.ts`). */
export const maySeeGroup = (user: UserDoc, group: GroupDoc): boolean =>
  group.coachId === user._id || hasEntry(user, group.teams);

/** Whether the group is the user's or that of the head coach for whom it acts. */
export const ownsGroup = (user: UserDoc, group: GroupDoc): boolean =>
  headCoachOf(user, group.teams[0]) === group.coachId;

/** An assistant with a choice of groups changes these, one with a choice of players none. */
export const mayChangeGroup = (user: UserDoc, group: GroupDoc): boolean =>
  group.coachId === user._id ||
  group.teams.some((teamId) => {
    const entry = isAssistant(user) ? accessFor(user, teamId) : undefined;
    const isChosen = entry?.playerAccess === 'player_groups' && entry.groupArray?.includes(group._id);
    return entry?.playerAccess === 'all_players' || isChosen === true;
  });

/** An assistant with a choice of players sees no groups, and so would lose sight of a new one. */
export const mayAddGroup = (user: UserDoc, teamId: string): boolean =>
  !isAssistant(user) || ['all_players', 'player_groups'].includes(accessFor(user, teamId)?.playerAccess ?? '');

/** Whether the user, an assistant, has an entry that opens one of the teams. */
export const hasEntry = (user: UserDoc, teamIds: readonly string[] = []): boolean =>
  isAssistant(user) && teamIds.some((teamId) => Boolean(accessFor(user, teamId)?.playerAccess));
