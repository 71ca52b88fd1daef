/*
 * Checks the tables against a store with one session of half an hour and three packets of two
 * players. All figures follow from these packets, which are alike but for the player, the client's
 * id and the drill, so expected values are simple multiples. The setup runs once and the tests
 * only read the session, so they don't depend on their order.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { recordsOfCsv } from '../../platform/csv';
import { settings } from '../../platform/settings.server';
import { insertPackets, type NewPacket } from '../packets/packet-table.server';
import { teams, users } from '../people/records.server';
import { teamSessions } from '../sessions/records.server';
import {
  getPlayerStatsForSession,
  getStatsPerPlayerForSession,
  getStatsPerPlayerForSessionByTag,
  getStatsPerSession,
} from './session-tables.server';

useStore();
useClubs();
useSettingsOf({});

/**
 * Minutes count from 10:00 UTC, the start of the session; negative ones lie before it.
 */
const at = (minute: number) => new Date(Date.parse('2026-03-10T10:00:00Z') + minute * 60_000);
const of = { teamId: 'lions', teamSessionId: 'wednesday' };
const muscle = { rightQuad: 5, leftQuad: 5, rightHamstring: 5, leftHamstring: 5, rightGlute: 5, leftGlute: 5 };

beforeAll(async () => {
  // There it is Wednesday already.
  await users.updateOne({ _id: 'ann' }, { $set: { profile: { timezone: 'Pacific/Kiritimati' } } });
  // Units other than miles, so that a missing conversion would show.
  await teams.updateOne({ _id: 'lions' }, { $set: { metrics: { distance: 'yards', speed: 'mph' } } });
  // Of the 30 minutes the drill takes 10, which leaves 20 for the time in between.
  await teamSessions.insert({
    _id: 'wednesday',
    teamId: 'lions',
    date: at(0),
    type: 'practice',
    notes: 'Wet',
    startedAt: at(0),
    completedAt: at(30),
    tags: [{ _id: 'sprints', name: 'Sprints', startedAt: at(0), completedAt: at(10), actualDurationSecs: 600 }],
  });
  // Half a mile, a load of 250 hundredths and 90 seconds. Without a tag name the packet lies
  // outside drills.
  const packet = (playerId: string, clientId: string, tagName?: string): NewPacket => ({
    clientId,
    playerId,
    transmitterId: `tap-${playerId}`,
    reportTime: at(0),
    storedAt: at(0),
    teamId: 'lions',
    tag: { teamSessionId: 'wednesday', ...(tagName && { tagName }) },
    distance: { totalDistance: 0.5 },
    load: { traditionalPlayerLoad: 250 },
    totalTime: 90_000,
    muscle,
  });
  // Leo has one packet in the drill and one outside, Lea one in the drill: two rows by player,
  // three by player and drill.
  await insertPackets([packet('leo', '1', 'Sprints'), packet('leo', '2'), packet('lea', '3', 'Sprints')]);
});

test('the table of a session’s players is in the units of the team', async () => {
  const asked = { ...of, groupBy: '$playerId', includePlayerName: true } as const;
  const csv = String(await getStatsPerPlayerForSession({ ...asked, mode: 'rawData' }));
  expect(csv.split('\n')[0]).toMatch(/^"playerName","playerId","_id","totalDistance",.*,"internalLoad"$/);
  const [leo] = recordsOfCsv(csv).filter(({ playerId }) => playerId === 'leo');
  // Two packets of half a mile make 1760 yards, and two loads of 250 make 500 hundredths, which is
  // 5.
  expect(leo).toMatchObject({ playerName: 'Young', totalDistance: '1760', traditionalPlayerLoad: '5' });
  expect(Number(leo?.internalLoad)).toBeCloseTo(Math.sqrt(50) / 5);
  // The default mode writes a file and returns nothing, so the text is compared with what was
  // written.
  expect(await getStatsPerPlayerForSession(asked)).toBeUndefined();
  // The coach's clock is 14 hours ahead, so 10:00 UTC is already midnight of the next day, which
  // the name has to show.
  const file = join(settings().exportDir, '2026-03-11_wednesday_lions-session-biometrics.csv');
  expect(await readFile(file, 'utf8')).toBe(csv);
  // Without groupBy all three packets make one row, with distance in miles and load in hundredths.
  const all = await getStatsPerPlayerForSession({ ...of, mode: 'aggregation' });
  expect(all).toMatchObject({
    sessionData: { totalDistance: 1.5, traditionalPlayerLoad: 750, speedGraphArray: [null, null, null] },
  });
  expect(await getPlayerStatsForSession({ ...of, playerId: 'lea', preAdjustPlayerLoad: true })).toMatchObject({
    traditionalPlayerLoad: 2.5,
  });
});

test('a session’s table has a row for each player and drill, and a period’s table one for each session', async () => {
  const csv = String(await getStatsPerPlayerForSessionByTag({ ...of, mode: 'rawData', includePlayerName: true }));
  const rows = recordsOfCsv(csv).map((row) => [row.playerId, row.tagName, row.tagDuration, row.totalActiveTime]);
  // Sorted as text here, so the order of the table plays no part. Each row holds one packet of 90
  // seconds, hence 1.5 minutes.
  expect(rows.sort()).toEqual([
    ['lea', 'Sprints', '10', '1.5'],
    ['leo', 'N/A', '20', '1.5'],
    ['leo', 'Sprints', '10', '1.5'],
  ]);
  const period = { teamId: 'lions', startDate: at(-60), endDate: at(60), mode: 'rawData' } as const;
  // Lea's one packet gives 0.5 and Leo's two give 1: this table keeps miles although the team uses
  // yards.
  expect(recordsOfCsv(String(await getStatsPerSession(period)))).toMatchObject([
    { date: '03/11/26', sessionDesc: 'Wet', sessionType: 'practice', totalDistance: '0.5' },
    { date: '03/11/26', totalDistance: '1' },
  ]);
});
