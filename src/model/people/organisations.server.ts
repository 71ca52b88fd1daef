import { teams, users } from './records.server';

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
