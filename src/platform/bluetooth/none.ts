import { type Bluetooth, BluetoothError } from './bluetooth';

const refuse = async (): Promise<never> => {
  throw new BluetoothError('failed', 'This device has no Bluetooth');
};

/** What a browser has: there is nothing around it, and it can link to nothing. */
export const noBluetooth: Bluetooth = {
  initialize: async () => {},
  scan: async () => () => {},
  knownDevices: async () => [],
  connectedDevices: async () => [],
  connect: (_deviceId, { lost }) => lost?.(new BluetoothError('failed', 'This device has no Bluetooth')),
  isConnected: async () => false,
  disconnect: async () => {},
  close: async () => {},
  discover: refuse,
  prioritize: refuse,
  read: refuse,
  write: refuse,
  notify: refuse,
};
