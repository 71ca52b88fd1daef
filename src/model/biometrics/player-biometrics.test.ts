/*
 * Checks the figures that are computed from packets against a small set of readings whose sums can
 * be done by hand. The packets are inserted once before the tests and are shared by them, and some
 * tests add more, so the order of the tests matters. Most calls go straight to the server
 * functions; those that depend on who is asking go through a client of the test endpoint or run as
 * a given user. Expected loads are often the stored ones divided by 100.
 */
import { beforeAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf, runFor } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { insertPackets, type NewPacket } from '../packets/packet-table.server';
import { players, teams, users } from '../people/records.server';
import { PlayerBiometrics, playerBiometricsMethods } from './player-biometrics.server';

/**
 * Only tests that use clientOf need this endpoint; there the access rules and argument schemas of
 * the method table apply too.
 */
const served = useEndpoint({ methods: [playerBiometricsMethods, becoming], publications: [] });
useStore();
useClubs();

/** In New York the clocks go forward on 8 March 2026, at two in the morning. */
const timezone = 'America/New_York';
/**
 * One whole day in New York, which is still five hours behind UTC on 7 March. The end is the last
 * millisecond before local midnight.
 */
const day = { startDate: new Date('2026-03-07T05:00:00Z'), endDate: new Date('2026-03-08T04:59:59.999Z') };

/**
 * Counts the packets made so far, so that each gets a clientId of its own.
 */
let stored = 0;
/**
 * The values are spread last and can replace any default, as the test of recent transmitters does
 * with storedAt and transmitterId.
 */
const packet = (playerId: string, reportTime: string, values: Partial<NewPacket> = {}): NewPacket => ({
  clientId: `${++stored}`,
  playerId,
  transmitterId: `tap-${playerId}`,
  reportTime: new Date(reportTime),
  storedAt: new Date(reportTime),
  ...values,
});
/**
 * Many packets carry nothing but a load, which also shows what the other figures become when their
 * readings are missing.
 */
const load = (traditionalPlayerLoad: number) => ({ load: { traditionalPlayerLoad } });
/**
 * The deceleration is 0 unless given. The values used here lie at and around the limits between
 * low, medium and high.
 */
const accelerated = (avgAcceleration: number, avgDeceleration = 0) => ({
  acceleration: { positiveAcceleration: { avgAcceleration }, deceleration: { avgDeceleration } },
});

beforeAll(async () => {
  // The labels and days expected below are in this zone: 19:03 UTC on 7 March is 2:03pm.
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': timezone } });
  // The jump limit of 30 decides between leo's two jump heights, 31 and 30: the first is
  // impossible for this team, the second just allowed.
  await teams.updateOne(
    { _id: 'lions' },
    { $set: { thresholds: { activeTimePlayerLoad: 10, teamMaxJumpHeight: 30 } } },
  );
  // Only leo's first packet belongs to this session, so any figure for it must come from that
  // packet alone.
  const inMonday = { teamId: 'lions', tag: { teamSessionId: 'monday', tagName: 'Sprints' } };
  // The load of 9999 is rex's, who belongs to another club, and would stand out in any sum it got
  // into. The packet at 04:30 UTC on 8 March is still on 7 March in New York, which tells local
  // days from UTC days. The loads of 3001 and 5000 fall after the clocks have changed.
  await insertPackets([
    packet('leo', '2026-03-07T19:03:00Z', {
      ...inMonday,
      ...load(300),
      ...accelerated(350, 250),
      speed: { avgSpeed: 2, maxSpeed: 6, speedZones: { one: 60_000 } },
      jumps: { maxJumpHeight: 31, numJumps: 4, jumpZones: { two: 1 } },
      muscle: { leftQuad: 20 },
      totalTime: 1000,
    }),
    packet('leo', '2026-03-07T19:04:59Z', {
      ...load(10),
      ...accelerated(149, 150),
      speed: { avgSpeed: 0, maxSpeed: 0, speedZones: { one: 30_000 } },
      jumps: { maxJumpHeight: 30, numJumps: 0 },
      totalTime: 1000,
    }),
    packet('lea', '2026-03-07T19:04:00Z', { ...load(500), speed: { avgSpeed: 4 }, totalTime: 1000 }),
    packet('lea', '2026-03-07T19:05:00Z', { ...load(40), heart: { bpm: 0 } }),
    packet('rex', '2026-03-07T19:05:00Z', load(9999)),
    packet('leo', '2026-03-08T04:30:00Z', { ...load(4000), hideData: true }),
    packet('leo', '2026-03-08T15:00:00Z', load(3001)),
    packet('lea', '2026-03-08T16:00:00Z', load(5000)),
    packet('lea', '2026-03-09T16:00:00Z', load(3000)),
  ]);
});

// Four packets lie in the period. Their loads are 300 + 10 + 500 + 40 = 850, which is 8.5 after
// division by 100 and 4.25 for each of two players.
test('the figures of a period leave out impossible readings, and go by the limits of the team', async () => {
  const stats = await PlayerBiometrics.getStatsForTimePeriod({
    teamId: 'lions',
    ...day,
    endDate: new Date('2026-03-07T20:00:00Z'),
  });
  // The average speed is 3, from 2 and 4: leo's reading of 0 is left out, since with it the mean
  // would be 2. Zone times are stored in milliseconds and come out as seconds, 60,000 + 30,000
  // giving 90. A deceleration of 150 counts as low, while an acceleration of 149 is counted
  // nowhere.
  expect(stats).toMatchObject({
    teamRpeLoad: 850,
    traditionalPlayerLoad: 8.5,
    traditionalPlayerLoadTeamAvg: 4.25,
    averageSpeed: 3,
    maxSpeed: 4,
    avgMaxSpeed: 3,
    speedZoneOne: 90,
    totalSpeedTime: 90,
    maxJumpHeight: 30,
    jumpZoneTwo: 0.25,
    averageJumpHeight: null,
    highAccelerations: 1,
    mediumDecelerations: 1,
    lowDecelerations: 1,
    lowAccelerations: 0,
    internalLoad: 0,
  });
  expect(stats?.speedGraphArray.sort()).toEqual([2, 4]);
  // A player without packets in the period gives undefined, not a row of zeros.
  expect(await PlayerBiometrics.getStatsForTimePeriod({ playerId: 'kit', ...day })).toBeUndefined();
});

test('the figures of a session cover all of it, whatever dates are given, and are grouped by any known key', async () => {
  // The dates span one millisecond of 1970, so a row can only be found if the session takes
  // precedence over them.
  const { res } = await PlayerBiometrics.getMainMetricsAggregation({
    teamId: 'lions',
    teamSessionId: 'monday',
    startDate: new Date(0),
    endDate: new Date(1),
    groupBy: { playerId: '$playerId', drill: '$tag.tagName' },
  });
  expect(res).toEqual([expect.objectContaining({ _id: { playerId: 'leo', drill: 'Sprints' }, totalActiveTime: 1000 })]);
  // The order of the keys is checked too, not just their presence.
  expect(Object.keys(res[0] ?? {}).slice(0, 5)).toEqual([
    '_id',
    'playerIds',
    'transmitterIds',
    'totalDistance',
    'distanceZoneOne',
  ]);
  const byPlayer = await PlayerBiometrics.getExpressMainMetricsAggregation({
    teamId: 'lions',
    ...day,
    groupBy: '$playerId',
  });
  // The 4310 of leo is 300 + 10 + 4000, so a packet marked hideData still counts here.
  expect(byPlayer.res.map(({ _id, traditionalPlayerLoad }) => [_id, traditionalPlayerLoad]).sort()).toEqual([
    ['lea', 540],
    ['leo', 4310],
  ]);
  // The express figures are the same sums without zones and graphs.
  expect(Object.keys(byPlayer.res[0] ?? {}).filter((name) => /Zone|Graph/.test(name))).toEqual([]);
});

test('the intervals of a day’s charts have the local time of that day, also when the clocks change', async () => {
  // The period ends at 11:30am on the second day, before lea's packet at noon.
  const graphs = await PlayerBiometrics.getStatsForTimePeriodByIntervals({
    teamId: 'lions',
    ...day,
    endDate: new Date('2026-03-08T15:30:00Z'),
  });
  const loads = graphs.playerLoadIntervalGraphArray;
  // Without a minuteInterval the intervals are five minutes long. The first holds 300 + 10 + 500 =
  // 810, shown as 8.1, a sum and not a mean. 15:00 UTC is labelled 11:00am because New York is by
  // then four hours behind, not five.
  expect(loads.map(({ label, value }) => [label, value])).toEqual([
    ['2:00pm', 8.1],
    ['2:05pm', 0.4],
    ['11:30pm', 40],
    ['11:00am', 30.01],
  ]);
  // The x of an interval is the time of its first packet, 2:03pm, although its label says 2:00pm.
  expect(loads[0]?.x).toBe(Date.parse('2026-03-07T19:03:00Z'));
  // The first value is again the mean of 2 and 4. Intervals without a speed reading have null, so
  // a chart can show a gap there rather than a standstill.
  expect(graphs.speedIntervalGraphArray.map(({ value }) => value)).toEqual([3, null, null, null]);
  expect(graphs.rateOfFatiguentervalGraphArray).toHaveLength(1);

  const minutes = await PlayerBiometrics.getStatsForTimePeriodByIntervals({
    teamId: 'lions',
    playerId: 'leo',
    singlePlayer: true,
    minuteInterval: 1,
    ...day,
  });
  // One minute per interval separates leo's packets of 2:03 and 2:04. The one at 11:30pm has no
  // jump reading at all and gives 0, unlike a missing speed.
  expect(minutes.jumpIntervalGraphArray.map(({ label, value }) => [label, value])).toEqual([
    ['2:03pm', 4],
    ['2:04pm', 0],
    ['11:30pm', 0],
  ]);
  // The session belongs to the lions. Naming it together with another team finds nothing, even in
  // a direct call where no access rule is asked.
  const foreign = { teamId: 'dogs', teamSessionId: 'monday' };
  expect((await PlayerBiometrics.getStatsForTimePeriodByIntervals(foreign)).playerLoadIntervalGraphArray).toEqual([]);
  // An interval this small would cut the period into an enormous number of pieces, so it is
  // refused with an error of its own.
  const tiny = PlayerBiometrics.getStatsForTimePeriodByIntervals({ teamId: 'lions', minuteInterval: 0.000001 });
  await expect(tiny).rejects.toMatchObject({ error: 'invalid-interval' });
  const endless = PlayerBiometrics.getStatsForTimePeriodByIntervals({
    teamId: 'lions',
    startDate: new Date(0),
    endDate: new Date(),
  });
  await expect(endless).rejects.toMatchObject({ error: 'range-too-long' });
});

test('the mean load of an interval is that of the players whom the coach may choose', async () => {
  const coach = await clientOf(served.url(), 'ann');
  // Calls go over the wire as the given coach, and each row is reduced to the three values that
  // are compared.
  const loadsOf = async (asked: object) => {
    const { result } = await coach.call('getRpeLoadForTeamByInterval', { teamId: 'lions', ...day, ...asked });
    return (result as { label: string; value: number; color: string }[]).map(({ label, value, color }) => [
      label,
      value,
      color,
    ]);
  };
  const [blue, grey] = ['#00A3DA', '#9a9a9d'];
  // Here the value is a mean over players: 810 for two players is 405, shown as 4.05. The interval
  // in which both have packets is blue, and those with only one player are grey.
  expect(await loadsOf({})).toEqual([
    ['2:00p', 4.05, blue],
    ['2:05p', 0.4, grey],
    ['11:30p', 40, grey],
  ]);
  // Selecting rex adds nothing: his 9999 falls in the 2:05 interval, which still shows only lea's
  // 40.
  expect(await loadsOf({ selectedPlayerIds: ['lea', 'rex'] })).toEqual([
    ['2:00p', 5, grey],
    ['2:05p', 0.4, grey],
  ]);
  expect(await loadsOf({ excludedTransmitters: ['tap-leo'] })).toHaveLength(2);
  // Without the others the mean would be the load of the one who is left.
  const assistant = await clientOf(served.url(), 'some');
  const asked = { teamId: 'lions', ...day };
  // This assistant sees leo but not lea. Leaving out lea's transmitter therefore changes nothing
  // in the answer, while leaving out leo's does.
  const [whole, without, alone] = await Promise.all(
    [[], ['tap-lea'], ['tap-leo']].map((excludedTransmitters) =>
      assistant.call('getRpeLoadForTeamByInterval', { ...asked, excludedTransmitters }),
    ),
  );
  expect(whole?.result).toHaveLength(3);
  expect(without?.result).toEqual(whole?.result);
  expect(alone?.result).toHaveLength(2);
  expect(await loadsOf({ queryMode: 'transmitterId' })).toHaveLength(3);
  // Whoever says that its player has a transmitter of another club gets nothing of that.
  await players.updateOne({ _id: 'kit' }, { $set: { transmitterId: 'tap-rex' } });
  // Removing playerId leaves a packet that is known by its transmitter alone. It stays in the
  // store, and the count by day further down includes it.
  const { playerId: _, ...unknown } = packet('', '2026-03-07T19:06:00Z', load(60));
  await insertPackets([{ ...unknown, transmitterId: 'tap-rex' }]);
  const everywhere = await loadsOf({ includeAllTeams: true, queryMode: 'transmitterId' });
  // The value 1 is lea's 40 and the 60 of the packet without a player, divided by 100. With rex's
  // 9999 it would be far higher.
  expect(everywhere[1]).toEqual(['2:05p', 1, grey]);
});

test('muscle load is told by how hard players accelerate, and an assistant gets only its own players', async () => {
  const asked = { teamId: 'lions', ...day, groupBy: '$playerId' };
  const rowsFor = async (coach: string, of = {}) =>
    (await (await clientOf(served.url(), coach)).call('getMuscleLoadForAccelerations', { ...asked, ...of })).result as {
      _id: string;
    }[];
  const rows = await rowsFor('ann');
  expect(rows.map(({ _id }) => _id).sort()).toEqual(['lea', 'leo']);
  // The muscle value 20 came with an acceleration of 350 and a deceleration of 250, so it appears
  // under high and medium. The packet with the low deceleration has no muscle reading, hence null
  // and not 0.
  expect(rows.find(({ _id }) => _id === 'leo')).toMatchObject({
    highAccelerationsLeftQuad: 20,
    mediumDecelerationsLeftQuad: 20,
    lowDecelerationsLeftQuad: null,
    highAccelerationsRightQuad: null,
  });
  expect((await rowsFor('grouped')).map(({ _id }) => _id)).toEqual(['lea']);
  const teamSessionId = 'monday';
  expect((await rowsFor('ann', { teamSessionId })).map(({ _id }) => _id)).toEqual(['leo']);
  // Another club's coach names the session as one of his own team.
  expect(await rowsFor('bob', { teamId: 'dogs', teamSessionId })).toEqual([]);
  const named = await clientOf(served.url(), 'ann');
  // The schema knows a fixed set of keys to group by, and other text is answered with error 400.
  const { error } = await named.call('getMuscleLoadForAccelerations', { ...asked, groupBy: '$load) from users --' });
  expect(error).toMatchObject({ error: 400 });
});

test('days with training but without a session are found on the team’s calendar', async () => {
  const asked = { teamId: 'lions', startingFrom: day.startDate };
  const days = await PlayerBiometrics.getDaysWithMissingSessions(asked);
  // Of the days since the start, 7 March has a session and is not listed. On 8 March 3001 + 5000
  // for two players is 4000.5, shown as 40.01.
  expect(days).toEqual([
    { dateStr: 'Sun Mar 8th', dateMMDDYYYY: '3/8/2026', numPlayers: ['lea', 'leo'], traditionalPlayerLoad: 40.01 },
  ]);
  // An assistant reads how many they were, but not who.
  const shown = await runFor('some', () => PlayerBiometrics.getDaysWithMissingSessions(asked));
  expect(shown).toMatchObject([{ numPlayers: ['', 'leo'], traditionalPlayerLoad: 40.01 }]);
  expect(await PlayerBiometrics.getDaysWithMissingSessions({ teamId: 'nobody' })).toBeUndefined();
});

test('administrators count packets by day', async () => {
  // These days are in UTC: leo's packet of 04:30 on 8 March counts for the 8th, giving two and
  // two.
  expect(await PlayerBiometrics.getCountPerDay({ transmitterId: 'tap-leo' })).toEqual([
    { _id: { year: 2026, month: 3, day: 8 }, numPackets: 2 },
    { _id: { year: 2026, month: 3, day: 7 }, numPackets: 2 },
  ]);
  await users.insert({ _id: 'admin', created: new Date(), role: 'brovik-admin', profile: { timezone } });
  const as = (userId: string) => runFor(userId, PlayerBiometrics.getCounterPerDayByTransmitter);
  expect(await as('ann')).toBeUndefined();
  // The same packets are counted by the administrator's local days here, so the 04:30 packet moves
  // to the 7th and leo has three and one. The second packet of tap-rex was inserted by the test of
  // the mean load, so this test fails when run alone.
  expect((await as('admin'))?.map(({ _id, numPackets }) => [_id.day, _id.transmitterId, numPackets])).toEqual([
    [9, 'tap-lea', 1],
    [8, 'tap-lea', 1],
    [8, 'tap-leo', 1],
    [7, 'tap-lea', 2],
    [7, 'tap-leo', 3],
    [7, 'tap-rex', 2],
  ]);
});

test('transmitters that send at the moment are listed with the time between their last two packets', async () => {
  const now = Date.now();
  // secondsAgo sets when the packet was measured and `stored` when it arrived. The two are
  // separate so that an old packet can also have arrived long ago.
  const sent = (transmitterId: string, secondsAgo: number, batteryLife: number, stored = now) => ({
    ...packet('kit', new Date(now - secondsAgo * 1000).toISOString()),
    transmitterId,
    batteryLife,
    dateStamp: new Date(now - secondsAgo * 1000),
    storedAt: new Date(stored),
  });
  await insertPackets([
    sent('both', 40, 80),
    sent('both', 100, 70, now - 90_000),
    sent('back', 10, 60),
    sent('back', 86_400, 90, now - 86_400_000),
    sent('new', 5, 50),
  ]);
  const rows = await PlayerBiometrics.getRecentTransmittersIdsWithBiometrics({ minutesAgo: 3 });
  // For `back` the earlier packet is a day old, yet it still serves to compute the difference:
  // 86,400 - 10 seconds. For `both` the lower battery reading, 70, is the one listed. A
  // transmitter with a single packet has no difference.
  expect(rows.map(({ _id, batteryLife, dateStampDiff }) => [_id, batteryLife, dateStampDiff])).toEqual([
    ['back', 60, 86_390_000],
    ['both', 70, 60_000],
    ['new', 50, undefined],
  ]);
  // Four of the five packets are recent; the one of a day ago is left out.
  expect(await PlayerBiometrics.getRecentTransmittersWithBiometrics()).toHaveLength(4);
  expect((await PlayerBiometrics.getPlayerBiometricData('kit'))[0]?.transmitterId).toBe('new');
});
