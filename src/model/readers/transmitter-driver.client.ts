import { after } from '../../platform/after';
import type { Bluetooth, BluetoothDevice, BluetoothError } from '../../platform/bluetooth/bluetooth';
import { isFault } from '../../platform/bluetooth/links';
import { newId } from '../../platform/ids';
import { sum } from '../../platform/statistics';
import { decodeFields } from '../packets/transmitter-bytes';
import { type FlatTransmitterPacketRecord, TransmitterData } from '../packets/transmitter-data';
import type { PacketSchemaFieldRecord } from '../packets/transmitter-schema';
import type { GatewayServer } from './gateway-server.client';
import type { PacketQueue } from './packet-queue.client';
import type { PacketSchema } from './packet-schema.client';
import type { PacketUpload } from './packet-upload.client';
import { SummedTrace } from './summed-trace.client';
import { transmitterProfile } from './transmitter-profile';
import { settingsPacket } from './transmitter-settings';

/** While more packets than this wait for the server, transmitters keep what they have. */
export const mostWaiting = 200;

/** Empty reads after which a transmitter may have lost its clock. */
const mostZeros = 80;
/** Packets without load figures say little: one of so many is stored. */
const mostUnqueued = 90;

/** Milliseconds. */
const longestSilence = 5000;
const untilSettings = 500;
const betweenEmptyReads = 50;
const prioritizeEvery = 1000;
const batteryEvery = 15_000;

const gatewayName = 'Personal Device (App)';
const transmitterData = new TransmitterData();

const readTrace = new SummedTrace('readpacket');
const queuedTrace = new SummedTrace('adding packet to localStorage');

/** What all drivers of a phone share. */
export interface GatewayTools {
  bluetooth: Bluetooth;
  queue: PacketQueue;
  schema: PacketSchema;
  server: GatewayServer;
  upload: PacketUpload;
}

/** What a transmitter has said last. */
export interface LastRead {
  /** When that was measured. */
  lastPacketDate: Date | undefined;
  batteryLevel: number | undefined;
}

type Task = 'watchdog' | 'settling' | 'reading' | 'priority' | 'battery';

/**
 * Reads one transmitter: sets its clock after each new link, takes one packet after the other, keeps each for the server and
 * shows it to whoever watches. It ends the link when the transmitter has said nothing for five seconds.
 */
export class TransmitterBleApi implements LastRead {
  readonly device: BluetoothDevice;
  isConnected = false;
  /** When it last had something to say. */
  lastLocallyReadAt: Date | undefined;
  lastPacketDate: Date | undefined;
  batteryLevel: number | undefined;
  currentSchema: readonly PacketSchemaFieldRecord[] = [];
  /** Empty reads since the last packet. */
  zeroCounter = 0;
  /** Packets since the last one that was queued. */
  packetCounter = 0;
  syncDataOnConnection = true;
  onDeviceConnect: ((device: BluetoothDevice) => void) | undefined;
  /** With the reason, if it is known. */
  onDeviceDisconnect: ((device: BluetoothDevice, error?: BluetoothError) => void) | undefined;

  /** What runs, and how it is ended. */
  private readonly running: Partial<Record<Task, () => void>> = {};

  constructor(
    { device, before }: { device: BluetoothDevice; before?: LastRead | undefined },
    private readonly tools: GatewayTools,
  ) {
    this.device = device;
    this.lastPacketDate = before?.lastPacketDate;
    this.batteryLevel = before?.batteryLevel;
  }

  get deviceId(): string {
    return this.device.id;
  }

  connectToDevice(): void {
    this.tools.bluetooth.connect(this.deviceId, {
      connected: () => void this._onDeviceConnection(),
      lost: (error) => this._onDeviceDisconnect(error),
    });
  }

  async disconnectFromDevice(): Promise<void> {
    this.end('battery', 'watchdog', 'settling', 'reading', 'priority');
    this.isConnected = false;
    await this.tools.bluetooth.disconnect(this.deviceId).catch((error) => {
      if (!isFault(error, 'isDisconnected')) console.error(error);
    });
  }

  async _onDeviceConnection(): Promise<void> {
    this.isConnected = true;
    this.zeroCounter = 0;
    try {
      await this.tools.bluetooth.discover(this.deviceId);
      await this.prioritize();
    } catch (error) {
      console.error(error);
      // Nothing can be read over this link. The next one may be better.
      return this.giveUp();
    }
    if (!this.isConnected) return;
    if (this.syncDataOnConnection) this.syncData();
    this.onDeviceConnect?.(this.device);
    this.startMonitorBatteryLevel();
  }

  _onDeviceDisconnect(error?: BluetoothError): void {
    this.end('battery', 'watchdog', 'settling', 'reading', 'priority');
    this.isConnected = false;
    this.onDeviceDisconnect?.(this.device, error);
  }

  /** Called again it changes nothing. */
  syncData(): void {
    if (!this.isConnected) return;
    this.begin('watchdog', () => every(longestSilence, () => this.endWhenSilent()));
    if (this.running.reading) return;
    this.begin('settling', () => {
      const timer = setTimeout(() => void this.settle(), untilSettings);
      return () => clearTimeout(timer);
    });
  }

  stopSyncData(): void {
    this.end('watchdog');
  }

  uploadDataPackets(): void {
    this.begin('priority', () => every(prioritizeEvery, () => void this.prioritize()));
    this.begin('reading', () => {
      let isOver = false;
      void (async () => {
        while (!isOver) {
          const pause = after(betweenEmptyReads);
          if (!(await this.readDataPacket())) await pause;
        }
      })();
      return () => {
        isOver = true;
      };
    });
  }

  stopUploadDataPackets(): void {
    this.end('watchdog', 'settling', 'reading', 'priority');
  }

  async readSettingsPacket(): Promise<Uint8Array> {
    const settings = await this.tools.bluetooth.read(this.deviceId, transmitterProfile.settings);
    await this.sendSettingsPacket();
    return settings;
  }

  async sendSettingsPacket(): Promise<void> {
    const { bluetooth } = this.tools;
    await bluetooth
      .write(this.deviceId, transmitterProfile.settings, settingsPacket(new Date()))
      .catch((error) => console.error(error));
  }

  /** Returns whether there was a packet. */
  async readDataPacket(): Promise<boolean> {
    const { bluetooth, queue } = this.tools;
    if (!this.isConnected || queue.length > mostWaiting) return false;
    try {
      return this.readAndSendPacket(await bluetooth.read(this.deviceId, transmitterProfile.data));
    } catch (error) {
      if (this.isConnected) console.error(error);
      return false;
    }
  }

  /** The transmitter has forgotten what it has said: whatever happened meanwhile, the packet is kept. */
  readAndSendPacket(bytes: Uint8Array): boolean {
    const packetValue = sum([...bytes]);
    const { queue, upload, server } = this.tools;
    readTrace.add({ numbefOfflinePackets: queue.length, packetValue });
    if (packetValue === 0) {
      if (bytes.length > 0) this.countZeros();
      return false;
    }
    this.lastLocallyReadAt = new Date();
    this.zeroCounter = 0;

    const storagePacket = transmitterData.formatPacketFromFlatSchema({
      gatewayName,
      transmitterId: this.device.name,
      clientId: newId(),
      batteryLife: this.batteryLevel,
      ...decodeFields(bytes, this.currentSchema),
    } as FlatTransmitterPacketRecord);
    this.lastPacketDate = storagePacket.dateStamp;
    this.packetCounter++;
    if (storagePacket.load.traditionalPlayerLoad >= 0 || this.packetCounter > mostUnqueued) {
      this.packetCounter = 0;
      queue.add(storagePacket);
      queuedTrace.add({
        dataFrom: storagePacket.dateStamp,
        numbefOfflinePackets: queue.length,
        counterForDevice: queue.countOf(this.device.name),
      });
      upload.added();
    }
    server.tapPacketStream({ gatewayName, data: { storagePacket } });
    return true;
  }

  startMonitorBatteryLevel(): void {
    this.begin('battery', () => {
      void this.readBatteryLevel();
      return every(batteryEvery, () => void this.readBatteryLevel());
    });
  }

  stopMonitorBatteryLevel(): void {
    this.end('battery');
  }

  async readBatteryLevel(): Promise<void> {
    if (!this.isConnected) return;
    try {
      [this.batteryLevel] = await this.tools.bluetooth.read(this.deviceId, transmitterProfile.battery);
    } catch (error) {
      if (this.isConnected) console.error(error);
    }
  }

  /** What a new link needs before packets are read. Without it the watchdog ends the link, and the next one tries again. */
  private async settle(): Promise<void> {
    const { settling } = this.running;
    try {
      await this.readSettingsPacket();
      await this.tools.schema.renew();
    } catch (error) {
      console.error(error);
    }
    // The link was lost or left alone meanwhile.
    if (!settling || this.running.settling !== settling) return;
    this.end('settling');
    const { fields } = this.tools.schema;
    if (!fields) return;
    this.currentSchema = fields;
    this.uploadDataPackets();
  }

  private countZeros(): void {
    if (++this.zeroCounter <= mostZeros) return;
    this.zeroCounter = 0;
    void this.sendSettingsPacket();
  }

  private endWhenSilent(): void {
    const { lastLocallyReadAt } = this;
    if (lastLocallyReadAt && Date.now() - lastLocallyReadAt.getTime() <= longestSilence) return;
    void this.giveUp();
  }

  private async giveUp(): Promise<void> {
    // The link was lost meanwhile, and that was told.
    if (!this.isConnected) return;
    await this.disconnectFromDevice();
    this.onDeviceDisconnect?.(this.device);
  }

  private prioritize(): Promise<void> {
    return this.tools.bluetooth.prioritize(this.deviceId).catch((error) => {
      if (this.isConnected) console.error(error);
    });
  }

  private begin(task: Task, start: () => () => void): void {
    this.running[task] ??= start();
  }

  private end(...tasks: readonly Task[]): void {
    for (const task of tasks) {
      this.running[task]?.();
      delete this.running[task];
    }
  }
}

function every(milliseconds: number, work: () => void): () => void {
  const timer = setInterval(work, milliseconds);
  return () => clearInterval(timer);
}
