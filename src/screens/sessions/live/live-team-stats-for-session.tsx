/*
 * Puts the coach's controls for the drills and the players' live figures on one screen, side by
 * side when it is wide and behind two tabs otherwise. One `SessionMonitor` feeds the figures;
 * `last` keeps it beyond the life of the component, whose effect opens it. What the controls
 * report through `onEnd` decides whether a notice appears or, for a session that is gone, a
 * message replaces everything. Panels are hidden and not removed, so that their state survives a
 * change of tab.
 */
import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { observer } from 'mobx-react-lite';
import { useCallback, useEffect, useState } from 'react';
import { router } from '../../../frame/navigation';
import { collectPackets } from '../../../model/readers/local-devices.client';
import type { ActivePlayer } from '../../../model/results/session-totals.server';
import { Team } from '../../../model/roster/team.client';
import { account } from '../../../platform/server.client';
import { BluetoothOff, useBluetoothOff } from '../../../ui/bluetooth-off';
import { useLayer } from '../../../ui/kit/layer';
import { Empty } from '../../../ui/kit/states';
import { useWide } from '../../../ui/kit/tap';
import { SessionIsGone } from '../missing-session';
import { PlayerResultsDialog, type ShownPlayer } from '../results/player-results-dialog';
import { LiveTagTeamSession, type SessionEnd } from '../run/live-tag-team-session';
import { sessionIsOver } from '../run/use-session-run';
import { PlayerLoadPerMinuteGraph } from './graphs';
import { LiveData } from './live-data';
import { PlayerView } from './player-view';
import { closeWhenStopped, SessionMonitor } from './session-monitor';

/** A running session, live: the drills that the coach runs, beside what the players do. */
export const LiveTeamStatsForSession = observer(function LiveTeamStatsForSession() {
  const teamId = Team.getCurrentTeamId();
  const { teamSessionId } = router.place.parameters;
  if (!teamId || !teamSessionId) return <Empty>Please choose a team and one of its sessions first.</Empty>;
  // The key makes another team or session start anew: the monitor, the tab and the chosen player
  // sit in state and would otherwise be carried over.
  return <Monitor key={`${teamId} ${teamSessionId}`} teamId={teamId} teamSessionId={teamSessionId} />;
});

type Panel = 'tag-session' | 'live-data';

/** Whose session was on show last: its figures are still there for a coach who comes back, also without a network. */
let last: { whose: string; monitor: SessionMonitor } | undefined;

function monitorOf(of: { teamId: string; teamSessionId: string }): SessionMonitor {
  // The user belongs to it, so that somebody else who logs in on the same page doesn't get the
  // figures of the one before.
  const whose = `${account.userId} ${of.teamId} ${of.teamSessionId}`;
  if (last?.whose !== whose) last = { whose, monitor: new SessionMonitor(of) };
  return last.monitor;
}

const Monitor = observer(function Monitor(of: { teamId: string; teamSessionId: string }) {
  const isWide = useWide();
  // In state, so that this component keeps its monitor even if `last` is replaced meanwhile.
  const [monitor] = useState(() => monitorOf(of));
  const [panel, setPanel] = useState<Panel>('live-data');
  const [singlePlayer, setSinglePlayer] = useState<ActivePlayer>();
  useLayer(singlePlayer !== undefined, () => setSinglePlayer(undefined));
  const [summary, setSummary] = useState<Omit<ShownPlayer, 'teamSessionId'>>();
  const [end, setEnd] = useState<SessionEnd>();
  const isGone = end === 'gone';
  // Once the session turns out to be gone, the effect's cleanup from `open` runs and nothing is
  // opened again.
  useEffect(() => (isGone ? undefined : monitor.open()), [monitor, isGone]);
  useEffect(closeWhenStopped, []);
  useEffect(collectPackets, []);
  const isBluetoothOff = useBluetoothOff();
  const onSinglePlayerClick = useCallback((_: string | null, player?: ActivePlayer) => setSinglePlayer(player), []);

  const showEMGForPlayer = useCallback(
    (playerId: string | undefined, playerName: string | undefined) => {
      // The live feed rests behind the dialog. The read from the server in `handleEmgDetailsClose`
      // makes up for the gap, so the two belong together.
      monitor.stopLiveFeed();
      setSummary({ playerId: playerId ?? '', title: playerName ?? '' });
    },
    [monitor],
  );
  const handleEmgDetailsClose = () => {
    setSummary(undefined);
    monitor.getSessionDataFromDB();
  };

  // The same for good, so that a tap on a tab draws no figure anew.
  const [minutes] = useState(<Minutes of={monitor} />);
  const isShown = (which: Panel) => isWide || panel === which;
  if (isGone) return <SessionIsGone />;
  return (
    <>
      {!isWide && (
        <Tabs value={panel} variant="fullWidth" className="live__choice" onChange={(_, chosen) => setPanel(chosen)}>
          <Tab value="tag-session" label="Tag Session" />
          <Tab value="live-data" label="Live Data" />
        </Tabs>
      )}
      {isBluetoothOff && <BluetoothOff />}
      {end && (
        <p className="live__over" role="status">
          {sessionIsOver}
        </p>
      )}
      <div className="live live--session">
        <div className="live__panel" hidden={!isShown('tag-session')}>
          <LiveTagTeamSession
            preventAutoTagging
            singlePlayerId={singlePlayer?._id}
            onSinglePlayer={onSinglePlayerClick}
            onEnd={setEnd}
          />
        </div>
        {singlePlayer && (
          <PlayerView
            key={singlePlayer._id}
            team={monitor.team}
            transmitterId={singlePlayer.transmitterId ?? ''}
            close={() => setSinglePlayer(undefined)}
          />
        )}
        <div hidden={Boolean(singlePlayer) || !isShown('live-data')}>
          <LiveData team={monitor.team} clock={monitor.clock} minutes={minutes} showEMGForPlayer={showEMGForPlayer} />
        </div>
      </div>
      {summary && <PlayerResultsDialog {...summary} teamSessionId={of.teamSessionId} close={handleEmgDetailsClose} />}
    </>
  );
});

/**
 * The count of histories is the graph's key, so a newly read history mounts a new graph, which
 * gets its earlier minutes afresh and starts its running minute at zero. The count is observed
 * here and not in `Monitor`, so that a change of it draws only the graph anew.
 */
const Minutes = observer(function Minutes({ of: { histories, team, getDBPlayerLoad } }: { of: SessionMonitor }) {
  // The graph reads the earlier minutes once, so it has to wait until there are some to read.
  if (histories === 0) return null;
  return <PlayerLoadPerMinuteGraph key={histories} cb={team.loadListeners} previousDBPlayerLoad={getDBPlayerLoad} />;
});
