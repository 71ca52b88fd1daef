import AnnouncementIcon from '@mui/icons-material/Announcement';
import CheckIcon from '@mui/icons-material/Check';
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { goTo, router } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { Announcement } from '../../model/messages/announcement.client';
import type { AnnouncementDoc } from '../../model/messages/messages';
import { Player } from '../../model/roster/player.client';
import { fullNameOf } from '../../model/roster/roster';
import { Team } from '../../model/roster/team.client';
import { account } from '../../platform/server.client';
import { Row, SectionBar } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { loadSentTime, sentTimeOfStatus } from './sent-time';
import './announcements.css';

/** What a coach has told the players, and who has read it. */
export const AnnouncementHome = observer(function AnnouncementHome() {
  const teamId = Team.getCurrentTeamId();
  const ready = useSubscriptions(['getMyAnnouncements', teamId], ['getMyPlayers', teamId]);
  if (!ready) return <LoadingIndicator />;
  const userId = account.userId ?? '';
  const ofTeam = (announcement: AnnouncementDoc) => announcement.teamId === teamId;
  return (
    <AnnouncementHomeView
      unsentAnnouncements={Announcement.getMyUnsentAnnouncements(userId).filter(ofTeam)}
      sentAnnouncements={Announcement.getMySentAnnouncements(userId).filter(ofTeam)}
      playerCount={Player.getMyPlayers(userId, teamId ?? undefined).length}
    />
  );
});

interface HomeInputs {
  unsentAnnouncements: readonly AnnouncementDoc[];
  sentAnnouncements: readonly AnnouncementDoc[];
  playerCount: number;
}

const AnnouncementHomeView = ({ unsentAnnouncements, sentAnnouncements, playerCount }: HomeInputs) => (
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
          side={<span className="announcements__count">{loadReadCount(announcement, playerCount)}</span>}
          onTouchTap={() => goTo('ANNOUNCEMENTS_STATUS', { announcementId: announcement._id })}
        >
          {loadSentTime(announcement.sendDate)}
        </Row>
      ))}
    </section>
  </div>
);

/** Of all players the team has now, or of those that were chosen. */
const loadReadCount = ({ audience, playersConfirmed, playerArray }: AnnouncementDoc, playerCount: number) =>
  `${playersConfirmed.length} / ${audience === 'all_players' ? playerCount : playerArray.length}`;

export const AnnouncementStatus = observer(function AnnouncementStatus() {
  const teamId = Team.getCurrentTeamId();
  const { announcementId = '' } = router.place.parameters;
  const ready = useSubscriptions(['getMyAnnouncements', teamId], ['getMyPlayers', teamId]);
  const announcement = Announcement.getAnnouncement(announcementId);
  if (!announcement) {
    return ready ? (
      <Empty action={<Button onClick={() => goTo('ANNOUNCEMENTS')}>My Announcements</Button>}>
        This team has no such announcement.
      </Empty>
    ) : (
      <LoadingIndicator />
    );
  }
  const everybody = Player.getMyPlayers(account.userId, teamId ?? undefined).map(({ _id }) => _id);
  const { audience, playerArray = [], playersConfirmed = [], message, sendDate } = announcement;
  const unread = (audience === 'all_players' ? everybody : playerArray).filter((id) => !playersConfirmed.includes(id));
  return (
    <div className="card-column announcements">
      <section className="card announcements__message">
        <AnnouncementIcon sx={{ color: 'var(--accent)' }} />
        <strong>{sendDate && sentTimeOfStatus(sendDate)}</strong>
        <p>{message}</p>
      </section>
      <section className="card card--flush">
        <SectionBar>SENT TO</SectionBar>
        {unread.map((playerId) => (
          <Row key={playerId} side={<span className="announcements__unread">Unread</span>}>
            {getPlayerName(playerId)}
          </Row>
        ))}
        {playersConfirmed.map((playerId) => (
          <Row
            key={playerId}
            side={
              <span className="announcements__read">
                <CheckIcon color="success" /> Read
              </span>
            }
          >
            {getPlayerName(playerId)}
          </Row>
        ))}
      </section>
    </div>
  );
});

function getPlayerName(playerId: string): string {
  const player = Player.getPlayer(playerId);
  return player ? fullNameOf(player) : '';
}
