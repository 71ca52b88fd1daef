/*
 * Checks sums over stored packets against numbers worked out by hand. One small session, stored
 * before all tests, serves the tests of muscle load and of speed from steps. The third test stores
 * packets of other players under another session, so neither set disturbs the other. It also
 * shrinks the shared `pieceSize`, which nothing here sets back: a test added after it runs with
 * tiny pieces too.
 */
import { beforeAll, expect, test } from 'vitest';
import { useStore } from '../../../test/store';
import { calculateCadenceBasedSpeedAndDistance, muscleLoadOf, muscleLoadsOf } from '../biometrics/session-loads.server';
import { players } from '../people/records.server';
import { packetFigures } from './packet-figures.server';
import { pieceSize } from './packet-selection.server';
import type { NewPacket } from './packet-table.server';
import { insertPackets } from './packet-table.server';

useStore();

const start = Date.parse('2026-03-05T10:00:00Z');
const session = { teamId: 'lions', teamSessionId: 'monday' };

/** Muscles that all say the same, but for the right quad. */
const muscle = (value: number, rightQuad = value) => ({
  rightQuad,
  leftQuad: value,
  rightHamstring: value,
  leftHamstring: value,
  rightGlute: value,
  leftGlute: value,
});

/**
 * `values` is spread last, so a test can replace the time or the whole `tag`. The transmitter
 * follows from the player, so there are as many transmitters as players.
 */
const packet = (clientId: string, playerId: string, values: Partial<NewPacket>, tagName?: string): NewPacket => ({
  clientId,
  playerId,
  transmitterId: `tap-${playerId}`,
  reportTime: new Date(start),
  storedAt: new Date(start),
  teamId: session.teamId,
  tag: { teamSessionId: session.teamSessionId, ...(tagName && { tagName }) },
  ...values,
});
const steps = (cadence: number) => ({ speed: { cadence: { cadence } } });

beforeAll(async () => {
  const created = new Date();
  const coefficients = { one: 0, two: 2, three: 0 };
  // Only leo has a record with coefficients. lea and kit have packets alone, and 0 is expected for
  // each of them.
  await players.insert({ _id: 'leo', coach: 'ann', teams: ['lions'], created, biometrics: { coefficients } });
  await insertPackets([
    packet('1', 'leo', { muscle: muscle(3), ...steps(100) }, 'Sprints'),
    packet('2', 'leo', { muscle: muscle(4), ...steps(200) }, 'Sprints'),
    packet('3', 'leo', { muscle: { ...muscle(4), leftGlute: undefined }, ...steps(60) }, 'Sprints'),
    packet('4', 'leo', steps(150)),
    packet('5', 'lea', { muscle: muscle(12, 0) }, 'Sprints'),
    packet('6', 'kit', steps(150)),
  ]);
});

test('the internal load of a player, of a drill and of a whole session comes from their own packets', async () => {
  expect(await muscleLoadOf({ ...session, playerId: 'leo' })).toBe(1);
  expect(await muscleLoadOf({ ...session, playerId: 'kit' })).toBe(0);
  // leo's complete packets give 3² + 4² = 25, and the one without a left glute adds nothing. lea's
  // six muscles have a mean of 5 · 12 / 6 = 10, hence the 100. For leo alone it is √25 / 5 = 1.
  expect(await muscleLoadOf({ ...session, tagName: 'Sprints' })).toBeCloseTo(Math.sqrt(25 + 100) / 5);
  expect(await muscleLoadOf({ ...session, teamId: 'dogs', playerId: 'leo' })).toBe(0);
  // The average is 1 and not 1/3: players with a load of 0 are listed but don't lower it.
  expect(await muscleLoadsOf(session)).toEqual({
    avgMuscleLoad: 1,
    playerMuscleLoads: [
      { playerId: 'kit', muscleLoad: 0 },
      { playerId: 'lea', muscleLoad: 0 },
      { playerId: 'leo', muscleLoad: 1 },
    ],
  });
});

test('speed and distance are worked out from steps, in a drill and outside', async () => {
  const sprints = await calculateCadenceBasedSpeedAndDistance({ ...session, playerId: 'leo', tagName: 'Sprints' });
  // Cadences of 100 and 200 count as 2 and 4 metres: 3 on average, 6 together. The packet with 60
  // adds to neither.
  expect(sprints).toEqual({ speed: 3, distance: 6 * 0.00062137 });
  // The packet outside the drill joins in with 150, midway between the other two, so the mean
  // stays 3.
  expect((await calculateCadenceBasedSpeedAndDistance({ ...session, playerId: 'leo' })).speed).toBe(3);
  expect(await calculateCadenceBasedSpeedAndDistance({ ...session, playerId: 'kit' })).toEqual({
    speed: 0,
    distance: 0,
  });
});

test('figures of many packets, added up piece by piece, are those of all packets at once', async () => {
  // Ten players get two packets and ten get one. At five hours apart they touch seven days of UTC,
  // so that the selection by time is cut by day as well.
  const many = Array.from({ length: 30 }, (_, index) =>
    packet(`many-${index}`, `player-${index % 20}`, {
      tag: { teamSessionId: 'tuesday' },
      reportTime: new Date(start + index * 5 * 3_600_000),
      speed: { avgSpeed: index % 5 },
      ...(index % 3 === 0 && { load: { traditionalPlayerLoad: index } }),
    }),
  );
  await insertPackets(many);
  const figures = {
    load: { sum: '"traditionalPlayerLoad"' },
    jumps: { sum: '"numJumps"' },
    loaded: { count: '"traditionalPlayerLoad" > 0' },
    speed: { mean: 'nullif("avgSpeed", 0)' },
    fastest: { max: '"avgSpeed"' },
    slowest: { min: '"avgSpeed"' },
    highest: { max: '"maxJumpHeight"' },
    heart: { mean: 'bpm' },
    transmitters: { distinct: '"transmitterId"' },
    speeds: { each: '"avgSpeed"' },
  };
  // Each piece is of a few packets now.
  Object.assign(pieceSize, { packets: { little: 4 }, players: 3 });
  const to = new Date(start + 30 * 5 * 3_600_000);
  const playerIds = Array.from({ length: 20 }, (_, index) => `player-${index}`);
  const selections = [
    { teamSessionId: 'tuesday' },
    // Who is named twice counts once.
    { teamSessionId: 'tuesday', playerIds: [...playerIds, ...playerIds] },
    { playerIds, from: new Date(start), to },
  ];
  for (const of of selections) {
    const rows = await packetFigures({ of, figures });
    expect(rows).toHaveLength(1);
    const { transmitters = [], speeds = [], ...rest } = rows[0]?.figures ?? {};
    // Loads are 0, 3 … 27, together 135, and nine are above 0. Without its zeros the mean speed is
    // (1 + 2 + 3 + 4) / 4 = 2.5, with them it would be 2. Where no packet has a value, a sum is 0
    // but a maximum or mean is `null`.
    expect(rest).toEqual({
      load: 135,
      jumps: 0,
      loaded: 9,
      speed: 2.5,
      fastest: 4,
      slowest: 0,
      highest: null,
      heart: null,
    });
    expect([transmitters.length, speeds.length]).toEqual([20, 30]);
  }
  expect(await packetFigures({ of: { teamSessionId: 'never' }, figures })).toEqual([]);
  const bySpeed = await packetFigures({
    of: { teamSessionId: 'tuesday' },
    by: { speed: '"avgSpeed"' },
    figures: { packets: { count: 'true' } },
  });
  expect(bySpeed.map(({ key, figures }) => [key.speed, figures.packets]).sort()).toEqual(
    [0, 1, 2, 3, 4].map((s) => [s, 6]),
  );
});
