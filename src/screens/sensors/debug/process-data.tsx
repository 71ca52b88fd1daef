/*
 * Ties a `SpeedProcessing` to the page of one player and draws its figures. The object does its
 * work between mount and unmount, and the component reads its observable fields, so each packet
 * redraws the numbers.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { router } from '../../../frame/navigation';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import { rounded } from '../../../platform/statistics';
import { PlayerSpeedGraph } from '../../../ui/charts/live/reading-graphs';
import { Mark } from '../mark';
import { SpeedProcessing } from './speed-processing';
import './debug.css';

/** Has this phone sum what the path's player's module says, and shows how the day goes. */
export const ProcessData = () => {
  const { playerId = '' } = router.place.parameters;
  // The key makes React build the component anew for another player. Without it the state below
  // would keep the sums of the player before.
  return <Processing key={playerId} playerId={playerId} />;
};

const Processing = observer(function Processing({ playerId }: { playerId: string }) {
  // The function form builds the object once per mount, not in each render.
  const [day] = useState(() => new SpeedProcessing(playerId));
  // `start` returns the function that ends it, which React calls as the effect's cleanup.
  useEffect(() => day.start(), [day]);
  const isActive = gatewayStream.isActive();
  return (
    <div className="card-column">
      <section className="card">
        <PlayerSpeedGraph />
        <p>
          Processing Data (<Mark good={isActive}>{isActive ? 'Connected' : 'Not Connected'}</Mark>) ({day.numProcessed})
        </p>
        <div className="debug__lines">
          <p>
            Total Distance: <strong>{rounded(day.totalDistance, 2)}</strong>
          </p>
          <p>
            Average Speed: <strong>{rounded(day.averageSpeed, 2)}</strong>
          </p>
          <p>
            Latest Avg Speed: <strong>{day.latestAverage}</strong>
          </p>
          <p>
            Max Speed <strong>{day.maxSpeed}</strong>
          </p>
        </div>
      </section>
    </div>
  );
});
