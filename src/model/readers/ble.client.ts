/*
 * Wraps the phone's Bluetooth for code that scans, links and listens, and reports the steps to the
 * server. Found devices go to the callbacks in `onNewDevice`, and the bytes of a characteristic to
 * the callback given to `subscribe`. `logged` writes down an outcome and passes it on unchanged.
 * Where no phone shell offers Bluetooth, `noBluetooth` takes its place.
 */
import { after } from '../../platform/after';
import type { Bluetooth, BluetoothDevice, BluetoothError, Characteristic } from '../../platform/bluetooth/bluetooth';
import { noBluetooth } from '../../platform/bluetooth/none';
import { phoneShell } from '../../platform/phone-shell';
import { logserver } from '../messages/support.client';

/** Milliseconds. */
const scanFor = 5000;
/**
 * Longer than a scan lasts, so that the last one has time to end before the next begins.
 */
const betweenScans = 5500;

type NewDevice = (device: BluetoothDevice) => void;

/** What readers of the garment's modules need of Bluetooth, each step with a line in the server's log. */
export class Ble {
  doLog = true;
  /** Each hears of every device that a scan tells of. */
  onNewDevice: NewDevice[] = [];

  private lastScan = Number.NEGATIVE_INFINITY;
  private readonly streams = new Map<string, () => Promise<void>>();

  constructor(private readonly bluetooth: Bluetooth = phoneShell.bluetooth ?? noBluetooth) {}

  log(status: string, param?: unknown): void {
    if (this.doLog) logserver({ status, param });
  }

  /** Nobody waits for it, and it takes its time before the next one. */
  scan(): void {
    // A call too soon is dropped, not put off: 3 seconds after the last scan, nothing happens and
    // nothing is logged.
    if (Date.now() - this.lastScan < betweenScans) return;
    this.lastScan = Date.now();
    this.log('scan called');
    this.lookAround().catch((error) => this.log('ble scan error', String(error)));
  }

  list(): Promise<readonly BluetoothDevice[]> {
    this.log('listing devices');
    return this.logged(this.bluetooth.knownDevices(), 'ble list success', 'ble list error');
  }

  /** `lost` is called when the link ends, or can't be had. */
  connect(id: string, lost = () => {}): Promise<void> {
    this.log('ble connect called', id);
    const linked = new Promise<void>((resolve, reject) => {
      // Before `connected`, this makes the promise fail. After it the promise is settled, so the
      // reject does nothing and only `lost` tells of the end.
      const ended = (error?: BluetoothError) => {
        reject(error);
        lost();
      };
      this.bluetooth.connect(id, { connected: resolve, lost: ended });
    });
    return this.logged(linked, 'connect success', 'connect error');
  }

  async disconnect(id: string): Promise<void> {
    this.log('bleCentral disconnect called', id);
    const ended = this.bluetooth.disconnect(id);
    await this.logged(ended, 'bleCentral disconnect success', 'bleCentral disconnect error').catch(() => {});
  }

  async isConnected(id: string): Promise<boolean> {
    // One that never had a link has none now.
    const linked = this.logged(this.bluetooth.isConnected(id), 'isConnected success', 'isConnected error');
    return linked.catch(() => false);
  }

  /** Nobody waits for it. */
  subscribe(id: string, at: Characteristic, callback: (bytes: Uint8Array) => void): void {
    // The function that ends the stream is kept once the listening has begun, for `unsubscribe` to
    // find.
    this.bluetooth
      .notify(id, at, callback)
      .then((stop) => this.streams.set(keyOf(id, at), stop))
      .catch((error) => this.log('notification error', String(error)));
  }

  async unsubscribe(id: string, at: Characteristic): Promise<void> {
    this.log('bleCentral unsubscribe called', at);
    const stop = this.streams.get(keyOf(id, at));
    this.streams.delete(keyOf(id, at));
    // Without a stream there is nothing to stop, and that counts as a success.
    await this.logged(Promise.resolve(stop?.()), 'stopNotification success', 'stopNotification error');
  }

  private async lookAround(): Promise<void> {
    await this.bluetooth.initialize();
    const end = await this.bluetooth.scan((device) => {
      // A copy, so that a listener may add or remove itself while the others are being told.
      for (const hear of [...this.onNewDevice]) hear(device);
    });
    await after(scanFor);
    end();
  }

  /**
   * The error goes on after the log line, so the caller decides whether it matters: `connect`
   * hands it on, `disconnect` drops it.
   */
  private async logged<T>(step: Promise<T>, done: string, failed: string): Promise<T> {
    try {
      const result = await step;
      this.log(done, result);
      return result;
    } catch (error) {
      this.log(failed, String(error));
      throw error;
    }
  }
}

const keyOf = (id: string, { service, characteristic }: Characteristic) => `${id} ${service} ${characteristic}`;

export const ble = new Ble();
