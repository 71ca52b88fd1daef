import { callerId } from '../../platform/ddp/caller.server';
import { matcher, type Selector } from '../../platform/store/documents';
import { hasEntry, headCoachOf, isAssistant, mayChangeGroup, maySeeGroup, maySeeTeam } from './access';
import { groups, orgs, players, teams, users } from './records.server';
import type { PlayerDoc, UserDoc, UserId } from './roster';
import { allOpenPlayers, openingGroupIds } from './visible';

/**
 * The access rules that the tables of methods and publications name in their rows. Each answers for the signed-in
 * user and the record that the arguments name.
 */

export const anyone = (): boolean => true;

export const signedIn = (): boolean => callerId() !== null;

/** Whether an id that the caller sends as its own is. Absent ones pass: the operation then takes the caller. */
export const isCaller = (userId: UserId): boolean => !userId || userId === callerId();

export const userIfAny = async (userId: UserId): Promise<UserDoc | undefined> =>
  userId ? users.get(userId) : undefined;

export const callingUser = (): Promise<UserDoc | undefined> => userIfAny(callerId());

/** The head coach to whom everything belongs that the user adds to the team. */
export async function ownerFor(userId: UserId, teamId?: string): Promise<string | undefined> {
  const user = await userIfAny(userId);
  return user && headCoachOf(user, teamId);
}

export async function administrator(): Promise<boolean> {
  return (await callingUser())?.role === 'brovik-admin';
}

/** Whether the user may give an organisation to a profile or a team: its own, or one that it has added. */
export async function ofOrganisation(user: UserDoc, orgId: string): Promise<boolean> {
  if (user.role === 'brovik-admin' || user.profile?.orgId === orgId) return true;
  return (await orgs.get(orgId))?.createdBy === user._id;
}

export const coachOfTeam = ({ teamId }: { teamId: string }): Promise<boolean> => allows(maySeeTeam, teams.get(teamId));

/** Whether the teams exist and the caller may act on each of them. */
export async function coachOfTeams(teamIds: readonly string[]): Promise<boolean> {
  const wanted = new Set(teamIds);
  const [user, known] = await Promise.all([callingUser(), teams.find({ _id: { $in: [...wanted] } })]);
  return known.length === wanted.size && known.every((team) => user !== undefined && maySeeTeam(user, team));
}

/** All players whom the user sees one by one, as a condition for questions about players. */
export async function openPlayers(user: UserDoc | undefined): Promise<Selector<PlayerDoc>> {
  if (!user) return { _id: { $in: [] } };
  const groupIds = openingGroupIds(user);
  return allOpenPlayers(user, groupIds.length > 0 ? await groups.find({ _id: { $in: groupIds } }) : []);
}

export async function coachOfPlayer({ playerId }: { playerId: string }): Promise<boolean> {
  const [user, player] = await Promise.all([callingUser(), players.get(playerId)]);
  return player !== undefined && matcher(await openPlayers(user))(player);
}

/**
 * Players have no sign-in: their phones send the id that they hold. An assistant who isn't to see a player of its team
 * doesn't get at it in this way either.
 */
export async function phoneOrCoach({ playerId }: { playerId: string }): Promise<boolean> {
  const user = await callingUser();
  if (!isAssistant(user)) return true;
  const player = await players.get(playerId);
  return !user || !player || !hasEntry(user, player.teams) || matcher(await openPlayers(user))(player);
}

/** Whether the caller sees each of the players. Those that are gone meanwhile don't matter. */
export async function coachOfPlayers(playerIds: readonly string[]): Promise<boolean> {
  const open = await openPlayers(await callingUser());
  return (await players.count({ _id: { $in: playerIds }, $nor: [open] })) === 0;
}

export const coachOfGroup = ({ groupId }: { groupId: string }): Promise<boolean> =>
  allows(maySeeGroup, groups.get(groupId));

export const changerOfGroup = ({ groupId }: { groupId: string }): Promise<boolean> =>
  allows(mayChangeGroup, groups.get(groupId));

async function allows<T>(
  rule: (user: UserDoc, record: T) => boolean,
  finding: Promise<T | undefined>,
): Promise<boolean> {
  const [user, record] = await Promise.all([callingUser(), finding]);
  return user !== undefined && record !== undefined && rule(user, record);
}
