import { observable, runInAction } from 'mobx';
import { after } from '../../platform/after';
import type { BluetoothDevice, BluetoothError } from '../../platform/bluetooth/bluetooth';
import { noBluetooth } from '../../platform/bluetooth/none';
import { phoneShell } from '../../platform/phone-shell';
import { gatewayServer } from './gateway-server.client';
import { packetQueue } from './packet-queue.client';
import { packetSchema } from './packet-schema.client';
import { packetUpload } from './packet-upload.client';
import { type GatewayTools, type LastRead, mostWaiting, TransmitterBleApi } from './transmitter-driver.client';
import { transmitterProfile } from './transmitter-profile';
import { nextTurns, type Turn } from './turns';

type LocalDevice = BluetoothDevice & { lastSeenAt: Date; api: TransmitterBleApi };

/** A transmitter near this phone, with its driver. */
export interface LocalDeviceEntryRecord {
  device: LocalDevice;
  lastSeenAt: Date;
}

/** The transmitters that the phone has found, each once. Observable. */
export const localBLEDeviceList = observable.box<readonly LocalDeviceEntryRecord[]>([], { deep: false });

/** Of all transmitters that the phone has found since the app started, by name, also where they are gone. */
const drivers = new Map<string, TransmitterBleApi>();

/** What this phone has read last of a transmitter, which the server may not know yet. */
export const lastReadOf = (transmitterId: string): LastRead | undefined => drivers.get(transmitterId);

/** While fewer packets than this wait for the server, transmitters are read again. */
const fewWaiting = 50;

/** Milliseconds. */
const scanFor = 5000;
const betweenScans = 15_000;
const afterFailure = 2000;
const turnsEvery = 250;
/** A link costs the phone more than what it reads in a few seconds. */
const betweenTurns = 10_000;
const lookAnewEvery = 60_000;

const usualTools = (): GatewayTools => ({
  bluetooth: phoneShell.bluetooth ?? noBluetooth,
  queue: packetQueue,
  schema: packetSchema,
  server: gatewayServer,
  upload: packetUpload,
});

interface DeviceTurn extends Turn {
  device: LocalDevice;
  /** How often the phone had no link left for it since its last turn. */
  refusals: number;
  /** No other club's player wears it. Unknown until the server has said so. */
  isOurs?: boolean;
}

/** After so many there may be another reason, and others wait. */
const mostRefusals = 3;

/**
 * Makes the phone a gateway for the transmitters around it: finds them, has a driver read each, and has the packets sent.
 * A phone that holds fewer links reads them in turns.
 */
export class LocalBleDevices {
  readonly scanPrefix: string;
  readonly processQueueIntervalMS = 2000;
  /** So many packets wait for the server that no transmitter is read. */
  dataStoppedTooManyPackets = false;
  onNewDevice: ((device: LocalDevice) => void) | undefined;

  /** By name, as the list. */
  private readonly turns = new Map<string, DeviceTurn>();
  /** As far as is known. The phone tells when it refuses one more. */
  private mostLinks = Number.POSITIVE_INFINITY;
  /** Ends what `autoSyncDevices` has begun. */
  private endWork: (() => void) | undefined;
  private endScan: (() => void) | undefined;
  private isAsking = false;
  private queueTimer: ReturnType<typeof setInterval> | undefined;

  constructor(
    { prefix = 'Brovik' }: { prefix?: string } = {},
    private readonly tools: GatewayTools = usualTools(),
  ) {
    this.scanPrefix = prefix;
  }

  autoSyncDevices(): void {
    if (this.endWork) return;
    this.startProcessLocalQueue();
    const timers = [setInterval(() => this.takeTurns(), turnsEvery), setInterval(() => this.lookAnew(), lookAnewEvery)];
    this.endWork = () => timers.forEach(clearInterval);
    void this.loadConnectedDevices();
    void this.keepScanning(this.endWork);
  }

  stopAutoSync(): void {
    this.stopProcessQueue();
    this.endWork?.();
    this.endWork = undefined;
    this.endScan?.();
    for (const { device } of this.turns.values()) void device.api.disconnectFromDevice();
    // The next time the phone may be elsewhere, and would look for all of these first.
    this.turns.clear();
    this.showList();
  }

  /** Lists all transmitters in range. */
  async scanForAllDevices(): Promise<void> {
    this.endScan?.();
    const end = await this.tools.bluetooth.scan((device) => this.take(device));
    this.endScan = end;
    await after(scanFor);
    end();
  }

  /** A transmitter that the phone is linked to already doesn't advertise. */
  async loadConnectedDevices(): Promise<void> {
    const { bluetooth } = this.tools;
    try {
      const linked = await bluetooth.connectedDevices(transmitterProfile.heartRate.service);
      for (const device of linked) this.take(device);
    } catch (error) {
      console.error(error);
      for (const { id } of await bluetooth.knownDevices()) await bluetooth.disconnect(id).catch(() => {});
    }
  }

  addItemToDeviceList(found: BluetoothDevice): void {
    if (this.turns.has(found.name)) return;
    // It has told its new name.
    const renamed = [...this.turns.values()].find(({ device }) => device.id === found.id);
    if (renamed) this.removeItemFromDeviceList(renamed.device);
    const lastSeenAt = new Date();
    const api = new TransmitterBleApi({ device: found, before: drivers.get(found.name) }, this.tools);
    drivers.set(found.name, api);
    const device = { ...found, lastSeenAt, api };
    const turn: DeviceTurn = { device, state: 'waiting', since: Date.now(), isDone: false, refusals: 0 };
    api.onDeviceConnect = () => Object.assign(turn, { state: 'linked', since: Date.now(), refusals: 0 });
    api.onDeviceDisconnect = (_, error) => this.lost(turn, error);
    this.turns.set(found.name, turn);
    this.onNewDevice?.(device);
  }

  removeItemFromDeviceList({ name }: BluetoothDevice): void {
    const turn = this.turns.get(name);
    if (!turn) return;
    this.turns.delete(name);
    void turn.device.api.disconnectFromDevice();
    this.showList();
  }

  startSyncOnAllDevices(): void {
    for (const { device } of this.turns.values()) device.api.syncData();
  }

  stopSyncOnAllDevices(): void {
    for (const { device } of this.turns.values()) device.api.stopUploadDataPackets();
  }

  startProcessLocalQueue(): void {
    this.queueTimer ??= setInterval(() => this.processQueue(), this.processQueueIntervalMS);
  }

  /** What waits goes to the server all the same. */
  stopProcessQueue(): void {
    clearInterval(this.queueTimer);
    this.queueTimer = undefined;
  }

  processQueue(): void {
    if (this.tools.queue.length > mostWaiting && !this.dataStoppedTooManyPackets) {
      this.dataStoppedTooManyPackets = true;
      this.stopSyncOnAllDevices();
    }
    this.goOnWithFewWaiting();
  }

  private goOnWithFewWaiting(): void {
    if (!this.dataStoppedTooManyPackets || this.tools.queue.length >= fewWaiting) return;
    this.dataStoppedTooManyPackets = false;
    this.startSyncOnAllDevices();
  }

  private async keepScanning(work: () => void): Promise<void> {
    while (this.endWork === work) {
      const pause = await this.scanForAllDevices().then(
        () => betweenScans,
        (error) => {
          console.error(error);
          return afterFailure;
        },
      );
      await after(pause);
    }
  }

  /** A late result of a scan changes nothing any more. */
  private take(device: BluetoothDevice): void {
    if (this.endWork && device.name.includes(this.scanPrefix)) this.addItemToDeviceList(device);
  }

  private takeTurns(): void {
    this.goOnWithFewWaiting();
    if (this.dataStoppedTooManyPackets) return;
    // What can't be understood needn't be read.
    if (!this.tools.schema.fields) return void this.tools.schema.renew();
    const turns = [...this.turns.values()].filter(({ isOurs }) => isOurs);
    if (turns.length < this.turns.size) void this.askWhoseTheyAre();
    for (const turn of turns) turn.isDone = turn.device.api.zeroCounter > 0;
    const { link, release } = nextTurns(turns, this.mostLinks, Date.now());
    for (const turn of release) this.release(turn);
    for (const turn of link) {
      turn.state = 'linking';
      turn.device.api.connectToDevice();
    }
  }

  /** Other apps may have let go of their links, and transmitters may have changed hands. */
  private lookAnew(): void {
    this.mostLinks = Number.POSITIVE_INFINITY;
    void this.askWhoseTheyAre([...this.turns.values()]);
  }

  private async askWhoseTheyAre(turns = [...this.turns.values()].filter(({ isOurs }) => isOurs === undefined)) {
    if (this.isAsking || turns.length === 0) return;
    this.isAsking = true;
    const transmitterIds = turns.map(({ device }) => device.name);
    const foreign = await this.tools.server.getForeignTransmitters({ transmitterIds }).catch(() => undefined);
    this.isAsking = false;
    if (!foreign) return;
    for (const turn of turns) {
      turn.isOurs = !foreign.includes(turn.device.name);
      if (!turn.isOurs && turn.state !== 'waiting') this.release(turn);
    }
    this.showList();
  }

  private release(turn: DeviceTurn): void {
    Object.assign(turn, { state: 'waiting', since: Date.now() + betweenTurns });
    void turn.device.api.disconnectFromDevice();
  }

  /** A link that was lost is tried again. Where there is none, the next scan tells whether the transmitter is still here. */
  private lost(turn: DeviceTurn, error?: BluetoothError): void {
    const wasLinked = turn.state === 'linked';
    turn.state = 'waiting';
    if (wasLinked) turn.since = Date.now() + afterFailure;
    else if (error?.name !== 'busy' || ++turn.refusals >= mostRefusals) this.removeItemFromDeviceList(turn.device);
    else this.mostLinks = Math.max(1, [...this.turns.values()].filter(({ state }) => state !== 'waiting').length);
  }

  private showList(): void {
    const ours = [...this.turns.values()].filter(({ isOurs }) => isOurs);
    const list = ours.map(({ device }) => ({ device, lastSeenAt: device.lastSeenAt }));
    runInAction(() => localBLEDeviceList.set(list));
  }
}

/** Milliseconds for which a transmitter counts as linked after its turn. */
const servedFor = 30_000;

/** Whether the phone reads this transmitter, now or in turns with others. */
export const isServed = ({ device: { api } }: LocalDeviceEntryRecord): boolean =>
  api.isConnected || Date.now() - (api.lastLocallyReadAt?.getTime() ?? 0) < servedFor;

let bleController: LocalBleDevices | undefined;

/** Makes this phone a gateway until the returned function is called. A browser is none. */
export function collectPackets(): () => void {
  if (!phoneShell.bluetooth) return () => {};
  bleController ??= new LocalBleDevices();
  const controller = bleController;
  controller.autoSyncDevices();
  return () => controller.stopAutoSync();
}
