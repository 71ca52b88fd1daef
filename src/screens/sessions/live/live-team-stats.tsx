/*
 * Follows the packet feed of the chosen team and shows its figures without a session. Each packet
 * goes into one `LiveTeam`, from which `LiveData` draws and whose load listeners also serve the
 * minute graph.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { Team } from '../../../model/roster/team.client';
import { followPackets } from '../../../model/sensors/packet-feed.client';
import { Empty } from '../../../ui/kit/states';
import { PlayerLoadPerMinuteGraph } from './graphs';
import { LiveData } from './live-data';
import { LiveTeam } from './live-team';
import { SessionClock } from './session-clock';

/** The team's players as they move, with no session behind it: everything counts from when the screen is opened. */
export const LiveTeamStats = observer(function LiveTeamStats() {
  const teamId = Team.getCurrentTeamId();
  return teamId ? <Stats key={teamId} teamId={teamId} /> : <Empty>Please choose a team first.</Empty>;
});

/**
 * Keyed by team: choosing another one mounts this anew, with empty totals and a clock from zero.
 */
function Stats({ teamId }: { teamId: string }) {
  const [{ team, clock }] = useState(() => ({ team: new LiveTeam(100), clock: new SessionClock() }));
  useEffect(() => {
    clock.start();
    // The effect's cleanup is what `followPackets` returns, so the feed ends with the screen.
    return followPackets({ transmitterId: 'all', teamId }, (packet) => team.add(packet));
  }, [team, clock, teamId]);
  return (
    <div className="live">
      <LiveData team={team} clock={clock} minutes={<PlayerLoadPerMinuteGraph cb={team.loadListeners} />} />
    </div>
  );
}
