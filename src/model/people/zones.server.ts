import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { watch } from '../../platform/store/changes.server';
import { teams, users } from './records.server';
import type { UserDoc, UserId } from './roster';
import { zoneOfCoach } from './zones';

/** The coach's own zone: absent when the profile has none, `null` when there is no such profile. */
export async function getTimezoneForCoach(coachId: UserId): Promise<string | null | undefined> {
  if (!coachId) throw new Failure('Coach.getTimezoneForCoach requires coachId parameter');
  return zoneOfCoach(await users.get(coachId));
}

/** The zone of the team's head coach, or `null`. */
export async function getTimezoneForTeam(teamId: string | null | undefined): Promise<string | null> {
  if (!teamId) throw new Failure('Team.getTimezoneForTeam requires teamId parameter');
  const coachId = (await teams.get(teamId))?.coachId;
  return (coachId && (await getTimezoneForCoach(coachId))) || null;
}

/** By whose calendar a team's sessions and packets are told: its head coach's. */
export const headCoachZone = async (teamId: string): Promise<string> => (await getTimezoneForTeam(teamId)) ?? 'UTC';

/** Hears of each coach whose zone has changed: what comes at a time of the day goes by the new clocks from then on. */
export const whenCoachMoves = (follow: (coachId: string) => Promise<unknown>): void => {
  watch({
    collection: users.name,
    changed: ({ id: coachId, before, after }) => {
      if (!before || !after || zoneOfCoach(before as UserDoc) === zoneOfCoach(after as UserDoc)) return;
      follow(coachId).catch((error) => log.error(`What ${coachId} has planned goes by the old clocks`, error));
    },
  });
};
