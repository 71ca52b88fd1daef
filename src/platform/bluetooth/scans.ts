import type { BluetoothDevice } from './bluetooth';

type Hear = (device: BluetoothDevice) => void;

/** One scan of the phone for all who want to know which devices are around. It ends with the last of them. */
export class Scans {
  private readonly hearers = new Set<Hear>();
  private running: Promise<() => void> | undefined;

  constructor(private readonly start: (hear: Hear) => Promise<() => void>) {}

  hear = async (hear: Hear): Promise<() => void> => {
    const own: Hear = (device) => hear(device);
    this.hearers.add(own);
    try {
      await this.begin();
    } catch (error) {
      this.hearers.delete(own);
      throw error;
    }
    return () => {
      if (!this.hearers.delete(own) || this.hearers.size > 0) return;
      const ending = this.running;
      this.running = undefined;
      ending?.then((stop) => stop()).catch(() => {});
    };
  };

  /** Bluetooth went off, which has ended the scan, or is on again: then there is another one for all who still want to know. */
  switched(isOn: boolean): void {
    if (!isOn) this.running = undefined;
    else if (this.hearers.size > 0) this.begin().catch(() => {});
  }

  private begin(): Promise<() => void> {
    if (this.running) return this.running;
    const running = this.start((device) => {
      for (const tell of [...this.hearers]) tell(device);
    });
    this.running = running;
    running.catch(() => {
      if (this.running === running) this.running = undefined;
    });
    return running;
  }
}
