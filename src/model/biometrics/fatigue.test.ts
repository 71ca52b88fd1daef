/*
 * Checks the fatigue chart against packets written to the store, from the query to the finished
 * points. The packets lie one second apart and differ between sessions only in drills, load or
 * muscles, so expected values can be worked out by hand. Each test uses session names of its own.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { insertPackets, type NewPacket } from '../packets/packet-table.server';
import { getFatigueResults } from './fatigue.server';

useStore();
useClubs();

const start = Date.parse('2026-03-05T10:00:00Z');

/** A packet a second, each with the drill of its letter; a dot is the time between drills. */
const store = (teamSessionId: string, drills: string, values: Partial<NewPacket> = {}) =>
  insertPackets(
    [...drills].map((letter, index) => ({
      clientId: `${teamSessionId}-${index}`,
      playerId: 'leo',
      reportTime: new Date(start + index * 1000),
      storedAt: new Date(),
      load: { traditionalPlayerLoad: 10 },
      muscle: {
        ...{ rightQuad: 12.9, leftQuad: 10, rightHamstring: 5, leftHamstring: 5, rightGlute: 0, leftGlute: 4 },
        medianFrequency: { leftHamstringMedianFrequency: 70 },
      },
      tag: { teamSessionId, ...(letter !== '.' && { tagName: letter }) },
      ...values,
    })),
  );
/**
 * Averages of a single packet, so that each point can be traced to one. A point still takes its
 * time and drill from the packet ten places on.
 */
const asked = (teamSessionId: string, more = {}) =>
  getFatigueResults({ playerId: 'leo', teamSessionId, numPoints: 1, ...more });

test('the chart of fatigue averages whole readings, and says which side works more', async () => {
  await store('even', '.'.repeat(40));
  const { effNumbers, fatigueNumbers, totalQuadIntervalGraphArray } = await getFatigueResults({
    playerId: 'leo',
    teamSessionId: 'even',
  });
  // 40 packets with the default of 20 to an average give 40 - 20 + 1 = 21 points.
  expect(effNumbers.map(({ x }) => x)).toEqual(Array.from({ length: 21 }, (_, index) => index));
  // Readings are cut to whole numbers before averaging: the muscles add up to 36.9, a sixth of it
  // is 6.15 and counts as 6, and 10 / 6 is 1.667. The quads compare as 12 to 10. Equal sides are
  // worded as left, since only a ratio above 1 is right.
  expect(effNumbers[0]).toMatchObject({
    y: 1.667,
    load: 10,
    avgMuscleOutput: '6.00',
    reportTime: new Date(start + 10_000),
    muscle: { rightQuad: 12.9, medianFrequency: { leftHamstringMedianFrequency: 70 } },
    ratios: {
      quadRatio: 1.2,
      quadFinding: '20% more right',
      hamFinding: '0% more left',
      gluteFinding: '100% more left',
    },
  });
  expect(fatigueNumbers[0]?.y).toBe(0.6);
  // The sum is of cut values, 12 + 10, while the reading beside it keeps its decimals.
  expect(totalQuadIntervalGraphArray[0]).toMatchObject({ y: 22, muscle: { rightQuad: 12.9 } });
});

test('the points of a fatigue chart have the colour of their drill, and its name where it begins', async () => {
  // The ten dots in front only fill the places that points skip, so the five points show A, A, a
  // pause, A and B. The A after the pause is no new drill, so it gets no label and stays grey.
  await store('drills', `${'.'.repeat(10)}AA.AB`);
  const { effNumbers } = await asked('drills');
  expect(effNumbers.map(({ label, color, activityId }) => [label, color, activityId !== ''])).toEqual([
    ['A', '#FFC539', true],
    [null, '#FFC539', true],
    [null, 'lightgrey', false],
    [null, 'lightgrey', false],
    ['B', '#FFC539', true],
  ]);
  expect((await asked('drills', { samplePointEvery: 2 })).effNumbers.map(({ x }) => x)).toEqual([0, 2, 4]);
});

// Three ways to get no points: a load of 3 is not above the limit of the query, 5.9 over six
// muscles is cut to 0, and without muscle readings there is nothing to average.
test('packets without much load or muscle work make no points in the chart of fatigue', async () => {
  await store('quiet', '.'.repeat(30), { load: { traditionalPlayerLoad: 3 } });
  await store('weak', '.'.repeat(30), { muscle: { rightQuad: 5.9 } });
  await store('bare', '.'.repeat(30), { muscle: undefined });
  for (const session of ['quiet', 'weak', 'bare']) expect((await asked(session)).fatigueNumbers).toEqual([]);
});
