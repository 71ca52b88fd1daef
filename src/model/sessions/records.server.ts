/*
 * Opens the two collections that hold team sessions and their tags, naming the fields by which
 * each is indexed.
 */
import { collection } from '../../platform/store/collection.server';
import type { TeamSessionDoc, TeamSessionTagDoc } from './sessions';

export const teamSessions = collection<TeamSessionDoc>('teamSessions', {
  index: ['teamId', 'date', 'startedAt', 'completedAt'],
});
export const teamSessionTags = collection<TeamSessionTagDoc>('teamSessionTags', { index: ['teamId'] });
