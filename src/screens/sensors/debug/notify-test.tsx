import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { logserver } from '../../../model/messages/support.client';
import { BluetoothCore } from '../../../model/readers/bluetooth-core.client';
import { BluetoothDeviceCache } from '../../../model/readers/scanned-modules.client';
import { Card } from '../../../ui/kit/card';
import { Row } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';

/** Lists whatever is in range, and has what is tapped there send what the top of a garment would. */
export const TestNotify = observer(function TestNotify() {
  const [core] = useState(() => new BluetoothCore());
  const devices = BluetoothDeviceCache.find({});
  const { length } = devices;
  // Whenever there is something new, there may be more.
  useEffect(() => {
    const found = core.devicesInRange({ filter: {} });
    for (const device of found().slice(0, length)) logserver({ status: 'found device', device });
  }, [core, length]);
  return (
    <div className="card-column">
      <Card title="Testing Notify now">
        {devices.map(({ address }) => (
          <NotifyItem key={address} address={address} />
        ))}
        {length === 0 && <Empty>No devices in range</Empty>}
      </Card>
    </div>
  );
});

/** It shows what was asked for, whatever came of it. */
function NotifyItem({ address }: { address: string }) {
  const [core] = useState(() => new BluetoothCore());
  const [isRequested, setRequested] = useState(false);
  const toggle = () => {
    logserver({ status: isRequested ? 'trying to disconnect' : 'trying to connect' });
    setRequested(!isRequested);
    if (isRequested) void core.disconnectFromDeviceNotifications(address);
    else void core.connectToDeviceNotifications(address, 'top');
  };
  return (
    <Row onTouchTap={toggle} side="">
      {isRequested ? <strong style={{ color: 'var(--accent-deep)' }}>{address}</strong> : address}
    </Row>
  );
}
