import type { BluetoothDevice } from '../../platform/bluetooth/bluetooth';
import { Documents } from '../../platform/ddp/documents.client';

/** A device that a scan has told of. Its id is its address. */
export interface ScannedModule extends Omit<BluetoothDevice, 'id'> {
  _id: string;
  address: string;
}

/** All that scans have told of since the app started, each device once. It never leaves this page. */
export const BluetoothDeviceCache = new Documents<ScannedModule>('bluetoothDevices', async () => {
  throw new Error('Only scans change what is in range');
});
