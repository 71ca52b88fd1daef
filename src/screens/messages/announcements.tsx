/*
 * Shows a coach the announcements of one team, and for a single one who has read it. Both pages
 * subscribe to the same announcements and players; the home page leads to the status page, which
 * finds its announcement by the id in the address. The count in the list and the names on the
 * status page both come from sentTo, so they agree.
 */
import AnnouncementIcon from '@mui/icons-material/Announcement';
import CheckIcon from '@mui/icons-material/Check';
import Button from '@mui/material/Button';
import { withTeam } from '../../frame/for-team';
import { goTo, router } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { Announcement } from '../../model/messages/announcement.client';
import type { AnnouncementDoc } from '../../model/messages/messages';
import { fullNameOf, type PlayerDoc } from '../../model/people/roster';
import { Player } from '../../model/roster/player.client';
import { Team } from '../../model/roster/team.client';
import { account } from '../../platform/server.client';
import { Row, SectionBar } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { loadSentTime, sentTimeOfStatus } from './sent-time';
import './announcements.css';

/** What a coach has told the players, and who has read it. */
export const AnnouncementHome = withTeam(function AnnouncementHome({ teamId }) {
  // Waiting for both matters: with announcements but no players yet, every count would read "0 /
  // 0".
  const ready = useSubscriptions(['getMyAnnouncements', teamId], ['getMyPlayers', teamId]);
  if (!ready) return <LoadingIndicator />;
  const userId = account.userId ?? '';
  // The announcements are looked up by coach and not by team, so those for the coach's other teams
  // have to be taken out here.
  const ofTeam = (announcement: AnnouncementDoc) => announcement.teamId === teamId;
  return (
    <AnnouncementHomeView
      unsentAnnouncements={Announcement.getMyUnsentAnnouncements(userId).filter(ofTeam)}
      sentAnnouncements={Announcement.getMySentAnnouncements(userId).filter(ofTeam)}
      players={Player.getMyPlayers(userId, teamId)}
    />
  );
});

interface HomeInputs {
  /**
   * Shown under "Scheduled", with the number of players in playerArray instead of a count of
   * readers, and without a link to the status page.
   */
  unsentAnnouncements: readonly AnnouncementDoc[];
  sentAnnouncements: readonly AnnouncementDoc[];
  /**
   * The players now on the team. They decide who is counted, whatever ids an announcement holds.
   */
  players: readonly PlayerDoc[];
}

/** Whom an announcement is for, by whether they have read it. Who has left the team since then counts nowhere. */
function sentTo({ audience, playerArray, playersConfirmed }: AnnouncementDoc, players: readonly PlayerDoc[]) {
  // For all_players the list in playerArray is ignored and everyone now on the team counts, also
  // someone who joined after the sending. Otherwise only players in playerArray do. The unread
  // keep the order of players, while the read stand in the order of playersConfirmed. Ids without
  // a player in told turn into an empty list, which flatMap drops. Each id should stand once in
  // playersConfirmed, as each entry counts.
  const told = players.filter(({ _id }) => audience === 'all_players' || playerArray.includes(_id));
  return {
    unread: told.filter(({ _id }) => !playersConfirmed.includes(_id)),
    read: playersConfirmed.flatMap((playerId) => told.find(({ _id }) => _id === playerId) ?? []),
  };
}

/**
 * The scheduled part is left out when it is empty, while the sent part stays and says that there
 * is nothing yet.
 */
const AnnouncementHomeView = ({ unsentAnnouncements, sentAnnouncements, players }: HomeInputs) => (
  <div className="card-column announcements">
    <Button variant="contained" onClick={() => goTo('ANNOUNCEMENTS_ADD')}>
      NEW ANNOUNCEMENT
    </Button>
    {unsentAnnouncements.length > 0 && (
      <section className="card card--flush">
        <SectionBar>Scheduled</SectionBar>
        {unsentAnnouncements.map(({ _id, sendDate, playerArray, message }) => (
          <Row
            key={_id}
            icon={<AnnouncementIcon sx={{ color: 'var(--accent)' }} />}
            note={message}
            side={`(${playerArray.length})`}
          >
            <strong>{loadSentTime(sendDate)}</strong>
          </Row>
        ))}
      </section>
    )}
    <section className="card card--flush">
      <SectionBar>SENT</SectionBar>
      {sentAnnouncements.length === 0 && <Empty>You haven't sent an announcement yet.</Empty>}
      {sentAnnouncements.map((announcement) => (
        <Row
          key={announcement._id}
          icon={<AnnouncementIcon color="disabled" />}
          note={announcement.message}
          side={<span className="announcements__count">{loadReadCount(announcement, players)}</span>}
          onTouchTap={() => goTo('ANNOUNCEMENTS_STATUS', { announcementId: announcement._id })}
        >
          {loadSentTime(announcement.sendDate)}
        </Row>
      ))}
    </section>
  </div>
);

/**
 * The total is made from the two lists and not from playerArray. With two players on the team and
 * playersConfirmed of leo and one who has left, read is 1 and unread 1, which gives "1 / 2".
 */
function loadReadCount(announcement: AnnouncementDoc, players: readonly PlayerDoc[]): string {
  const { read, unread } = sentTo(announcement, players);
  return `${read.length} / ${read.length + unread.length}`;
}

export const AnnouncementStatus = withTeam(function AnnouncementStatus() {
  const teamId = Team.getCurrentTeamId();
  // A missing id becomes an empty text, so the lookup below can run in any case.
  const { announcementId = '' } = router.place.parameters;
  const ready = useSubscriptions(['getMyAnnouncements', teamId], ['getMyPlayers', teamId]);
  // Looked up before ready is tested, so an announcement that is already at hand shows at once. If
  // none is found, ready tells the two cases apart: still loading, or no such announcement.
  const announcement = Announcement.getAnnouncement(announcementId);
  if (!announcement) {
    return ready ? (
      <Empty action={<Button onClick={() => goTo('ANNOUNCEMENTS')}>My Announcements</Button>}>
        This announcement doesn't exist.
      </Empty>
    ) : (
      <LoadingIndicator />
    );
  }
  const { message, sendDate } = announcement;
  // This can run before the subscriptions are ready, and then lists only the players that have
  // arrived so far.
  const { read, unread } = sentTo(announcement, Player.getMyPlayers(account.userId, teamId ?? undefined));
  return (
    <div className="card-column announcements">
      <section className="card announcements__message">
        <AnnouncementIcon sx={{ color: 'var(--accent)' }} />
        <strong>{sendDate && sentTimeOfStatus(sendDate)}</strong>
        <p>{message}</p>
      </section>
      <section className="card card--flush">
        <SectionBar>SENT TO</SectionBar>
        {unread.map((player) => (
          <Row key={player._id} side={<span className="announcements__unread">Unread</span>}>
            {fullNameOf(player)}
          </Row>
        ))}
        {read.map((player) => (
          <Row
            key={player._id}
            side={
              <span className="announcements__read">
                <CheckIcon color="success" /> Read
              </span>
            }
          >
            {fullNameOf(player)}
          </Row>
        ))}
      </section>
    </div>
  );
});
