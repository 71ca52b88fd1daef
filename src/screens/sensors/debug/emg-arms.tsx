import { observer } from 'mobx-react-lite';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import './debug.css';

/** A word of 1500 is 600 px high. */
const barHeight = (word: number | undefined) => Math.max(0, (gatewayStream.adjust(word ?? 0) / 1500) * 600);

/** How hard both arms work, by what a module says right now. */
export const GwEmgArms = observer(function GwEmgArms() {
  const arms = { 'Right Arm': gatewayStream.getEmg(), 'Left Arm': gatewayStream.getEmg2() };
  return (
    <div className="emg-arms">
      {Object.entries(arms).map(([name, word]) => (
        <figure key={name}>
          <div style={{ height: barHeight(word) }} />
          <figcaption>{name}</figcaption>
        </figure>
      ))}
    </div>
  );
});
