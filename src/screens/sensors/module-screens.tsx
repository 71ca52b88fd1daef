/*
 * Lets operators pick a sensor module in range and watch its readings. The list connects to the
 * touched module and then goes to its details, where the readings are drawn and a recording can be
 * started, stopped and downloaded. Both screens share the one brovikModule object, which holds the
 * connection and the address, and both are observers, so they draw again when observable values
 * they read change.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { router } from '../../frame/navigation';
import { brovikModule } from '../../model/readers/module-reader.client';
import type { ScannedModule } from '../../model/readers/scanned-modules.client';
import { RawData } from '../../model/sensors/recordings.client';
import { Card } from '../../ui/kit/card';
import { Row } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { DownloadData } from './download-data';
import { GatewayDataItem } from './gateway-data-item';
import './module-screens.css';

/** Screens for operators who look into the older sensor modules. */

// For looking into the readings from the browser's console.
Object.assign(globalThis, { rawData: RawData });

export const DeviceList = observer(function DeviceList() {
  // The search is begun once per mount and gives back a function. That function is called in every
  // render, so that the list is read where the observer can track it.
  const [found] = useState(() => brovikModule.listAvailableModules());
  const devices = found();
  return (
    <div className="module-data">
      <Card title="Available Devices">
        {devices.map((device) => (
          <BluetoothDevice key={device._id} device={device} />
        ))}
        {devices.length === 0 && <Empty>No devices in range</Empty>}
      </Card>
    </div>
  );
});

/**
 * Services are checked and the path changes only after the connection stands. A failed connection
 * is logged and leaves the operator on the list.
 */
async function open({ _id, address }: ScannedModule): Promise<void> {
  try {
    await brovikModule.connectToModule({ address });
  } catch (error) {
    return console.error('error connecting to module', error);
  }
  brovikModule.verifyServices();
  // The id becomes one segment of the path, so characters such as a slash have to be encoded.
  router.go(`/moduleDetails/${encodeURIComponent(_id)}`);
}

const BluetoothDevice = ({ device }: { device: ScannedModule }) => (
  <Row onTouchTap={() => open(device)}>
    {device.name} ({device.address})
  </Row>
);

export const DeviceData = observer(function DeviceData() {
  const { deviceId = '' } = router.place.parameters;
  const address = brovikModule.getDevice({ deviceId })?.address;
  // Navigation is a side effect and may not happen during a render. A module that is not known,
  // for instance after the page was loaded anew, has no address and leads back to the start.
  useEffect(() => {
    if (address) brovikModule.address = address;
    else router.go('/');
  }, [address]);
  // Draws nothing in the render before the effect has navigated away. It stands after the hooks,
  // which must run in the same order each time.
  if (!address) return null;
  // The first reading is shown as it came, while the table below shows the first nine as signed
  // numbers. So 40000 appears above and -25536 in the table.
  const realTimeSensorData = brovikModule.sensorDataA();
  return (
    <div className="module-data">
      <Card title={`- Connected to ${address}`}>
        <p>Data: {realTimeSensorData[0]}</p>
        <GatewayDataItem brovikModule={realTimeSensorData.slice(0, 9)} signed />
        <GatewayDataItem brovikModule={brovikModule.sensorDataB().slice(0, 9)} signed />
        <div className="module-data__actions">
          <Button variant="contained" onClick={() => brovikModule.startReadData({})}>
            Start Recording
          </Button>
          <Button variant="contained" color="error" onClick={() => brovikModule.stopReadData()}>
            Stop Recording
          </Button>
        </div>
        <DownloadData />
      </Card>
    </div>
  );
});
