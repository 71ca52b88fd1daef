/*
 * Opens the `sessions` collection, with `teamId` and `sessionDate` as its index.
 */
import { collection } from '../../platform/store/collection.server';
import type { SessionDoc } from './session-log';

export const sessions = collection<SessionDoc>('sessions', { index: ['teamId', 'sessionDate'] });
