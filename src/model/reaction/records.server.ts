/*
 * Opens the two stored collections, with indexes on the fields by which tests and schedules are
 * looked up.
 */
import { collection } from '../../platform/store/collection.server';
import type { ReactionTimeDoc, ReactionTimeTestDoc } from './reaction';

export const reactionTimes = collection<ReactionTimeDoc>('reactiontimes', { index: ['playerId', 'created'] });
export const reactionTimeTests = collection<ReactionTimeTestDoc>('reactiontimetests', { index: ['teamId'] });
