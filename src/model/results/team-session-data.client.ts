import { remote } from '../../platform/server.client';
import type { teamSessionDataMethods } from './team-session-data.server';

/** Load by days, players and drills. */
export const TeamSessionData = remote<typeof teamSessionDataMethods>();
