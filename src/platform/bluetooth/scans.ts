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
    this.running ??= this.start((device) => {
      for (const tell of [...this.hearers]) tell(device);
    });
    const { running } = this;
    try {
      await running;
    } catch (error) {
      this.hearers.delete(own);
      if (this.running === running) this.running = undefined;
      throw error;
    }
    return () => {
      if (!this.hearers.delete(own) || this.hearers.size > 0) return;
      const ending = this.running;
      this.running = undefined;
      ending?.then((stop) => stop()).catch(() => {});
    };
  };

  /** The phone has ended it by itself. Whoever asks next begins another one, for all who still want to know. */
  forget(): void {
    this.running = undefined;
  }
}
