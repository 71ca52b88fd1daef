import { after } from '../../platform/after';
import type { Bluetooth, BluetoothDevice } from '../../platform/bluetooth/bluetooth';
import { isFault } from '../../platform/bluetooth/links';
import { noBluetooth } from '../../platform/bluetooth/none';
import { bluetoothOff } from '../../platform/bluetooth/readiness';
import { phoneShell } from '../../platform/phone-shell';
import { scaleProfile, weightIn } from './scale-profile';

const scanFor = 5000;

/** As the scale says it, and in pounds. */
interface Weight {
  finalkilos: number;
  finallbs: number;
}

/**
 * Takes weights from a bathroom scale, each as it is measured, for as long as the scale is on and nobody stops it. Of several
 * in range the first one that tells a weight counts.
 */
export class YunmaiScale {
  /** Hears how far the reader is. */
  onNewStatus: ((status: string) => void) | undefined;

  /** Whether it has told a weight. */
  hasRead = false;

  private isStopped = false;
  private readonly found = new Set<string>();
  private readonly lost = new Set<string>();
  private endScan = () => {};

  constructor(private readonly bluetooth: Bluetooth = phoneShell.bluetooth ?? noBluetooth) {}

  findScale(reading: (weight: Weight) => void): void {
    this.search(reading).catch((error) => this.fail(error));
  }

  stop(): void {
    this.isStopped = true;
    this.endScan();
    this.letGo([...this.found]);
  }

  updateStatusMsg(status: string): void {
    if (!this.isStopped) this.onNewStatus?.(status);
  }

  /** For whoever looks into what a scale says. */
  buf2hex(buffer: ArrayBufferLike): { str: string; arr: string[] } {
    const arr = [...new Uint8Array(buffer)].map((byte) => byte.toString(16).padStart(2, '0'));
    return { str: arr.join(':'), arr };
  }

  private async search(reading: (weight: Weight) => void): Promise<void> {
    const isScale = ({ name }: BluetoothDevice) => name.includes(scaleProfile.name);
    this.endScan = await this.bluetooth.scan((device) => isScale(device) && this.link(device.id, reading));
    if (!this.isStopped) await after(scanFor);
    this.endScan();
    if (this.found.size === 0) this.updateStatusMsg('No scale found');
  }

  private link(id: string, reading: (weight: Weight) => void): void {
    if (this.isStopped || this.hasRead || this.found.has(id)) return;
    this.found.add(id);
    this.updateStatusMsg('Found scale');
    const fail = (error: unknown) => {
      this.lost.add(id);
      if (this.lost.size === this.found.size) this.fail(error);
    };
    const connected = () => {
      this.updateStatusMsg('Connected');
      this.bluetooth.notify(id, scaleProfile.weight, (bytes) => this.read(id, bytes, reading)).catch(fail);
    };
    this.bluetooth.connect(id, { connected, lost: fail });
  }

  /** Before somebody stands on it, and after that, a scale tells no weight or 0. */
  private read(id: string, bytes: Uint8Array, reading: (weight: Weight) => void): void {
    if (this.isStopped) return;
    const finalkilos = weightIn(bytes);
    if (finalkilos || !this.hasRead) this.updateStatusMsg('Reading...');
    if (!finalkilos) return;
    if (!this.hasRead) this.letGo([...this.found].filter((other) => other !== id));
    this.hasRead = true;
    this.endScan();
    reading({ finalkilos, finallbs: finalkilos * scaleProfile.poundsPerKilo });
  }

  private letGo(ids: readonly string[]): void {
    for (const id of ids) this.bluetooth.close(id).catch((error) => console.error(error));
  }

  /** A scale that has told its weight switches itself off: that is no failure. */
  private fail(error: unknown): void {
    if (this.hasRead) return;
    console.error(error);
    this.updateStatusMsg(isFault(error, 'initialize') ? bluetoothOff : 'Connection failed');
  }
}
