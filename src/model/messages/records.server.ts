/*
 * Sets up the stored announcements with their indexed fields and list field.
 */
import { collection } from '../../platform/store/collection.server';
import type { AnnouncementDoc } from './messages';

export const announcements = collection<AnnouncementDoc>('announcements', {
  index: ['coach', 'teamId', 'sendDate'],
  lists: ['playerArray'],
});
