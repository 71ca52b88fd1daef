/** Where a phone finds a field in the bytes that it reads from a transmitter. The first element of the slice counts. */
export interface PacketSchemaFieldRecord {
  key: string;
  type: 'Uint32Array' | 'Int32Array' | 'Uint16Array' | 'Float32Array' | 'Uint8Array';
  offsetStart: number;
  offsetEnd: number;
}

const numbered = (field: string, count: number) => Array.from({ length: count }, (_, index) => `${field}${index + 1}`);

/** The fields of a read in the order in which they come. They follow each other without gaps. */
const fields: readonly [type: keyof typeof widths, keys: readonly string[]][] = [
  ['Uint32Array', ['epochSeconds']],
  ['Uint16Array', ['milliseconds', 'packetDuration', 'avgSpeed', 'maxSpeed', ...numbered('speedZone', 5)]],
  ['Uint16Array', ['cadence', 'cadenceBasedSpeed']],
  ['Float32Array', numbered('distanceZone', 5)],
  ['Uint8Array', numbered('jumpZone', 5)],
  ['Uint16Array', ['avgJump', 'maxJump']],
  ['Uint8Array', numbered('accelerationZone', 5)],
  ['Uint16Array', ['avgAcceleration', 'maxAcceleration']],
  ['Uint8Array', numbered('decelerationZone', 5)],
  ['Uint16Array', ['avgDeceleration', 'traditionalPlayerLoad']],
  ['Int32Array', ['maxDeceleration']],
  ['Uint8Array', ['heartRate']],
  [
    'Uint16Array',
    [...numbered('emgLoad', 6), ...numbered('emgMeanFrequency', 6), ...numbered('emgMedianFrequency', 6)],
  ],
  ['Float32Array', ['gpsSpeed', 'gpsDistance', 'gpsAccuracy', 'lat', 'long', 'gpsAltitude', 'gpsHorizontalAccuracy']],
  ['Uint8Array', ['gpsNumSat', 'gpsLock', 'timeSource']],
  ['Uint32Array', ['sessionId']],
];

const widths = { Uint32Array: 4, Int32Array: 4, Float32Array: 4, Uint16Array: 2, Uint8Array: 1 } as const;

export function transmitterSchema(): PacketSchemaFieldRecord[] {
  let offset = 0;
  return fields.flatMap(([type, keys]) =>
    keys.map((key) => {
      const offsetStart = offset;
      offset += widths[type];
      return { key, type, offsetStart, offsetEnd: offset };
    }),
  );
}
