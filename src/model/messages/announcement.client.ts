import { documents, remote } from '../../platform/server.client';
import type { announcementMethods } from './announcement.server';
import { type AnnouncementDoc, announcementLists } from './messages';

const server = remote<typeof announcementMethods>();
const announcements = () => documents<AnnouncementDoc>('announcements');

/** Messages from coaches to players, read from what the server has sent of them. */
export const Announcement = {
  addAnnouncement: server.addAnnouncement,
  markAsReadForPlayer: server.markAsReadForPlayer,

  getAnnouncement: (announcementId: string): AnnouncementDoc | undefined => announcements().get(announcementId),
  ...announcementLists((which, options) => announcements().find(which, options)),
};
