import type { BluetoothDevice, Characteristic } from '../../platform/bluetooth/bluetooth';
import { deviceStorage } from '../../platform/device.client';
import { logserver } from '../messages/support.client';
import { gatewayStream } from '../sensors/gateway-stream.client';
import type { ModuleReadingRecord } from '../sensors/sensors';
import { type Ble, ble } from './ble.client';
import { laterGarment, type ModuleKind, readingOf } from './module-profile';
import { SummedTrace } from './summed-trace.client';
import { transmitterProfile } from './transmitter-profile';

/** Where the device keeps which module it found last. */
const lastFound = { top: 'lastTopModule', bottom: 'lastBottomModule' } as const;

/** Milliseconds before the next try to link. */
const pause = 2000;

interface Wanted {
  address?: string | undefined;
  moduleType: ModuleKind;
  /** What the module calls itself. */
  name: string;
}

/**
 * Reads one module of a garment over Bluetooth, and passes on what it says as if a gateway had sent it. It finds the module
 * by its name, and the next time by its address.
 */
export class PlayerModule {
  address: string | undefined;
  readonly name: string;
  readonly moduleType: ModuleKind;
  readonly servicesAndChars: readonly Characteristic[];
  /** As the scan told of it. */
  device: BluetoothDevice | undefined;
  /** Those that have said something. */
  activeSubscriptions: Characteristic[] = [];
  onDataCallback: ((reading: ModuleReadingRecord) => void) | undefined;

  private readonly streaming = new SummedTrace('get data streaming');
  private nextTry: ReturnType<typeof setTimeout> | undefined;
  private isConnecting = false;
  private isLinked = false;

  constructor(
    { address, moduleType, name }: Wanted,
    private readonly bluetooth: Ble = ble,
  ) {
    this.name = name;
    this.moduleType = moduleType;
    this.servicesAndChars = laterGarment[moduleType];
    this.address = address ?? deviceStorage.getItem(lastFound[moduleType]) ?? undefined;
    trace('playerModule initialize', { address: this.address, moduleType, name });
  }

  async findAndConnect(): Promise<void> {
    if (!this.address) {
      trace('No address specified');
      return this.scanForDevice();
    }
    if (await this.bluetooth.isConnected(this.address)) {
      trace('ready to sub');
      return this.getData();
    }
    trace('findAndConnect - Device is not connected');
    this.scanForDevice();
  }

  /** However often it is called, the reader hears of each device once. */
  scanForDevice(): void {
    const { onNewDevice } = this.bluetooth;
    if (!onNewDevice.includes(this.take)) onNewDevice.push(this.take);
    this.bluetooth.scan();
  }

  async connect(): Promise<void> {
    const { address } = this;
    if (!address || this.isConnecting) return;
    trace('connect called', address);
    this.isConnecting = true;
    try {
      await this.bluetooth.connect(address, () => {
        this.isLinked = false;
      });
      this.isLinked = true;
      this.getData();
    } catch (error) {
      trace('connect issue caught?', String(error));
      clearTimeout(this.nextTry);
      this.nextTry = setTimeout(() => void this.findAndConnect(), pause);
    } finally {
      this.isConnecting = false;
    }
  }

  disconnect(): void {
    trace('disconnect called');
    clearTimeout(this.nextTry);
    // Of a link that is given up nobody hears any more.
    this.isConnecting = false;
    this.isLinked = false;
    this.bluetooth.onNewDevice = this.bluetooth.onNewDevice.filter((hear) => hear !== this.take);
    this.stopData(() => {
      trace('all notification stopped, disconnect now');
      if (this.address) void this.bluetooth.disconnect(this.address);
    });
  }

  getData(): void {
    const { address } = this;
    if (!address) return;
    trace('getData called');
    for (const at of this.servicesAndChars) {
      trace('subscribe to char ', at);
      this.bluetooth.subscribe(address, at, (bytes) => this.hear(address, at, bytes));
    }
  }

  /** `completed` is called when the last of them is silent. */
  stopData(completed?: () => void): void {
    trace('stopData was called');
    const { address, activeSubscriptions } = this;
    if (!address || activeSubscriptions.length === 0) return completed?.();
    for (const at of activeSubscriptions) {
      const drop = () => {
        this.activeSubscriptions = this.activeSubscriptions.filter((active) => active !== at);
        if (this.activeSubscriptions.length === 0) completed?.();
      };
      this.bluetooth.unsubscribe(address, at).then(drop, drop);
    }
  }

  updateActiveSubscriptions(at: Characteristic): void {
    if (!this.activeSubscriptions.includes(at)) this.activeSubscriptions = [...this.activeSubscriptions, at];
  }

  /** Another garment in range may have a module of the same name. What both say together is nobody's. */
  private readonly take = (device: BluetoothDevice): void => {
    if (device.name !== this.name || this.isConnecting || this.isLinked) return;
    trace('found my device!', device);
    this.device = device;
    this.address = device.id;
    deviceStorage.setItem(lastFound[this.moduleType], device.id);
    void this.connect();
  };

  private hear(address: string, at: Characteristic, bytes: Uint8Array): void {
    this.streaming.add({ param: { bytes: [...bytes], ...at } });
    if (at === transmitterProfile.jump) trace('got jump data');
    this.updateActiveSubscriptions(at);
    const reading = readingOf(at, bytes);
    const packetCounter = reading.sensorData?.at(-1);
    const record = { ...reading, packetCounter, deviceId: address, deviceName: 'Brovik Top' };
    gatewayStream.sendLocalData(record);
    this.onDataCallback?.(record);
  }
}

const trace = (status: string, param?: unknown) => logserver({ status, param });
