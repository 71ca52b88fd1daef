import { after } from '../after';
import { newId } from '../ids';
import { inTurn } from '../in-turn';
import {
  type Bluetooth,
  type BluetoothDevice,
  BluetoothError,
  type BluetoothService,
  type Characteristic,
  fullId,
} from './bluetooth';
import { Links } from './links';
import { Scans } from './scans';

/** What one characteristic of a simulated device does. What it lacks is refused. */
interface SimulatedCharacteristic {
  /** Called when the answer surely reaches the phone, so that a device may forget what it has said. */
  read?: () => Uint8Array;
  write?: (bytes: Uint8Array) => void;
  /** Sends by itself until the returned function is called. */
  notify?: (send: (bytes: Uint8Array) => void) => () => void;
}

export interface SimulatedDevice extends BluetoothDevice {
  /** By the ids of services, then by those of characteristics. */
  services: Readonly<Record<string, Readonly<Record<string, SimulatedCharacteristic>>>>;
}

/** Milliseconds between two advertisements of a device. */
const advertisedEvery = 500;

/**
 * A phone with devices around it, for tests and for trying things out. It runs on the timers of the page, which a test can
 * turn, and it is as difficult as a real one: it holds few links, answers late, and loses them. It is in no built app.
 */
export class SimulatedPhone extends Links implements Bluetooth {
  /** What the phone was asked to do so far. */
  readonly counts = { scans: 0, connections: 0, reads: 0, writes: 0 };
  /** Links that it holds at once. */
  mostLinks = 7;
  /** Milliseconds until a device answers. */
  answersIn = 10;
  /** Milliseconds until there is a link. */
  connectsIn = 200;
  /** Devices that refuse each link. */
  readonly refusing = new Set<string>();

  private readonly id = newId();
  private readonly devices = new Map<string, SimulatedDevice>();
  private readonly known = new Map<string, BluetoothDevice>();
  private readonly open = new Map<string, OpenLink>();
  private readonly scans = new Scans((hear) => this.startScan(hear));
  private endScan = () => {};
  private hasNone = false;

  constructor(devices: readonly SimulatedDevice[] = []) {
    super();
    for (const device of devices) this.bring(device);
  }

  // What happens around the phone.

  /** The device comes into range. */
  bring(device: SimulatedDevice): void {
    this.devices.set(device.id, device);
  }

  /** The device goes out of range, and its link with it. */
  takeAway(deviceId: string): void {
    this.devices.delete(deviceId);
    this.lose(deviceId);
  }

  /** The link breaks. What the device was about to answer never comes. */
  lose(deviceId: string): void {
    const link = this.open.get(deviceId);
    this.open.delete(deviceId);
    link?.end();
  }

  /** Bluetooth is off, or not allowed. That ends all links and scans. */
  get isOff(): boolean {
    return this.hasNone;
  }

  set isOff(isOff: boolean) {
    this.hasNone = isOff;
    if (isOff) this.endScan();
    this.scans.switched(!isOff);
    if (isOff) for (const id of [...this.open.keys()]) this.lose(id);
  }

  // What the phone does.

  async initialize(): Promise<void> {
    if (this.isOff) throw new BluetoothError('initialize', 'Bluetooth is off');
  }

  scan = this.scans.hear;

  knownDevices = async (): Promise<readonly BluetoothDevice[]> => [...this.known.values()];

  async connectedDevices(service: string): Promise<readonly BluetoothDevice[]> {
    await this.initialize();
    const linked = [...this.open.values()].map(({ device }) => device);
    return linked
      .filter(({ services }) => Object.keys(services).some((id) => fullId(id) === fullId(service)))
      .map(({ id, name }) => ({ id, name }));
  }

  discover = (deviceId: string): Promise<readonly BluetoothService[]> =>
    this.ask(deviceId, ({ services }) =>
      Object.entries(services).map(([id, held]) => ({
        id: fullId(id),
        characteristics: Object.keys(held).map(fullId),
      })),
    );

  prioritize = (deviceId: string): Promise<void> => this.ask(deviceId, () => {});

  async read(deviceId: string, at: Characteristic): Promise<Uint8Array> {
    this.counts.reads++;
    const answer = await this.ask(deviceId, (device) => {
      const { read } = characteristicOf(device, at);
      if (!read) throw new BluetoothError('failed', 'This can not be read');
      return read();
    });
    return Uint8Array.from(answer);
  }

  async write(deviceId: string, at: Characteristic, bytes: Uint8Array): Promise<void> {
    this.counts.writes++;
    await this.ask(deviceId, (device) => {
      const { write } = characteristicOf(device, at);
      if (!write) throw new BluetoothError('failed', 'This can not be written');
      write(Uint8Array.from(bytes));
    });
  }

  notify(deviceId: string, at: Characteristic, hear: (bytes: Uint8Array) => void): Promise<() => Promise<void>> {
    return this.ask(deviceId, (device, link) => {
      const { notify } = characteristicOf(device, at);
      if (!notify) throw new BluetoothError('failed', 'This sends nothing by itself');
      const stop = notify((bytes) => hear(Uint8Array.from(bytes)));
      link.streams.add(stop);
      return async () => {
        if (link.streams.delete(stop)) stop();
      };
    });
  }

  private async startScan(hear: (device: BluetoothDevice) => void): Promise<() => void> {
    this.counts.scans++;
    await this.initialize();
    const timer = setInterval(() => {
      // A device that is linked advertises no more.
      for (const { id, name, rssi = -60 } of this.devices.values()) {
        if (this.open.has(id)) continue;
        this.known.set(id, { id, name, rssi });
        hear({ id, name, rssi });
      }
    }, advertisedEvery);
    this.endScan = () => clearInterval(timer);
    return this.endScan;
  }

  protected async endLink(deviceId: string): Promise<void> {
    this.lose(deviceId);
  }

  protected async openLink(deviceId: string, lost: () => void): Promise<void> {
    this.counts.connections++;
    await this.initialize();
    await after(this.connectsIn);
    const device = this.devices.get(deviceId);
    if (!device) throw new BluetoothError('failed', 'The device is out of range');
    if (this.refusing.has(deviceId)) throw new BluetoothError('failed', 'The device refuses');
    if (this.open.size >= this.mostLinks) throw new BluetoothError('busy', 'The phone has no link left');
    this.open.set(deviceId, new OpenLink(device, lost));
  }

  /** Answered when the time has come and the link still stands. */
  private ask<T>(deviceId: string, answer: (device: SimulatedDevice, link: OpenLink) => T): Promise<T> {
    return inTurn(`${this.id} ${deviceId}`, async () => {
      const link = this.open.get(deviceId);
      if (!link) throw new BluetoothError('isDisconnected');
      await after(this.answersIn);
      if (this.open.get(deviceId) !== link) throw new BluetoothError('isDisconnected');
      return answer(link.device, link);
    });
  }
}

class OpenLink {
  readonly streams = new Set<() => void>();

  constructor(
    readonly device: SimulatedDevice,
    private readonly lost: () => void,
  ) {}

  end(): void {
    for (const stop of this.streams) stop();
    this.streams.clear();
    this.lost();
  }
}

function characteristicOf({ services }: SimulatedDevice, { service, characteristic }: Characteristic) {
  const held = entryOf(services, service);
  const found = held && entryOf(held, characteristic);
  if (!found) throw new BluetoothError('failed', 'The device does not have this');
  return found;
}

const entryOf = <T>(table: Readonly<Record<string, T>>, id: string): T | undefined =>
  Object.entries(table).find(([key]) => fullId(key) === fullId(id))?.[1];

/** A characteristic that sends by itself, whenever so many milliseconds have passed and there is something to say. */
export const sending =
  (milliseconds: number, next: () => Uint8Array | undefined): NonNullable<SimulatedCharacteristic['notify']> =>
  (send) => {
    const timer = setInterval(() => {
      const bytes = next();
      if (bytes) send(bytes);
    }, milliseconds);
    return () => clearInterval(timer);
  };
