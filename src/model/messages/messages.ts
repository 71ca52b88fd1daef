import type { Doc, FindOptions, Selector } from '../../platform/store/documents';
import { daysAgo } from '../../platform/time/spans';

/** A coach's short message to players, who each confirm it as read. */
export interface AnnouncementDoc extends Doc {
  message: string;
  schedule: 'send_now' | 'send_later';
  audience: 'all_players' | 'player_groups' | 'some_players';
  sendDate: Date;
  coach: string;
  teamId: string;
  playerArray: string[];
  groupArray?: string[] | null;
  playersConfirmed: string[];
  status: 'new' | 'sent';
  created: Date;
  updated: Date;
}

/** By when it went out: it may have been written long before. */
export const newestFirst = { sort: { sendDate: -1 } } as const;

/** The lists of announcements, asked of the server's store or of the client's cache, the newest first. */
export const announcementLists = <Found>(
  find: (which: Selector<AnnouncementDoc>, options: FindOptions<AnnouncementDoc>) => Found,
) => ({
  getMyAnnouncements: (coach: string, teamId: string) => find({ coach, teamId }, newestFirst),
  getMyUnsentAnnouncements: (coach: string) => find({ coach, status: 'new', schedule: 'send_later' }, newestFirst),
  getMySentAnnouncements: (coach: string) => find({ coach, status: 'sent' }, newestFirst),

  getPlayerAnnouncements: (playerId: string) => find({ playerArray: playerId }, { ...newestFirst, limit: 30 }),
  getPlayerReadAnnouncements: (playerId: string) => find({ playersConfirmed: playerId, status: 'sent' }, newestFirst),
  getPlayerUnreadAnnouncements: (playerId: string) => find(unreadBy(playerId), newestFirst),
  getRecentUnreadPlayerAnnouncements: (playerId: string) =>
    find({ ...unreadBy(playerId), ...sentLately() }, newestFirst),
});

/** Within a day. */
export const sentLately = (): Selector<AnnouncementDoc> => ({ sendDate: { $gt: daysAgo(1) } });

const unreadBy = (playerId: string): Selector<AnnouncementDoc> => ({
  playerArray: playerId,
  playersConfirmed: { $ne: playerId },
  status: 'sent',
});
