import { remote } from '../../platform/server.client';
import type { teamStatsMethods } from './team-stats.server';

/** How unusual the team's days are, and how hard it trains. */
export const TeamStats = remote<typeof teamStatsMethods>();
