import { isZone } from '../../platform/time/zone-names';
import type { UserDoc } from './roster';

/**
 * The time zone in a coach's profile: absent when it has none, `null` when there is no profile. Some devices can't tell
 * their zone and name one that doesn't exist, which counts as none.
 */
export function zoneOfCoach(coach: UserDoc | undefined): string | null | undefined {
  if (!coach?.profile) return null;
  const { timezone } = coach.profile;
  return isZone(timezone) ? timezone : undefined;
}
