import BluetoothDisabledIcon from '@mui/icons-material/BluetoothDisabled';
import { useEffect, useState } from 'react';
import { bluetoothOff, followReadiness } from '../platform/bluetooth/readiness';
import { phoneShell } from '../platform/phone-shell';
import './bluetooth-off.css';

/** Whether the phone can't use its Bluetooth at the moment. A browser needs none. */
export function useBluetoothOff(): boolean {
  const [isOff, setOff] = useState(false);
  useEffect(() => {
    const { bluetooth } = phoneShell;
    return bluetooth && followReadiness(bluetooth, (isReady) => setOff(!isReady));
  }, []);
  return isOff;
}

/** For screens with which a phone collects what sensors measure: says why it doesn't. */
export const BluetoothOff = () => (
  <p className="bluetooth-off" role="status">
    <BluetoothDisabledIcon />
    {bluetoothOff} Until it is on, this phone collects no data.
  </p>
);
