import { outbox } from '../../platform/outbox.client';
import { documents, remote } from '../../platform/server.client';
import { arrange, matcher } from '../../platform/store/documents';
import type { announcementMethods } from './announcement.server';
import { type AnnouncementDoc, announcementLists } from './messages';

const server = remote<typeof announcementMethods>();

type Confirmation = Parameters<typeof server.markAsReadForPlayer>[0];
const confirmation = 'announcement-confirmation';

outbox.handle<Confirmation>(confirmation, {
  send: server.markAsReadForPlayer,
  refused: ({ announcementId }, reason) => console.error('The server refused a confirmation', announcementId, reason),
});

/** What a player has confirmed here counts at once, whether or not the server knows it yet. */
function announcements(): AnnouncementDoc[] {
  const waiting = outbox.waiting<Confirmation>(confirmation).map(({ content }) => content);
  const confirmedHere = (id: string) => waiting.flatMap((one) => (one.announcementId === id ? one.playerId : []));
  return documents<AnnouncementDoc>('announcements')
    .find()
    .map((one) => ({ ...one, playersConfirmed: [...one.playersConfirmed, ...confirmedHere(one._id)] }));
}

/** Messages from coaches to players, read from what the server has sent of them. */
export const Announcement = {
  addAnnouncement: server.addAnnouncement,
  markAsReadForPlayer: (read: Confirmation): void => outbox.put(confirmation, read),

  getAnnouncement: (announcementId: string) => announcements().find(({ _id }) => _id === announcementId),
  ...announcementLists((which, options) => arrange(announcements().filter(matcher(which)), options)),
};
