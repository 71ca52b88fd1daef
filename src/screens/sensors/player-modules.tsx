/*
 * Draws the live readings of one player's sensor module as an overview, a motion screen and a
 * muscle screen. Each screen calls useModule, which takes the player from the path and keeps the
 * shared gatewayStream running while the screen is mounted. The numbers are read from that stream
 * during rendering, and none are copied into React state. Muscle readings are shares where 1 is
 * full, and percentOf turns them into what the rings show.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { router } from '../../frame/navigation';
import { gatewayStream } from '../../model/sensors/gateway-stream.client';
import { MuscleMap } from '../../ui/body/body';
import { Heart } from '../../ui/body/heart';
import { PlayerOrientation } from '../../ui/body/player-orientation';
import { PlayerAccelerationGraph, PlayerSpeedGraph } from '../../ui/charts/live/reading-graphs';
import { Tap } from '../../ui/kit/tap';
import { RadialProgress } from '../../ui/radial-progress';
import { followPlayer } from './live-data';
import './live-screens.css';

/** What the path's player's sensor module says right now, in three views. */

const useModule = (): string => {
  const { playerId = '' } = router.place.parameters;
  // React runs the cleanup before the effect for another playerId and on unmount, so the old
  // player's stream is stopped before the next one is followed. Without it nothing here would end
  // the stream when the screen is left.
  useEffect(() => {
    followPlayer(playerId);
    return () => gatewayStream.stop();
  }, [playerId]);
  return playerId;
};

/** Above this a reading of the left quad is a fault of the module. */
const strongestQuad = 500;

/** Whole per cent, at the most 100; 0 for what isn't known. */
export const percentOf = (share: number | undefined): number =>
  Math.min(100, Math.round(100 * (share ?? Number.NaN)) || 0);

/**
 * A reading that is missing or NaN becomes 0, so the body map and the rings get plain numbers.
 */
const sharesNow = () => ({
  ham_left: gatewayStream.getLeftHamstring() || 0,
  ham_right: gatewayStream.getRightHamstring() || 0,
  quad_left: gatewayStream.getLeftQuad() || 0,
  quad_right: gatewayStream.getRightQuad() || 0,
});

/** Of all four; `NaN` while one of them isn't known. */
function meanShare(): number {
  // The getters are called without their object, so they must not depend on being its methods.
  const { getLeftHamstring, getRightHamstring, getLeftQuad, getRightQuad } = gatewayStream;
  const shares = [getLeftHamstring(), getRightHamstring(), getLeftQuad(), getRightQuad()];
  // One unknown reading makes the sum NaN, which percentOf shows as 0 instead of a mean of the
  // rest. Shares of 0.5, 0.7, 0.6 and 0.6 add up to 2.4, so the mean is 0.6 and the ring stands at
  // 60.
  return shares.reduce<number>((sum, share) => sum + (share ?? Number.NaN), 0) / shares.length;
}

const Figure = ({ name, children }: { name: string; children: ReactNode }) => (
  <div className="modules__figure">
    <h2>{name}</h2>
    <strong>{children}</strong>
  </div>
);

const Jumps = () => (
  <>
    <Figure name="# Jumps">{gatewayStream.getJumps() || 0}</Figure>
    <Figure name="Last Height">{gatewayStream.getPlayerJumpHeight() || 0} "</Figure>
  </>
);

export const PlayerOverview = observer(function PlayerOverview() {
  const playerId = useModule();
  // Makes a handler for a page, so nothing navigates while rendering. The id is encoded to stay
  // one segment of the path: a/b becomes a%2Fb.
  const open = (page: string) => () => router.go(`/coach/players/${encodeURIComponent(playerId)}/${page}`);
  return (
    <div className="card-column card-column--wide modules modules--halves">
      <section className="card">
        <MuscleMap shares={sharesNow()} />
      </section>
      <div className="modules__tiles">
        <Tap className="card modules__tile" onTouchTap={open('heart')}>
          <h2>HEART RATE</h2>
          <Heart size={72} />
          BPM
        </Tap>
        <Tap className="card modules__tile modules__row" onTouchTap={open('motion')}>
          <Jumps />
        </Tap>
        <Tap className="card modules__tile" onTouchTap={open('muscle')}>
          <h2>MUSCLE</h2>
          <RadialProgress graphId="musclePercentage" percentage={percentOf(meanShare())} label="Muscles" />
        </Tap>
      </div>
    </div>
  );
});

export const PlayerMotion = observer(function PlayerMotion() {
  useModule();
  return (
    <div className="card-column card-column--wide modules">
      <section className="card modules__row">
        <Jumps />
        <PlayerOrientation />
      </section>
      <section className="card modules__chart">
        <Figure name="Speed">
          {gatewayStream.getSpeed()} <small>mph</small>
        </Figure>
        <PlayerSpeedGraph width="100%" />
      </section>
      <section className="card modules__chart">
        <Figure name="Acceleration">
          {gatewayStream.getAcceleration()} <small>m/s²</small>
        </Figure>
        <PlayerAccelerationGraph width="100%" />
      </section>
    </div>
  );
});

interface RingsInputs {
  title: string;
  id: string;
  /**
   * Picks two CSS variables: green gives --green for the rings and --green-deep for the heading,
   * so a new tone needs both.
   */
  tone: 'green' | 'accent';
  /**
   * The keys also make up each ring's graphId, as in hamstringLeft, and the rings are drawn in the
   * order in which the keys are written.
   */
  shares: Readonly<Record<'Left' | 'Right', number>>;
}

const Rings = ({ title, id, tone, shares }: RingsInputs) => (
  <section className="card modules__rings">
    <h2 style={{ color: `var(--${tone}-deep)` }}>{title}</h2>
    {Object.entries(shares).map(([side, share]) => (
      <div key={side}>
        <RadialProgress
          graphId={`${id}${side}`}
          percentage={percentOf(share)}
          size={150}
          color={`var(--${tone})`}
          label={`${title} ${side}`}
        />
        {side.toUpperCase()}
      </div>
    ))}
  </section>
);

export const PlayerMuscle = observer(function PlayerMuscle() {
  useModule();
  const now = sharesNow();
  // Done before the map and the rings share the numbers. A left quad of 501 counts as 0, where
  // percentOf alone would cap it to a full ring; 500 itself still passes.
  const shares = { ...now, quad_left: now.quad_left > strongestQuad ? 0 : now.quad_left };
  return (
    <div className="card-column card-column--wide modules modules--halves">
      <section className="card">
        <MuscleMap shares={shares} />
      </section>
      <div className="modules__tiles">
        <Rings
          title="Hamstring"
          id="hamstring"
          tone="green"
          shares={{ Left: shares.ham_left, Right: shares.ham_right }}
        />
        <Rings title="Quads" id="quad" tone="accent" shares={{ Left: shares.quad_left, Right: shares.quad_right }} />
      </div>
    </div>
  );
});
