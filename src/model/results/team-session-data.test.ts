/*
 * Checks the figures of TeamSessionData against a store with four past sessions of one team, on
 * three days of its calendar. The sessions are stored once and the tests only read them, so a
 * changed load or time there shifts the expected numbers of several tests. Those are mostly
 * written as sums and fractions that show which loads went in.
 */
import { beforeAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { storePastSessions } from '../../../test/past-sessions';
import { useStore } from '../../../test/store';
import { colors } from '../colors';
import { users } from '../people/records.server';
import { TeamSessionData } from './team-session-data.server';

useStore();
useClubs();

/** Ten hours ahead of UTC until 5 April, when the clocks go back by half an hour. */
const timezone = 'Australia/Lord_Howe';

const all = { teamId: 'lions', fromDate: new Date('2026-03-01Z'), toDate: new Date('2026-05-01Z') };

beforeAll(async () => {
  // The zone decides the days. In UTC the two sessions of 4 April would fall on the 3rd and the
  // 4th, and the game on the 5th.
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': timezone } });
  // By day, leo has 80, then 10 + 20, then 50; lea has nothing in March, then 30 and 70.
  await storePastSessions('lions', {
    old: { at: '2026-03-25T09:00:00+11:00', loads: { leo: 80 } },
    early: {
      at: '2026-04-04T07:00:00+11:00',
      notes: 'Hot',
      loads: { leo: 10, lea: 30 },
      drills: { Sprints: 1, Jumps: 3 },
    },
    late: {
      at: '2026-04-04T23:30:00+11:00',
      notes: 'Wet',
      loads: { leo: 20 },
      minutes: 0,
      drills: { Sprints: 0, Jumps: 4 },
    },
    // Just after midnight, and by the offset of the day before just before it.
    game: { at: '2026-04-06T00:10:00+10:30', type: 'game', loads: { leo: 50, lea: 70 }, drills: { Jumps: 5 } },
  });
});

test('the load of a day is the mean of what its players did in all sessions, on the team’s calendar', async () => {
  // Loads are added up per player before the mean is taken: on 4 April leo's 10 + 20 and lea's 30
  // give 30, where a mean over the single results would give 20. Notes come once for each player
  // in a session, hence "Hot" twice.
  const days = await TeamSessionData.getTeamSessionDataByDays(all);
  expect(days.map(({ _id, traditonalPlayerLoad }) => [_id.month, _id.day, traditonalPlayerLoad])).toEqual([
    [3, 25, 80],
    [4, 4, 30],
    [4, 6, 60],
  ]);
  // A session of no minutes has no load a minute.
  expect(days[1]).toMatchObject({ loadPerMinute: (10 / 60 + 30 / 60) / 2, notes: ['Hot', 'Wet', 'Hot'] });
  const games = await TeamSessionData.getTeamSessionDataByDays({ ...all, sessionTypes: ['game'] });
  expect(games.map(({ _id }) => _id.day)).toEqual([6]);
  expect(await TeamSessionData.getTeamSessionDataByDays({ ...all, sessionTypes: [] })).toEqual([]);
});

test('the load of the latest days is compared with the means of one week and of three', async () => {
  const asked = { teamId: 'lions', numSessions: 2, startingFrom: new Date('2026-04-10Z') };
  const points = await TeamSessionData.getTeamSessionDataForDays(asked);
  // For 6 April the week holds 30 and 60, which makes 45, and three weeks also reach the 80 of 25
  // March. Days without sessions are left out of the means, not counted as zero. That March day is
  // no point itself, as only two are asked for.
  const later = { teamSessionId: null, acuteAvgLoad: 45, chronicAvgLoad: (80 + 30 + 60) / 3, ratio: 45 / (170 / 3) };
  expect(points).toEqual([
    {
      label: '04/04',
      value: 30,
      teamSessionId: null,
      date: new Date('2026-04-04T00:00:00+11:00'),
      acuteAvgLoad: 30,
      chronicAvgLoad: 55,
      ratio: 30 / 55,
    },
    { ...later, label: '04/06', value: 60, date: new Date('2026-04-06T00:00:00+10:30'), color: colors.green },
  ]);
  const at = (day: string) => TeamSessionData.getTeamSessionDataForDays({ ...asked, startingFrom: new Date(day) });
  // Before the first session the answer is null, not an empty list.
  expect(await at('2026-01-01Z')).toBeNull();
  // After months without a session they are still the latest.
  expect(await at('2026-12-01Z')).toEqual(points);
  // Here each player's day counts once: 30 and 30 on 4 April, 50 and 70 on the 6th. The 80 lies
  // before the start.
  const norm = { teamId: 'lions', startDate: new Date('2026-04-01Z'), endDate: new Date('2026-04-10Z') };
  expect(await TeamSessionData.getNormalValuesForTimePeriod(norm)).toMatchObject({ avgLoad: (30 + 30 + 50 + 70) / 4 });
});

test('figures of players and drills are averaged by day, by kind of session and by day of the week', async () => {
  // avgLoad divides by days, not sessions: leo's 160 came in four sessions on three days. The
  // inner lists hold one day each.
  const players = await TeamSessionData.getPlayerAveragesForDays(all);
  expect(players).toMatchObject([
    { _id: 'leo', traditionalPlayerLoad: 160, avgLoad: 160 / 3, allLoads: [[80], [10, 20], [50]] },
    { _id: 'lea', traditionalPlayerLoad: 100, avgLoad: 50, sessionIds: [['early'], ['game']] },
  ]);
  const april = { ...all, fromDate: new Date('2026-04-01Z'), playerIds: ['leo'], groupBy: 'player-days' };
  // The norm reaches back before fromDate: 55 is the mean of March's 80 and the 30 of 4 April.
  const days = await TeamSessionData.getPlayerAveragesForDaysWithNormalData(april);
  expect(days).toMatchObject([
    { _id: { day: 4, playerId: 'leo' }, distance: 3, normalData: { avgLoad: 55 } },
    { _id: { day: 6, playerId: 'leo' }, distance: 5, normalData: { avgLoad: 160 / 3 } },
  ]);
  // A span picks which days are returned but leaves their norm alone, so the 6th still equals the
  // record found without spans.
  const span = { from: new Date('2026-04-05Z'), to: new Date('2026-04-07Z') };
  expect(await TeamSessionData.getPlayerAveragesForDaysWithNormalData({ ...april, daySpans: [span] })).toEqual([
    days[1],
  ]);
  // The norm has all of the day, also what the range leaves out.
  const atNoon = { ...april, toDate: new Date('2026-04-04T12:00:00+11:00') };
  expect(await TeamSessionData.getPlayerAveragesForDaysWithNormalData(atNoon)).toMatchObject([
    { traditionalPlayerLoad: 10, normalData: { avgLoad: 55 } },
  ]);

  const lea = { ...all, playerIds: ['lea'] };
  expect(await TeamSessionData.getPlayerAveragesForSessionTypes(lea)).toMatchObject([
    { _id: { playerId: 'lea', sessionType: 'game' }, distance: 7 },
    { _id: { playerId: 'lea', sessionType: 'practice' }, distance: 3 },
  ]);
  // Days count from Sunday as 1, so Monday 6 April is 2 and Saturday 4 April is 7.
  expect(await TeamSessionData.getPlayerAveragesForDayOfWeek(lea)).toMatchObject([
    { _id: { dayOfWeek: 2 }, distance: 7 },
    { _id: { dayOfWeek: 7 }, distance: 3 },
  ]);
  expect(await TeamSessionData.getPlayerDataBySessions(lea)).toMatchObject([
    { _id: { teamSessionId: 'early' }, notes: 'Hot', sessionType: 'practice' },
    { _id: { teamSessionId: 'game' }, sessionType: 'game' },
  ]);
  // Jumps adds up 3 + 4 + 5, and its 1800 of time over two days gives 900. The list must match in
  // length, so Sprints may not appear.
  expect(await TeamSessionData.getDrillAveragesForDays(all)).toMatchObject([
    { _id: 'Jumps', traditionalPlayerLoad: 12, days: 2, sessions: 3, totalTime: 1800, avgTime: 900 },
  ]);
});

test('averages that are asked for with certain fields have only those', async () => {
  // One selection serves three kinds of record, and each returns only the names it has, besides
  // its _id.
  const fields = { firstName: 1, avgLoad: 1, notes: 1, days: 1 } as const;
  expect(await TeamSessionData.getPlayerAveragesForDays({ ...all, fields })).toEqual([
    { _id: 'leo', firstName: 'leo', avgLoad: 160 / 3 },
    { _id: 'lea', firstName: 'lea', avgLoad: 50 },
  ]);
  const [day] = await TeamSessionData.getTeamSessionDataByDays({ ...all, fields });
  expect(day).toEqual({ _id: { year: 2026, month: 3, day: 25 }, notes: [] });
  expect(await TeamSessionData.getDrillAveragesForDays({ ...all, fields })).toEqual([{ _id: 'Jumps', days: 2 }]);
});
