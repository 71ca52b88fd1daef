/*
 * Runs team sessions against a store and checks what is kept when taps, edits and stamping arrive
 * together, late, twice or out of order. Some tests go through clients of a served endpoint, as
 * two coaches' screens would; others call the `TeamSession` methods or `tagTeamSession` directly.
 * Each test prepares its own session, acts on it, then reads the stored session or the stamps on
 * packets back, since answers alone wouldn't show a lost write. Small helpers build times, drills
 * and sessions, so that the expected durations and loads can be worked out from the taps.
 */
import { afterAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { transaction } from '../../platform/store/database.server';
import { insertPackets, type NewPacket, packetsWhere } from '../packets/packet-table.server';
import { players } from '../people/records.server';
import { teamSessions } from './records.server';
import { otherSessionThere, type SessionTagRecord, type TeamSessionDoc } from './sessions';
import { demandFreeHours } from './stored-session.server';
import { tagTeamSession } from './tagging.server';
import { TeamSession, teamSessionMethods } from './team-session.server';

const served = useEndpoint({ methods: [teamSessionMethods, becoming], publications: [] });
useStore();
useClubs();
afterAll(mergedRunsEnded);

/**
 * All times fall on one UTC day, so durations are plain differences and no result depends on the
 * machine's zone.
 */
const at = (time: string) => new Date(`2026-03-10T${time}Z`);
/**
 * The name doubles as `_id`, which lets taps address a drill by its name. Two calls with the same
 * name therefore give two entries with one id. `more` is spread last and overrides the defaults.
 */
const drill = (name: string, more: Partial<SessionTagRecord> = {}): SessionTagRecord => ({
  _id: name,
  name,
  duration: 10,
  sequence: 0,
  defaultLoadPerMinute: 3,
  ...more,
});

const plan = (tags: SessionTagRecord[], more = {}) =>
  TeamSession.addTeamSession({ teamId: 'lions', date: at('10:00:00'), type: 'practice', tags, ...more });

const stored = async (teamSessionId: string) => (await teamSessions.get(teamSessionId)) as TeamSessionDoc;

test('two coaches run a session drill by drill at once, and none undoes what the other did', async () => {
  const teamSessionId = await plan(['Warm-up', 'Sprints', 'Game'].map((name, sequence) => drill(name, { sequence })));
  const of = { teamId: 'lions', teamSessionId };
  const [ann, all] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'all')];

  // The first drill to start also starts the session. Tagging opens two minutes before that, at
  // 09:58:00 for a start at 10:00:00.
  await ann.call('startTeamSessionTag', { ...of, tag: { _id: 'Warm-up', startedAt: at('10:00:00') } });
  expect(await stored(teamSessionId)).toMatchObject({ startedAt: at('10:00:00'), taggingStartedAt: at('09:58:00') });
  // While one goes on, the other's screen asks for stamps and tries the same drill a little later.
  await Promise.all([
    ann.call('startTeamSessionTag', { ...of, tag: { _id: 'Sprints', startedAt: at('10:12:30') } }),
    all.call('tagPlayerBiometrics', of),
    all.call('startTeamSessionTag', { ...of, tag: { _id: 'Warm-up', startedAt: at('10:12:00') } }),
    all.call('updateTeamSessionById', of, {
      ...of,
      date: at('10:00:00'),
      notes: 'Hot',
      tags: (await stored(teamSessionId)).tags,
    }),
  ]);
  // The late tap on the Warm-up, at 10:12:00, must not move its start from 10:00:00. The save of
  // the whole session carries drills as they were read, perhaps before the Sprints began, and must
  // not wipe out that start either.
  const running = await stored(teamSessionId);
  expect(running).toMatchObject({ notes: 'Hot', startedAt: at('10:00:00') });
  // Starting the Sprints ends the Warm-up at the same instant: 10:00:00 to 10:12:30 is 750
  // seconds, or 12.5 minutes, and at a load of 3 per minute that gives 37.5.
  expect(running.tags).toEqual([
    drill('Warm-up', {
      startedAt: at('10:00:00'),
      completedAt: at('10:12:30'),
      actualDurationSecs: 750,
      estimatedTotalLoad: 37.5,
    }),
    drill('Sprints', { sequence: 1, startedAt: at('10:12:30') }),
    drill('Game', { sequence: 2 }),
  ]);

  const end = { tag: { _id: 'Sprints', completedAt: at('10:20:00') }, completedTeamSessionAt: at('10:30:00') };
  await ann.call('stopTeamSessionTag', { ...of, ...end });
  // The session has already ended at 10:30:00, so this later end from the other coach must change
  // nothing.
  await all.call('stopTeamSessionById', { ...of, endDate: at('11:00:00') });
  const over = await stored(teamSessionId);
  // The Sprints ran from 10:12:30 to 10:20:00, which is 450 seconds and a load of 7.5 × 3 = 22.5.
  // The totals add up the drills, not the 30 minutes of the session, and tagging closes two
  // minutes after the end.
  expect(over).toMatchObject({
    completedAt: at('10:30:00'),
    taggingCompletedAt: at('10:32:00'),
    actualTotalDurationSecs: 750 + 450,
    estimatedTotalLoad: 37.5 + 22.5,
  });
  // A drill that nobody started gets neither times nor a load when the session ends.
  expect(over.tags?.[2]).toEqual(drill('Game', { sequence: 2 }));
  await mergedRunsEnded();
});

test.each(['updateTeamSessionTags', 'updateTeamSessionById'])(
  'a drill is planned a second time, not a third, when the network loses the answer of %s',
  async (method) => {
    const teamSessionId = await plan([drill('Sprints')]);
    const of = { teamId: 'lions', teamSessionId };
    // Both entries share one `_id`, so a repeated save can't be told from a wish for another drill
    // by ids alone.
    const tags = [drill('Sprints'), drill('Sprints', { sequence: 1 })];
    // `shownTags` is what the screen showed before the change: one drill, where `tags` now has
    // two. On the second sending the store already holds two, and adding the difference once more
    // would make three.
    const changed = { tags, shownTags: [drill('Sprints')] };
    const params =
      method === 'updateTeamSessionTags'
        ? [{ ...of, ...changed }]
        : [of, { ...of, date: at('10:00:00'), type: 'practice', ...changed }];
    // The second round comes over a new connection with the same message id and `again` set, like
    // a client that never saw its answer. The message is sent raw because both rounds must share
    // that id.
    for (const again of [false, true]) {
      const page = await clientOf(served.url(), 'ann');
      page.send({ msg: 'method', id: teamSessionId, method, params, ...(again && { again }) });
      const answer = await page.next((message) => message.msg === 'result' && message.id === teamSessionId);
      expect(answer).not.toHaveProperty('error');
    }
    expect((await stored(teamSessionId)).tags).toHaveLength(2);
  },
);

test('a tap on a drill that arrives late counts at its own moment, and takes nothing from later taps', async () => {
  const teamSessionId = await plan(
    ['Warm-up', 'Sprints', 'Game', 'Run'].map((name, sequence) => drill(name, { sequence })),
  );
  const of = { teamId: 'lions', teamSessionId };
  const start = (name: string, time: string) =>
    TeamSession.startTeamSessionTag({ ...of, tag: { _id: name, startedAt: at(time) } });
  await start('Warm-up', '10:00:00');
  await start('Game', '10:20:00');
  // This tap arrives last but lies between the other two. It has to bring the end of the Warm-up
  // back from 10:20:00 to 10:10:00, and the Sprints end where the Game had already begun, so both
  // last 600 seconds.
  await start('Sprints', '10:10:00');
  expect((await stored(teamSessionId)).tags).toMatchObject([
    { startedAt: at('10:00:00'), completedAt: at('10:10:00'), actualDurationSecs: 600 },
    { startedAt: at('10:10:00'), completedAt: at('10:20:00'), actualDurationSecs: 600 },
    { startedAt: at('10:20:00') },
    {},
  ]);
  // So may the end of the session, from a phone that doesn't know of the game.
  const early = { tag: { _id: 'Sprints', completedAt: at('10:15:00') }, completedTeamSessionAt: at('10:15:00') };
  // The Game started at 10:20:00, after this end of 10:15:00, so it must go on running.
  await TeamSession.stopTeamSessionTag({ ...of, ...early });
  expect((await stored(teamSessionId)).tags?.[2]).not.toHaveProperty('completedAt');

  await TeamSession.stopTeamSessionById({ ...of, endDate: at('10:40:00') });
  // The session is over by now, yet a start from before its end still counts. It cuts the Game off
  // at 10:30:00, and the Run takes the rest up to 10:40:00.
  await start('Run', '10:30:00');
  expect((await stored(teamSessionId)).tags?.slice(2)).toMatchObject([
    { completedAt: at('10:30:00'), actualDurationSecs: 600 },
    { completedAt: at('10:40:00'), actualDurationSecs: 600 },
  ]);
  await mergedRunsEnded();
});

test('each packet carries the stamp of its session and drill, also after all kinds of changes', async () => {
  const packet = (playerId: string, time: string, transmitterId = `tap-${playerId}`): NewPacket => ({
    clientId: `${playerId} ${time} ${transmitterId}`,
    playerId,
    transmitterId,
    reportTime: at(time),
    storedAt: at(time),
  });
  // Leo's times sit on the borders of the session and its drills: one second before the start,
  // exactly on it, on both ends of the Sprints, one second before the end and exactly on it. One
  // packet comes from a second transmitter, and Rex's must stay without a stamp throughout.
  await insertPackets([
    ...['09:59:59', '10:00:00', '10:10:00', '10:20:00', '10:29:59', '10:30:00'].map((time) => packet('leo', time)),
    packet('lea', '10:10:00'),
    packet('leo', '10:11:00', 'lent'),
    packet('rex', '10:10:00'),
  ]);
  // Sorting by `clientId` gives a fixed order: player, then time, then transmitter. A packet
  // outside all drills has no `tagName`, which `join` turns into nothing, so its line ends in a
  // blank that the expected strings need too.
  const stamps = async () => {
    const packets = await packetsWhere('"teamSessionId" is not null order by "clientId"', []);
    return packets.map(({ clientId, teamId, tag }) => [clientId, teamId, tag?.teamSessionId, tag?.tagName].join(' '));
  };

  // The drill Late outlasts the session by 20 minutes, which shows that a drill stamps nothing
  // beyond the session's end.
  const teamSessionId = await plan(
    [
      drill('Sprints', { startedAt: at('10:10:00'), completedAt: at('10:20:00') }),
      drill('Late', { sequence: 1, startedAt: at('10:25:00'), completedAt: at('10:50:00') }),
      drill('Never', { sequence: 2 }),
    ],
    { startedAt: at('10:00:00'), completedAt: at('10:30:00'), actualTotalDurationSecs: 1800 },
  );
  const of = { teamId: 'lions', teamSessionId };
  // A start belongs to its span and an end doesn't: 10:00:00 is in the session and 10:30:00 isn't,
  // while 10:20:00 is still in the session but no longer in the Sprints.
  const ofLeo = [
    `leo 10:00:00 tap-leo lions ${teamSessionId} `,
    `leo 10:10:00 tap-leo lions ${teamSessionId} Sprints`,
    `leo 10:20:00 tap-leo lions ${teamSessionId} `,
    `leo 10:29:59 tap-leo lions ${teamSessionId} Late`,
  ];
  const ofLea = `lea 10:10:00 tap-lea lions ${teamSessionId} Sprints`;
  const lent = `leo 10:11:00 lent lions ${teamSessionId} Sprints`;
  await tagTeamSession({ ...of, retag: false });
  expect(await stamps()).toEqual([]);
  await tagTeamSession(of);
  expect(await stamps()).toEqual([ofLea, ofLeo[0], ofLeo[1], lent, ...ofLeo.slice(2)]);

  // A drill is gone, a transmitter doesn't count, and a player has left the team.
  await TeamSession.deleteTeamSessionTag({ ...of, tag: { _id: 'Sprints', name: 'Sprints' } });
  await TeamSession.excludeTransmitterFromSession({ ...of, transmitterId: 'lent', shouldExcludeTransmitter: true });
  await players.updateOne({ _id: 'lea' }, { $set: { teams: [] } });
  await tagTeamSession(of);
  // The packet of 10:10:00 keeps its session and loses just the drill. Those of the excluded
  // transmitter and of Lea lose their stamps altogether, so stamping again also has to take old
  // stamps away.
  expect(await stamps()).toEqual([ofLeo[0], `leo 10:10:00 tap-leo lions ${teamSessionId} `, ...ofLeo.slice(2)]);
  // Lea is back in the team before the second session is stamped, so her packet can go to that
  // one.
  await players.updateOne({ _id: 'lea' }, { $set: { teams: ['lions'] } });

  // Another one that runs takes nothing of it, but its drills do.
  const second = await plan([drill('Jumps', { startedAt: at('10:20:00'), completedAt: at('10:21:00') })], {
    startedAt: at('09:59:00'),
  });
  await tagTeamSession({ teamId: 'lions', teamSessionId: second });
  // The second session overlaps the first and has no end. It gets packets the first has left
  // unstamped, among them the lent transmitter's, which was excluded from the first alone. At
  // 10:20:00 the first had no drill, so Jumps wins that packet, while Late keeps the one of
  // 10:29:59.
  expect(await stamps()).toEqual([
    `lea 10:10:00 tap-lea lions ${second} `,
    `leo 09:59:59 tap-leo lions ${second} `,
    ...ofLeo.slice(0, 1),
    `leo 10:10:00 tap-leo lions ${teamSessionId} `,
    `leo 10:11:00 lent lions ${second} `,
    `leo 10:20:00 tap-leo lions ${second} Jumps`,
    ofLeo[3],
    `leo 10:30:00 tap-leo lions ${second} `,
  ]);

  // Screens ask for stamps all the time, also while somebody deletes the session.
  const stamping = [tagTeamSession({ teamId: 'lions', teamSessionId: second }), tagTeamSession(of)];
  await TeamSession.deleteTeamSession({ teamId: 'lions', teamSessionId: second });
  await TeamSession.deleteTeamSession(of);
  await Promise.allSettled(stamping);
  expect(await stamps()).toEqual([]);
});

test('a tap on a phone whose clock is ahead counts at the server’s time', async () => {
  const tags = [{ _id: 'sprints', name: 'Sprints' }];
  const teamSessionId = await TeamSession.addTeamSession({ teamId: 'lions', date: new Date(), tags });
  const of = { teamId: 'lions', teamSessionId };
  // Ten minutes ahead is far more than the one minute allowed below, so a time taken over from the
  // phone would fail the test.
  const ahead = () => new Date(Date.now() + 600_000);
  await TeamSession.startTeamSessionTag({ ...of, tag: { _id: 'sprints', startedAt: ahead() } });
  await TeamSession.stopTeamSessionById({ ...of, endDate: ahead() });
  const { startedAt, completedAt, tags: run = [] } = (await teamSessions.get(teamSessionId)) ?? {};
  for (const time of [startedAt, completedAt, run[0]?.startedAt, run[0]?.completedAt]) {
    // A missing time fails as well: `Number(undefined)` is NaN, which is not less than anything.
    expect(Math.abs(Number(time) - Date.now())).toBeLessThan(60_000);
  }
});

test('a session is not in its own way when two coaches start it at the same moment', async () => {
  // Sessions left by other tests could lie in the same hours and be refused for their own sake.
  await teamSessions.remove({});
  const times = { teamId: 'lions', date: new Date(), startedAt: new Date() };
  const started = { ...times, _id: await teamSessions.insert(times) };
  const free = (session: Partial<TeamSessionDoc>) => transaction(() => demandFreeHours(session));
  await free(started);
  // The same times under another id are refused, which proves that the call before passed because
  // of its `_id` and not because nothing was compared.
  await expect(free({ ...started, _id: 'another' })).rejects.toMatchObject({ error: otherSessionThere });
});

test('a session keeps a drill with an endless name from before, and takes no new one', async () => {
  const long = { _id: 'long', name: 'x'.repeat(300) };
  // Inserted straight into the table, since the name of 300 characters stands for one stored
  // before there was a limit.
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', date: new Date(), tags: [long] });
  const ann = await clientOf(served.url(), 'ann');
  const save = (tags: object[]) =>
    ann.call('updateTeamSessionTags', { teamId: 'lions', teamSessionId, tags, shownTags: [long] });
  expect((await save([long, { _id: 'run', name: 'Run' }])).error).toBeUndefined();
  // The old long name is in this list too and was accepted a moment ago, so the refusal is due to
  // the new drill. The whole save is dropped, and the stored drills stay as the first save left
  // them.
  expect((await save([long, { _id: 'other', name: 'y'.repeat(300) }])).error).toMatchObject({ error: 'long-name' });
  expect((await stored(teamSessionId)).tags?.map(({ _id }) => _id)).toEqual(['long', 'run']);
});
