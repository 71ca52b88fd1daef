/*
 * Asks for the charts of a team's sessions through the served method, as different users, and
 * compares the answers with figures worked out by hand. Three sessions are stored once, before the
 * tests, which then just read them. `storeSession` writes to two places: the team's averages go
 * with the session, the players' figures into their own table. The two don't agree with each
 * other, so a chart shows which of them it was drawn from. `ask` holds a default question, of
 * which each test changes a part.
 */
import { beforeAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { colors } from '../colors';
import { type Muscle, muscles } from '../packets/packet';
import { teams, users } from '../people/records.server';
import { teamSessions } from '../sessions/records.server';
import { exploreDataMethods } from './explore-data.server';
import { storePlayerRows } from './player-rows.server';
import type { SessionSummaryByPlayerRecord, SessionSummaryRecord } from './summaries';

const served = useEndpoint({ methods: [exploreDataMethods, becoming], publications: [] });
useStore();
useClubs();

/**
 * What one player did in a session. A figure that is left out is stored as 0, not as missing.
 */
interface Row {
  load: number;
  internalLoad?: number;
  /** Packets with tired muscles. */
  tired?: number;
}

async function storeSession(_id: string, date: string, type: string, rows: Record<string, Row>): Promise<void> {
  // Each session lasts an hour. That has to agree with `actualTotalDurationSecs` below, since
  // active time is shown as a share of it.
  const times = {
    date: new Date(date),
    startedAt: new Date(date),
    completedAt: new Date(Date.parse(date) + 3_600_000),
  };
  // The load is the same for each session, whatever its rows hold: those of 'a' are 20 and 46,
  // with a mean of 33, so 33.33 in a chart comes from here.
  const team = {
    avgLoad: 33.333,
    avgDistance: 2,
    avgActiveTime: 1_800_000,
    loadPerMinute: 0.5,
    avgInteralLoad: Object.values(rows)[0]?.internalLoad ?? 0,
    avgInteralLoadPerMinute: 0.25,
  };
  await teamSessions.insert({
    _id,
    teamId: 'lions',
    ...times,
    type,
    actualTotalDurationSecs: 3600,
    sessionData: team as SessionSummaryRecord,
  });
  // The first muscle gets all the tired packets and the others 0, so a mean over the muscles
  // differs from the figure of one.
  const zones = (tired: number) =>
    Object.fromEntries(muscles.map((muscle: Muscle, nth) => [`${muscle}FrequencyZone3`, nth === 0 ? tired : 0]));
  const byPlayer = Object.entries(rows).map(([playerId, { load, internalLoad = 0, tired = 0 }]) => ({
    _id: { playerId },
    playerId,
    traditionalPlayerLoad: load,
    totalDistance: 1,
    totalActiveTime: 900_000,
    loadPerMinute: load / 60,
    internalLoad,
    ...zones(tired),
  }));
  await storePlayerRows(_id, { byPlayer: byPlayer as SessionSummaryByPlayerRecord[], byTagByPlayer: [] });
}

beforeAll(async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Asia/Tokyo' } });
  await teams.updateOne({ _id: 'lions' }, { $set: { metrics: { distance: 'kilometers', speed: 'mph' } } });
  // Tokyo is nine hours ahead: 20:00Z on the fourth is 05:00 on the fifth. Session 'b' falls on
  // that day too, which is why its label needs a number.
  await storeSession('a', '2026-03-04T20:00Z', 'practice', {
    leo: { load: 20, internalLoad: 10, tired: 360 },
    lea: { load: 46 },
  });
  await storeSession('b', '2026-03-05T08:00Z', 'practice', { lea: { load: 40 } });
  await storeSession('c', '2026-03-06T08:00Z', 'game', { leo: { load: 60, internalLoad: 20, tired: 720 } });
});

/**
 * `more` is spread last, so what a test gives replaces the default of the same name.
 */
const ask = async (who: string, more: object = {}) =>
  (await clientOf(served.url(), who)).call('DataExplorer-getData', {
    teamId: 'lions',
    startDate: new Date('2026-03-01Z'),
    endDate: new Date('2026-03-31Z'),
    groupBy: '$tag.teamSessionId',
    timeGroup: 'session',
    playerGroupBy: 'team',
    playerId: null,
    ...more,
  });

test('each session of the team has its own label and its figures in the units of the team', async () => {
  const { result } = await ask('ann');
  const labels = ['03/05/26 practice', '03/05/26 practice (2)', '03/06/26 game'];
  const series = (...values: number[]) => [
    {
      values: values.map((value, nth) => ({ label: labels[nth], value, ...(nth === 2 && { color: colors.green }) })),
    },
  ];
  // Two miles are 3.22 kilometers; 1,800,000 ms are 30 minutes, or 50% of the hour; 33.333 / 10 is
  // 3.33. In the game, 720 packets are 12 minutes, which over six muscles and a single player
  // makes 2.
  expect(result).toMatchObject({
    playerLoadGraph: series(33.33, 33.33, 33.33),
    playerDistanceGraph: series(3.22, 3.22, 3.22),
    percentActiveTimeGraph: series(50, 50, 50),
    totalActiveTimeGraph: series(30, 30, 30),
    // Nobody's muscles were measured in the second one.
    externalLoadToInternalLoad: series(3.33, 0, 1.67),
    // Of the two players, one had one muscle of six tired for six minutes.
    muscleZones: [{ key: 'Rested' }, { key: 'Engaged' }, { key: 'Fatigue', ...series(0.5, 0, 2)[0] }],
  });
});

test('a player’s charts leave out the sessions that the player missed', async () => {
  const { result } = await ask('ann', { playerGroupBy: 'specific_individual', playerId: 'leo' });
  // Arrays must match in length, so a value for 'b' would fail here. 900,000 ms are 25% of the
  // hour, and six tired minutes over six muscles are 1, not halved as for the team.
  expect(result).toMatchObject({
    playerLoadGraph: [{ values: [{ value: 20 }, { label: '03/06/26 game', value: 60 }] }],
    percentActiveTimeGraph: [{ values: [{ value: 25 }, { value: 25 }] }],
    muscleZones: [{}, {}, { values: [{ value: 1 }, { value: 2 }] }],
  });
  const { result: lea } = await ask('ann', { playerGroupBy: 'specific_individual', playerId: 'lea' });
  // Lea's zones are stored as zeros, and that gives no muscle charts at all instead of charts of
  // 0.
  expect(lea).toMatchObject({ playerLoadGraph: [{ values: [{ value: 46 }, { value: 40 }] }], muscleZones: [] });
  expect(lea).not.toHaveProperty('muscleLoad');
});

test.each([
  ['a period without sessions', 'ann', { endDate: new Date('2026-03-02Z') }, { playerLoadGraph: [], muscleZones: [] }],
  ['another club’s coach', 'bob', {}, undefined],
  [
    'a player whom the assistant does not see',
    'grouped',
    { playerGroupBy: 'specific_individual', playerId: 'leo' },
    undefined,
  ],
])('charts of sessions show nothing for %s', async (_, who, more, answer) => {
  const { result } = await ask(who, more);
  // An empty period is still answered, with empty charts. Who may not see the sessions or the
  // player gets no result.
  if (answer) expect(result).toMatchObject(answer);
  else expect(result).toBeUndefined();
});

test('charts of sessions can’t be grouped by an expression of the database', async () => {
  expect((await ask('ann', { groupBy: { $gt: '' } })).error).toBeDefined();
});
