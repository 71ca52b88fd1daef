import { newId } from '../../platform/ids';
import { meanIfAny } from '../../platform/statistics';
import type { GroupDoc, PlayerDoc } from '../people/roster';
import { Group } from '../roster/group.server';

/** A team as reports list it: by its groups, whatever players their lists name beside its own. */

type InGroup<P> = Omit<GroupDoc, 'players' | 'coachId'> & { coachId?: string; players: P[] };

/** By name, and last those of the players whom no group has. */
export async function inGroups<P extends { _id: string }>(
  teamId: string,
  players: readonly P[],
): Promise<InGroup<P>[]> {
  const teamGroups = await Group.getTeamGroups(teamId);
  const grouped = new Set(teamGroups.flatMap((group) => group.players));
  const others = players.filter(({ _id }) => !grouped.has(_id));
  return [
    ...teamGroups.map((group) => ({ ...group, players: players.filter(({ _id }) => group.players.includes(_id)) })),
    ...(others.length > 0 ? [{ _id: newId(), groupName: 'Other Players', players: others, teams: [teamId] }] : []),
  ];
}

/** The mean health of those of whom one is known; not a number without any. */
export const teamStatusOf = (players: readonly Pick<PlayerDoc, 'playerHealth'>[]): number =>
  meanIfAny(players.flatMap(({ playerHealth }) => playerHealth || []));
