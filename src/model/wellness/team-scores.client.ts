import { remote } from '../../platform/server.client';
import type { teamScoresMethods } from './team-scores.server';

/** How the team is doing, as the server works it out. */
export const TeamScores = remote<typeof teamScoresMethods>();
