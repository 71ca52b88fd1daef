/*
 * Checks that a drill which runs twice in one session keeps separate figures, by comparing what
 * the server stored with figures worked out here from the raw packets. The setup stores the
 * packets of two simulated wearers, adds a session, writes its drills and rebuilds its figures.
 * The tests then read that one session in different ways. The last one spoils the stored figures
 * and takes a player off the team, so it has to stay behind the others.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { hurryJobs } from '../../../test/queue';
import { useStore } from '../../../test/store';
import { recordsOfCsv } from '../../platform/csv';
import { stopJobs } from '../../platform/jobs/jobs.server';
import { startQueue } from '../../platform/jobs/queue.server';
import { mean, sum } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import type { StoragePacket } from '../packets/packet';
import { insertPackets } from '../packets/packet-table.server';
import { SimulatedWearer } from '../packets/simulated-wearer';
import { teamSessions } from '../sessions/records.server';
import { TeamSession } from '../sessions/team-session.server';
import { mendOldSessions } from './old-sessions.server';
import { playerRowTable } from './player-rows.server';
import { rebuildFigures } from './session-cache.server';
import { getTeamSessionById } from './session-lists.server';
import { getStatsPerPlayerForSessionByTag } from './session-tables.server';
import { getTeamSessionData } from './session-totals.server';
import { TeamSessionData } from './team-session-data.server';

useStore();
useClubs();
afterAll(stopJobs);

const minute = (minutes: number) => new Date(Date.parse('2026-03-10T10:00:00Z') + minutes * 60_000);
/** Sprints ran twice, and Lea left in the middle of the second time. */
const drills = [
  { name: 'Sprints', from: 0, to: 3 },
  { name: 'Jumps', from: 3, to: 5 },
  { name: 'Sprints', from: 6, to: 11 },
] as const;
const packets: Record<string, StoragePacket[]> = {};
/**
 * The id is filled in by the setup, so tests must read or spread this object while they run, not
 * while the module loads.
 */
const of = { teamId: 'lions', teamSessionId: '' };

beforeAll(async () => {
  // Lea’s packets stop at minute 8, two minutes into the second Sprints (6 to 11), so she still
  // counts as a player of both runs.
  for (const [playerId, end] of [['leo', 12] as const, ['lea', 8] as const]) {
    const wearer = new SimulatedWearer(`tap-${playerId}`, end);
    packets[playerId] = wearer.packets({ from: minute(0), to: minute(end), effort: 0.8, jumps: 3 });
    await insertPackets(packets[playerId].map((packet) => ({ ...packet, playerId, storedAt: packet.reportTime })));
  }
  // The clock shows 12 minutes, but the drills fill 3 + 2 + 5 = 10 of them, hence 600 seconds.
  of.teamSessionId = await TeamSession.addTeamSession({
    teamId: 'lions',
    date: minute(0),
    type: 'practice',
    startedAt: minute(0),
    completedAt: minute(12),
    actualTotalDurationSecs: 600,
    // As old sessions have them: with the id of the catalogue's drill, and only the place tells them apart.
    tags: [],
  });
  // Both Sprints get the same id, and sequence 0 and 2 tell them apart. The second lasts (11 - 6)
  // * 60 = 300 seconds.
  const tags = drills.map(({ name, from, to }, sequence) => ({
    ...{ _id: name, name, sequence, startedAt: minute(from), completedAt: minute(to) },
    actualDurationSecs: (to - from) * 60,
  }));
  await teamSessions.updateOne({ _id: of.teamSessionId }, { $set: { tags } });
  await rebuildFigures({ ...of, retag: true });
});

/** What a player did in a run, by when it was measured. */
function inRun(playerId: string, { from, to }: (typeof drills)[number]) {
  // The end is left out, so a packet at minute 3 belongs to Jumps and not to the first Sprints as
  // well.
  const own = (packets[playerId] ?? []).filter(
    ({ reportTime }) => reportTime >= minute(from) && reportTime < minute(to),
  );
  // Six muscle values are left for the mean. Packets with means 3 and 4 give 9 + 16 = 25, whose
  // root 5, divided by 5, is an internal load of 1.
  const muscles = own.map(({ muscle: { frequency: _, medianFrequency: __, ...six } }) => mean(Object.values(six)) ** 2);
  return {
    load: sum(own.map(({ load }) => load.traditionalPlayerLoad)) / 100,
    distance: sum(own.map(({ distance }) => distance.totalDistance)),
    active: sum(own.map(({ load, totalTime }) => (load.traditionalPlayerLoad >= 3 ? totalTime : 0))),
    internalLoad: Math.sqrt(sum(muscles)) / 5,
  };
}

/**
 * Internal load is added here as two finished roots, one for each player, so half of it can stand
 * for the average player further down.
 */
const together = (run: (typeof drills)[number], figure: keyof ReturnType<typeof inRun>) =>
  inRun('leo', run)[figure] + inRun('lea', run)[figure];

/**
 * Throws at the first difference, so it serves both as a test and as a condition that a wait can
 * repeat until a rebuild is done.
 */
async function expectRunsApart(): Promise<void> {
  const session = await getTeamSessionById(of);
  const report = await getTeamSessionData(of);
  for (const [place, run] of drills.entries()) {
    const { sessionData, playerData } = session?.tags?.[place] ?? {};
    expect(sessionData?.traditionalPlayerLoad).toBeCloseTo(together(run, 'load'), 6);
    expect(sessionData?.playerCount).toBe(2);
    for (const { _id, traditionalPlayerLoad } of playerData ?? []) {
      expect(traditionalPlayerLoad).toBeCloseTo(inRun(_id.playerId, run).load, 6);
    }
    expect(report?.tags[place]?.traditionalPlayerLoad).toBeCloseTo(together(run, 'load'), 6);
  }
}

test(
  'each run of a drill that ran twice has its own figures, on the session’s card and in its report',
  expectRunsApart,
);

test('the totals of a drill that ran twice count each run once, for the team and for a player', async () => {
  const asked = { teamId: 'lions', fromDate: minute(-60), toDate: minute(60) };
  const [jumps, sprints] = await TeamSessionData.getDrillAveragesForDays(asked);
  expect([jumps?._id, sprints?._id]).toEqual(['Jumps', 'Sprints']);
  const runs = drills.filter(({ name }) => name === 'Sprints');
  const total = (figure: keyof ReturnType<typeof inRun>) => sum(runs.map((run) => together(run, figure)));
  // Runs are counted here, not sessions: the one session gives 2, and the time is (3 + 5) * 60 =
  // 480 seconds.
  expect(sprints).toMatchObject({ sessions: 2, totalTime: 480 });
  expect(sprints?.traditionalPlayerLoad).toBeCloseTo(total('load'), 6);
  expect(sprints?.perPlayer.traditionalPlayerLoad).toBeCloseTo(total('load') / 2, 6);
  expect(sprints?.perPlayer.distance).toBeCloseTo(total('distance') / 2, 6);
  expect(sprints?.perPlayer.totalActiveTime).toBeCloseTo(total('active') / 2, 6);
  expect(sprints?.perPlayer.internalLoad).toBeCloseTo(total('internalLoad') / 2, 6);
});

test('the file by players and drills has a row for each run of a drill, with its own minutes', async () => {
  const rows = recordsOfCsv(String(await getStatsPerPlayerForSessionByTag({ ...of, mode: 'rawData' })));
  const leo = rows.filter(({ playerId }) => playerId === 'leo');
  // The row without a drill covers minutes 5 to 6 and 11 to 12, which makes 2. It comes first, so
  // a drill’s row is one further down than its place.
  expect(leo.map(({ tagName, tagDuration }) => [tagName, tagDuration])).toEqual([
    ['N/A', '2'],
    ['Sprints', '3'],
    ['Jumps', '2'],
    ['Sprints', '5'],
  ]);
  for (const [place, run] of drills.entries()) {
    expect(Number(leo[place + 1]?.traditionalPlayerLoad)).toBeCloseTo(inRun('leo', run).load, 6);
  }
});

test('the figures of an old session in which a drill ran twice are rebuilt once, from the stamps of its packets', async () => {
  // As it was kept: each run with the figures of both, and one row of each player for all runs.
  const session = await teamSessions.get(of.teamSessionId);
  const tags = session?.tags?.map((drill) => ({
    ...drill,
    sessionData: drill.sessionData && { ...drill.sessionData, traditionalPlayerLoad: 1000 },
  }));
  await teamSessions.updateOne({ _id: of.teamSessionId }, { $set: { tags } });
  // The rows of the second run go first, since clearing the column would leave nothing to pick
  // them by.
  await query(`delete from "${playerRowTable}" where "tagSequence" = 2`);
  await query(`update "${playerRowTable}" set "tagId" = null, "tagSequence" = null`);
  // Lea has left the team since: her packets would lose their stamps if they were given anew.
  await query(`update players set doc = jsonb_set(doc, '{teams}', '[]') where _id = 'lea'`);
  // What the session's making has left to do would give them anew.
  await query('delete from graphile_worker._private_jobs');
  startQueue();
  await mendOldSessions();
  await hurryJobs();
  await vi.waitFor(expectRunsApart, 20_000);
  // A select without columns gives an empty object for each job, so an empty list means that none
  // is left.
  const jobs = () => query('select from graphile_worker.jobs');
  await vi.waitFor(async () => expect(await jobs()).toEqual([]));
  await mendOldSessions();
  expect(await jobs()).toEqual([]);
});
