/*
 * Checks that sessions which are moved, copied or imported keep their times, drills and figures
 * together, and that packets go to the right session afterwards. Some tests call the methods
 * through an endpoint as a named person, others use the functions directly. Where background jobs
 * bring the result, the data are laid out first, then the queue is started and the test waits up
 * to 25 seconds for it. Tests that stamp packets use separate days, so that their sessions don't
 * compete for them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { hurryJobs } from '../../../test/queue';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { stopJobs } from '../../platform/jobs/jobs.server';
import { startQueue } from '../../platform/jobs/queue.server';
import { insertPackets, packetsWhere } from '../packets/packet-table.server';
import { playerRowsOf, storePlayerRows } from '../results/player-rows.server';
import { rebuildFigures } from '../results/session-cache.server';
import type { SessionSummaryByPlayerRecord, SessionSummaryRecord } from '../results/summaries';
import { lifeCycle } from './life-cycle.server';
import { changeTeamSessionDate, changeTeamSessionDateCopy } from './moved-sessions.server';
import { teamSessions } from './records.server';
import { excludeTransmitterFromSession } from './session-devices.server';
import type { TeamSessionDoc } from './sessions';
import type { SessionOfTeam } from './stored-session.server';
import { tagTeamSession } from './tagging.server';
import { teamSessionMethods } from './team-session.server';

const served = useEndpoint({ methods: [teamSessionMethods, becoming], publications: [] });
useStore();
useClubs();
afterEach(stopJobs);

/**
 * Months count from 0, so this is March, in UTC. The parameter `day` is a day of the month and
 * hides the constant below, which is a length in milliseconds.
 */
const at = (hour: number, day = 10) => new Date(Date.UTC(2026, 2, day, hour));
const day = 24 * 3_600_000;

test('a session moves or is copied with its drills and figures, and only by its own coaches', async () => {
  const drill = { _id: 'drill', name: 'Sprints', startedAt: at(10), completedAt: at(11), actualDurationSecs: 3600 };
  await teamSessions.insert({
    _id: 'past',
    teamId: 'lions',
    date: at(10),
    startedAt: at(10),
    completedAt: at(12),
    taggingStartedAt: at(9),
    taggingCompletedAt: at(13),
    dataCachedOn: at(13),
    sessionData: { avgLoad: 7 } as SessionSummaryRecord,
    tags: [drill],
  });
  const row = { _id: { playerId: 'leo' }, traditionalPlayerLoad: 7 } as SessionSummaryByPlayerRecord;
  // Rows for single players are stored apart from the session, under its id, so a copy needs rows
  // under its own id too.
  await storePlayerRows('past', { byPlayer: [row], byTagByPlayer: [] });
  const [ann, bob] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'bob')];
  const shift = { teamSessionId: 'past', deltaTime: -day };

  // Bob gets no result, and the session must still be on the 10th for the copies below. An unknown
  // id gives `null` instead.
  expect((await bob.call('changeTeamSessionDate', { ...shift, move: true })).result).toBeUndefined();
  expect((await ann.call('changeTeamSessionDate', { ...shift, teamSessionId: 'none' })).result).toBeNull();
  const { result } = await ann.call('changeTeamSessionDate', { ...shift, includeTags: true });
  const copy = result as TeamSessionDoc;
  expect(copy).toMatchObject({ startedAt: at(10, 9), completedAt: at(12, 9), taggingCompletedAt: at(13, 9) });
  // A copied drill keeps its id and its duration; only its times move, here from the 10th to the
  // 9th.
  expect(copy.tags).toEqual([{ ...drill, startedAt: at(10, 9), completedAt: at(11, 9) }]);
  expect(copy.sessionData).toEqual({ avgLoad: 7 });
  expect((await playerRowsOf([copy._id])).get(copy._id)?.playerData).toMatchObject([{ traditionalPlayerLoad: 7 }]);
  // Without `includeTags` the copy loses the drills and the tagging window, but keeps its own
  // start and end.
  const bare = (await ann.call('changeTeamSessionDate', shift)).result;
  expect(bare).toMatchObject({ tags: [], completedAt: at(12, 9) });
  expect(bare).not.toHaveProperty('taggingStartedAt');

  // The copies have left the original on the 10th, so moving it by the same day brings it to the
  // 9th. A move returns a count, not a session.
  expect((await ann.call('changeTeamSessionDate', { ...shift, move: true })).result).toBe(1);
  expect(await teamSessions.get('past')).toMatchObject({ date: at(10, 9), tags: [{ startedAt: at(10, 9) }] });
});

test('a session that is copied to a day without training brings no load there', async () => {
  const over = {
    date: at(10),
    startedAt: at(10),
    completedAt: at(12),
    sessionData: { avgLoad: 7 } as SessionSummaryRecord,
  };
  const teamSessionDoc = { _id: 'trained', teamId: 'lions', ...over };
  await teamSessions.insert(teamSessionDoc);
  // The copy starts with the figures of its source, an average load of 7, though no packets exist
  // for its day. Called directly, this doesn't tell `sessionChanged` for the source, as
  // `changeTeamSessionDate` would.
  const { _id } = await changeTeamSessionDateCopy({ teamSessionDoc, deltaTime: day });
  startQueue();
  // With no data to count, the copied figures have to become `null`, not stay at 7.
  await vi.waitFor(async () => expect((await teamSessions.get(_id))?.sessionData).toBeNull(), 25_000);
});

/**
 * Each case has its own day, with a free one after it, so that the session moved from the 7th to
 * the 8th meets no other case. The shortened one ends at 11, when it began, and so loses the
 * packet of 12.
 */
const mistakes: [string, day: number, mend: (of: SessionOfTeam) => Promise<unknown>][] = [
  ['deleted', 3, lifeCycle.deleteTeamSession],
  ['shortened', 5, (of) => lifeCycle.updateTeamSessionById(of, { partialUpdate: true, completedAt: at(11, 5) })],
  ['moved', 7, ({ teamSessionId }) => changeTeamSessionDate({ teamSessionId, deltaTime: day, move: true })],
];

test.each(mistakes)('what a session had taken of another one goes back when it is %s', async (_, on, mend) => {
  const packet = { playerId: 'leo', totalTime: 1000, storedAt: at(13) };
  await insertPackets([
    { ...packet, clientId: `early ${on}`, reportTime: at(10, on) },
    { ...packet, clientId: `late ${on}`, reportTime: at(12, on) },
  ]);
  const run = async (from: number) => {
    const times = { date: at(from, on), startedAt: at(from, on), completedAt: at(13, on) };
    const of = { teamId: 'lions', teamSessionId: await teamSessions.insert({ teamId: 'lions', ...times }) };
    await rebuildFigures({ ...of, retag: true });
    return of;
  };
  // The order matters: the session from 9 to 13 takes both packets first, then the one from 11 to
  // 13 takes the packet of 12 away from it.
  const [kept, mistaken] = [await run(9), await run(11)];
  // Counts anew without stamping, so that the loss shows: one packet of 1000 is left. Had it
  // stamped again, it could have taken the other one back.
  await rebuildFigures({ ...kept, retag: false });
  const measured = async () => (await teamSessions.get(kept.teamSessionId))?.sessionData?.totalTime;
  expect(await measured()).toBe(1000);
  // Nothing asks for `kept` by name from here on. The jobs have to find that it gets the freed
  // packet, which brings its total to 1000 + 1000.
  await mend(mistaken);
  startQueue();
  await hurryJobs();
  await vi.waitFor(async () => expect(await measured()).toBe(2000), 25_000);
});

test('who is put back into a session brings nothing that belongs to the next one', async () => {
  const reportTime = at(12, 15);
  await insertPackets([
    { clientId: 'next', playerId: 'leo', transmitterId: 'tap-leo', reportTime, storedAt: reportTime },
  ]);
  const add = (from: number, selectedPlayerIds?: string[]) => {
    const times = { date: at(from, 15), startedAt: at(from, 15), completedAt: at(13, 15) };
    return lifeCycle.addTeamSession({ teamId: 'lions', ...times, selectedPlayerIds });
  };
  // Both sessions cover the packet of 12, but the first has only Lea chosen and the packet is
  // Leo's, so it belongs to the second.
  const [ofLea, next] = [await add(9, ['lea']), await add(11)];
  const of = { teamId: 'lions', teamSessionId: ofLea };
  await excludeTransmitterFromSession({ ...of, transmitterId: 'another', shouldExcludeTransmitter: true });
  // Finds the packet by its client id `next`, which has nothing to do with the variable `next`,
  // the id of the later session. Without a stamp it gives `undefined`.
  const sessionOfPacket = async () => (await packetsWhere('"clientId" = $1', ['next']))[0]?.tag?.teamSessionId;
  startQueue();
  await hurryJobs();
  await vi.waitFor(async () => expect(await sessionOfPacket()).toBe(next), 25_000);

  // Puts Leo's transmitter back into the earlier session, whose hours from 9 to 13 include his
  // packet.
  await excludeTransmitterFromSession({ ...of, transmitterId: 'tap-leo', shouldExcludeTransmitter: false });
  await tagTeamSession(of);
  // This state in between is needed: the packet was with `next` before, so without it the last
  // check would pass even if nothing had moved.
  expect(await sessionOfPacket()).toBe(ofLea);
  await hurryJobs();
  await vi.waitFor(async () => expect(await sessionOfPacket()).toBe(next), 25_000);
});

test('two coaches who move a session at once both see where it goes, and its drills go with it', async () => {
  const drill = { _id: 'drill', name: 'Sprints', startedAt: at(11), completedAt: at(12) };
  const times = { date: at(10), startedAt: at(10), completedAt: at(13) };
  await teamSessions.insert({ _id: 'both', teamId: 'lions', ...times, tags: [drill] });
  const [ann, all] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'all')];
  // Both coaches still see the start on the 10th, so each later shift is reckoned from there,
  // wherever the session is by then.
  const shown = { teamSessionId: 'both', shownStart: at(10) };
  await ann.call('changeTeamSessionDate', { ...shown, deltaTime: 5 * day, move: true });

  // The session is on the 15th now. The shift of -1 day is corrected by the 5 days between the
  // shown start and the stored one, which makes -6 and leads to the 9th.
  const { result } = await all.call('changeTeamSessionDate', { ...shown, deltaTime: -day, includeTags: true });
  expect(result).toMatchObject({ startedAt: at(10, 9), tags: [{ startedAt: at(11, 9), completedAt: at(12, 9) }] });
  // Here 2 - 5 makes -3 days, from the 15th to the 12th. Without `shownStart` it would have gone
  // to the 17th.
  await all.call('changeTeamSessionDate', { ...shown, deltaTime: 2 * day, move: true });
  expect(await teamSessions.get('both')).toMatchObject({
    date: at(10, 12),
    startedAt: at(10, 12),
    completedAt: at(13, 12),
    tags: [{ startedAt: at(11, 12), completedAt: at(12, 12) }],
  });
});

test('an imported table of periods becomes a session, or is refused as a whole', async () => {
  // The table has seconds where `Date` has milliseconds.
  const start = at(10).getTime() / 1000;
  const ann = await clientOf(served.url(), 'ann');
  const importing = (...rows: string[]) => {
    const contents = ['Player,Period Name,Unix Start Time,Unix End Time', ...rows].join('\r\n');
    return ann.call('addSessionsFromCSV', { teamId: 'lions', contents });
  };
  // Lea's warm-up has the start and name of Leo's, so it makes no drill of its own, and the first
  // row's 600 seconds stand. The session lasts from the earliest start to the latest end, 1800
  // seconds.
  const { result } = await importing(
    `Leo,Warm-up,${start},${start + 600}`,
    `Leo,Drill,${start + 600},${start + 1800}`,
    `Lea,Warm-up,${start},${start + 500}`,
    '',
  );
  const session = await teamSessions.get(String(result));
  expect(session).toMatchObject({
    type: 'practice',
    startedAt: at(10),
    actualTotalDurationSecs: 1800,
    createdBy: 'ann',
  });
  expect(session?.tags?.map(({ name, actualDurationSecs }) => [name, actualDurationSecs])).toEqual([
    ['Warm-up', 600],
    ['Drill', 1200],
  ]);
  // Taken before the refused imports, to show at the end that none of them has stored anything.
  const count = await teamSessions.count();
  expect((await importing()).error).toMatchObject({ error: 'no-periods' });
  // The first end is no number, the second lies before its start, and the third pair is in
  // milliseconds, which read as seconds falls tens of thousands of years ahead. The header is row
  // 1 and the blank line row 2, so the period is row 3.
  for (const times of [`${start},soon`, `${start},${start - 1}`, `${start * 1000},${start * 1000}`]) {
    // As a spreadsheet counts them.
    expect((await importing('', `Leo,Drill,${times}`)).error).toMatchObject({
      reason: expect.stringContaining('Row 3 '),
    });
  }
  expect(await teamSessions.count()).toBe(count);
});
