/*
 * Checks how packets add up in a transmitter's totals, and how seconds are written as a time. Most
 * cases build a fresh record from partial packets through `totalsOf` and compare its fields or
 * derived shares.
 */
import { expect, test } from 'vitest';
import type { LivePacket } from '../../../model/sensors/packet-feed.client';
import { toHHMMSS } from './live-figures';
import { type CountingRules, LiveTransmitterTotalsRecord } from './transmitter-totals';

const rules: CountingRules = { activeTimePlayerLoad: 3, lowMovement: 150 };

/**
 * All packets share one `clientId`: the record itself doesn't look for duplicates, `LiveTeam` does
 * that before it adds.
 */
function totalsOf(packets: readonly Partial<LivePacket>[], more?: Partial<CountingRules>) {
  const totals = new LiveTransmitterTotalsRecord('tap');
  for (const packet of packets) totals.add({ clientId: 'a', transmitterId: 'tap', ...packet }, { ...rules, ...more });
  return totals;
}

// The rows sit on the edges of the classes: 351 is high while 350 is still medium, 251 is medium
// while 250 is low, and the lower end of low follows the rule passed in.
test.each([
  [400, 200, 150, [1, 0, 1]],
  [351, 350, 150, [1, 1, 0]],
  [251, 250, 150, [0, 1, 1]],
  [150, 149, 150, [0, 0, 1]],
  [120, 99, 150, [0, 0, 0]],
  [120, 99, 100, [0, 0, 1]],
])('an acceleration of %i and a deceleration of %i, low from %i on, count as %j', (up, down, lowMovement, counts) => {
  const acceleration = { positiveAcceleration: { avgAcceleration: up }, deceleration: { avgDeceleration: down } };
  const totals = totalsOf([{ acceleration }], { lowMovement });
  expect([totals.numHighMovement, totals.numMediumMovement, totals.numLowMovement]).toEqual(counts);
});

test('only time with more load than the threshold counts as active', () => {
  const packet = (traditionalPlayerLoad: number) => ({ totalTime: 1000, load: { traditionalPlayerLoad } });
  // A load of 3 equals the threshold, so its second isn't active, yet it still adds to the load:
  // (3 + 4) / 100.
  expect(totalsOf([packet(3), packet(4)])).toMatchObject({ totalActiveTime: 1000, traditionalPlayerLoad: 0.07 });
});

test('the heights of a transmitter’s last three jumps are kept', () => {
  const jumps = [14.04, 0, 12.25, 13, 15.16].map((avgJumpHeight) => ({ jumps: { avgJumpHeight, numJumps: 1 } }));
  // The jump without a height counts towards the five but leaves no entry.
  expect(totalsOf(jumps)).toMatchObject({ prevJumps: [15.2, 13, 12.3], numJumps: 5 });
});

test('a transmitter has shares of muscles only once it has sent their work', () => {
  const still = { leftQuad: 0, rightQuad: 0, leftHamstring: 0, rightHamstring: 0, leftGlute: 0, rightGlute: 0 };
  const shares = ({ percentQuad, percentHamstring, percentGlute, percentLeftMuscle }: LiveTransmitterTotalsRecord) => [
    percentQuad,
    percentHamstring,
    percentGlute,
    percentLeftMuscle,
  ];
  expect(shares(totalsOf([{}]))).toEqual([undefined, undefined, undefined, undefined]);
  expect(shares(totalsOf([{ muscle: still }]))).toEqual([0, 0, 0, 0]);
  const working = { ...still, leftQuad: 5, rightQuad: 1, leftGlute: 2 };
  // Each packet sums to 8: quads 6 of 8 are 75, glutes 2 of 8 are 25, and the left side's 7 of 8,
  // 87.5, rounds to 88.
  const totals = totalsOf(Array.from({ length: 100 }, () => ({ muscle: working })));
  expect(shares(totals)).toEqual([75, 0, 25, 88]);
  expect(totals.avgMuscleArray).toHaveLength(30);
});

// Fractions are dropped, hours go on past 99, and negative time reads as zero.
test.each([
  [3725.5, '01:02:05'],
  [360_000, '100:00:00'],
  [-3, '00:00:00'],
])('%d seconds read %s', (seconds, text) => expect(toHHMMSS(seconds)).toBe(text));
