import { wordsOf } from '../packets/transmitter-bytes';
import type { EmgChannelsRecord } from '../sensors/sensors';

/** What a transmitter offers over Bluetooth, and how to read what it sends by itself. Its name is its transmitter id. */

const own = '00001400-0001-0000-0000-000000000000';

export const transmitterProfile = {
  /** Summary packets, one a read. Zeros alone mean that there is none. */
  data: { service: own, characteristic: '00001403-0001-0000-0000-000000000000' },
  settings: { service: own, characteristic: '00001406-0001-0000-0000-000000000000' },
  /** Sends when `showMuscles` was written to `control`. */
  muscles: { service: own, characteristic: '00001402-0001-0000-0000-000000000000' },
  control: { service: own, characteristic: '00001444-0001-0000-0000-000000000000' },
  jump: { service: own, characteristic: '00001401-0001-0000-0000-000000000000' },
  battery: { service: '180F', characteristic: '2A19' },
  /** Chest straps have it too. */
  heartRate: { service: '180D', characteristic: '2A37' },
} as const;

export const showMuscles = Uint8Array.of(5);

/** In the order in which a transmitter sends them. */
const emgChannels = [
  'quad_right',
  'quad_left',
  'ham_right',
  'ham_left',
  'glute_right',
  'glute_left',
  'quad_frequency_right',
  'quad_frequency_left',
  'hamstring_frequency_right',
  'hamstring_frequency_left',
  'glute_frequency_right',
  'glute_frequency_left',
] as const satisfies readonly (keyof EmgChannelsRecord)[];

/** From a notification of `muscles`; `undefined` if it is too short. */
export function musclesIn(bytes: Uint8Array): EmgChannelsRecord | undefined {
  const words = wordsOf(bytes);
  if (words.length < emgChannels.length) return undefined;
  const signed = new Int16Array(words);
  return Object.fromEntries(emgChannels.map((channel, index) => [channel, signed[index]])) as EmgChannelsRecord;
}

/** Beats a minute, from a notification of `heartRate`. */
export const heartRateIn = (bytes: Uint8Array): number | undefined => bytes[1];
