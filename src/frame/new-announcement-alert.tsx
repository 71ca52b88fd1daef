/*
 * Shows the first of the player's recent unread announcements in a bar with a button to hide it. A
 * subscription brings the records, and the observer draws again when they change, so marking one
 * as read lets the next take its place.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { Announcement } from '../model/messages/announcement.client';
import { subscribe } from '../platform/server.client';
import { settleScreen } from '../ui/kit/settling';
import { DevicePlayer } from './player-session';
import './new-announcement-alert.css';

/** The newest announcement of the last day that the player has not confirmed yet. */
export const NewAnnouncementAlert = observer(function NewAnnouncementAlert() {
  const playerId = DevicePlayer.id();
  useEffect(
    () => (playerId ? subscribe('getRecentUnreadAnnouncementsForPlayer', playerId).stop : undefined),
    [playerId],
  );
  const [announcement] = playerId ? Announcement.getRecentUnreadPlayerAnnouncements(playerId) : [];
  // The return stands below the effect because hooks must run in the same order on each draw, with
  // or without a player.
  if (!playerId || !announcement) return null;
  const hide = () => {
    settleScreen();
    Announcement.markAsReadForPlayer({ playerId, announcementId: announcement._id });
  };
  return (
    <div className="new-announcement-alert" role="status">
      <span className="new-announcement-alert__message">{announcement.message}</span>
      <button type="button" onClick={hide}>
        Hide
      </button>
    </div>
  );
});
