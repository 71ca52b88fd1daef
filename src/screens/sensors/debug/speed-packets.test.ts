/*
 * Checks how speeds are shared out among zones, and the sums of a whole packet.
 */
import { expect, test } from 'vitest';
import { rounded } from '../../../platform/statistics';
import { packetOfSpeeds, processSpeedZones } from './speed-packets';

test('a packet of two seconds at the highest speed has all its time and distance in the highest zone', () => {
  const processedAt = new Date(0);
  // 40 speeds of 50 ms are 2000 ms, and 10 an hour for 2 s is 20 / 3600, or 0.005556.
  const packet = packetOfSpeeds(Array<number>(40).fill(10), 10, processedAt);
  const { totalDistance, distanceZones } = packet.distance;
  expect([totalDistance, distanceZones.four].map((distance) => rounded(distance, 6))).toEqual([0.005556, 0.005556]);
  expect(packet).toMatchObject({
    speed: { avgSpeed: 10, maxSpeed: 10, speedZones: { one: 0, two: 0, three: 0, four: 2000 } },
    distance: { distanceZones: { one: 0, two: 0, three: 0 } },
    ...{ jumps: {}, processedAt, totalTime: 2000, bufferLength: 40 },
  });
});

test('a speed’s zone is its share of the highest speed, which may be in the same packet', () => {
  // A limit belongs to the lower zone: 4 of 10 is still in `one`, where 1 joins it.
  expect(processSpeedZones([4, 6, 8, 8.1, 1], 10).speedZones).toEqual({ one: 100, two: 50, three: 50, four: 50 });
  // The 10 replaces the 7 as the highest, so 5 is a share of 0.5.
  expect(packetOfSpeeds([5, 10], 7).speed.speedZones).toEqual({ one: 0, two: 50, three: 0, four: 50 });
});
