/*
 * Finds zones at once in the client's cached records, a team's by way of its `coachId`; an empty
 * id throws.
 */
import { Failure } from '../../platform/failure';
import { teams, users } from './records.client';
import type { UserId } from './roster';
import { zoneOfCoach } from './zones';

/** The same look-ups as on the server, in what it has sent. */

export function getTimezoneForCoach(coachId: UserId): string | null | undefined {
  if (!coachId) throw new Failure('Coach.getTimezoneForCoach requires coachId parameter');
  return zoneOfCoach(users().get(coachId));
}

export function getTimezoneForTeam(teamId: string | null | undefined): string | null {
  if (!teamId) throw new Failure('Team.getTimezoneForTeam requires teamId parameter');
  const coachId = teams().get(teamId)?.coachId;
  // A coach without a zone gives `null` here too, just like a team that isn't in the cache.
  return (coachId && getTimezoneForCoach(coachId)) || null;
}
