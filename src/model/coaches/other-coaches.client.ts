import { remote } from '../../platform/server.client';
import type { Fields } from '../../platform/store/documents';
import { ownZone } from '../../platform/time/zone-names';
import { accessFor, isAssistant } from '../people/access';
import { assistantsOf, byLastNameInProfile } from '../people/assistants';
import { groups, players, users } from '../people/records.client';
import type { TeamAccessRecord, UserDoc, UserId } from '../people/roster';
import { openedPlayers, openingGroups } from '../people/visible';
import type { otherCoachesMethods } from './other-coaches.server';

const server = remote<typeof otherCoachesMethods>();

/** A team's assistant coaches, read from what the server has sent of them. */
export const OtherCoaches = {
  addCoach: (coach: Parameters<typeof server.addCoach>[0]) => server.addCoach({ timezone: ownZone(), ...coach }),
  updateCoach: server.updateCoach,
  removeCoach: server.removeCoach,

  /** `undefined` for an assistant without access to the team. */
  getOtherCoaches(of: { adminCoachId: UserId; teamId: string; fields?: Fields<UserDoc> }): UserDoc[] | undefined {
    const coach = users().get(of.adminCoachId);
    const assistants = coach && assistantsOf(coach, of.teamId);
    return assistants && users().find(assistants, of.fields ? { fields: of.fields } : byLastNameInProfile);
  },

  getOtherCoachById: ({ otherCoachId }: { otherCoachId: string }): UserDoc[] =>
    users().find({ _id: otherCoachId, role: 'other_coach' }),

  isOtherCoach: (userId: UserId): boolean => isAssistant(users().get(userId)),

  /** The head coach of an assistant; `false` for everybody else. */
  getAdminCoach({ otherCoachId }: { otherCoachId: UserId }): string | false {
    const user = users().get(otherCoachId);
    return (isAssistant(user) && user?.adminCoachId) || false;
  },

  getAccessForTeam: (of: { otherCoachId: UserId; teamId: string }): TeamAccessRecord | undefined =>
    accessFor(users().get(of.otherCoachId), of.teamId),

  /** `undefined` for a coach who is no assistant, `null` without access to the team. */
  getPlayerIdsToView(coachId: UserId, teamId: string | undefined): string[] | null | undefined {
    const user = users().get(coachId);
    if (!user || !isAssistant(user)) return undefined;
    if (!accessFor(user, teamId)) return null;
    const opened = openedPlayers(user, teamId, groups().find(openingGroups(user, teamId)));
    return (
      opened &&
      players()
        .find(opened)
        .map(({ _id }) => _id)
    );
  },
};
