/*
 * Compares the stored figures of sessions with figures counted again from the packets, after
 * changes such as a new wearer, a new end, an overlapping session, late data or a removed player.
 * Most tests store packets, add sessions, rebuild the figures directly or through the queue, and
 * then check times, rows or stamps. They share one store and run in order: several remove the
 * sessions first but still count on packets that the first test has left there. The queue is
 * started just where a test needs it and stopped again, so that elsewhere no job changes figures
 * in between.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { runFor } from '../../../test/people';
import { hurryJobs } from '../../../test/queue';
import { useStore } from '../../../test/store';
import { stopJobs } from '../../platform/jobs/jobs.server';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { startQueue, stopQueue } from '../../platform/jobs/queue.server';
import { query } from '../../platform/store/database.server';
import { insertPackets, packetsWhere } from '../packets/packet-table.server';
import { type SimulatedDrill, SimulatedWearer } from '../packets/simulated-wearer';
import { players } from '../people/records.server';
import { Player } from '../roster/player.server';
import { teamSessions } from '../sessions/records.server';
import { reassignTransmitterForSession } from '../sessions/session-devices.server';
import type { SessionTagRecord, TeamSessionDoc } from '../sessions/sessions';
import { tagTeamSession } from '../sessions/tagging.server';
import { TeamSession } from '../sessions/team-session.server';
import { rebuildFigures } from './session-cache.server';
import { getTeamSessionById, getTeamSessionsForTeam } from './session-lists.server';

useStore();
useClubs();
afterAll(stopJobs);

const start = Date.parse('2026-03-10T10:00:00Z');
const minute = (minutes: number) => new Date(start + minutes * 60_000);
/**
 * The start minute doubles as the sequence, which keeps the drills in order without counting them.
 * Sprints from 1 to 4 has a duration of 3 minutes and 180 actual seconds.
 */
const drill = (name: string, from: number, to: number): SessionTagRecord => ({
  _id: name,
  name,
  sequence: from,
  duration: to - from,
  defaultLoadPerMinute: 3,
  startedAt: minute(from),
  completedAt: minute(to),
  actualDurationSecs: (to - from) * 60,
});

/** Stores what the player's own sensor measures, at once or when it is read. */
function measure(playerId: string, seed: number, during: SimulatedDrill, readAt?: Date): Promise<unknown> {
  // The same sensor can be simulated again with another seed. A time of reading later than the
  // measuring makes the packets look like those a phone had kept back.
  const packets = new SimulatedWearer(`tap-${playerId}`, seed).packets(during);
  return insertPackets(packets.map((packet) => ({ ...packet, playerId, storedAt: readAt ?? packet.reportTime })));
}

/**
 * Packets run to minute 12 but the session ends at 10, so a later end has something to bring in.
 * Minutes 0 to 1 and 9 to 10 belong to no drill.
 */
async function storeTraining(): Promise<string> {
  for (const [seed, playerId] of ['leo', 'lea'].entries()) {
    await measure(playerId, seed + 1, { from: minute(0), to: minute(12), effort: 0.8, jumps: 3 });
  }
  return TeamSession.addTeamSession({
    teamId: 'lions',
    date: minute(0),
    type: 'practice',
    startedAt: minute(0),
    completedAt: minute(10),
    actualTotalDurationSecs: 600,
    tags: [drill('Sprints', 1, 4), drill('Jumps', 4, 9)],
  });
}

/** The session's figures, made of whole packets one by one. */
async function recount(teamSessionId: string) {
  // Which packets belong to the session is taken from their stamps, so this checks the adding up.
  // Whether the right packets were stamped has to show in the expected times.
  const packets = await packetsWhere('"teamSessionId" = $1', [teamSessionId]);
  // Works on whatever packets it is given, so the same sums serve for the session, one player and
  // one drill.
  const of = (some: typeof packets) => {
    const sum = (read: (packet: (typeof packets)[number]) => number | undefined) =>
      some.reduce((total, packet) => total + (read(packet) ?? 0), 0);
    // Packets without speed are left out of the average: speeds of 0, 2 and 4 give 3, not 2.
    const speeds = some.map(({ speed }) => speed?.avgSpeed ?? 0).filter((speed) => speed > 0);
    return {
      load: sum(({ load }) => load?.traditionalPlayerLoad) / 100,
      distance: sum(({ distance }) => distance?.totalDistance),
      jumps: sum(({ jumps }) => jumps?.numJumps),
      activeTime: sum(({ load, totalTime }) => ((load?.traditionalPlayerLoad ?? 0) >= 3 ? totalTime : 0)),
      speed: speeds.reduce((total, speed) => total + speed, 0) / speeds.length,
      topSpeed: Math.max(...some.map(({ speed }) => speed?.maxSpeed ?? 0)),
      explosive: some.filter(({ acceleration }) => {
        // The stronger of the two decides, and a packet counts once: 120 up and 160 down is one
        // explosive movement, 120 and 140 is none.
        const { positiveAcceleration, deceleration } = acceleration ?? {};
        return Math.max(positiveAcceleration?.avgAcceleration ?? 0, deceleration?.avgDeceleration ?? 0) >= 150;
      }).length,
      quickMuscles: some.filter(({ muscle }) => (muscle?.frequency?.leftQuadFrequency ?? 0) >= 200).length,
      internalLoad:
        Math.sqrt(
          some.reduce((total, { muscle }) => {
            // A packet without muscle values adds 0. Means of 30 and 40 give the root of 900 +
            // 1600, which is 50, and divided by 5 an internal load of 10.
            const { frequency: _, medianFrequency: __, ...six } = muscle ?? {};
            const values = Object.values(six) as number[];
            return total + (values.reduce((all, value) => all + value, 0) / 6) ** 2;
          }, 0),
        ) / 5,
    };
  };
  return { packets, of };
}

async function expectFresh(teamSessionId: string): Promise<TeamSessionDoc> {
  // The whole team is asked for and the first session taken, so the one under test must stand
  // first in the list.
  const [session] = await getTeamSessionsForTeam({ teamId: 'lions', includeSessionData: true });
  if (!session) throw new Error('There is no session');
  const { packets, of } = await recount(teamSessionId);
  const all = of(packets);
  // Sensors are counted here, not people. Once Lea’s sensor is given to Leo, this is still 2
  // although one player row is left.
  const players = new Set(packets.map(({ transmitterId }) => transmitterId)).size;
  // The total is kept as the packets have it, while the recount has already divided by 100.
  expect(session.sessionData?.totalLoad).toBeCloseTo(all.load * 100);
  expect(session.sessionData?.avgDistance).toBeCloseTo(all.distance / players);
  expect(session.sessionData).toMatchObject({
    numPlayers: players,
    totalJumps: all.jumps,
    totalActiveTime: all.activeTime,
  });
  for (const row of session.playerData ?? []) {
    const own = of(packets.filter(({ playerId }) => playerId === row._id.playerId));
    expect(row.traditionalPlayerLoad).toBeCloseTo(own.load);
    expect(row.averageSpeed).toBeCloseTo(own.speed);
    expect(row.maxSpeed).toBe(own.topSpeed);
    expect(row.explosiveMovements).toBe(own.explosive);
    expect(row.leftQuadFrequencyZone1).toBe(own.quickMuscles);
    expect(row.internalLoad).toBeCloseTo(own.internalLoad);
    // Active time is in milliseconds: a load of 30 in 600,000 of them is 3 per active minute.
    expect(row.loadPerActiveMinute).toBeCloseTo(own.load / (own.activeTime / 60_000));
  }
  // A player with two sensors has one row, so the rows are as many as the different players in the
  // packets.
  expect(session.playerData).toHaveLength(new Set(packets.map(({ playerId }) => playerId)).size);
  for (const { name, sessionData, playerData = [] } of session.tags ?? []) {
    // The name is enough to find a drill’s packets, because no drill of this training runs twice.
    const inDrill = packets.filter(({ tag }) => tag?.tagName === name);
    expect(sessionData?.totalDistance).toBeCloseTo(of(inDrill).distance);
    // For a drill the root is taken once over the packets of all its players, so the players’ own
    // internal loads don’t add up to it.
    expect(sessionData?.internalLoad).toBeCloseTo(of(inDrill).internalLoad);
    const loads = playerData.reduce((sum, row) => sum + row.traditionalPlayerLoad, 0);
    expect(loads).toBeCloseTo(of(inDrill).load);
  }
  return session;
}

test('the stored figures of a session are those of its packets, whatever has changed since', async () => {
  const teamSessionId = await storeTraining();
  const of = { teamId: 'lions', teamSessionId };
  expect((await expectFresh(teamSessionId)).sessionData).toMatchObject({ numPlayers: 2 });
  // Reading a session must not write to it: the record, with the time its figures were made, is
  // the same after a second look.
  const before = await teamSessions.get(teamSessionId);
  await expectFresh(teamSessionId);
  expect(await teamSessions.get(teamSessionId)).toEqual(before);

  startQueue();
  // Carries out one change and waits until its figures are there. A new time of making shows that
  // a rebuild has run, and the empty queue that no other will follow; then the figures are
  // compared with the packets again.
  const next = async (change: Promise<unknown>) => {
    const cachedOn = (await teamSessions.get(teamSessionId))?.dataCachedOn;
    await change;
    await hurryJobs();
    await vi.waitFor(async () => {
      expect((await teamSessions.get(teamSessionId))?.dataCachedOn).not.toEqual(cachedOn);
      // What the change before has asked for may still be under way.
      expect(await query('select from graphile_worker.jobs')).toEqual([]);
    }, 25_000);
    return expectFresh(teamSessionId);
  };
  // Two sensors now feed one player, so the number stays 2 while Leo’s row is the only one.
  const moved = await next(reassignTransmitterForSession({ ...of, transmitterId: 'tap-lea', newPlayerId: 'leo' }));
  expect(moved).toMatchObject({ sessionData: { numPlayers: 2 }, playerData: [{ _id: { playerId: 'leo' } }] });

  // Also what the phone had kept until now, and what is in the session only by its new end.
  await measure('lea', 9, { from: minute(3), to: minute(4), effort: 1 }, new Date());
  const longer = { partialUpdate: true, completedAt: minute(11), actualTotalDurationSecs: 660 };
  // Two sensors for 11 minutes and the late minute of Lea’s sensor make 2 * 11 + 1 = 23 minutes,
  // all of them Leo’s.
  const all = await next(TeamSession.updateTeamSessionById(of, longer));
  expect(all).toMatchObject({ sessionData: { totalTime: 23 * 60_000 }, playerData: [{ _id: { playerId: 'leo' } }] });

  // Leaving the sensor out is not waited for by itself; the wait after the shorter end covers both
  // changes.
  await TeamSession.excludeTransmitterFromSession({ ...of, transmitterId: 'tap-lea', shouldExcludeTransmitter: true });
  const shorter = { partialUpdate: true, completedAt: minute(7), actualTotalDurationSecs: 420 };
  const left = await next(TeamSession.updateTeamSessionById(of, shorter));
  // Leo’s own sensor is left, with 7 minutes of 60,000 milliseconds, which is 420,000.
  expect(left.sessionData).toMatchObject({ numPlayers: 1, totalTime: 420_000 });
  expect(left.sessionData?.loadPerMinute).toBeCloseTo((left.sessionData?.avgLoad ?? 0) / 7, 1);
  // The tests that follow rebuild by hand and need the figures to stay put until they do.
  await stopQueue();
});

test.each([
  ['the same team', 'lions'],
  ['another team of its players', 'kites'],
])(
  'packets count for the session that began last, also when a forgotten one is stopped later, in %s',
  async (_, other) => {
    await teamSessions.remove({});
    // Both players are on both teams, so that a session of either team wants the same packets.
    await players.updateMany({ _id: { $in: ['leo', 'lea'] } }, { $set: { teams: ['lions', 'kites'] } });
    const run = (teamId: string, from: number, more = {}) =>
      TeamSession.addTeamSession({ teamId, date: minute(from), startedAt: minute(from), ...more });
    const over = (to: number) => ({ completedAt: minute(to), actualTotalDurationSecs: 60 });
    // Neither the session nor its drill has an end yet, as when a coach forgets to stop it.
    const forgotten = await run('lions', 0, { tags: [{ ...drill('Run', 0, 12), completedAt: undefined }] });
    const next = await run(other, 2, over(5));
    const running = await run(other, 8);
    // The session in the middle is counted before the forgotten one is stopped at minute 12. The
    // late stop then spans all three sessions and must not take back what the others have.
    await rebuildFigures({ teamId: other, teamSessionId: next, retag: true });
    await TeamSession.stopTeamSessionById({ teamId: 'lions', teamSessionId: forgotten, endDate: minute(12) });
    await rebuildFigures({ teamId: 'lions', teamSessionId: forgotten, retag: true });
    // There is a packet for each second, so 60 of them make a minute.
    const minutesOf = async (transmitterId: string) =>
      Promise.all(
        [forgotten, next, running].map(async (teamSessionId) => {
          const asked = [teamSessionId, transmitterId];
          return (await packetsWhere('"teamSessionId" = $1 and "transmitterId" = $2', asked)).length / 60;
        }),
      );
    // The forgotten session keeps 0 to 2 and 5 to 8, which is 5 minutes; the next has 2 to 5, and
    // the running one 8 to 12.
    expect(await minutesOf('tap-leo')).toEqual([5, 3, 4]);
    const figures = async (_id: string) => (await teamSessions.get(_id))?.sessionData?.totalTime;
    // Of the other transmitter there is a minute twice.
    expect(await minutesOf('tap-lea')).toEqual([5, 4, 4]);
    // Times of both sensors are added: 5 + 5 minutes for the forgotten session and 3 + 4 for the
    // next.
    expect([await figures(forgotten), await figures(next)]).toEqual([10 * 60_000, 7 * 60_000]);
  },
);

test('a sensor that is read days later is in the session once a coach refreshes it, and who has left the team stays', async () => {
  await players.insert({ _id: 'kai', lastName: 'Reed', coach: 'ann', teams: ['kites'], created: new Date() });
  const [from, to] = [new Date('2026-05-02T14:00:00Z'), new Date('2026-05-02T14:10:00Z')];
  // The packets are stored as of now, whatever time they were measured at, like those of a sensor
  // read late.
  const read = (playerId: string, effort: number) => measure(playerId, 1, { from, to, effort }, new Date());
  await read('kit', 0.4);
  const match = { teamId: 'kites', type: 'game', date: from, startedAt: from, completedAt: to, tags: [] };
  const teamSessionId = await teamSessions.insert(match);
  // Gives the players in the session and how far its load is from the norm. With a forced update
  // the figures are made again before they are shown.
  const shown = async (forceUpdate: boolean) => {
    const asked = { teamId: 'kites', teamSessionId, includeSessionData: true, forceUpdate };
    const [session] = await getTeamSessionsForTeam(asked);
    return [session?.playerData?.map(({ playerId }) => playerId).sort(), session?.normalPercents?.load];
  };
  // The norm covers the 30 days up to the session. The earlier tests’ sessions in March lie before
  // that, so the match is compared with itself and differs by 0 percent.
  expect(await shown(false)).toEqual([['kit'], 0]);
  // Kit leaves before the refresh, so the row must come from the packets already stamped and not
  // from today’s team.
  await players.updateOne({ _id: 'kit' }, { $set: { teams: [] } });
  await read('kai', 0.8);
  // The norm has the session as it is now, too.
  expect(await shown(true)).toEqual([['kai', 'kit'], 0]);

  // Somebody has forgotten to stop the training before, which is refreshed first.
  const before = { ...match, startedAt: new Date('2026-05-02T13:00:00Z') };
  const forgotten = await teamSessions.insert({ ...before, date: before.startedAt, completedAt: to });
  await players.insert({ _id: 'ole', lastName: 'Berg', coach: 'ann', teams: ['kites'], created: new Date() });
  await read('ole', 0.8);
  // Without retagging, this rebuild of the earlier session settles no overlaps. The refresh of the
  // match must still end with Ole’s packets in it, as the match began later.
  await rebuildFigures({ teamId: 'kites', teamSessionId: forgotten, retag: false });
  expect((await shown(true))[0]).toEqual(['kai', 'kit', 'ole']);
  // Kit goes back to the team, because later tests count on it.
  await players.updateOne({ _id: 'kit' }, { $set: { teams: ['kites'] } });
});

test('two sessions whose order a coach turns round while their figures are counted anew don’t wait for each other', async () => {
  await measure('leo', 5, { from: minute(300), to: minute(304), effort: 0.5 });
  const add = (from: number, to: number) =>
    teamSessions.insert({ teamId: 'lions', date: minute(from), startedAt: minute(from), completedAt: minute(to) });
  // Both sessions want minutes 302 to 303, and for now the second one would get them, as it began
  // later.
  const [first, second] = [await add(300, 303), await add(302, 304)];
  // The real method is kept bound to its table, because the spy takes its place on the object.
  const find = teamSessions.find.bind(teamSessions);
  const asked = vi.spyOn(teamSessions, 'find').mockImplementation(async (...question) => {
    const found = await find(...question);
    // The order is turned round at the moment a rebuild has just read the second session, so what
    // it holds is out of date. The spy is taken off first, so this happens once.
    if (found.some(({ _id }) => _id === second)) {
      asked.mockRestore();
      await teamSessions.updateOne({ _id: second }, { $set: { startedAt: minute(299) } });
    }
    return found;
  });
  let isCounted = false;
  // The rebuild is not awaited, since two sessions waiting for each other would hang the test. A
  // flag lets the wait below fail after its time instead.
  void rebuildFigures({ teamId: 'lions', teamSessionId: first, retag: false }).then(() => {
    isCounted = true;
  });
  await vi.waitFor(() => expect(isCounted).toBe(true), 25_000);
  const measured = async (_id: string) => (await teamSessions.get(_id))?.sessionData?.totalTime;
  await rebuildFigures({ teamId: 'lions', teamSessionId: second, retag: false });
  // The second session now begins at 299, so the first began last and has 300 to 303, 3 minutes.
  // The second keeps 303 to 304.
  expect([await measured(first), await measured(second)]).toEqual([3 * 60_000, 60_000]);
});

test('a late sensor counts for whom a coach has named as its wearer, also when a later session takes the rest', async () => {
  await teamSessions.remove({});
  const add = (from: number, to: number, selectedPlayerIds: string[]) => {
    const times = { date: minute(from), startedAt: minute(from), completedAt: minute(to) };
    return TeamSession.addTeamSession({ teamId: 'lions', ...times, selectedPlayerIds });
  };
  // The first session has Leo as its chosen player and runs to 506, but the second takes over at
  // 504.
  const [teamSessionId] = [await add(500, 506, ['leo']), await add(504, 508, [])];
  const of = { teamId: 'lions', teamSessionId };
  await reassignTransmitterForSession({ ...of, transmitterId: 'tap-lea', newPlayerId: 'leo' });
  // The session is stamped before any of these packets exist, so those of both sensors come late.
  await tagTeamSession(of);
  await measure('lea', 6, { from: minute(501), to: minute(503), effort: 1 }, new Date());
  // Leo’s own minutes lie where the second session has begun. His row in the first can come only
  // from Lea’s sensor, which was given to him.
  await measure('leo', 6, { from: minute(504), to: minute(506), effort: 1 }, new Date());
  await rebuildFigures({ ...of, retag: false });
  expect((await getTeamSessionById(of))?.playerData).toMatchObject([{ _id: { playerId: 'leo' } }]);
});

test('a session from which another team’s took packets for a moment is counted once it has them back', async () => {
  await teamSessions.remove({});
  await players.updateMany({ _id: { $in: ['leo', 'lea'] } }, { $set: { teams: ['lions', 'kites'] } });
  const add = async (teamId: string, from: number, to: number) => {
    const times = { date: minute(from), startedAt: minute(from), completedAt: minute(to) };
    return { teamId, teamSessionId: await TeamSession.addTeamSession({ teamId, ...times }) };
  };
  // The two share minutes 4 to 8, which belong to the later session.
  const [earlier, later] = [await add('kites', 0, 8), await add('lions', 4, 10)];
  const measured = async () => (await teamSessions.get(later.teamSessionId))?.sessionData?.totalTime;
  await rebuildFigures({ ...later, retag: true });
  const whole = await measured();
  // Stamping alone settles no overlap, so the earlier session now holds the shared minutes. The
  // next rebuild counts the later one without them.
  await tagTeamSession(earlier);
  await rebuildFigures({ ...later, retag: false });
  expect(await measured()).toBeLessThan(whole ?? 0);
  // Jobs asked for until now are dropped, so the recount awaited below has to come from the
  // rebuild that gives the packets back.
  await query('delete from graphile_worker._private_jobs');
  await rebuildFigures({ ...earlier, retag: true });
  startQueue();
  // The rebuild of the earlier session returns the packets and queues the later one, whose full
  // time is back once that job has run.
  await vi.waitFor(async () => expect(await measured()).toBe(whole), 25_000);
  await stopQueue();
});

// The first session overlaps the second and the second the third, but the first and third don’t
// touch. Counting the first again at the end must leave both borders where they are.
test('a session that is counted anew changes nothing in one that began after the next', async () => {
  await teamSessions.remove({});
  const sessions: string[] = [];
  for (const [from, to] of [
    [0, 4],
    [3, 8],
    [7, 10],
  ] as const) {
    const times = { date: minute(from), startedAt: minute(from), completedAt: minute(to) };
    sessions.push(await TeamSession.addTeamSession({ teamId: 'lions', ...times }));
  }
  for (const teamSessionId of [...sessions, ...sessions.slice(0, 1)]) {
    await rebuildFigures({ teamId: 'lions', teamSessionId, retag: true });
  }
  const packets = sessions.map((_id) =>
    packetsWhere('"teamSessionId" = $1 and "transmitterId" = $2', [_id, 'tap-leo']),
  );
  // A border lies where the next session begins: 0 to 3, 3 to 7 and 7 to 10 give 3, 4 and 3
  // minutes.
  expect((await Promise.all(packets)).map(({ length }) => length / 60)).toEqual([3, 4, 3]);
});

test('a corrected session changes nothing in one of another team, whoever has joined or left that team since', async () => {
  const wearers = ['kit', 'lea', 'leo'];
  // One packet for each player at minute 205 is enough, as it lies within both sessions.
  const measured = { reportTime: minute(205), storedAt: minute(205) };
  await insertPackets(
    wearers.map((_id) => ({ clientId: _id, playerId: _id, transmitterId: `tap-${_id}`, ...measured })),
  );
  // Called without teams, it takes the player off every team.
  const onTeams = (_id: string, ...teams: string[]) => players.updateOne({ _id }, { $set: { teams } });
  // Earlier tests have put both on two teams. Here Kit alone must be with the kites when the
  // sessions are first counted.
  for (const _id of ['lea', 'leo']) await onTeams(_id, 'lions');
  for (const [_id, teamId, from] of [
    ['young', 'kites', 200],
    ['first', 'lions', 201],
  ] as const) {
    const times = { date: minute(from), startedAt: minute(from), completedAt: minute(210) };
    await teamSessions.insert({ _id, teamId, ...times });
    await rebuildFigures({ teamId, teamSessionId: _id, retag: true });
  }
  // The teams change after the stamping: Kit joins the lions too, and Lea is on no team.
  await onTeams('kit', 'kites', 'lions');
  await onTeams('lea');

  startQueue();
  const longer = { partialUpdate: true, completedAt: minute(211) };
  await TeamSession.updateTeamSessionById({ teamId: 'kites', teamSessionId: 'young' }, longer);
  await hurryJobs();
  await vi.waitFor(async () => expect(await query('select from graphile_worker.jobs')).toEqual([]), 25_000);
  await stopQueue();
  const packets = await packetsWhere('"clientId" = any($1) order by 1', [wearers]);
  // The lions’ session began later, yet Kit’s packet stays with the kites, and Lea’s stays with
  // the lions although she has left them.
  expect(packets.map(({ tag }) => tag?.teamSessionId)).toEqual(['young', 'first', 'first']);
  await onTeams('kit', 'kites');
  await onTeams('lea', 'lions');
});

test('a past session has players who were removed, also after other words for it, and tells an assistant how many there were', async () => {
  await teamSessions.remove({});
  const teamSessionId = await storeTraining();
  const of = { teamId: 'lions', teamSessionId };
  const session = () => getTeamSessionById(of);
  await rebuildFigures({ ...of, retag: true });
  await Player.removePlayer('lea');
  // The time of a job is compared too, so a job that was merely put off would also show up as a
  // change.
  const recounts = () => query('select key, run_at from graphile_worker.jobs');
  const before = await recounts();
  await TeamSession.updateTeamSessionById(of, { partialUpdate: true, notes: 'Wet' });
  await TeamSession.updateTeamSessionById(of, { partialUpdate: true, type: 'game' });
  // Work still under way could add a job afterwards, so it has to end before the queue is
  // compared.
  await mergedRunsEnded();
  expect(await recounts()).toEqual(before);
  const packets = await packetsWhere('"teamSessionId" = $1', [teamSessionId]);
  const types = new Set(packets.map(({ playerId, tag }) => `${playerId} ${tag?.teamSessionType}`));
  // The new type has reached the stamps, also those of the player who was removed.
  expect([...types].sort()).toEqual(['lea game', 'leo game']);
  // Counted again after the removal, the session must still name both players.
  await rebuildFigures({ ...of, retag: false });
  const names = [{ playerLastName: 'Abbot' }, { playerLastName: 'Young' }];
  expect(await session()).toMatchObject({ playerData: names, tags: [{ playerData: names }, { playerData: names }] });
  // The assistant sees one row, but the count tells that there were two players. The empty object
  // asks just for a second drill to be there.
  const shown = {
    sessionData: { playerCount: 2 },
    playerData: [{ playerLastName: 'Young' }],
    tags: [{ sessionData: { playerCount: 2 }, playerData: [{ playerLastName: 'Young' }] }, {}],
  };
  expect(await runFor('some', session)).toMatchObject(shown);
  const [listed] = await getTeamSessionsForTeam({ ...of, fields: { playerData: 0 } });
  expect(listed?.sessionData?.playerCount).toBe(2);
});

test('the players of a session and of its drills stand by last name, then first name, also who was removed', async () => {
  await teamSessions.remove({});
  // The order of storing differs from the expected one. By plain character codes Ö would stand
  // behind P, so the names also show that sorting follows the alphabet.
  const named = [
    { _id: 'first', firstName: 'Zoe', lastName: 'Öberg' },
    { _id: 'second', firstName: 'Ada', lastName: 'Öberg' },
    { _id: 'third', firstName: 'Mia', lastName: 'Pratt' },
    { _id: 'fourth', firstName: 'Mia', lastName: 'Adams' },
  ];
  await players.insertMany(named.map((name) => ({ ...name, coach: 'ann', teams: ['lions'], created: new Date() })));
  for (const [seed, { _id }] of named.entries()) {
    await measure(_id, seed, { from: minute(400), to: minute(402), effort: 1 });
  }
  const times = { date: minute(400), startedAt: minute(400), completedAt: minute(402) };
  // The drill covers the first of the two minutes, in which all four have packets, so its rows
  // must name the same players as the session.
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', ...times, tags: [drill('Run', 400, 401)] });
  const of = { teamId: 'lions', teamSessionId };
  const namesOf = (rows: { playerLastName?: string; playerFirstName?: string }[] = []) =>
    rows.map(({ playerLastName, playerFirstName }) => `${playerLastName} ${playerFirstName}`);
  // Ada Öberg is removed at the end of the first round. The second counts without retagging and
  // must still list her in her place.
  for (const retag of [true, false]) {
    await rebuildFigures({ ...of, retag });
    const session = await getTeamSessionById(of);
    for (const shown of [session, session?.tags?.[0]]) {
      expect(namesOf(shown?.playerData)).toEqual(['Adams Mia', 'Öberg Ada', 'Öberg Zoe', 'Pratt Mia']);
    }
    await Player.removePlayer('second');
  }
});

test('the seconds in a muscle’s zones add up to the session’s time, also where a packet covers a whole minute', async () => {
  await teamSessions.remove({});
  const packets = new SimulatedWearer('tap-leo', 3).fewPackets({ from: minute(60), to: minute(70), effort: 0.5 });
  await insertPackets(packets.map((packet) => ({ ...packet, playerId: 'leo', storedAt: packet.reportTime })));
  const times = { date: minute(60), startedAt: minute(60), completedAt: minute(70), actualTotalDurationSecs: 600 };
  const teamSessionId = await TeamSession.addTeamSession({ teamId: 'lions', ...times });
  await rebuildFigures({ teamId: 'lions', teamSessionId, retag: true });
  const [leo] = (await getTeamSessionById({ teamId: 'lions', teamSessionId }))?.playerData ?? [];
  // Ten minutes have 600 seconds, so with fewer than 300 packets many must cover more than one.
  expect(packets.length).toBeLessThan(300);
  const zones = [leo?.leftQuadFrequencyZone1, leo?.leftQuadFrequencyZone2, leo?.leftQuadFrequencyZone3];
  // Zones are in seconds, so together they give 10 * 60 = 600. Counting packets instead would stay
  // below 300.
  expect(zones.reduce((sum = 0, seconds = 0) => sum + seconds, 0)).toBe(600);
});
