import { muscles, type PlayerBiometricsDoc, positionFields } from './packet';

export const zoneNames = ['One', 'Two', 'Three', 'Four', 'Five'] as const;
export type ZoneName = (typeof zoneNames)[number];

/**
 * Where each column of the packet table stands in a packet. What is summed, compared or looked for has a column; the rest
 * is kept as it came. A missing reading is null, never 0.
 */
export const readings = {
  avgSpeed: 'speed.avgSpeed',
  maxSpeed: 'speed.maxSpeed',
  ...zones('speedZone', 'speed.speedZones'),
  cadence: 'speed.cadence.cadence',
  totalDistance: 'distance.totalDistance',
  ...zones('distanceZone', 'distance.distanceZones'),
  avgJumpHeight: 'jumps.avgJumpHeight',
  maxJumpHeight: 'jumps.maxJumpHeight',
  numJumps: 'jumps.numJumps',
  ...zones('jumpZone', 'jumps.jumpZones'),
  avgAcceleration: 'acceleration.positiveAcceleration.avgAcceleration',
  maxAcceleration: 'acceleration.positiveAcceleration.maxAcceleration',
  numAccelerations: 'acceleration.positiveAcceleration.numAccelerations',
  ...zones('positiveAccelerationZone', 'acceleration.positiveAcceleration.accelerationZones'),
  avgDeceleration: 'acceleration.deceleration.avgDeceleration',
  maxDeceleration: 'acceleration.deceleration.maxDeceleration',
  numDecelerations: 'acceleration.deceleration.numDecelerations',
  ...zones('decelerationZone', 'acceleration.deceleration.decelerationZones'),
  traditionalPlayerLoad: 'load.traditionalPlayerLoad',
  bpm: 'heart.bpm',
  rightQuad: 'muscle.rightQuad',
  leftQuad: 'muscle.leftQuad',
  rightHamstring: 'muscle.rightHamstring',
  leftHamstring: 'muscle.leftHamstring',
  rightGlute: 'muscle.rightGlute',
  leftGlute: 'muscle.leftGlute',
  rightQuadFrequency: 'muscle.frequency.rightQuadFrequency',
  leftQuadFrequency: 'muscle.frequency.leftQuadFrequency',
  rightHamstringFrequency: 'muscle.frequency.rightHamstringFrequency',
  leftHamstringFrequency: 'muscle.frequency.leftHamstringFrequency',
  rightGluteFrequency: 'muscle.frequency.rightGluteFrequency',
  leftGluteFrequency: 'muscle.frequency.leftGluteFrequency',
  totalTime: 'totalTime',
  batteryLife: 'batteryLife',
} as const satisfies Record<string, PathIn<PlayerBiometricsDoc>>;

/** A reading's column, of type `float8`. */
export type Reading = keyof typeof readings;

export const times = {
  reportTime: 'reportTime',
  dateStamp: 'dateStamp',
  processedAt: 'processedAt',
  storedAt: 'storedAt',
} as const satisfies Record<string, PathIn<PlayerBiometricsDoc>>;

export const texts = {
  clientId: 'clientId',
  transmitterId: 'transmitterId',
  gatewayName: 'gatewayName',
  playerId: 'playerId',
} as const satisfies Record<string, PathIn<PlayerBiometricsDoc>>;

/** The session and drill of a packet. All but `tagSequence`, a number, are texts. */
export const stamps = {
  teamId: 'teamId',
  teamSessionId: 'tag.teamSessionId',
  teamSessionType: 'tag.teamSessionType',
  tagId: 'tag.tagId',
  tagName: 'tag.tagName',
  tagSequence: 'tag.tagSequence',
  tagNotes: 'tag.tagNotes',
} as const satisfies Record<string, PathIn<PlayerBiometricsDoc>>;

/** What the server notes of a packet's way to it. */
export const origin = { senderId: 'senderId' } as const satisfies Record<string, PathIn<PlayerBiometricsDoc>>;

/** What nobody sums: one column holds it all, as a list in this order. What is new goes to the end. */
export const sentOnly: readonly PathIn<PlayerBiometricsDoc>[] = [
  'speed.cadence.avgSpeed',
  'speed.cadence.maxSpeed',
  ...muscles.map((muscle) => `muscle.medianFrequency.${muscle}MedianFrequency` as const),
  ...positionFields.map((field) => `gps.${field}` as const),
  'bufferLength',
  'timeSource',
  'sessionId',
];

function zones<C extends string, P extends string>(column: C, path: P) {
  return Object.fromEntries(zoneNames.map((zone) => [column + zone, `${path}.${zone.toLowerCase()}`])) as {
    [N in ZoneName as `${C}${N}`]: `${P}.${Lowercase<N>}`;
  };
}

/** The dotted paths to the plain values of a record. */
type PathIn<T> = {
  [K in keyof T & string]-?: NonNullable<T[K]> extends Date | string | number | boolean
    ? K
    : `${K}.${PathIn<NonNullable<T[K]>>}`;
}[keyof T & string];

/** The keys on the way to a value. */
export const keysOf = (path: string): readonly string[] => path.split('.');

export function valueAt(record: object, keys: readonly string[]): unknown {
  let value: unknown = record;
  for (const key of keys) {
    if (typeof value !== 'object' || value === null) return undefined;
    value = (value as Record<string, unknown>)[key];
  }
  return value;
}

/** Puts the value in its place, with the groups that lead there. */
export function putAt(record: object, keys: readonly string[], value: unknown): void {
  let group = record as Record<string, unknown>;
  for (const [index, key] of keys.entries()) {
    if (index === keys.length - 1) group[key] = value;
    else {
      group[key] ??= {};
      group = group[key] as Record<string, unknown>;
    }
  }
}
