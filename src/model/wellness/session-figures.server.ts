/**
 * What wellness shows of team sessions and sensors. No sessions are kept yet, so each answers as for a team
 * without any.
 */
export const teamSessionsOfPlayer = async (_player: { playerId: string }): Promise<unknown[]> => [];
