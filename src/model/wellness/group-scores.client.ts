import { remote } from '../../platform/server.client';
import type { groupScoresMethods } from './group-scores.server';

/** How the players of a group are doing, as the server works it out. */
export const GroupScores = remote<typeof groupScoresMethods>();
