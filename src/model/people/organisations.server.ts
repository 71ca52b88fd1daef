import { teams, users } from './records.server';
import type { PlayerDoc } from './roster';

/**
 * The organisations of teams: the one that a team names, if any, and then that of its head coach, to which all teams of the
 * coach belong.
 */
export async function organisationsOf(teamIds: readonly string[]): Promise<(teamId: string) => readonly string[]> {
  const found = await teams.find({ _id: { $in: [...new Set(teamIds)] } }, { fields: { orgId: 1, coachId: 1 } });
  const coaches = await users.find({ _id: { $in: found.map(({ coachId }) => coachId) } }, { fields: { profile: 1 } });
  const ofCoach = new Map(coaches.map(({ _id, profile }) => [_id, profile?.orgId]));
  const known = new Map(
    found.map(({ _id, orgId, coachId }) => [_id, [orgId || [], ofCoach.get(coachId) || []].flat()]),
  );
  return (teamId) => known.get(teamId) ?? [];
}

/** Those of the players who are in the organisation with one of their teams. */
export async function playersIn<P extends Pick<PlayerDoc, 'teams'>>(
  orgId: string | undefined,
  found: readonly P[],
): Promise<P[]> {
  if (!orgId) return [];
  const organisations = await organisationsOf(found.flatMap((player) => player.teams));
  return found.filter((player) => player.teams.some((teamId) => organisations(teamId).includes(orgId)));
}
