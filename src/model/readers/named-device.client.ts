import { after } from '../../platform/after';
import {
  type Bluetooth,
  type BluetoothDevice,
  BluetoothError,
  type Characteristic,
} from '../../platform/bluetooth/bluetooth';
import { noBluetooth } from '../../platform/bluetooth/none';
import { phoneShell } from '../../platform/phone-shell';

/** The first one says that the device sends from now on; each other one holds what it has sent. */
export type SubscriptionReport = { status: 'subscribed' } | { status: 'subscribedResult'; value: Uint8Array };

/**
 * Finds the device with a given name, such as a chest strap, links to it and hands over what it sends. After a lost link
 * it links and listens again, until it is told to let go.
 */
export class BluetoothPromises {
  readonly bleDeviceName: string;
  /** The one that was found. */
  bleDevice: BluetoothDevice | undefined;
  /** Hears each report of the subscription. */
  onDataSub: ((report: SubscriptionReport) => void) | undefined;

  private subscription: Characteristic | undefined;
  private endScan = () => {};
  private giveUpLink = () => {};
  /** Changes with each search, and when the device isn't wanted any more: what went before ends there. */
  private turn = 0;

  constructor(
    { deviceName }: { deviceName: string },
    private readonly bluetooth: Bluetooth = phoneShell.bluetooth ?? noBluetooth,
  ) {
    this.bleDeviceName = deviceName;
  }

  init = (): Promise<void> => this.bluetooth.initialize();

  /** Fulfilled with the device as soon as it is heard. */
  async startScan({ scanIntervalMS = 5000 } = {}): Promise<BluetoothDevice> {
    this.stopScan();
    let hear = (_device: BluetoothDevice | undefined) => {};
    const heard = new Promise<BluetoothDevice | undefined>((resolve) => {
      hear = resolve;
    });
    this.endScan = () => hear(undefined);
    const scan = this.bluetooth.scan((device) => device.name === this.bleDeviceName && hear(device));
    scan.catch(this.endScan);
    const device = await Promise.race([heard, after(scanIntervalMS)]);
    // It may not have begun yet.
    scan.then((end) => end()).catch(() => {});
    if (!device) throw new BluetoothError('failed', `No device in range is named ${this.bleDeviceName}`);
    this.bleDevice = device;
    return device;
  }

  stopScan(): void {
    this.endScan();
  }

  /** Fulfilled with the first link. */
  connect(): Promise<void> {
    const { bleDevice } = this;
    if (!bleDevice) return Promise.reject(new BluetoothError('neverConnected', 'Nothing was found yet'));
    return new Promise((resolve, reject) => {
      this.giveUpLink = () => reject(new BluetoothError('isDisconnected'));
      const connected = () => {
        resolve();
        // Only after a loss: the first time whoever connects subscribes next.
        return this.subscription && this.listen(bleDevice.id, this.subscription);
      };
      this.bluetooth.connect(bleDevice.id, { connected, lost: reject }, { again: true });
    });
  }

  discover = ({ address }: { address: string }) => this.bluetooth.discover(address);

  async subscribe({ address, ...at }: Characteristic & { address: string }): Promise<void> {
    await this.listen(address, at);
    this.subscription = at;
  }

  disconnect = ({ address }: { address: string }) => this.bluetooth.disconnect(address);
  close = ({ address }: { address: string }) => this.bluetooth.close(address);

  /** Lets go of the device, however far it was with it. */
  clearPreviousConnections(): Promise<void> {
    this.turn++;
    return this.letGo();
  }

  /** Whatever else on this phone holds the device lets go of it, so that it advertises again. */
  async disconnectAlreadyConnected({ services }: { services: readonly string[] }): Promise<void> {
    const held = await Promise.all(services.map((service) => this.bluetooth.connectedDevices(service))).catch(() => []);
    this.bleDevice = held.flat().find(({ name }) => name === this.bleDeviceName);
    if (!this.bleDevice) return;
    await this.letGo().catch(() => {});
    this.bleDevice = undefined;
    await after(500);
  }

  /** Everything from the search to the first report. Fails where a step fails, and lets go then. */
  async connectAndSubscribe({ service, characteristic }: Characteristic): Promise<void> {
    const turn = ++this.turn;
    const address = () => this.bleDevice?.id ?? '';
    const steps = [
      () => this.init(),
      () => this.disconnectAlreadyConnected({ services: [service] }),
      () => this.startScan(),
      () => this.connect(),
      () => this.discover({ address: address() }),
      () => this.subscribe({ address: address(), service, characteristic }),
    ];
    try {
      for (const step of steps) {
        await step();
        if (turn !== this.turn) throw new BluetoothError('isDisconnected', 'The device is not wanted any more');
      }
    } catch (error) {
      if (turn === this.turn) await this.letGo().catch(() => {});
      throw error;
    }
  }

  private async letGo(): Promise<void> {
    this.stopScan();
    this.giveUpLink();
    this.subscription = undefined;
    if (this.bleDevice) await this.bluetooth.close(this.bleDevice.id);
  }

  private async listen(address: string, at: Characteristic): Promise<void> {
    await this.bluetooth.notify(address, at, (value) => this.onDataSub?.({ status: 'subscribedResult', value }));
    this.onDataSub?.({ status: 'subscribed' });
  }
}
