import type { Characteristic } from '../../platform/bluetooth/bluetooth';
import { wordsOf } from '../packets/transmitter-bytes';
import type { ModuleReadingRecord } from '../sensors/sensors';
import { transmitterProfile } from './transmitter-profile';

/** What the older sensor modules offer over Bluetooth. A garment has one at the top and one at the bottom. */
export type ModuleKind = 'top' | 'bottom';

export const garmentService = '00000303-0001-0000-0000-000000000000';
const ofGarment = (characteristic: string): Characteristic => ({ service: garmentService, characteristic });

const position = ofGarment('00000303-0002-0001-0000-000000000000');
const angle = ofGarment('00000303-0002-0002-0000-000000000000');
const muscles = ofGarment('00000303-0002-0003-0000-000000000000');
const moreMuscles = ofGarment('00000303-0002-0004-0000-000000000000');
const height = ofGarment('22222222-2222-2222-2222-222222222222');
const rawMuscles = ofGarment('11111111-1111-1111-1111-111111111111');

/** Everything that the modules of the first garments send by themselves. */
export const firstGarment: Readonly<Record<ModuleKind, readonly Characteristic[]>> = {
  top: [position, angle, { service: '180D', characteristic: '2a37' }, height],
  bottom: [muscles, moreMuscles],
};

/** The same of those that came after them. */
export const laterGarment: Readonly<Record<ModuleKind, readonly Characteristic[]>> = {
  top: [transmitterProfile.jump],
  bottom: [muscles, moreMuscles, rawMuscles],
};

const polledService = '00000101-0001-0000-0000-000000000000';

/** The two characteristics of the modules that say something only when they are read. */
export const polledModule = {
  a: { service: polledService, characteristic: '00000101-0002-0001-0000-000000000000' },
  b: { service: polledService, characteristic: '00000101-0002-0002-0000-000000000000' },
} as const satisfies Record<string, Characteristic>;

/** What a module has said, as gateways pass it on too. Of a jump there is nothing but its height, in the first byte. */
export function readingOf({ service, characteristic }: Characteristic, bytes: Uint8Array): ModuleReadingRecord {
  const isJump = characteristic === transmitterProfile.jump.characteristic;
  return {
    sensorData: isJump ? [...bytes.subarray(0, 1)] : wordsOf(bytes),
    char: withoutDashes(characteristic),
    service: withoutDashes(service),
    moduleTime: new Date(),
  };
}

const withoutDashes = (id: string) => id.replaceAll('-', '').toLowerCase();
