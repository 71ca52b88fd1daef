import { expect, test } from 'vitest';
import { type FlatTransmitterPacketRecord, TransmitterData } from './transmitter-data';
import { transmitterSchema } from './transmitter-schema';

const readers = { Uint32Array, Int32Array, Uint16Array, Float32Array, Uint8Array };

/** A read of a transmitter in which each field holds its given number, decoded as phones do. */
function decoded(given: Record<string, number>): FlatTransmitterPacketRecord {
  const schema = transmitterSchema();
  const bytes = new Uint8Array(Math.max(...schema.map(({ offsetEnd }) => offsetEnd)));
  for (const { key, type, offsetStart } of schema) {
    bytes.set(new Uint8Array(readers[type].of(given[key] ?? 0).buffer), offsetStart);
  }
  const fields = schema.map(({ key, type, offsetStart, offsetEnd }) => [
    key,
    new readers[type](bytes.buffer.slice(offsetStart, offsetEnd))[0],
  ]);
  return { transmitterId: 'tap-1', clientId: 'c', ...Object.fromEntries(fields) };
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
  expect(packet.distance.totalDistance).toBeCloseTo(0.186411, 9);
  // Without a field of the schema something would be missing or no number.
  expect(JSON.stringify(packet)).not.toMatch(/null/);
  expect(Object.values(packet.gps)).not.toContain(undefined);
});
