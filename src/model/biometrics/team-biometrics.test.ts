/*
 * Checks a team's totals, its rows by day, week, player and group, and its ratios of recent load
 * against a few packets whose sums can be followed by hand. The packets of `beforeAll` serve
 * several tests, and later tests add their own to the same store, on days that the other ranges
 * don't reach. Days are those of New York, and some ranges cross its clock changes, so a day there
 * can have 23 or 25 hours.
 */
import { beforeAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { insertPackets, type NewPacket } from '../packets/packet-table.server';
import { groups, players, users } from '../people/records.server';
import { TeamBiometrics } from './team-biometrics.server';

useStore();
useClubs();

/** Noon in New York, where the clocks go forward on 10 March 2019. */
const noon = (day: string) => new Date(`2019-${day}T16:30:00Z`);

/**
 * Gives each packet a `clientId` of its own, also where one player has several at the same moment.
 */
let stored = 0;
const packet = (playerId: string, reportTime: Date, load: number, values: Partial<NewPacket> = {}): NewPacket => ({
  clientId: `${++stored}`,
  playerId,
  reportTime,
  storedAt: reportTime,
  load: { traditionalPlayerLoad: load },
  ...values,
});

beforeAll(async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/New_York' } });
  await players.updateOne({ _id: 'leo' }, { $addToSet: { teams: 'kites' } });
  await groups.insert({ _id: 'all', groupName: 'All', players: ['leo', 'lea'], coachId: 'ann', teams: ['lions'] });
  const practice = { tag: { teamSessionId: 'x', teamSessionType: 'practice' } };
  // Loads are stored a hundredfold: 4250 reads as 42.5. The first packet lies before the fortnight
  // and shows only in the chronic sums. The one at 04:00Z on the 15th falls on local midnight, a
  // millisecond after the fortnight ends. Had it or the one of rex been counted, the total of
  // 342.5 would be higher.
  await insertPackets([
    packet('leo', noon('02-20'), 60_000),
    packet('lea', noon('03-03'), 4250, {
      ...practice,
      jumps: { numJumps: 2, maxJumpHeight: 20, avgJumpHeight: 0 },
      acceleration: {
        positiveAcceleration: { accelerationZones: { four: 2, five: 1 } },
        deceleration: { decelerationZones: { four: 5 } },
      },
    }),
    // Still the 12th where the team is.
    packet('leo', new Date('2019-03-13T03:30:00Z'), 30_000),
    packet('leo', new Date('2019-03-15T04:00:00Z'), 999),
    packet('rex', noon('03-05'), 999),
  ]);
});

/**
 * The clocks go forward in between, so 13 days less an hour pass. `daysBetween` adds the hour
 * back; without it the range would be cut to 12 days back and lose its first day.
 */
const fortnight = { teamId: 'lions', startDate: noon('03-01'), endDate: new Date('2019-03-14T15:30:00Z') };

test('the totals of a range are broken down by days, weeks and players', async () => {
  const range = await TeamBiometrics.getTeamTotalsForRange(fortnight);
  expect(range).toMatchObject({
    hasStats: true,
    weeklyPlayerLoad: 342.5,
    accZone4And5: 3,
    decZone4And5: 0,
    startDate: new Date('2019-03-01T05:00:00Z'),
    endDate: new Date('2019-03-15T03:59:59.999Z'),
  });
  const { days } = await TeamBiometrics.getTeamTotalsForRangeByDay(fortnight);
  expect(days.map(({ date, totalTeamLoad }) => [date, totalTeamLoad])).toEqual([
    ['3/3/19', 42.5],
    ['3/12/19', 300],
  ]);
  const { weeks } = await TeamBiometrics.getTeamTotalsForRangeByWeek(fortnight);
  expect(weeks.map(({ _id, totalTeamLoad }) => [_id, totalTeamLoad])).toEqual([
    [{ year: 2019, week: 9 }, 42.5],
    [{ year: 2019, week: 10 }, 300],
  ]);
  // A height of 0 means no reading, so lea's average jump height is null rather than 0, while her
  // two jumps still count.
  const { playerData } = await TeamBiometrics.getTeamTotalsByPlayerForRange(fortnight);
  expect(playerData.find(({ _id }) => _id === 'lea')).toMatchObject({
    totalJumps: 2,
    avgMaxJump: 20,
    avgJumpHeight: null,
  });
  const practices = await TeamBiometrics.getTeamTotalsForRange({ ...fortnight, teamSessionTypes: ['practice'] });
  expect(practices).toMatchObject({ weeklyPlayerLoad: 42.5, teamSessionTypes: ['practice'] });
  const games = await TeamBiometrics.getTeamTotalsForRange({ ...fortnight, teamSessionTypes: ['game'] });
  expect(games).toMatchObject({ hasStats: false });
});

test('the load by group has a row for each day and group, also when the clocks change', async () => {
  const { groupDailyLoad } = await TeamBiometrics.getTeamDailyTotalsByGroupForRange(fortnight);
  expect(groupDailyLoad.map(({ groupName }) => groupName)).toEqual(['All', 'Cubs']);
  for (const { groupTotalLoad } of groupDailyLoad) {
    expect(groupTotalLoad.map(({ date }) => date)).toEqual(Array.from({ length: 14 }, (_, day) => `3/${day + 1}/2019`));
  }
  // A load of 0 becomes an empty list, which `flatMap` drops, so only days with load remain.
  const loads = groupDailyLoad.map(({ groupTotalLoad }) => groupTotalLoad.flatMap((day) => day.groupTotalLoad || []));
  expect(loads).toEqual([[42.5, 300], [42.5]]);
  // The clocks go back: an hour more by the sun, an hour less by the clock.
  const autumn = { teamId: 'lions', startDate: noon('10-27'), endDate: noon('11-09') };
  // Here 13 full days pass, but the clock shows an hour less. `daysBetween` never subtracts that
  // hour, so 14 rows remain.
  const { groupDailyLoad: back } = await TeamBiometrics.getTeamDailyTotalsByGroupForRange(autumn);
  expect(back.map(({ groupTotalLoad }) => groupTotalLoad.length)).toEqual([14, 14]);
});

test('whoever is in several groups counts in each, and all packets of a group make its averages', async () => {
  // The test before this one expects exactly the groups All and Cubs, so it has to run before this
  // insert.
  await groups.insert({ _id: 'two', groupName: 'Two', players: ['leo', 'kit'], coachId: 'ann', teams: ['lions'] });
  const jump = (playerId: string, load: number, maxJumpHeight: number) =>
    packet(playerId, noon('06-03'), load, { jumps: { numJumps: 1, maxJumpHeight, avgJumpHeight: 0 } });
  await insertPackets([
    ...[jump('leo', 100, 10), jump('lea', 200, 20), jump('lea', 200, 45), jump('lea', 200, 0)],
    // On another team, and not the group's.
    ...[jump('kit', 300, 30), jump('rex', 999, 99)],
  ]);
  const day = { teamId: 'lions', startDate: noon('06-03'), numDaysBack: 0 };
  const { groupDailyLoad } = await TeamBiometrics.getTeamDailyTotalsByGroupForRange(day);
  const none = { groupTotalDistance: 0, accZone4And5: 0, decZone4And5: 0, distanceZone4And5: 0, avgJumpHeight: null };
  const ofDay = { date: '6/3/2019', ...none };
  // The height of 0 is left out, but its jump is counted. All has (10 + 20 + 45) / 3 = 25 from 4
  // jumps; a mean of the two players' means would be 21.25. Two has a load of (100 + 300) / 100 =
  // 4, with kit included because members come from the group and its coach, not from the team's
  // roster.
  expect(groupDailyLoad).toEqual([
    { _id: 'all', groupName: 'All', groupTotalLoad: [{ ...ofDay, groupTotalLoad: 7, totalJumps: 4, avgMaxJump: 25 }] },
    {
      _id: 'cubs',
      groupName: 'Cubs',
      groupTotalLoad: [{ ...ofDay, groupTotalLoad: 6, totalJumps: 3, avgMaxJump: 32.5 }],
    },
    { _id: 'two', groupName: 'Two', groupTotalLoad: [{ ...ofDay, groupTotalLoad: 4, totalJumps: 2, avgMaxJump: 20 }] },
  ]);
});

test('recent load is compared with that of the weeks before, by day and by week', async () => {
  const week = { teamId: 'lions', startDate: noon('03-14'), numDaysBack: 6 };
  const { ratios } = await TeamBiometrics.getAcuteChronicAverages(week);
  expect(ratios).toHaveLength(7);
  // The fifth of the days from 8 to 14 March is the 12th. Its chronic sum covers 21 days, itself
  // included, and just reaches 20 February: 600 + 42.5 + 300 = 942.5. A day later the 600 has
  // dropped out.
  expect(ratios[4]).toMatchObject({
    formattedDate: '03/12/2019',
    acuteWeeklySum: 300,
    chronicWeeklySum: 942.5,
    acuteDaily: 300 / 7,
  });
  expect(ratios[5]).toMatchObject({ chronicWeeklySum: 342.5, ratio: 300 / 342.5 });

  const byWeek = await TeamBiometrics.getAcuteChronicAveragesByWeek(week);
  // The range touches two weeks, which begin on Sundays. Each is compared with the mean of three
  // weeks, its own included: (600 + 0 + 42.5) / 3 for the first, (0 + 42.5 + 300) / 3 for the
  // second.
  expect(byWeek.ratios).toMatchObject([
    { formattedDate: '03/03/2019', weekNumber: 9, acuteWeekly: 42.5, chronicWeekly: 642.5 / 3 },
    { formattedDate: '03/10/2019', weekNumber: 10, acuteWeekly: 300, chronicWeekly: 342.5 / 3 },
  ]);
  // Without any load the answer by day is empty, while the one by week keeps a row for each week.
  // The week of 29 December runs into January and is numbered 0.
  const never = { teamId: 'lions', startDate: noon('12-30'), numDaysBack: 2 };
  expect((await TeamBiometrics.getAcuteChronicAverages(never)).ratios).toEqual([]);
  expect((await TeamBiometrics.getAcuteChronicAveragesByWeek(never)).ratios).toMatchObject([
    { weekNumber: 51, ratio: 0 },
    { weekNumber: 0 },
  ]);
});

test.each([
  ['a billion days', { numDaysBack: 1e9 }],
  ['all days since 1970', { startDate: new Date(0), endDate: new Date() }],
])('totals for a range of %s are refused', async (_, range) => {
  // Not awaited here, so that the rejection reaches `expect`. `asDays` throws it before any
  // packets are summed.
  const asked = TeamBiometrics.getTeamTotalsForRange({ teamId: 'lions', ...range });
  await expect(asked).rejects.toMatchObject({ error: 'range-too-long' });
});

test('the load by group of a long range is refused where hundreds of groups would make a million rows', async () => {
  const empty = { coachId: 'ann', teams: ['kites'], players: [] };
  await groups.insertMany(Array.from({ length: 900 }, (_, index) => ({ ...empty, groupName: `Group ${index}` })));
  const daily = (numDaysBack: number) =>
    TeamBiometrics.getTeamDailyTotalsByGroupForRange({ teamId: 'kites', numDaysBack });
  // 1400 days pass the limit on the range itself, but 900 groups times 1401 days exceed the 50,000
  // rows allowed. With 6 days back it is 900 × 7 = 6300, and groups without players get their rows
  // too.
  await expect(daily(1400)).rejects.toMatchObject({ error: 'range-too-long' });
  expect((await daily(6)).groupDailyLoad).toHaveLength(900);
});
