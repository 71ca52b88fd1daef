/*
 * Draws the tiles, the charts and the cards from one team object that changes in place. The team's
 * `revision` tells whether there is anything new: a beat compares it with the revision drawn last,
 * and skips the redraw when they are equal or the panel is hidden. A card gets the same totals
 * object each time, so the revision of these totals goes along as an input of its own. The
 * session's clock runs apart from all this.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import { useBeat } from '../../../ui/charts/live/live-chart';
import { Card } from '../../../ui/kit/card';
import { useNow } from '../../../ui/kit/now';
import { Empty } from '../../../ui/kit/states';
import { useWide } from '../../../ui/kit/tap';
import { Tile, TileGroup } from '../../../ui/tiles';
import { isOnShow, TeamDistanceByPlayerGraph } from './graphs';
import { figureOf, toHHMMSS, unitOf } from './live-figures';
import type { LiveTeam } from './live-team';
import './live.css';
import type { SessionClock } from './session-clock';
import { WearerCard } from './wearer-card';

interface LiveDataInputs {
  team: LiveTeam;
  clock: SessionClock;
  /** The team's load by minutes, once it can be there. */
  minutes: ReactNode;
  /** Opens what was recorded of the player. */
  showEMGForPlayer?: (playerId: string | undefined, playerName: string | undefined) => void;
}

/** Milliseconds. However many packets come, the figures are drawn so often at the most. */
const beat = 250;

/** What the whole team does right now: its means, its course, and a card for each transmitter. */
export const LiveData = observer(function LiveData(inputs: LiveDataInputs) {
  const { team, clock, minutes, showEMGForPlayer } = inputs;
  const isWide = useWide();
  const box = useRef<HTMLDivElement>(null);
  // Kept in a ref, since a change of it must not cause a drawing itself.
  const drawn = useRef(-1);
  // While the panel is hidden the drawn revision falls behind, so the first beat after it is back
  // on show draws what was missed. With 7 drawn and the team at 9, one drawing covers both steps.
  useBeat(beat, () => drawn.current !== team.revision && isOnShow(box.current));
  // Set in each rendering, whoever caused it, so that a redraw from above counts too and the next
  // beat doesn't repeat it.
  drawn.current = team.revision;
  const { averages, totalDistance } = team;
  const [distance, speed] = [unitOf('distance'), unitOf('speed')];
  return (
    <div ref={box} className="live__data">
      <div className="live__tiles">
        <TileGroup>
          <SessionTime clock={clock} />
          <Tile size="medium" header="Avg Active Time" value={toHHMMSS(averages.totalActiveTime)} />
        </TileGroup>
        <TileGroup>
          <Tile size="small" header="Avg Player Load" value={averages.avgTraditionalPlayerLoad.toFixed(2)} />
          <Tile size="small" header={`Avg Max Speed (${speed})`} value={some(figureOf('speed', averages.maxSpeed))} />
          <Tile
            size="small"
            header={`Avg Distance (${distance})`}
            value={some(figureOf('distance', averages.totalDistance))}
          />
          <Tile
            size="small"
            header={`Total Distance (${distance})`}
            value={some(figureOf('distance', totalDistance))}
          />
          <Tile size="small" header="Avg # Jumps" value={averages.numJumps.toFixed(2)} />
          <Tile size="small" header="# Exp Mov" value={averages.totalNumberExplosiveMovements.toFixed(0)} />
        </TileGroup>
      </div>
      <Card title="Team Total Player Load (Per Minute)">{minutes}</Card>
      <Card title={`Total Distance (${distance}):`}>
        <TeamDistanceByPlayerGraph cb={team.mapListeners} />
        {team.activePlayers.size === 0 && <Empty>No device has sent data yet.</Empty>}
      </Card>
      <div className="live__cards">
        {[...team.activePlayers.values()].map((totals) => (
          <WearerCard
            key={totals.transmitterId}
            totals={totals}
            revision={totals.revision}
            isWide={isWide}
            showEMGForPlayer={showEMGForPlayer}
          />
        ))}
      </div>
    </div>
  );
});

/** A tile without anything yet says so in the form that most units have. */
const some = (value: string) => (Number(value) === 0 ? '0.00' : value);

/**
 * A component of its own, so that the passing of time draws this one tile and not all the cards
 * with it.
 */
const SessionTime = observer(function SessionTime({ clock }: { clock: SessionClock }) {
  useNow(clock.isRunning);
  return <Tile size="medium" header="Session Time" value={toHHMMSS(clock.totalTime)} />;
});
