/*
 * Puts the newest value of every kind that the gateway stream keeps on one page, a card for each.
 * The page walks a table of getters and calls each while it renders, so that MobX sees what they
 * read. Beside the button stands the last entry of the position reading's `moduleData`.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import { Card } from '../../../ui/kit/card';
import { GatewayDataItem } from '../gateway-data-item';
import { followAllModules, useAllModules } from './all-modules';
import './debug.css';

/**
 * Functions, not values: a value here would be read once, when the module loads, and outside the
 * observer. The keys are both the card titles and the React keys.
 */
const readings = {
  Angles: () => gatewayStream.getAngleData(),
  Position: () => gatewayStream.getPositionData(),
  'Heart Rate': () => gatewayStream.getHeartRateData(),
  'EMG!': () => gatewayStream.getEmgData(),
  'EMG 2!': () => gatewayStream.getEmgData2(),
  'EMG Debug': () => gatewayStream.getEmgDebugData(),
  'Jump Height': () => gatewayStream.getPlayerJump(),
};

/** The latest reading of each kind, whichever module it is of. */
export const GatewayData = observer(function GatewayData() {
  useAllModules();
  return (
    <div className="card-column card-column--wide">
      <div className="debug__connection">
        <Button variant="contained" onClick={followAllModules}>
          Connect
        </Button>
        <strong>{gatewayStream.getPositionData().moduleData?.at(-1)}</strong>
      </div>
      <div className="debug__readings">
        {Object.entries(readings).map(([name, latest]) => (
          <Card key={name} title={name}>
            <GatewayDataItem brovikModule={latest()?.moduleData} signed />
          </Card>
        ))}
      </div>
    </div>
  );
});
