import { observer } from 'mobx-react-lite';
import { memo, useEffect } from 'react';
import { router } from '../../../frame/navigation';
import type { ActivePlayer } from '../../../model/results/session-totals.server';
import { Team } from '../../../model/roster/team.client';
import { saidTime } from '../../../platform/time/said-time';
import { headCoachZone } from '../../../ui/zones';
import { ActivePlayers } from './active-players';
import { dateText } from './active-team-session';
import './session.css';
import { TeamSessionTags } from './team-session-tags';
import { useSessionRun } from './use-session-run';
import { WithoutSession } from './without-session';

/** How a session has ended for those who look at it: somebody has stopped it, or deleted it. */
export type SessionEnd = 'over' | 'gone' | undefined;

interface PanelInputs {
  /** The monitor has packets stamped itself. */
  preventAutoTagging?: boolean;
  /** Who alone is looked at. */
  singlePlayerId: string | undefined;
  /** Told whom a tap has chosen, and with nothing that everybody counts again. */
  onSinglePlayer: (playerId: string | null, player?: ActivePlayer) => void;
  onEnd: (end: SessionEnd) => void;
}

/** Runs a session's drills beside the live data. It is drawn by its own changes, not with each reading that comes in. */
export const LiveTagTeamSession = memo(function LiveTagTeamSession(inputs: PanelInputs) {
  const teamId = Team.getCurrentTeamId();
  const { teamSessionId } = router.place.parameters;
  return teamId && teamSessionId ? <Panel {...inputs} teamId={teamId} teamSessionId={teamSessionId} /> : null;
});

const Panel = observer(function Panel({
  teamId,
  teamSessionId,
  preventAutoTagging = false,
  singlePlayerId,
  onSinglePlayer,
  onEnd,
}: PanelInputs & { teamId: string; teamSessionId: string }) {
  const run = useSessionRun({ teamId, teamSessionId, preventAutoTagging });
  const end = run.isGone ? 'gone' : run.completedAt && 'over';
  useEffect(() => onEnd(end), [end, onEnd]);
  if (!run.stored) return <WithoutSession run={run} />;
  const choose = (player: ActivePlayer) =>
    player._id === singlePlayerId ? onSinglePlayer(null) : onSinglePlayer(player._id, player);
  const { date, notes } = run.stored;
  return (
    <div className="session session--panel">
      <h2>{run.startedAt ? saidTime(run.startedAt, 'MMM D @ h:mm A', headCoachZone()) : dateText(date)}</h2>
      {notes && <p className="session__notes">{notes}</p>}
      <ActivePlayers
        className={singlePlayerId ? 'is-single' : ''}
        players={run.figures?.activePlayers ?? []}
        isChosen={({ _id }) => _id === singlePlayerId}
        choose={choose}
      />
      <TeamSessionTags run={run} teamId={teamId} />
    </div>
  );
});
