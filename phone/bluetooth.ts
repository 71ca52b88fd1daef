import { type BleClient, ConnectionPriority, type ScanResult } from '@capacitor-community/bluetooth-le';
import {
  type Bluetooth,
  type BluetoothDevice,
  BluetoothError,
  type BluetoothService,
  type Characteristic,
  fullId,
} from '../src/platform/bluetooth/bluetooth';
import { Links } from '../src/platform/bluetooth/links';
import { Scans } from '../src/platform/bluetooth/scans';
import { inTurn } from '../src/platform/in-turn';

/** Milliseconds in which a device in range answers. */
const linkWithin = 7000;
const answerWithin = 3000;
/** Phones hold at least so many links: with fewer a refusal has another reason. */
const surelyHeld = 4;

const scanning = 'bluetooth scan';

/** The Bluetooth of the phone that the app runs on. */
export class PhoneBluetooth extends Links implements Bluetooth {
  /** Hears how many links there are. */
  onLinks: (count: number) => void = () => {};

  private readonly known = new Map<string, BluetoothDevice>();
  /** The names in the devices' own words. An iPhone remembers older ones, and tells these while a device is linked. */
  private readonly advertised = new Map<string, string>();
  /** What is to be called when a link ends. */
  private readonly open = new Map<string, () => void>();
  private preparing: Promise<void> | undefined;
  private readonly scans = new Scans((hear) => this.startScan(hear));

  constructor(
    private readonly client: typeof BleClient,
    private readonly platform: string,
  ) {
    super();
    // One slow device would hold up all others. Here each has a queue of its own.
    client.disableQueue();
  }

  async initialize(): Promise<void> {
    this.preparing ??= this.prepare().catch((error) => {
      this.preparing = undefined;
      throw new BluetoothError('initialize', messageOf(error));
    });
    await this.preparing;
    if (!(await this.client.isEnabled())) throw new BluetoothError('initialize', 'Bluetooth is off');
  }

  private async prepare(): Promise<void> {
    await this.client.initialize({ androidNeverForLocation: true });
    await this.client.startEnabledNotifications((isOn) => {
      this.scans.switched(isOn);
      // An iPhone doesn't tell so of each link.
      if (!isOn) for (const end of [...this.open.values()]) end();
    });
  }

  scan = this.scans.hear;

  knownDevices = async (): Promise<readonly BluetoothDevice[]> => [...this.known.values()];

  async connectedDevices(service: string): Promise<readonly BluetoothDevice[]> {
    await this.initialize();
    const devices = await this.client.getConnectedDevices([fullId(service)]);
    return devices.map(({ deviceId: id, name = '' }) => this.note({ id, name }));
  }

  discover = (deviceId: string): Promise<readonly BluetoothService[]> =>
    this.ask(deviceId, async () => {
      const services = await this.client.getServices(deviceId);
      return services.map(({ uuid, characteristics }) => ({
        id: fullId(uuid),
        characteristics: characteristics.map((characteristic) => fullId(characteristic.uuid)),
      }));
    });

  /** iPhones decide that by themselves. */
  async prioritize(deviceId: string): Promise<void> {
    if (this.platform !== 'android') return;
    await this.ask(deviceId, () =>
      this.client.requestConnectionPriority(deviceId, ConnectionPriority.CONNECTION_PRIORITY_HIGH),
    );
  }

  read = (deviceId: string, { service, characteristic }: Characteristic): Promise<Uint8Array> =>
    this.ask(deviceId, async () => {
      const timeout = { timeout: answerWithin };
      return bytesOf(await this.client.read(deviceId, fullId(service), fullId(characteristic), timeout));
    });

  write = (deviceId: string, { service, characteristic }: Characteristic, bytes: Uint8Array): Promise<void> =>
    this.ask(deviceId, () => {
      const value = new DataView(Uint8Array.from(bytes).buffer);
      return this.client.write(deviceId, fullId(service), fullId(characteristic), value, { timeout: answerWithin });
    });

  async notify(deviceId: string, at: Characteristic, hear: (bytes: Uint8Array) => void): Promise<() => Promise<void>> {
    const [service, characteristic] = [fullId(at.service), fullId(at.characteristic)];
    await this.ask(deviceId, () =>
      this.client.startNotifications(deviceId, service, characteristic, (value) => hear(bytesOf(value))),
    );
    return () => this.ask(deviceId, () => this.client.stopNotifications(deviceId, service, characteristic));
  }

  private async startScan(hear: (device: BluetoothDevice) => void): Promise<() => void> {
    await this.initialize();
    // Who joins a scan that runs wants to hear of all devices, too.
    const begin = () => this.client.requestLEScan({ allowDuplicates: true }, (result) => hear(this.heard(result)));
    // An end that is still on its way would end the next scan.
    await inTurn(scanning, begin);
    return () => void inTurn(scanning, () => this.client.stopLEScan()).catch((error) => console.error(error));
  }

  protected async openLink(deviceId: string, lost: () => void): Promise<void> {
    await this.initialize();
    // A device of an earlier visit has to be named to the phone before.
    if (!this.known.has(deviceId)) await this.client.getDevices([deviceId]);
    const end = () => {
      if (this.open.get(deviceId) !== end) return;
      this.open.delete(deviceId);
      this.onLinks(this.open.size);
      lost();
    };
    try {
      await this.client.connect(deviceId, end, { timeout: linkWithin });
    } catch (error) {
      throw this.refusalOf(error);
    }
    this.open.set(deviceId, end);
    this.onLinks(this.open.size);
  }

  protected async endLink(deviceId: string): Promise<void> {
    const end = this.open.get(deviceId);
    await this.client.disconnect(deviceId);
    end?.();
  }

  /** Phones have no word for having no link left. A device that is out of range is one that doesn't answer in time. */
  private refusalOf(error: unknown): BluetoothError {
    const message = messageOf(error);
    const isBusy = this.open.size >= surelyHeld && !/time/i.test(message);
    return new BluetoothError(isBusy ? 'busy' : 'failed', message);
  }

  private ask<T>(deviceId: string, question: () => Promise<T>): Promise<T> {
    return inTurn(`bluetooth ${deviceId}`, async () => {
      if (!this.open.has(deviceId)) throw new BluetoothError('isDisconnected');
      try {
        return await question();
      } catch (error) {
        const message = messageOf(error);
        // A late answer would be taken for that of the next question. With the link it is gone.
        if (/time/i.test(message)) await this.endLink(deviceId).catch(() => {});
        throw new BluetoothError(this.open.has(deviceId) ? 'failed' : 'isDisconnected', message);
      }
    });
  }

  private heard({ device: { deviceId: id, name = '' }, localName, rssi }: ScanResult): BluetoothDevice {
    if (localName) this.advertised.set(id, localName);
    return this.note({ id, name, rssi });
  }

  private note(found: BluetoothDevice): BluetoothDevice {
    const device = { ...found, name: this.advertised.get(found.id) ?? found.name };
    this.known.set(device.id, device);
    return device;
  }
}

const bytesOf = ({ buffer, byteOffset, byteLength }: DataView) =>
  new Uint8Array(buffer.slice(byteOffset, byteOffset + byteLength));

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
