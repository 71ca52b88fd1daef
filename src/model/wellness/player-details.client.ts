import { remote } from '../../platform/server.client';
import type { playerDetailsMethods } from './player-details.server';

const server = remote<typeof playerDetailsMethods>();

/** One player's last week, for the coach's player screens. */
export const PlayerDetails = (of: { userId: string; teamId: string; playerId: string }) => server.getPlayerDetails(of);
export const { getPlayerReactionTimes, getPlayerComments } = server;
