import type { AcuteChronicLoadPointRecord, TeamSessionDoc } from '../sessions/sessions';

/**
 * What wellness shows of team sessions and sensors. No sessions are kept yet, so each answers as for a team
 * without any.
 */

export const teamSessionsOfPlayer = async (_: { playerId: string }): Promise<TeamSessionDoc[]> => [];

/** At most three planned sessions of the span, the earliest first. */
export const upcomingSessions = async (_: {
  teamId: string;
  fromDate: Date;
  toDate: Date;
}): Promise<TeamSessionDoc[]> => [];

/** The acute and chronic load of the team's last sessions. */
export const loadOfRecentSessions = async (_: {
  teamId: string;
  numSessions: number;
  timezone: string;
}): Promise<AcuteChronicLoadPointRecord[] | null> => null;

export { getDaysWithMissingSessions as daysWithMissingSessions } from '../biometrics/packet-days.server';
