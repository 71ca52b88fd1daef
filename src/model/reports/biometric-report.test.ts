/*
 * Checks the daily, weekly and session reports against a real store. The first part scatters
 * packets over two months around a change of the clocks and works out each figure again from the
 * same list. The other two tests set up a few packets by hand, to show which players and packets
 * belong to a session and that a record built late still tells of its own day. The tests share one
 * store, so the first part clears its packets and records after each pair of zones, and the later
 * ones use dates of their own.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { clockIn, dayBefore } from '../../../test/recount';
import { useStore } from '../../../test/store';
import { Dice } from '../../platform/dice';
import { query } from '../../platform/store/database.server';
import { insertPackets, packetTable } from '../packets/packet-table.server';
import { players, teams, users } from '../people/records.server';
import { rebuildFigures } from '../results/session-cache.server';
import { Player } from '../roster/player.server';
import { teamSessions } from '../sessions/records.server';
import { TeamSession } from '../sessions/team-session.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { surveyInstances, surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { ReportsBiometricData } from './biometric-report.server';
import { ReportsBiometricWeeklyData } from './biometric-weekly-report.server';
import { biometricReports, biometricWeeklyReports } from './records.server';

/** Every figure is worked out a second time, from the packets one by one and what the coach's clock showed at each. */
useStore();
useClubs();

interface Measured {
  playerId: string;
  at: Date;
  /** Such as "2026-03-08 21:15:00", on the clocks of the coach and of the head coach. */
  local: string;
  /**
   * The weekly sums below go by this clock, the daily ones by `local`. Around midnight the two can
   * name different days for one packet.
   */
  onTeam: string;
  load: number;
  distance: number;
  speed: number;
  jumps: number;
  type: string | undefined;
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
/**
 * The speed below which nine tenths of the moving ones lie, drawn on a line between two
 * neighbours. For 0, 1, 2 and 3 the 0 is dropped, `place` is 2 * 0.9 = 1.8, and the result is 2 +
 * (3 - 2) * 0.8 = 2.8. A single speed is its own top, and none gives 0.
 */
function topOf(speeds: readonly number[]): number {
  const moving = speeds.filter((speed) => speed > 0).sort((a, b) => a - b);
  const place = (moving.length - 1) * 0.9;
  const [below = 0, above = below] = moving.slice(Math.floor(place));
  return below + (above - below) * (place % 1);
}

// The third case sets the two clocks apart: the coach's day changes length in Sydney while the
// team's days run on New York time.
describe.each([
  ['New York, around a day of 23 hours', 'ann', 'America/New_York', 'America/New_York', '2026-03-08'],
  ['Sydney, around a day of 25 hours', 'ann', 'Australia/Sydney', 'Australia/Sydney', '2026-04-05'],
  ['an assistant in Sydney of a team in New York', 'all', 'Australia/Sydney', 'America/New_York', '2026-10-04'],
])('biometrics: %s', (_, coachId, zone, teamZone, changed) => {
  const [clock, teamClock] = [clockIn(zone), clockIn(teamZone)];
  const measured: Measured[] = [];
  const team = { teamId: 'lions', userId: coachId };

  beforeAll(async () => {
    // The head coach's zone goes first. In the first two cases both writes meet the same user with
    // the same zone, in the third they set two users.
    await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': teamZone } });
    await users.updateOne({ _id: coachId }, { $set: { 'profile.timezone': zone } });
    const dice = new Dice(7);
    const end = Date.parse(changed) + 3 * 86_400_000;
    // Steps of 20 to 420 minutes going back from the end, so the list runs from newest to oldest.
    // 62 days are enough, as the oldest week summed below starts at most 30 + 6 + 14 = 50 days
    // before its report.
    for (let ago = 0; ago < 62 * 24 * 60; ago += 20 + 400 * dice.next()) {
      // Cut to whole seconds, since `local` shows no smaller part.
      const at = new Date(Math.floor((end - ago * 60_000) / 1000) * 1000);
      measured.push({
        playerId: dice.next() < 0.6 ? 'leo' : 'lea',
        at,
        local: clock.format(at),
        onTeam: teamClock.format(at),
        load: Math.floor(dice.next() * 500),
        distance: dice.next(),
        speed: dice.next() < 0.2 ? 0 : Math.floor(dice.next() * 90) / 10,
        jumps: Math.floor(dice.next() * 3),
        type: ['practice', 'game', undefined][Math.floor(dice.next() * 3)],
      });
    }
    await insertPackets(
      measured.map(({ playerId, at, load, distance, speed, jumps, type }, index) => ({
        clientId: `${index}`,
        playerId,
        reportTime: at,
        storedAt: at,
        load: { traditionalPlayerLoad: load },
        distance: { totalDistance: distance },
        speed: { avgSpeed: speed },
        jumps: { numJumps: jumps },
        ...(type && { teamId: 'lions', tag: { teamSessionId: `any ${type}`, teamSessionType: type } }),
      })),
    );
  });

  // The next pair of zones inserts its own packets for the same two players, and leftovers would
  // add to its sums.
  afterAll(async () => {
    await query(`delete from ${packetTable}`);
    await biometricReports.remove({});
    await biometricWeeklyReports.remove({});
  });

  test('the daily report covers the coach’s own day, however long it is', async () => {
    const loads: number[] = [];
    // Oldest first, so that from the second day on there is an earlier record to compare with.
    for (const day of [dayBefore(changed, 1), changed, dayBefore(changed, -1)]) {
      const packets = measured.filter(({ local }) => local.startsWith(day));
      // Any moment of the day stands for it.
      const reportDate = packets[loads.length]?.at as Date;
      expect(await ReportsBiometricData.createTeamBiometricReportData({ ...team, reportDate })).toBeTruthy();
      // Asked by the name of the day, while it was built from a moment within it; both have to
      // lead to the same record.
      const report = await ReportsBiometricData.getTeamBiometricReportData({ ...team, reportDate: day });
      if (!report) throw new Error(`The record of ${day} isn't there`);

      expect(clock.format(report.reportDate)).toBe(`${day} 00:00:00`);
      expect(report.timezone).toBe(zone);
      // In the order in which the report lists them, so `place` below picks the same player in
      // both.
      const ofPlayers = ['leo', 'lea'].map((playerId) => packets.filter((packet) => packet.playerId === playerId));
      // Packets hold a hundred times the load that a report shows: 250 in a packet counts as 2.5.
      const loadOf = (some: readonly Measured[]) => sum(some.map(({ load }) => load)) / 100;
      const distanceOf = (some: readonly Measured[]) => sum(some.map(({ distance }) => distance));
      const tops = ofPlayers.map((own) => topOf(own.map(({ speed }) => speed)));
      for (const [place, { lastName, biometricData }] of report.allPlayerDocsWithBiometricData.entries()) {
        expect(lastName).toBe(['Young', 'Abbot'][place]);
        expect(biometricData.traditionalPlayerLoad).toBeCloseTo(loadOf(ofPlayers[place] ?? []), 6);
        expect(biometricData.totalDistance).toBeCloseTo(distanceOf(ofPlayers[place] ?? []), 6);
        expect(biometricData.avgMaxSpeed).toBeCloseTo(tops[place] ?? Number.NaN, 6);
      }
      expect(report.traditionalPlayerLoad).toBeCloseTo(loadOf(packets), 6);
      expect(report.traditionalPlayerLoadTeamAvg).toBeCloseTo(loadOf(packets) / 2, 6);
      expect(report.avgPlayerDistance).toBeCloseTo(distanceOf(packets) / 2, 6);
      expect(report.avgMaxSpeed).toBeCloseTo(sum(tops) / 2, 6);
      expect(report.numJumps).toBe(sum(packets.map(({ jumps }) => jumps)));

      // No two packets are of the same five minutes.
      const oldestFirst = [...packets].reverse();
      // The list was made from newest to oldest and the graph runs the other way. Each packet has
      // a bar to itself, so the values can be compared one to one.
      expect(report.teamRpeLoadArray.map(({ value }) => value)).toEqual(oldestFirst.map(({ load }) => load / 100));
      // The start of the five minutes on a clock of twelve hours: 21:17 becomes "9:15pm", and
      // 00:07 becomes "12:05am".
      const labelOf = ({ local }: Measured) => {
        const [hour = 0, minute = 0] = local.slice(11).split(':').map(Number);
        return `${hour % 12 || 12}:${String(minute - (minute % 5)).padStart(2, '0')}${hour < 12 ? 'am' : 'pm'}`;
      };
      expect(report.speedIntervalGraphArray.map(({ label }) => label)).toEqual(oldestFirst.map(labelOf));

      const before = loads.at(-1);
      // Rounded as the record stores it, because the change of the next day is worked out from the
      // stored figure.
      loads.push(Math.round(loadOf(packets)));
      expect(report.currentTeamLoad).toBe(loads.at(-1));
      // The first day has nothing before it, so the key must be missing and not 0.
      if (before === undefined) expect(report).not.toHaveProperty('teamLoadPercentChange');
      else expect(report.teamLoadPercentChange).toBeCloseTo((loads.at(-1) ?? 0) / before - 1, 6);
    }
  });

  test('the weekly report has the days, weeks and players up to its day', async () => {
    for (const day of [changed, dayBefore(changed, -1)]) {
      const reportDate = measured.find(({ local }) => local.startsWith(day))?.at as Date;
      await ReportsBiometricWeeklyData.createTeamBiometricWeeklyData({ teamId: 'lions', coachId, reportDate });
      const asked = { teamId: 'lions', coachId, reportDate: day };
      const report = await ReportsBiometricWeeklyData.getTeamBiometricWeeklyData(asked);
      if (!report) throw new Error(`The record of ${day} isn't there`);

      expect(clock.format(report.reportDate)).toBe(`${day} 00:00:00`);
      // Adds up whole days with both ends included. The dates are written year first, so comparing
      // them as text puts them in order of time.
      const loadOf = (from: string, to: string, fits: (packet: Measured) => boolean = () => true) =>
        sum(
          measured
            .filter((packet) => packet.onTeam.slice(0, 10) >= from && packet.onTeam.slice(0, 10) <= to && fits(packet))
            .map(({ load }) => load),
        ) / 100;
      // Six days back and the day itself make the seven days of the week up to the report.
      const first = dayBefore(day, 6);
      expect(report.practiceOnly.weeklyPlayerLoad).toBeCloseTo(
        loadOf(first, day, ({ type }) => type === 'practice'),
        6,
      );
      expect(report.practiceAndGame.weeklyPlayerLoad).toBeCloseTo(
        loadOf(first, day, ({ type }) => type !== undefined),
        6,
      );
      // Per player the packets without a session count too, unlike in the two sums above.
      for (const { _id, traditionalPlayerLoad } of report.perPlayerData.playerData) {
        expect(traditionalPlayerLoad).toBeCloseTo(
          loadOf(first, day, ({ playerId }) => playerId === _id),
          6,
        );
      }
      const days = [6, 5, 4, 3, 2, 1, 0].map((ago) => dayBefore(day, ago));
      // As the graph labels its days: "2026-03-08" becomes "3/8/26".
      const written = (of: string) => `${Number(of.slice(5, 7))}/${Number(of.slice(8))}/${of.slice(2, 4)}`;
      expect(report.teamByDayGraphData.map(({ date }) => date)).toEqual(days.map(written));
      for (const [place, { totalTeamLoad }] of report.teamByDayGraphData.entries()) {
        expect(totalTeamLoad).toBeCloseTo(loadOf(days[place] ?? '', days[place] ?? ''), 6);
      }
      const weeks = report.teamByWeekGraphData.map(({ totalTeamLoad }) => totalTeamLoad);
      // Weeks begin on Sunday. A bare date is read as midnight UTC, so its weekday has to be asked
      // in UTC as well.
      const sunday = dayBefore(day, new Date(day).getUTCDay());
      const sundays = [21, 14, 7, 0].map((ago) => dayBefore(sunday, ago));
      expect(weeks).toHaveLength(4);
      for (const [place, of] of sundays.entries()) {
        // Sorting picks the earlier of the week's Saturday and the day of the report, so the
        // current week ends with the report.
        expect(weeks[place]).toBeCloseTo(loadOf(of, [dayBefore(of, -6), day].sort()[0] ?? day), 6);
      }

      const { ratios } = report.acuteChronicAverages;
      expect(ratios).toHaveLength(7);
      for (const [place, { acuteDaily, chronicDaily }] of ratios.entries()) {
        // The first of the seven entries is six days back, the last is the day itself. Each has
        // its own 7 and 21 days, which reach back before the week shown.
        const last = dayBefore(day, 6 - place);
        expect(acuteDaily).toBeCloseTo(loadOf(dayBefore(last, 6), last) / 7, 6);
        expect(chronicDaily).toBeCloseTo(loadOf(dayBefore(last, 20), last) / 21, 6);
      }
      const [weekly] = report.acuteChronicWeeklyAverages.ratios;
      // The Sunday on or before the day 30 days back. For 2026-03-08 that day is Friday, February
      // 6, so the week starts on February 1, and the three weeks for the chronic load start on
      // January 18.
      const firstSunday = dayBefore(dayBefore(day, 30), new Date(dayBefore(day, 30)).getUTCDay());
      expect(weekly?.acuteWeekly).toBeCloseTo(loadOf(firstSunday, dayBefore(firstSunday, -6)), 6);
      expect(weekly?.chronicWeekly).toBeCloseTo(loadOf(dayBefore(firstSunday, 14), dayBefore(firstSunday, -6)) / 3, 6);
    }
  });
});

test('the report of a session has only its own packets, and is never taken for that of a day', async () => {
  const startedAt = new Date('2026-05-04T14:00:00Z');
  const at = (minutes: number) => new Date(startedAt.getTime() + minutes * 60_000);
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/New_York' } });
  await teams.updateOne({ _id: 'lions' }, { $set: { metrics: { distance: 'yards', speed: 'mph' } } });
  await players.updateOne({ _id: 'leo' }, { $set: { cellPhone: '5550100199' } });
  // His last answers are too old to tell how he is.
  const answered = { surveyId: 'old', playerId: 'leo', complete: true, created: new Date('2026-02-04T14:00:00Z') };
  // He has answered once, so his missing health counts as 0 and gives the red expected below
  // instead of no colour.
  await surveyInstances.insert(answered);
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', date: at(0), startedAt, completedAt: at(60) });
  const stamped = { teamId: 'lions', tag: { teamSessionId, teamSessionType: 'practice' } };
  // Stamped for the session unless told otherwise; an empty stamp makes a packet that belongs to
  // no session.
  const packet = (playerId: string, minutes: number, load: number, stamp: object = stamped) => ({
    clientId: `${playerId} ${minutes}`,
    playerId,
    reportTime: at(minutes),
    storedAt: at(minutes),
    load: { traditionalPlayerLoad: load },
    ...stamp,
  });
  // One of the transmitters doesn't count for the session, and one packet came later.
  await insertPackets([
    packet('leo', 1, 300),
    packet('leo', 2, 100),
    packet('lea', 20, 900, {}),
    packet('lea', 90, 50, {}),
  ]);

  const team = { teamId: 'lions', userId: 'ann', reportDate: startedAt };
  await ReportsBiometricData.createTeamBiometricReportData({ ...team, teamSessionId });
  // The record of the session starts on this day too, but a search for the day asks for `null` as
  // the session and passes it over.
  expect(await ReportsBiometricData.getTeamBiometricReportData(team)).toBeUndefined();
  const report = await ReportsBiometricData.getTeamBiometricReportData({ ...team, teamSessionId });
  // The two stamped packets give 300 + 100 = 400, which the report shows as 4 and the data of the
  // session as 400.
  expect(report).toMatchObject({
    reportDate: startedAt,
    traditionalPlayerLoad: 4,
    teamMetrics: { distance: 'yards' },
    teamSessionTagData: { teamSession: { _id: teamSessionId }, playerTeamSessionData: { traditionalPlayerLoad: 400 } },
  });
  expect(report?.allPlayerDocsWithBiometricData).toMatchObject([{ _id: 'leo', playerHealthColor: '#F34833' }]);
  // The number is stored with the player, so this shows that the report copies chosen fields and
  // not the whole player.
  expect(JSON.stringify(report)).not.toContain('5550100199');
  expect(report?.teamGroupsWithPlayerDocs.map((group) => [group.groupName, group.players.length])).toEqual([
    ['Cubs', 0],
    ['Other Players', 1],
  ]);
  // Also who trained beside the session shows when the field was busy.
  expect(report?.teamRpeLoadArray.map(({ value, color }) => [value, color])).toEqual([
    [4, '#00A3DA'],
    [9, '#9a9a9d'],
  ]);

  // Built again it is the same record, without what no longer holds.
  await biometricReports.updateOne({ _id: report?._id ?? '' }, { $set: { accPercentChange: 1 } });
  // The same id shows that the record was replaced in place, and the planted field must not
  // outlive that.
  expect(await ReportsBiometricData.createTeamBiometricReportData({ ...team, teamSessionId })).toBe(report?._id);
  expect(await biometricReports.get(report?._id ?? '')).not.toHaveProperty('accPercentChange');

  await ReportsBiometricData.createTeamBiometricReportData(team);
  const day = await ReportsBiometricData.getTeamBiometricReportData(team);
  // For the day no stamp is needed, so the second player counts as well.
  expect(day?.allPlayerDocsWithBiometricData).toHaveLength(2);
  expect(day).not.toHaveProperty('teamSessionTagData');
  const none = { ...team, reportDate: new Date('2026-05-01T14:00:00Z') };
  expect(await ReportsBiometricData.createTeamBiometricReportData(none)).toBeUndefined();
});

test('a report tells how the players were on its day, and of all who took part, whenever it is made', async () => {
  const day = '2026-06-10';
  const at = (minutes: number) => new Date(Date.parse(`${day}T14:00Z`) + minutes * 60_000);
  await createInitialSurveys({ teamId: 'lions', coachId: 'ann', localTimeZone: 'America/New_York' });
  const survey = (await surveys.findOne({}, { sort: { title: -1 } })) as SurveyDoc;
  const answer = (on: string, answers: number, playerId = 'leo') =>
    storeAnswered({ survey, playerId, created: new Date(`${on}T12:00Z`), answers });
  // Noon UTC is morning in New York, so each answer falls on the date it is given for. The last is
  // the one on the day of the report.
  for (const ago of [3, 2, 1, 0]) await answer(dayBefore(day, ago), ago === 0 ? 5 : 4);
  const wearers = ['leo', 'lea', 'kit', 'rex'];
  await players.updateMany({ _id: { $in: wearers } }, { $set: { teams: ['lions'], coach: 'ann' } });
  await insertPackets(
    wearers.map((playerId, index) => ({
      ...{ clientId: `of ${playerId}`, playerId, transmitterId: `tap-${playerId}` },
      ...{ reportTime: at(index), storedAt: at(index), load: { traditionalPlayerLoad: 100 } },
    })),
  );
  const times = { date: at(0), startedAt: at(0), completedAt: at(60), actualTotalDurationSecs: 3600 };
  const teamSessionId = await TeamSession.addTeamSession({ teamId: 'lions', ...times });
  // Done before the first report, since the builder itself tags with `retag: false`.
  await rebuildFigures({ teamId: 'lions', teamSessionId, retag: true });

  // Builds the record anew at each call and then reads it, so each comparison below is about a
  // late build and not about a stored copy. Without `readerId` it is left undefined.
  const made = async (of: object, readerId?: string) => {
    const asked = { teamId: 'lions', userId: 'ann', reportDate: at(0), ...of };
    await ReportsBiometricData.createTeamBiometricReportData(asked);
    const report = await ReportsBiometricData.getTeamBiometricReportData({ ...asked, readerId });
    if (!report) throw new Error('There is no record');
    const { greenCount, redCount, teamStatusColor, traditionalPlayerLoadTeamAvg } = report;
    const trained = report.allPlayerDocsWithBiometricData.map((player) => [player.lastName, player.playerHealthColor]);
    return { greenCount, redCount, teamStatusColor, traditionalPlayerLoadTeamAvg, trained };
  };
  const [green, none] = ['#15BF81', undefined];
  // Four packets of 100 for four players come to a load of 1 each. One player has answered, hence
  // a single green.
  const healths = { greenCount: 1, redCount: 0, teamStatusColor: green, traditionalPlayerLoadTeamAvg: 1 };
  const everybody = {
    ...healths,
    trained: [
      ['Young', green],
      ['Abbot', none],
      ['Miller', none],
      ['Barker', none],
    ],
  };
  expect(await made({ teamSessionId })).toEqual(everybody);
  expect(await made({})).toEqual(everybody);

  // Since then one has fallen ill, one has answered for the first time, one has changed teams, and one was removed.
  await answer(dayBefore(day, -3), 1);
  await players.updateOne({ _id: 'leo' }, { $set: { playerHealth: 0.2, playerColor: 'red', coachWarning: 'Ill' } });
  await answer(dayBefore(day, -3), 4, 'lea');
  await players.updateOne({ _id: 'lea' }, { $set: { playerHealth: 0.8, playerColor: 'green' } });
  await players.updateOne({ _id: 'kit' }, { $set: { teams: ['kites'] } });
  await Player.removePlayer('rex');
  // The two who left are found through their stamped packets and keep their names and places. The
  // new answer changes no colour, as it came after the day.
  expect(await made({ teamSessionId })).toEqual(everybody);
  // This reader sees one of the four, and the others are gone from the list.
  expect((await made({ teamSessionId }, 'grouped')).trained).toEqual([['Abbot', none]]);
  // A day lists those on the team now, so the players aren't compared here. The average stays 1,
  // with two packets of 100 for two players.
  expect(await made({})).toMatchObject(healths);
});
