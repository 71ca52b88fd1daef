import type { Fields } from '../../platform/store/documents';
import { accessFor, isAssistant } from './access';
import { userIfAny } from './access.server';
import { assistantsOf, byLastNameInProfile } from './assistants';
import { groups, players, teams, users } from './records.server';
import type { TeamAccessRecord, UserDoc, UserId } from './roster';
import { openedPlayers, openingGroups } from './visible';

/** Questions about assistant coaches and what is open to them. */

interface AssistantsOfTeam {
  /** The coach who asks. */
  adminCoachId: UserId;
  teamId: string;
  fields?: Fields<UserDoc>;
}

/** `undefined` for an assistant without access to the team. */
export async function getOtherCoaches({ adminCoachId, teamId, fields }: AssistantsOfTeam) {
  const coach = await userIfAny(adminCoachId);
  const assistants = coach && assistantsOf(coach, teamId);
  return assistants && users.find(assistants, fields ? { fields } : byLastNameInProfile);
}

export const getOtherCoachById = ({ otherCoachId }: { otherCoachId: string }): Promise<UserDoc[]> =>
  users.find({ _id: otherCoachId, role: 'other_coach' });

export const isOtherCoach = async (userId: UserId): Promise<boolean> => isAssistant(await userIfAny(userId));

/** The head coach of an assistant; `false` for everybody else. */
export async function getAdminCoach({ otherCoachId }: { otherCoachId: UserId }): Promise<string | false> {
  const user = await userIfAny(otherCoachId);
  return (isAssistant(user) && user?.adminCoachId) || false;
}

/** Whoever coaches one of the teams, with whatever access. */
export async function coachIdsOf(teamIds: readonly string[]): Promise<string[]> {
  const [coached, assistants] = await Promise.all([
    teams.find({ _id: { $in: [...teamIds] } }, { fields: { coachId: 1 } }),
    users.find(
      { role: 'other_coach', access: { $elemMatch: { teamId: { $in: [...teamIds] } } } },
      { fields: { _id: 1 } },
    ),
  ]);
  return [...coached.map(({ coachId }) => coachId), ...assistants.map(({ _id }) => _id)];
}

export const getAccessForTeam = async (of: {
  otherCoachId: UserId;
  teamId: string;
}): Promise<TeamAccessRecord | undefined> => accessFor(await userIfAny(of.otherCoachId), of.teamId);

/** The players of a team that an assistant sees. `undefined` for any other coach, `null` without access to the team. */
export async function getPlayerIdsToView(coachId: UserId, teamId: string | undefined) {
  const user = await userIfAny(coachId);
  if (!user || !isAssistant(user)) return undefined;
  return accessFor(user, teamId) ? playerIdsOpenTo(user, teamId) : null;
}

export async function playerIdsOpenTo(assistant: UserDoc, teamId: string | undefined): Promise<string[] | undefined> {
  const opened = openedPlayers(assistant, teamId, await groups.find(openingGroups(assistant, teamId)));
  return opened && (await players.find(opened, { fields: { _id: 1 } })).map(({ _id }) => _id);
}
