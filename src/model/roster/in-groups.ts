import { newId } from '../../platform/ids';
import type { GroupDoc } from '../people/roster';

/** A group with its players in place of their ids. Those whom no group has stand in one of their own, without a coach. */
export type InGroup<P> = Omit<GroupDoc, 'players' | 'coachId'> & { coachId?: string; players: P[] };

/** The team's players by its groups, and last the others of its roster. */
export function inGroups<P extends { _id: string }>(
  teamId: string,
  teamGroups: readonly GroupDoc[],
  players: readonly P[],
  roster = players,
): InGroup<P>[] {
  const grouped = new Set(teamGroups.flatMap((group) => group.players));
  const others = roster.filter(({ _id }) => !grouped.has(_id));
  return [
    ...teamGroups.map((group) => ({ ...group, players: players.filter(({ _id }) => group.players.includes(_id)) })),
    ...(others.length > 0 ? [{ _id: newId(), groupName: 'Other Players', players: others, teams: [teamId] }] : []),
  ];
}
