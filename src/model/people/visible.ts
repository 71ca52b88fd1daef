import type { FindOptions, Selector } from '../../platform/store/documents';
import { accessFor, isAssistant } from './access';
import type { GroupDoc, PlayerDoc, TeamAccessRecord, UserDoc } from './roster';

/**
 * Which players and groups a coach works with, as questions that the server's store and the client's cache both
 * answer. An assistant sees what its entry for the team opens, everybody else what they own.
 */

export const byLastName = { sort: { lastName: 1 } } as const;
export const byGroupName = { sort: { groupName: 1 } } as const;

/** The groups whose members an assistant sees on the team, or on any. The rules for players below need them. */
export const openingGroups = (user: UserDoc, teamId: string | undefined): Selector<GroupDoc> => ({
  _id: { $in: openingGroupIds(user, teamId) },
});

/** Which players a coach sees, given the groups that decide on it. */
export type PlayerRule = (
  user: UserDoc,
  teamId: string | undefined,
  opening: readonly GroupDoc[],
) => Selector<PlayerDoc>;

/** What the entry for a team opens to an assistant; `undefined` for anybody else. */
export function openedPlayers(
  user: UserDoc,
  teamId: string | undefined,
  opening: readonly GroupDoc[],
): Selector<PlayerDoc> | undefined {
  const entry = entryOf(user, teamId);
  return entry && openedBy(entry, opening);
}

function openedBy(entry: TeamAccessRecord, opening: readonly GroupDoc[]): Selector<PlayerDoc> | undefined {
  switch (entry.playerAccess) {
    case 'all_players':
      return { teams: entry.teamId };
    case 'some_players':
      return listed(entry, entry.playerArray);
    case 'player_groups':
      return listed(
        entry,
        opening.filter(({ _id }) => entry.groupArray?.includes(_id)).flatMap(({ players }) => players),
      );
    case undefined:
      return undefined;
  }
}

/** All players whom the user sees one by one, on whatever team, given the groups that any of its entries names. */
export const allOpenPlayers = (user: UserDoc, opening: readonly GroupDoc[]): Selector<PlayerDoc> => ({
  $or: [{ coach: user._id }, ...entriesOf(user).flatMap((entry) => openedBy(entry, opening) ?? [])],
});

/** The groups that decide on it, of one team or of all. */
export const openingGroupIds = (user: UserDoc, teamId?: string): string[] =>
  entriesOf(user, teamId).flatMap(({ playerAccess, groupArray = [] }) =>
    playerAccess === 'player_groups' ? groupArray : [],
  );

/** The coach's players of one team, or of all. */
export const rosterOf = (
  user: UserDoc,
  teamId: string | undefined,
  opening: readonly GroupDoc[],
): Selector<PlayerDoc> => openedPlayers(user, teamId, opening) ?? { coach: user._id, ...(teamId && { teams: teamId }) };

/** Of a roster those on the team whose latest answers were low. */
export const concerning = (roster: Selector<PlayerDoc>, teamId: string | undefined): Selector<PlayerDoc> => ({
  $and: [roster, teamId ? { teams: teamId } : {}],
  coachWarning: { $ne: null },
});

/**
 * The players whom the coach may open one by one. An assistant who sees all of a team sees its head coach's others too;
 * without a team any of its entries counts.
 */
export const openablePlayers: PlayerRule = (user, teamId, opening) => ({
  $or: [
    { coach: user._id },
    ...entriesOf(user, teamId).flatMap((entry) => [
      openedBy(entry, opening) ?? [],
      entry.playerAccess === 'all_players' ? { coach: entry.adminCoachId } : [],
    ]),
  ].flat(),
});

/** The groups that a coach works with on a team, with their order; `undefined` for an assistant without access. */
export function groupsOf(
  user: UserDoc,
  teamId: string | undefined,
): [Selector<GroupDoc>, FindOptions<GroupDoc>] | undefined {
  if (!isAssistant(user)) return [{ coachId: user._id, teams: teamId }, byGroupName];
  const entry = entryOf(user, teamId);
  switch (entry?.playerAccess) {
    case undefined:
      return undefined;
    case 'all_players':
      return [{ coachId: entry.adminCoachId, teams: entry.teamId }, byGroupName];
    case 'player_groups': {
      const entries = user.access?.filter(({ playerAccess }) => playerAccess === 'player_groups') ?? [];
      // A list of ids can name anybody's groups: only those of the coach who gave it count.
      const chosen = entries.map(({ groupArray = [], adminCoachId }) => ({
        _id: { $in: groupArray },
        coachId: adminCoachId,
      }));
      return [{ $or: chosen }, {}];
    }
    case 'some_players':
      return [{ _id: { $in: [] } }, {}];
  }
}

const entryOf = (user: UserDoc, teamId: string | undefined): TeamAccessRecord | undefined =>
  isAssistant(user) ? accessFor(user, teamId) : undefined;

/** For one team or for all. Of two entries for one team the first counts. */
const entriesOf = (user: UserDoc, teamId?: string): TeamAccessRecord[] =>
  isAssistant(user)
    ? (user.access ?? []).filter(
        (entry) => accessFor(user, entry.teamId) === entry && (!teamId || entry.teamId === teamId),
      )
    : [];

/** A list of ids can name anybody: only players of the entry's team or of the coach who gave it count. */
const listed = (entry: TeamAccessRecord, ids: readonly string[] = []): Selector<PlayerDoc> => ({
  _id: { $in: ids },
  $or: [{ coach: entry.adminCoachId }, { teams: entry.teamId }],
});
