import { after } from '../../platform/after';
import type { Bluetooth, BluetoothDevice } from '../../platform/bluetooth/bluetooth';
import { noBluetooth } from '../../platform/bluetooth/none';
import { phoneShell } from '../../platform/phone-shell';
import { scaleProfile, weightIn } from './scale-profile';

const scanFor = 5000;

/** As the scale says it, and in pounds. */
interface Weight {
  finalkilos: number;
  finallbs: number;
}

/** Takes weights from one bathroom scale, each as it is measured, for as long as the scale is on and nobody stops it. */
export class YunmaiScale {
  /** Hears how far the reader is. */
  onNewStatus: ((status: string) => void) | undefined;

  /** Whether it has told a weight. */
  hasRead = false;

  private isStopped = false;
  private linkedTo: string | undefined;

  constructor(private readonly bluetooth: Bluetooth = phoneShell.bluetooth ?? noBluetooth) {}

  findScale(reading: (weight: Weight) => void): void {
    this.search(reading).catch((error) => this.fail(error));
  }

  stop(): void {
    this.isStopped = true;
    if (this.linkedTo) this.bluetooth.close(this.linkedTo).catch((error) => console.error(error));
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
    const scale = await this.nearest();
    if (this.isStopped) return;
    if (!scale) return this.updateStatusMsg('No scale found');
    this.updateStatusMsg('Found scale');
    this.linkedTo = scale.id;
    const connected = () => {
      this.updateStatusMsg('Connected');
      const listening = this.bluetooth.notify(scale.id, scaleProfile.weight, (bytes) => this.read(bytes, reading));
      listening.catch((error) => this.fail(error));
    };
    this.bluetooth.connect(scale.id, { connected, lost: (error) => this.fail(error) });
  }

  /** The first one that is heard. */
  private async nearest(): Promise<BluetoothDevice | undefined> {
    let take = (_scale: BluetoothDevice) => {};
    const heard = new Promise<BluetoothDevice>((resolve) => {
      take = resolve;
    });
    const end = await this.bluetooth.scan((device) => device.name.includes(scaleProfile.name) && take(device));
    const scale = await Promise.race([heard, after(scanFor)]);
    end();
    return scale ?? undefined;
  }

  private read(bytes: Uint8Array, reading: (weight: Weight) => void): void {
    if (this.isStopped) return;
    this.updateStatusMsg('Reading...');
    const finalkilos = weightIn(bytes);
    if (finalkilos === undefined) return;
    this.hasRead = true;
    reading({ finalkilos, finallbs: finalkilos * scaleProfile.poundsPerKilo });
  }

  /** A scale that has told its weight switches itself off: that is no failure. */
  private fail(error: unknown): void {
    if (this.hasRead) return;
    console.error(error);
    this.updateStatusMsg('Connection failed');
  }
}
