/*
 * Shows the selected session in a side panel: title, date, time and metrics first, then its
 * players and tags. The first part is drawn from the session that is handed in, so it stands while
 * useWholeSession still fetches the rest. LoadedView puts the players and tags in once they are
 * there, and an empty answer becomes the message that the session is gone. A tap on a player opens
 * that player's results in a dialog.
 */
import CloseIcon from '@mui/icons-material/Close';
import EditIcon from '@mui/icons-material/Edit';
import IconButton from '@mui/material/IconButton';
import { type ReactNode, useState } from 'react';
import { goTo } from '../../../frame/navigation';
import { fullNameOf } from '../../../model/people/roster';
import { playerNameOf, type SessionSummaryByPlayerRecord } from '../../../model/results/summaries';
import type { SessionTagRecord, TeamSessionDoc } from '../../../model/sessions/sessions';
import { Fold } from '../../../ui/kit/fold';
import { usePanel } from '../../../ui/kit/layer';
import { LoadedView } from '../../../ui/kit/loaded';
import { Row, SectionBar } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';
import { viewerZone } from '../../../ui/zones';
import { clockText, longDate } from '../coach-clock';
import { PlayerResultsDialog } from '../results/player-results-dialog';
import { useWholeSession } from '../results/whole-session';
import { sessionIsGone } from '../session-gone';
import { TeamSessionMetricsListItem } from '../session-metrics';
import { createScheduleEventFromTeamSession } from './schedule-events';

interface DrawerInputs {
  session: TeamSessionDoc;
  /**
   * Handed in ready made, so the drawer needs to know nothing of the actions in it.
   */
  menu: ReactNode;
  close: () => void;
}

/** One session at a glance, beside the calendar. */
export function SessionDrawer({ session, menu, close }: DrawerInputs) {
  const panel = usePanel<HTMLElement>(close);
  const { _id: teamSessionId } = session;
  // Its answer may not be there yet, so the metrics below fall back to the session that was handed
  // in.
  const whole = useWholeSession(session);
  // The conversion that schedules use serves here too, with its fallbacks: a session without an
  // end shows its start twice, as in 09:00 am - 09:00 am.
  const { Subject, StartTime, EndTime } = createScheduleEventFromTeamSession(session);
  const zone = viewerZone();
  // Tags get this function as well, so their times and the session's are told in the same zone.
  const span = (from: Date, to: Date) => `${clockText(from, zone)} - ${clockText(to, zone)}`;
  return (
    <aside {...panel} className="session-drawer" aria-label="Selected session">
      <div className="session-drawer__bar">
        <h2>{Subject}</h2>
        <IconButton aria-label="Edit Session" onClick={() => goTo('TEAM_SESSION_EDIT_WITH_TAGS', { teamSessionId })}>
          <EditIcon />
        </IconButton>
        {menu}
        <IconButton aria-label="Close" onClick={close}>
          <CloseIcon />
        </IconButton>
      </div>
      <div className="session-drawer__content">
        <SectionBar>Selected session at a glance:</SectionBar>
        <Fact name="Date">{longDate(StartTime, zone)}</Fact>
        <Fact name="Description">{Subject}</Fact>
        <Fact name="Time">{span(StartTime, EndTime)}</Fact>
        <Fact name="Metrics">
          <TeamSessionMetricsListItem teamSessionDoc={whole.answer ?? session} />
        </Fact>
        <LoadedView of={whole} failure="Players and tags could not be loaded.">
          {(found) =>
            found ? (
              <>
                <Players
                  teamSessionId={teamSessionId}
                  players={found.playerData ?? []}
                  count={found.sessionData?.playerCount ?? 0}
                />
                <Tags tags={found.tags ?? []} span={span} />
              </>
            ) : (
              <Empty>{sessionIsGone}</Empty>
            )
          }
        </LoadedView>
      </div>
    </aside>
  );
}

const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <div className="row">
    <div className="row__text">
      <small>{name}</small>
      {children}
    </div>
  </div>
);

/**
 * 1 gives 1 Player, while 0 gives 0 Players.
 */
const counted = (count: number, name: string) => `${count} ${name}${count === 1 ? '' : 's'}`;

interface PlayersInputs {
  teamSessionId: string;
  players: readonly SessionSummaryByPlayerRecord[];
  /** Also those whom the coach doesn't see. */
  count: number;
}

/**
 * The title and the rows can differ: a count of 12 with 9 records says 12 Players above nine rows.
 * Without records nothing is drawn, whatever the count is.
 */
function Players({ teamSessionId, players, count }: PlayersInputs) {
  const [isOpen, setOpen] = useState(true);
  // The player whose results are open. The record is held and not its place in the list, so a list
  // that is loaded anew can't put somebody else in the dialog.
  const [shown, setShown] = useState<SessionSummaryByPlayerRecord>();
  // Has to stay below the hooks: React needs the same ones on each render, and an empty list may
  // fill later.
  if (players.length === 0) return null;
  return (
    <Fold title={counted(count, 'Player')} isOpen={isOpen} toggle={() => setOpen(!isOpen)}>
      {players.map((player) => (
        <Row key={idOf(player)} className="session-drawer__entry" onTouchTap={() => setShown(player)}>
          {playerNameOf(player, fullNameOf)}
        </Row>
      ))}
      {shown && (
        <PlayerResultsDialog
          teamSessionId={teamSessionId}
          playerId={idOf(shown)}
          title={playerNameOf(shown, fullNameOf)}
          close={() => setShown(undefined)}
        />
      )}
    </Fold>
  );
}

/**
 * The record's _id has several parts. The player's is enough as a key as long as the list holds
 * each player once.
 */
const idOf = ({ _id }: SessionSummaryByPlayerRecord) => _id.playerId;

interface TagsInputs {
  tags: readonly SessionTagRecord[];
  span: (from: Date, to: Date) => string;
}

/**
 * A tag that lacks its start or its end still gets a row, with no span after Time. The list is
 * folded at first, unlike that of the players.
 */
function Tags({ tags, span }: TagsInputs) {
  const [isOpen, setOpen] = useState(false);
  if (tags.length === 0) return null;
  return (
    <Fold title={counted(tags.length, 'Session Tag')} isOpen={isOpen} toggle={() => setOpen(!isOpen)}>
      {tags.map(({ _id, name, notes, startedAt, completedAt }) => (
        <div key={_id} className="row session-drawer__entry">
          <div className="row__text">
            Time: {startedAt && completedAt && span(startedAt, completedAt)}
            <small>Name: {name}</small>
            <small>Notes: {notes}</small>
          </div>
        </div>
      ))}
    </Fold>
  );
}
