/*
 * Gives players their side of the announcements: a start page, a list split into unread and read,
 * a page for one announcement and an introduction. The list and the single page subscribe to the
 * announcements of the player known to this device and read them from the Announcement model as
 * observers. A tap on "GOT IT!" runs through one shared handler that marks the announcement as
 * read, and the changed records then decide what is drawn next.
 */
import AnnouncementIcon from '@mui/icons-material/Announcement';
import AssignmentIcon from '@mui/icons-material/Assignment';
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { router } from '../../frame/navigation';
import { NewAnnouncementAlert } from '../../frame/new-announcement-alert';
import { NotSetUp } from '../../frame/not-set-up';
import { DevicePlayer } from '../../frame/player-session';
import { useSubscriptions } from '../../frame/subscriptions';
import { Announcement } from '../../model/messages/announcement.client';
import { timeAgo } from '../../platform/time/said-time';
import { Card } from '../../ui/kit/card';
import { EntryList, Row, SectionBar } from '../../ui/kit/rows';
import { settleScreen } from '../../ui/kit/settling';
import { PlayerIntro } from '../../ui/player-intro';
import { PlayerTask, PlayerTasks } from '../../ui/player-tasks';
import { loadSentTime } from './sent-time';
import './announcements.css';

/** The coach sees at once who has read it. The next one comes to its place. */
const confirm = (playerId: string, announcementId: string) => () => {
  // Called before the record changes, because marking as read takes the entry out of the unread
  // list and so moves what stands below it.
  settleScreen();
  // Both ids are bound when the button is drawn, so the handler still refers to its own
  // announcement after the list has shifted.
  Announcement.markAsReadForPlayer({ playerId, announcementId });
};

/** What the coach has told the player. */
export const PlayerAnnouncementList = observer(function PlayerAnnouncementList() {
  // A device without a player gives an empty string here, which the subscription receives as null.
  // The early return has to stay below useSubscriptions, since React needs the same hooks in the
  // same order on each render.
  const playerId = DevicePlayer.id() ?? '';
  useSubscriptions(['getAnnouncementsForPlayer', playerId || null]);
  if (!playerId) return <NotSetUp />;
  const unread = Announcement.getPlayerUnreadAnnouncements(playerId);
  return (
    <PlayerTasks>
      {unread.length > 0 && <SectionBar>NEW ANNOUNCEMENTS</SectionBar>}
      {unread.map(({ _id, sendDate, message }) => (
        <PlayerTask
          key={_id}
          icon={<AnnouncementIcon sx={{ color: 'var(--accent)' }} />}
          button="GOT IT!"
          onTouchTap={confirm(playerId, _id)}
        >
          <span>{loadSentTime(sendDate)}</span>
          <strong className="player-announcement__message">{message}</strong>
        </PlayerTask>
      ))}
      <section className="card card--flush">
        <SectionBar>RECENT ANNOUNCEMENTS</SectionBar>
        {Announcement.getPlayerReadAnnouncements(playerId).map(({ _id, sendDate, message }) => (
          <Row
            key={_id}
            icon={<AnnouncementIcon color="disabled" />}
            note={<span className="player-announcement__message">{message}</span>}
          >
            {loadSentTime(sendDate)}
          </Row>
        ))}
      </section>
    </PlayerTasks>
  );
});

/**
 * Shows the one announcement that the route's _id names. Until its record is there the card has no
 * message, time or button, and the observer draws it again when the record arrives.
 */
export const PlayerAnnouncement = observer(function PlayerAnnouncement() {
  const playerId = DevicePlayer.id() ?? '';
  useSubscriptions(['getAnnouncementsForPlayer', playerId || null]);
  const announcement = Announcement.getAnnouncement(router.place.parameters._id ?? '');
  // False once this player is among those who confirmed, so the button goes away after the tap. It
  // is undefined without an announcement, and TypeScript relies on this check where the button
  // reads announcement._id.
  const showConfirm = announcement && !announcement.playersConfirmed.includes(playerId);
  return (
    <PlayerTasks>
      <Card
        title={
          <>
            <AnnouncementIcon sx={{ color: 'var(--accent)' }} />
            <div className="player-announcement__message">{announcement?.message}</div>
          </>
        }
        note={announcement && timeAgo(announcement.sendDate)}
      >
        {showConfirm && <Button onClick={confirm(playerId, announcement._id)}>GOT IT!</Button>}
      </Card>
    </PlayerTasks>
  );
});

export const PlayerHome = () => (
  <>
    <NewAnnouncementAlert />
    <EntryList
      entries={[
        {
          text: 'Coach Announcements',
          icon: <AnnouncementIcon />,
          // These paths are written out by hand, so they have to change together with the routes.
          onTouchTap: () => router.go('/player/announcements'),
        },
        { text: 'My Surveys', icon: <AssignmentIcon />, onTouchTap: () => router.go('/player/surveys') },
      ]}
    />
  </>
);

/**
 * The text quotes the label of the confirming button, so the two should be changed together.
 */
export const AnnouncementsIntro = () => (
  <PlayerIntro icon={<AnnouncementIcon />} title="Announcements">
    You will receive notifications for any announcement that your coach sends out. Make sure to acknowledge these
    announcements by selecting
    <br />
    "Got It!"
  </PlayerIntro>
);
