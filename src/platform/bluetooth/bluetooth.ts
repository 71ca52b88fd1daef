/**
 * Bluetooth as the phone offers it: which devices are around, links to them, and the bytes of their characteristics. The
 * phone app hands one in with its shell; a browser has none. What one device is asked goes out one after the other.
 */
export interface Bluetooth {
  /**
   * Gets the phone ready and asks its owner for permission, unless both is done. Fails while Bluetooth is off or not allowed.
   * Whatever comes first does the same by itself; what can't because of that fails with "initialize".
   */
  initialize: () => Promise<void>;
  /** Tells of each device that advertises, most of them again and again, until the returned function is called. */
  scan: (hear: (device: BluetoothDevice) => void) => Promise<() => void>;
  /** Those that a scan has told of, or that the phone was linked to, since the app started. */
  knownDevices: () => Promise<readonly BluetoothDevice[]>;
  /** Those that the phone is linked to at the moment, also from another app, and that offer the service. */
  connectedDevices: (service: string) => Promise<readonly BluetoothDevice[]>;

  /**
   * Links to the device. Whoever asked last hears of each connection and each loss; a connection that fails is a loss too.
   * With `again` each loss is followed by the next try, until `disconnect`.
   */
  connect: (deviceId: string, reports: LinkReports, options?: { again?: boolean }) => void;
  /** Fails with "neverConnected" for a device that had no link yet, or was closed. */
  isConnected: (deviceId: string) => Promise<boolean>;
  /** Ends the link, or the tries to get one. It is no loss, so nobody is told. Fails with "isDisconnected" without a link. */
  disconnect: (deviceId: string) => Promise<void>;
  /** Ends the link if there is one, and forgets the device. */
  close: (deviceId: string) => Promise<void>;

  discover: (deviceId: string) => Promise<readonly BluetoothService[]>;
  /** Has the phone talk to the device as often as it can. It costs battery. */
  prioritize: (deviceId: string) => Promise<void>;
  read: (deviceId: string, at: Characteristic) => Promise<Uint8Array>;
  write: (deviceId: string, at: Characteristic, bytes: Uint8Array) => Promise<void>;
  /** Hands over what the device sends by itself, until the returned function is called or the link is lost. */
  notify: (deviceId: string, at: Characteristic, hear: (bytes: Uint8Array) => void) => Promise<() => Promise<void>>;
}

export interface BluetoothDevice {
  /** An address on Android. iPhones tell none, and make up an id of their own. */
  id: string;
  /** What it calls itself, or nothing. */
  name: string;
  /** How strong it is heard, in dBm. */
  rssi?: number | undefined;
}

export interface LinkReports {
  /** Devices refuse things now and then: with `again`, a link on which a promise of this fails is followed by another one. */
  connected: () => unknown;
  /** With the reason, if it is known. */
  lost?: (error?: BluetoothError) => void;
}

/** Both by their full ids or, where a standard gives them, by four digits such as "180D". */
export interface Characteristic {
  service: string;
  characteristic: string;
}

export interface BluetoothService {
  id: string;
  characteristics: readonly string[];
}

/** "busy" means that the phone has no link left. */
export type BluetoothFault = 'initialize' | 'isDisconnected' | 'neverConnected' | 'busy' | 'failed';

export class BluetoothError extends Error {
  constructor(
    override readonly name: BluetoothFault,
    message: string = name,
  ) {
    super(message);
  }
}

/** The full id of a service or a characteristic, in the one way of writing it in which ids can be compared. */
export const fullId = (id: string): string =>
  (id.length === 4 ? `0000${id}-0000-1000-8000-00805f9b34fb` : id).toLowerCase();
