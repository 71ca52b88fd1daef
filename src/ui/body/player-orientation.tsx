import { observer } from 'mobx-react-lite';
import { gatewayStream } from '../../model/sensors/gateway-stream.client';
import './player-orientation.css';

/** Where a player was heading last: every compass goes on with it. At first it points right. */
let latest = Math.PI;

/** A heading of 0 also stands for none. */
function headingNow(): number {
  latest = gatewayStream.getMagneticFieldVector() || latest;
  return latest;
}

/** A compass whose needle follows the live heading: a quarter turn points up, half a turn to the right. */
export const PlayerOrientation = observer(function PlayerOrientation() {
  const heading = headingNow();
  const [x, y] = [100 - 72 * Math.cos(heading), 100 - 72 * Math.sin(heading)].map((place) => place.toFixed(1));
  const degrees = Math.round((heading * 180) / Math.PI);
  return (
    <svg className="compass" viewBox="0 0 200 200" role="img" aria-label={`Heading: ${degrees}°`}>
      <circle className="compass__rim" cx="100" cy="100" r="92" />
      <circle className="compass__marks" cx="100" cy="100" r="82" pathLength="12" />
      <path className="compass__needle" d={`M100 100L${x} ${y}`} />
      <circle cx="100" cy="100" r="8" />
    </svg>
  );
});
