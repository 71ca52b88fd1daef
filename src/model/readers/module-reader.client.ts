import { makeObservable, observableRef, runInAction } from 'mobx';
import { after } from '../../platform/after';
import { newId } from '../../platform/ids';
import type { Selector } from '../../platform/store/documents';
import { RawData } from '../sensors/recordings.client';
import { type BluetoothCore, bluetoothCore } from './bluetooth-core.client';
import { polledModule } from './module-profile';
import { BluetoothDeviceCache, type ScannedModule } from './scanned-modules.client';

type Reading = Awaited<ReturnType<BluetoothCore['read']>>;
type Half = keyof typeof polledModule;

/** Milliseconds: between the two readings that belong together, between two steps of the recorder, and after a failure. */
const apart = 50;
const recordEvery = 80;
const pause = 1000;

/** Modules that were built before all others advertise so. */
const firstNames = ['AA1 HR Monitor', 'OSPREY monitor'];

/**
 * The reader of the older sensor modules, which say something only when they are read. The latest readings are observable,
 * and the server keeps each.
 */
export class BrovikModule {
  address: string | undefined;
  latestDataA: Reading | undefined;
  latestDataB: Reading | undefined;
  readonly rawData = new RawData();

  private readonly running = new Map<string, symbol>();

  constructor(
    { address }: { address?: string } = {},
    readonly bleCore: BluetoothCore = bluetoothCore,
  ) {
    this.address = address;
    makeObservable(this, { latestDataA: observableRef, latestDataB: observableRef });
  }

  /** Looks for modules; the returned function gives those that were found, and is observable. */
  listAvailableModules = (): (() => readonly ScannedModule[]) => this.bleCore.devicesInRange({ filter: {} });

  getDevices = ({ query = { name: { $in: firstNames } } }: { query?: Selector<ScannedModule> } = {}) =>
    BluetoothDeviceCache.find(query);

  getDevice = ({ deviceId }: { deviceId: string }): ScannedModule | undefined => BluetoothDeviceCache.get(deviceId);

  async isConnected({ address = this.address ?? '' }: { address?: string } = {}): Promise<boolean> {
    return (await this.bleCore.isConnected({ address })).isConnected === true;
  }

  connectToModule({ address }: { address: string }) {
    this.address = address;
    return this.bleCore.ensureConnection({ address });
  }

  verifyServices(): void {
    this.bleCore.discover({ address: this.address ?? '' }).then(
      (services) => console.info('Services of the module', services),
      (error) => console.error(error),
    );
  }

  /** Both characteristics, until it is stopped. */
  startReadData({ interval = 100 }: { interval?: number } = {}): void {
    this.start('both', interval, () => this.readData());
  }

  stopReadData = (): void => this.stop('both');

  /** What belongs together bears the same id. */
  async readData(): Promise<void> {
    const pair = newId();
    await Promise.all([this.readDataA(pair), after(apart).then(() => this.readDataB(pair))]);
  }

  readDataA = (pair?: string): Promise<void> => this.read('a', pair);
  readDataB = (pair?: string): Promise<void> => this.read('b', pair);

  startReadDataA = ({ interval = 0 } = {}): void => this.start('a', interval, () => this.readDataA());
  startReadDataB = ({ interval = 0 } = {}): void => this.start('b', interval, () => this.readDataB());
  stopReadDataA = (): void => this.stop('a');
  stopReadDataB = (): void => this.stop('b');

  /** The words of the latest reading of each. Observable. */
  sensorDataA = (): readonly number[] => this.latestDataA?.sensorData ?? [];
  sensorDataB = (): readonly number[] => this.latestDataB?.sensorData ?? [];

  recordData = (reading: unknown): void => {
    this.rawData.send({ data: reading, ts: new Date() }).catch((error) => console.error(error));
  };

  /** Reads as often as a module can say something new. */
  startRecordData = (): void => this.start('recorder', recordEvery, () => this.readData());
  stopRecordData = (): void => this.stop('recorder');

  async recordDataFor({ seconds }: { seconds: number }): Promise<void> {
    this.startRecordData();
    await after(1000 * seconds);
    this.stopRecordData();
  }

  private async read(half: Half, pair: string | undefined): Promise<void> {
    const read = await this.bleCore.read({ address: this.address ?? '', ...polledModule[half] });
    const reading = { ...read, ...(pair && { gpId: pair }) };
    runInAction(() => {
      if (half === 'a') this.latestDataA = reading;
      else this.latestDataB = reading;
    });
    // The words say all that the bytes do.
    const { value: _bytes, ...source } = read.s;
    this.recordData({ ...source, sensorData: read.sensorData, ...(pair && { gpId: pair }) });
  }

  /** The next time comes when the last one is over. After a failure it waits. */
  private start(name: string, interval: number, work: () => Promise<void>): void {
    const running = Symbol(name);
    this.running.set(name, running);
    void (async () => {
      while (this.running.get(name) === running) await Promise.all([work().catch(() => after(pause)), after(interval)]);
    })();
  }

  private stop(name: string): void {
    this.running.delete(name);
  }
}

export const brovikModule = new BrovikModule();

// For looking into it from the browser's console.
Object.assign(globalThis, { brovikModule });
