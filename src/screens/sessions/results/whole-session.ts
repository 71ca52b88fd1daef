import { useRef } from 'react';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { type Loaded, useLoaded } from '../../../ui/kit/loaded';

/**
 * A listed session with what its drills and players did, which is most of its record: it comes once somebody looks. It follows
 * moves and recounts, and what is on show stays while newer figures come.
 */
export function useWholeSession(
  { _id: teamSessionId, teamId, startedAt, dataCachedOn }: TeamSessionDoc,
  isLookedAt = true,
): Loaded<TeamSessionDoc | null> {
  const latest = useRef<TeamSessionDoc | null>(undefined);
  const whole = useLoaded(
    isLookedAt ? `${teamSessionId} ${startedAt?.getTime()} ${dataCachedOn?.getTime()}` : undefined,
    () => TeamSession.getTeamSessionById({ teamId, teamSessionId }),
    latest.current,
  );
  latest.current = whole.answer;
  return whole;
}
