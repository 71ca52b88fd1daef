import { type SimulatedDevice, sending } from '../../platform/bluetooth/simulated-phone';
import { SimulatedWearer } from '../packets/simulated-wearer';
import { encodeFields } from '../packets/transmitter-bytes';
import type { FlatTransmitterPacketRecord } from '../packets/transmitter-data';
import { transmitterSchema } from '../packets/transmitter-schema';
import { transmitterProfile as profile } from './transmitter-profile';

/**
 * A transmitter that a simulated phone finds, worn by somebody who trains. It measures from the start on, each second, and
 * keeps what nobody has read.
 */
export class SimulatedTransmitter implements SimulatedDevice {
  readonly id: string;
  /** What nobody has read yet, the oldest first. */
  readonly kept: FlatTransmitterPacketRecord[] = [];
  /** All times at which it has measured. */
  readonly measured: number[] = [];
  /** The settings that phones have written, in their order. */
  readonly settings: Uint8Array[] = [];
  battery = 80;
  effort = 0.8;
  readonly services: SimulatedDevice['services'];

  private readonly wearer: SimulatedWearer;
  /** What its clock is off by. */
  private clockOff = 0;
  private readonly schema = transmitterSchema();
  private latest: FlatTransmitterPacketRecord | undefined;
  private showsMuscles = false;
  private readonly measuring: ReturnType<typeof setInterval>;

  constructor(
    readonly name: string,
    seed = 1,
  ) {
    this.id = `id-of-${name}`;
    this.wearer = new SimulatedWearer(name, seed);
    this.measuring = setInterval(() => this.measure(), 1000);
    const { service } = profile.data;
    this.services = {
      [service]: {
        [profile.data.characteristic]: { read: () => this.nextPacket() },
        [profile.settings.characteristic]: {
          read: () => this.settings.at(-1) ?? new Uint8Array(38),
          write: (bytes) => this.takeSettings(bytes),
        },
        [profile.control.characteristic]: {
          write: ([mode]) => {
            this.showsMuscles = mode === 5;
          },
        },
        [profile.muscles.characteristic]: {
          notify: sending(100, () => (this.showsMuscles ? this.muscles() : undefined)),
        },
      },
      [profile.battery.service]: { [profile.battery.characteristic]: { read: () => Uint8Array.of(this.battery) } },
      [profile.heartRate.service]: {
        [profile.heartRate.characteristic]: {
          notify: sending(1000, () => Uint8Array.of(0, this.latest?.heartRate ?? 70)),
        },
      },
    };
  }

  /** It is switched off and keeps what it has. */
  stop(): void {
    clearInterval(this.measuring);
  }

  private measure(): void {
    const from = new Date(Date.now() + this.clockOff);
    const readings = this.wearer.readings({ from, to: new Date(from.getTime() + 1000), effort: this.effort, jumps: 2 });
    this.latest = readings.at(-1);
    this.kept.push(...readings);
    this.measured.push(from.getTime());
  }

  private nextPacket(): Uint8Array {
    return encodeFields(this.kept.shift() ?? {}, this.schema);
  }

  private takeSettings(bytes: Uint8Array): void {
    this.settings.push(bytes);
    const view = new DataView(bytes.buffer);
    this.clockOff = view.getUint32(0, true) * 1000 + view.getUint16(4, true) - Date.now();
  }

  /** A little different each time, as muscles are. */
  private muscles(): Uint8Array {
    const { latest } = this;
    const jitter = 0.85 + 0.3 * Math.abs(Math.sin(Date.now() / 300));
    const words = [
      ...channels.map((channel) => Math.round((latest?.[`emgLoad${channel}`] ?? 0) * jitter)),
      ...channels.map((channel) => latest?.[`emgMeanFrequency${channel}`] ?? 0),
    ];
    return new Uint8Array(Int16Array.from(words).buffer);
  }
}

const channels = [1, 2, 3, 4, 5, 6] as const;
