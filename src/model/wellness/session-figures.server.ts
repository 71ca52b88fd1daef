import { getTeamSessionForPlayer, getTeamSessionsForTeam } from '../results/session-lists.server';
import type { TeamSessionDoc } from '../sessions/sessions';

/** What wellness shows of team sessions and sensors. */

export const teamSessionsOfPlayer = async (of: { playerId: string }): Promise<TeamSessionDoc[]> =>
  (await getTeamSessionForPlayer(of)) ?? [];

/** At most three planned or running sessions of the span, the earliest first. */
export const upcomingSessions = (span: { teamId: string; fromDate: Date; toDate: Date }): Promise<TeamSessionDoc[]> =>
  getTeamSessionsForTeam({ ...span, filterOutCompleted: true, limit: 3 });

export { getDaysWithMissingSessions as daysWithMissingSessions } from '../biometrics/packet-days.server';
