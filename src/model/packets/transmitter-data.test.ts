/*
 * Checks the path from a transmitter's bytes to a stored packet, and the byte readers on their
 * own. The first test builds a read from the real schema, decodes it with decodeFields and formats
 * it with TransmitterData, so schema, decoder and unit conversion have to agree. The second uses a
 * small schema made by hand for positions and widths that the real one may not have.
 */
import { expect, test } from 'vitest';
import { decodeFields, wordsOf } from './transmitter-bytes';
import { type FlatTransmitterPacketRecord, TransmitterData } from './transmitter-data';
import { type PacketSchemaFieldRecord, transmitterSchema } from './transmitter-schema';

const readers = { Uint32Array, Int32Array, Uint16Array, Float32Array, Uint8Array };

/** A read of a transmitter in which each field holds its given number, decoded as phones do. */
function decoded(given: Record<string, number>): FlatTransmitterPacketRecord {
  const schema = transmitterSchema();
  // The read ends where the furthest field ends, so the order of the fields in the schema doesn't
  // matter.
  const bytes = new Uint8Array(Math.max(...schema.map(({ offsetEnd }) => offsetEnd)));
  for (const { key, type, offsetStart } of schema) {
    // The bytes are written with typed arrays, not with encodeFields, so a mistake shared by
    // encoder and decoder can't hide here.
    bytes.set(new Uint8Array(readers[type].of(given[key] ?? 0).buffer), offsetStart);
  }
  return { transmitterId: 'tap-1', clientId: 'c', ...decodeFields(bytes, schema) } as FlatTransmitterPacketRecord;
}

test('what a phone reads from a transmitter becomes a packet in the units of the store', () => {
  const flat = decoded({
    epochSeconds: 1_772_704_800,
    milliseconds: 250,
    avgSpeed: 350,
    cadenceBasedSpeed: 350,
    distanceZone1: 100,
    distanceZone2: 200,
    avgJump: 254,
    jumpZone3: 2,
    jumpZone5: 1,
    maxDeceleration: -400,
    emgLoad1: 1,
    emgLoad6: 6,
    emgMedianFrequency2: 70,
    packetDuration: 1000,
  });
  const packet = new TransmitterData().formatPacketFromFlatSchema(flat);
  const measuredAt = new Date('2026-03-05T10:00:00.250Z');
  expect(packet).toMatchObject({
    reportTime: measuredAt,
    dateStamp: measuredAt,
    speed: { avgSpeed: 3.5, cadence: { avgSpeed: 350, maxSpeed: 0 } },
    jumps: { avgJumpHeight: 10, numJumps: 3 },
    acceleration: { deceleration: { maxDeceleration: -400 } },
    muscle: { rightQuad: 1, leftGlute: 6, medianFrequency: { leftQuadMedianFrequency: 70 } },
    totalTime: 1000,
    batteryLife: -1,
    gatewayName: 'unknown',
  });
  // Zones 1 and 2 hold 100 and 200 metres, so this is 300 metres in miles.
  expect(packet.distance.totalDistance).toBeCloseTo(0.186411, 9);
  // Without a field of the schema something would be missing or no number.
  expect(JSON.stringify(packet)).not.toMatch(/null/);
  // JSON writes NaN as null but drops undefined properties, so the position fields are checked
  // separately.
  expect(Object.values(packet.gps)).not.toContain(undefined);
});

test('numbers in a transmitter’s bytes are read at any position, and those that do not fit are left out', () => {
  const bytes = Uint8Array.of(9, 1, 2, 0, 0, 0xfe, 0xff, 0xff, 0xff, 7);
  // The cast lets in type names that the schema's own type may refuse.
  const field = (key: string, type: string, offsetStart: number, offsetEnd: number) =>
    ({ key, type, offsetStart, offsetEnd }) as PacketSchemaFieldRecord;
  const schema = [
    field('unaligned', 'Uint32Array', 1, 5),
    field('negative', 'Int32Array', 5, 9),
    field('first of two', 'Uint16Array', 1, 5),
    field('of no known type', 'Int16Array', 5, 7),
    field('too short', 'Uint32Array', 1, 4),
    field('beyond the end', 'Uint16Array', 9, 11),
  ];
  // A part of a longer buffer, as phones hand it over.
  expect(decodeFields(Uint8Array.of(0, 0, 0, ...bytes).subarray(3), schema)).toEqual({
    unaligned: 513,
    negative: -2,
    'first of two': 513,
    'of no known type': 0xfe,
  });
  // The view starts at the second byte: 1 + 2 * 256 is 513 and 3 + 4 * 256 is 1027.
  expect(wordsOf(Uint8Array.of(0, 1, 2, 3, 4).subarray(1))).toEqual([513, 1027]);
});
