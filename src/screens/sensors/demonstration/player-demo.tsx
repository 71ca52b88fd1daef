/*
 * Shows arms, heart rate, acceleration and orientation live. The arms, heart rate and acceleration
 * are read from the gateway stream during the observer's render. The chart works differently: it
 * draws a shared course that a timer fills, and redraws on a beat.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import { ArmBursts } from '../../../ui/body/emg-player-map';
import { PlayerOrientation } from '../../../ui/body/player-orientation';
import { LiveChart, useBeat } from '../../../ui/charts/live/live-chart';
import { colors } from '../../../ui/colors';
import { Card } from '../../../ui/kit/card';
import { accelerationCourse } from './acceleration-course';
import './demonstration.css';

/** A muscle at its strongest, and how high its bar is then, in px. */
const strongest = 2000;
/**
 * The bar's full height, which `barHeight` never exceeds.
 */
const highest = 250;

/** From 0 on; more than 1 is more than the strongest. */
export const strengthOf = (word: number | undefined): number => (gatewayStream.adjust(word ?? 0) || 0) / strongest;

/**
 * Cuts at both ends: 0.5 gives 125 px, 2 gives 250 and not 500, and a negative strength gives 0.
 */
export const barHeight = (strength: number): number => Math.min(highest, Math.max(0, highest * strength));

/** What this device hears of a module, on one page. */
export const PlayerDemo = observer(function PlayerDemo() {
  // One pair serves both the bursts and the bars. Only the bars are cut to a range here; the
  // bursts get the strengths as they are, which can be more than 1.
  const arms = [strengthOf(gatewayStream.getEmg()), strengthOf(gatewayStream.getEmg2())] as const;
  return (
    <div className="card-column card-column--wide player-demo">
      <section className="card">
        <ArmBursts height={570} opacities={arms} />
        <div className="player-demo__bars">
          {arms.map((strength, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an arm is its place
            <div key={index} style={{ height: barHeight(strength) }} />
          ))}
        </div>
      </section>
      <div className="player-demo__figures">
        <section className="card player-demo__heart">{gatewayStream.getHeartRate()} BPM</section>
        <section className="card player-demo__acceleration">{gatewayStream.getAcceleration()} m/s²</section>
        <section className="card sample-compass">
          <PlayerOrientation />
        </section>
        <Card title="Acceleration (m/s²)">
          <Course />
        </Card>
      </div>
    </div>
  );
});

function Course() {
  // Nothing is returned, so the timer runs on after the page is left and the course has no gap on
  // return. Mounting again adds no second timer, since `start` keeps the one it has.
  useEffect(() => accelerationCourse.start(), []);
  // The samples are plain fields that MobX doesn't track, so the redraw has to come from this
  // beat, which matches the pace of the readings.
  useBeat(500, () => true);
  return (
    <LiveChart
      name="Acceleration"
      lines={[{ key: 'now', color: colors.blue, window: accelerationCourse.samples }]}
      width={340}
      height={200}
    />
  );
}
