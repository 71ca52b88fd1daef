/*
 * Sends three sensor messages as the module loads, then lists body widgets under the titles the
 * gallery shows. EmgPlayerMap and PlayerOrientation get no props here, so their figures have to
 * reach them some other way than through this list. The other widgets get fixed figures, with NaN,
 * absent and out-of-range ones among them.
 */
import { gatewayStream } from '../../model/sensors/gateway-stream.client';
import { BrovikLeftVsRight, BrovikMuscleDistribution } from '../../ui/body/balance';
import { MuscleMap } from '../../ui/body/body';
import { EmgPlayerMap } from '../../ui/body/emg-player-map';
import { Heart } from '../../ui/body/heart';
import { PlayerOrientation } from '../../ui/body/player-orientation';
import { PlayerHealthRadial } from '../../ui/player-health-radial';
import { RadialProgress } from '../../ui/radial-progress';
import type { Examples } from './gallery';

/**
 * Whatever follows the identifier is gathered into one array, so the last call below sends [100,
 * 0, 65436] as a single message.
 */
const say = (char: string, ...sensorData: number[]) => gatewayStream.sendLocalData({ char, sensorData });
say('00000303000200030000000000000000', 21_000);
say('00000303000200040000000000000000', 9000);
say('00000303000200020000000000000000', 100, 0, 65_436);

/**
 * Without "as const" the value 'wrap' would widen to string, which React's style type doesn't
 * accept.
 */
const row = { display: 'flex', flexWrap: 'wrap', gap: 24 } as const;

/**
 * Hearts and rings use their own figure as React key, so each of those lists must hold distinct
 * numbers. The rings include 130 and -5 to show percentages outside 0 to 100.
 */
export const examples: Examples = {
  'Muscles at work': (
    <MuscleMap
      shares={{ quad_left: 0.9, quad_right: 0.4, ham_left: 0.2, ham_right: 0.6, glute_left: 1, glute_right: 0 }}
    />
  ),
  'Left against right': (
    <div style={{ display: 'grid', gap: 40, padding: 16 }}>
      <BrovikLeftVsRight defaultValue={0.58} />
      <BrovikLeftVsRight />
      <BrovikLeftVsRight defaultValue={Number.NaN} />
    </div>
  ),
  'Muscle by muscle': (
    <BrovikMuscleDistribution
      muscleObj={{ quadLeft: 124, quadRight: 98, gluteLeft: 60, gluteRight: 71, hamLeft: 0, hamRight: 45 }}
    />
  ),
  Arms: <EmgPlayerMap />,
  Heading: <PlayerOrientation />,
  Heart: (
    <div style={row}>
      {[1, 0.75, 0.5, 0.25].map((opacity) => (
        <Heart key={opacity} opacity={opacity} />
      ))}
    </div>
  ),
  Rings: (
    <div style={row}>
      {[0, 25, 45.6, 130, -5].map((percentage) => (
        <RadialProgress key={percentage} percentage={percentage} size={150} />
      ))}
    </div>
  ),
  Wellness: (
    <div style={row}>
      <PlayerHealthRadial title="Body" percentage={85} percentageChange={2} />
      <PlayerHealthRadial title="Mind" percentage={84.9} percentageChange={-14.9} />
      <PlayerHealthRadial title="1 day" percentage={64.9} percentageChange={-15} />
      <PlayerHealthRadial title="3 days" />
    </div>
  ),
};
