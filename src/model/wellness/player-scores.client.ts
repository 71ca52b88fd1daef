/*
 * Passes wellness calls from the client on to the server's methods, typed by the server's own
 * definitions.
 */
import { remote } from '../../platform/server.client';
import type { playerScoresMethods } from './player-scores.server';

const server = remote<typeof playerScoresMethods>();

/** The players' wellness figures, as the server works them out. */
export const PlayerScores = {
  updateAllPlayerAverages: server.updateAllPlayerAverages,
  rankPlayers: server.rankPlayers,
  getPlayerChangeForDays: server.getPlayerChangeForDays,
  // Only these three fields are sent, so the server gets neither a report date nor a limit in
  // days.
  getPlayerGroupScores: ({ teamId, playerId, groupType }: { teamId?: string; playerId: string; groupType?: string }) =>
    server.getPlayerGroupScores({ teamId, playerId, groupType }),
  getSevenDayChronicAcuteNumbers: server.getSevenDayChronicAcuteNumbers,
};
