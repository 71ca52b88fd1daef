/*
 * Checks through a served endpoint who may say which player wore a transmitter in a session, and
 * what that changes in packets, chosen players and phone numbers shown. Each test sets up a
 * session with packets timed to it, calls methods as a coach or an assistant, and compares the
 * answers or what is stored afterwards. Where a test asks which packets a session counts, it calls
 * `tagTeamSession` first, because an exclusion works only from the next tagging on.
 */
import { afterAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { insertPackets, packetsWhere } from '../packets/packet-table.server';
import { storePacketsArrayFromApp } from '../packets/upload.server';
import { players } from '../people/records.server';
import { playersFor } from './chosen-players.server';
import { namedWearers, noteDaysOfWearers } from './named-wearers.server';
import { teamSessions } from './records.server';
import { sessionPacketMethods } from './session-packets.server';
import type { TeamSessionDoc } from './sessions';
import { teamSessionMethods } from './team-session.server';

const served = useEndpoint({ methods: [sessionPacketMethods, teamSessionMethods, becoming], publications: [] });
useStore();
useClubs();
afterAll(mergedRunsEnded);

test("a transmitter's packets can be given to another player, but not those that it sent for another club", async () => {
  const at = new Date('2026-03-10T10:00:00Z');
  const session = { startedAt: at, completedAt: new Date(at.getTime() + 60_000), date: at };
  await teamSessions.insert({ _id: 'training', teamId: 'dogs', ...session });
  await players.insert({ _id: 'ron', coach: 'bob', teams: ['dogs'], created: at });
  // The spread adds `playerId` only where there is one, so the third packet, whose id reads "of
  // undefined", belongs to nobody. Rex's alone is tagged with the session already; the others
  // merely fall on its first instant.
  await insertPackets(
    ['rex', 'leo', undefined].map((playerId) => ({
      ...{ clientId: `of ${playerId}`, transmitterId: 'tap-leo', reportTime: at, storedAt: at },
      ...(playerId && { playerId }),
      ...(playerId === 'rex' && { teamId: 'dogs', tag: { teamSessionId: 'training' } }),
    })),
  );
  // Nobody's so far: what a stranger has sent stays that.
  await insertPackets(
    ['bob', 'ann'].map((senderId) => ({
      ...{ clientId: `sent by ${senderId}`, transmitterId: 'tap-leo', reportTime: at, storedAt: at, senderId },
    })),
  );

  const bob = await clientOf(served.url(), 'bob');
  const asked = { teamId: 'dogs', teamSessionId: 'training', transmitterId: 'tap-leo', newPlayerId: 'ron' };
  expect((await bob.call('reassignTransmitterForSession', asked)).error).toBeUndefined();
  const packets = await packetsWhere('true order by "clientId"', []);
  // Ron gets three of the five: rex's, the one with neither owner nor sender, and the one that
  // bob, the caller, sent. Leo's keeps its owner and ann's stays without one, though transmitter
  // and time are the same for all five.
  expect(packets.map(({ clientId, playerId }) => [clientId, playerId])).toEqual([
    ['of leo', 'leo'],
    ['of rex', 'ron'],
    ['of undefined', 'ron'],
    ['sent by ann', undefined],
    ['sent by bob', 'ron'],
  ]);
});

test('what a gateway brought while two clubs named the sensor is nobody’s, until one of them lets go', async () => {
  const at = new Date('2026-03-09T10:00:00Z');
  const times = { date: at, startedAt: at, completedAt: new Date(at.getTime() + 60_000) };
  await teamSessions.insertMany([
    { _id: 'flight', teamId: 'kites', ...times },
    { _id: 'walk', teamId: 'dogs', ...times },
  ]);
  // This has to come before the upload below, so that the packet arrives while both kit and rex
  // have the sensor's id.
  await players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'tap-kit' } });
  const newPackets = [{ clientId: 'disputed', transmitterId: 'tap-kit', reportTime: at }];
  await storePacketsArrayFromApp({ newPackets, gatewayName: 'gate' });
  // The call reports no error even where the packet stays without an owner, so the outcome is read
  // from the packet table.
  const claim = async (coach: string, teamId: string, teamSessionId: string, newPlayerId: string) => {
    const client = await clientOf(served.url(), coach);
    const asked = { teamId, teamSessionId, transmitterId: 'tap-kit', newPlayerId };
    expect((await client.call('reassignTransmitterForSession', asked)).error).toBeUndefined();
    return (await packetsWhere('"clientId" = $1', ['disputed']))[0]?.playerId;
  };
  expect(await claim('ann', 'kites', 'flight', 'kit')).toBeUndefined();
  expect(await claim('bob', 'dogs', 'walk', 'rex')).toBeUndefined();
  await players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'tap-rex' } });
  // Once rex has another sensor, bob's claim still leaves the packet without an owner. Ann's call,
  // the same that changed nothing before, now gives it to kit.
  expect(await claim('bob', 'dogs', 'walk', 'rex')).toBeUndefined();
  expect(await claim('ann', 'kites', 'flight', 'kit')).toBe('kit');
});

test('the phone number of who has left the team isn’t told with the sensors of an old session', async () => {
  const at = new Date('2026-03-12T10:00:00Z');
  const times = { date: at, startedAt: at, completedAt: new Date(at.getTime() + 60_000) };
  await teamSessions.insert({ _id: 'last', teamId: 'lions', ...times });
  await players.insert({
    _id: 'gone',
    coach: 'ann',
    firstName: 'Guy',
    cellPhone: '2025550177',
    teams: ['lions'],
    created: at,
  });
  // The session's tag on the packet lets `wornIn` find the wearer by session, whatever teams the
  // player is on later.
  const worn = { clientId: 'last', transmitterId: 'tap-guy', playerId: 'gone', teamId: 'lions' };
  await insertPackets([{ ...worn, tag: { teamSessionId: 'last' }, reportTime: at, storedAt: at }]);
  const ann = await clientOf(served.url(), 'ann');
  const told = async () =>
    (await ann.call('getPlayersAndTransmittersForSession', { teamId: 'lions', teamSessionId: 'last' })).result;
  expect(await told()).toMatchObject([{ firstName: 'Guy', cellPhone: '2025550177' }]);
  await players.updateOne({ _id: 'gone' }, { $set: { teams: ['dogs'], cellPhone: '2025550188' } });
  // `toEqual` matters here: it fails on a `cellPhone` with either the old or the new number, which
  // `toMatchObject` would let pass. It ignores properties that are undefined, such as the missing
  // last name.
  expect(await told()).toEqual([{ transmitterId: 'tap-guy', playerId: 'gone', firstName: 'Guy', isExcluded: false }]);
});

test('an assistant can’t exclude or reassign a session’s transmitter whose player it doesn’t see', async () => {
  const at = new Date('2026-03-11T10:00:00Z');
  const date = new Date('2026-03-12T10:00:00Z');
  const session = { startedAt: at, completedAt: new Date(at.getTime() + 60_000), date };
  await teamSessions.insert({ _id: 'evening', teamId: 'lions', ...session });
  const packet = { clientId: 'lent', transmitterId: 'lent', playerId: 'lea', teamId: 'lions', reportTime: at };
  // Taking `teamId` out leaves this packet with neither team nor session tag. Only its player and
  // its time, the first instant of the session, connect it with the session, so `wearersIn` has to
  // find it through `wornDuring`.
  const { teamId, ...leftOut } = { ...packet, clientId: 'left out', transmitterId: 'left out', storedAt: at };
  await insertPackets([{ ...packet, tag: { teamSessionId: 'evening' }, storedAt: at }, leftOut]);

  const assistant = await clientOf(served.url(), 'some');
  const of = { teamId: 'lions', teamSessionId: 'evening' };
  // Three ways to a player whom the assistant doesn't see: "tap-lea" is lea's by her own record,
  // "lent" by a packet that counts, and "left out" by one that merely falls into the session's
  // time. With "tap-leo" the exclusion is allowed, which shows that the others aren't refused for
  // some general reason.
  for (const transmitterId of ['tap-lea', 'lent', 'left out', 'tap-leo']) {
    await assistant.call('excludeTransmitterFromSession', { ...of, transmitterId, shouldExcludeTransmitter: true });
  }
  await assistant.call('reassignTransmitterForSession', { ...of, transmitterId: 'lent', newPlayerId: 'leo' });
  expect((await teamSessions.get('evening'))?.excludedTransmitters).toEqual(['tap-leo']);
  // Nor does it leave that player out where it chooses others.
  const { result } = await assistant.call('addTeamSession', { teamId: 'lions', date, selectedPlayerIds: ['kit'] });
  // Choosing only kit, who isn't among these two, leaves out leo, whom the assistant sees. Lea
  // goes on counting, because the assistant can't see her.
  const chosen = await playersFor({ _id: String(result), teamId: 'lions' });
  expect(chosen).toEqual({ counting: ['lea'], leftOut: ['leo'] });
  expect((await packetsWhere('"clientId" = $1', ['lent']))[0]?.playerId).toBe('lea');
});

test('a session of chosen players has what these measured, whichever sensor they wore, also after it was moved', async () => {
  const on = (day: number, minutes: number) => new Date(Date.UTC(2026, 2, day, 10, minutes));
  const measured = (day: number, minutes: number, playerId: string, transmitterId: string) => ({
    ...{ clientId: `${playerId} ${day} ${minutes}`, transmitterId, playerId },
    ...{ reportTime: on(day, minutes), storedAt: on(day, minutes) },
  });
  // On the 20th leo and lea swap sensors between minutes 2 and 5, and on the 21st leo wears
  // "third" and lea "tap-leo". Choosing by sensor instead of by player would thus give wrong
  // packets on both days.
  await insertPackets([
    measured(20, 2, 'leo', 'tap-lea'),
    measured(20, 2, 'lea', 'tap-leo'),
    // Now each has the own one.
    measured(20, 5, 'leo', 'tap-leo'),
    measured(20, 5, 'lea', 'tap-lea'),
    measured(20, 6, 'lea', 'third'),
    measured(21, 5, 'leo', 'third'),
    measured(21, 5, 'lea', 'tap-leo'),
  ]);
  const ann = await clientOf(served.url(), 'ann');
  const times = { date: on(20, 0), startedAt: on(20, 0), completedAt: on(20, 10) };
  const { result } = await ann.call('addTeamSession', { teamId: 'lions', ...times, selectedPlayerIds: ['leo'] });
  const of = { teamId: 'lions', teamSessionId: String(result) };
  const counted = async (teamSessionId = of.teamSessionId) => {
    await ann.call('tagTeamSession', { ...of, teamSessionId });
    return (await packetsWhere('"teamSessionId" = $1 order by 1', [teamSessionId])).map(({ clientId }) => clientId);
  };
  const devices = async () => (await ann.call('getPlayersAndTransmittersForSession', of)).result;
  expect(await counted()).toEqual(['leo 20 2', 'leo 20 5']);
  // Both players wore "tap-lea" and "tap-leo", but a device is listed with one wearer: of the
  // sorted lea and leo, the first who isn't left out is leo. Only lea wore "third", so it is
  // listed with her and as excluded.
  expect(await devices()).toMatchObject([
    { transmitterId: 'tap-lea', playerId: 'leo', isExcluded: false },
    { transmitterId: 'tap-leo', playerId: 'leo', isExcluded: false },
    { transmitterId: 'third', playerId: 'lea', isExcluded: true },
  ]);

  // The shift is one day in milliseconds. Without `move` the call returns a copy on the 21st, and
  // with it the session itself goes there. The copy is deleted in between, so that the two don't
  // cover the same ten minutes.
  const shift = { teamSessionId: of.teamSessionId, deltaTime: 86_400_000 };
  const copy = (await ann.call('changeTeamSessionDate', shift)).result as TeamSessionDoc;
  expect(await counted(copy._id)).toEqual(['leo 21 5']);
  await ann.call('deleteTeamSession', { ...of, teamSessionId: copy._id });
  await ann.call('changeTeamSessionDate', { ...shift, move: true });
  expect(await counted()).toEqual(['leo 21 5']);

  // A coach can still put one back, which brings its wearer, or leave one out.
  const exclude = (transmitterId: string, shouldExcludeTransmitter: boolean) =>
    ann.call('excludeTransmitterFromSession', { ...of, transmitterId, shouldExcludeTransmitter });
  // On the 21st only lea wore "tap-leo", and she is left out. Putting it back therefore adds her
  // to the chosen players, without removing leo.
  await exclude('tap-leo', false);
  expect(await counted()).toEqual(['lea 21 5', 'leo 21 5']);
  await exclude('third', true);
  expect(await counted()).toEqual(['lea 21 5']);
  // No packet of "third" counts any more, yet it stays in the list: `wornInSession` also looks up
  // excluded transmitters by the session's time, so a coach can still find it and put it back.
  expect(await devices()).toMatchObject([
    { transmitterId: 'tap-leo', isExcluded: false },
    { transmitterId: 'third', isExcluded: true },
  ]);
});

test('whoever is said to have worn a chosen player’s sensor counts in place of that one', async () => {
  const at = new Date('2026-03-17T10:00:00Z');
  const times = { date: at, startedAt: at, completedAt: new Date(at.getTime() + 60_000) };
  await insertPackets([{ clientId: 'mixed up', transmitterId: 'x', playerId: 'leo', reportTime: at, storedAt: at }]);
  const ann = await clientOf(served.url(), 'ann');
  const { result } = await ann.call('addTeamSession', { teamId: 'lions', ...times, selectedPlayerIds: ['leo'] });
  const of = { teamId: 'lions', teamSessionId: String(result) };
  // The packet must count before the reassignment: lea, who wasn't chosen, is let in only if "x"
  // is then listed as not excluded. Otherwise the packet would become hers and drop out of the
  // session.
  await ann.call('tagTeamSession', of);
  await ann.call('reassignTransmitterForSession', { ...of, transmitterId: 'x', newPlayerId: 'lea' });
  await ann.call('tagTeamSession', of);
  expect(await packetsWhere('"teamSessionId" = $1', [of.teamSessionId])).toMatchObject([{ playerId: 'lea' }]);
});

test('a transmitter that was given to another player in a session stays with its wearer on other days', async () => {
  const on = (day: number, minutes: number) => new Date(Date.UTC(2026, 2, day, 10, minutes));
  await teamSessions.insert({
    ...{ _id: 'wandering', teamId: 'lions', date: on(23, 0), startedAt: on(23, 0), completedAt: on(23, 10) },
  });
  const measured = (day: number, minutes: number) =>
    insertPackets([
      {
        ...{ clientId: `${day} ${minutes}`, transmitterId: 'tap-lea', playerId: 'lea' },
        ...{ reportTime: on(day, minutes), storedAt: on(day, minutes) },
      },
    ]);
  for (const day of [23, 24]) await measured(day, 5);
  const ann = await clientOf(served.url(), 'ann');
  const of = { teamId: 'lions', teamSessionId: 'wandering' };
  const move = async (days: number) => {
    const shift = { teamSessionId: 'wandering', deltaTime: days * 86_400_000, move: true };
    await ann.call('changeTeamSessionDate', shift);
    await ann.call('tagTeamSession', of);
  };
  // The pattern matches ids such as "23 5" and "24 5", and the order by time puts the packets of
  // the 23rd first.
  const wearers = async () =>
    (await packetsWhere('"clientId" like $1 order by "reportTime"', ['2_ %'])).map(({ playerId }) => playerId);
  await ann.call('reassignTransmitterForSession', { ...of, transmitterId: 'tap-lea', newPlayerId: 'leo' });
  // An earlier version didn't note the day.
  await namedWearers.updateMany({ teamSessionId: 'wandering' }, { $unset: { day: true } });
  // This has to run before the session is moved, since it notes the day on which the session is at
  // that moment. After the move it would note the 24th, and lea's packet of that day would count
  // as leo's.
  await noteDaysOfWearers();
  await move(1);
  expect(await wearers()).toEqual(['leo', 'lea']);
  await move(-1);
  // What comes late, and is in the session only by its new end.
  await measured(23, 15);
  // The packet of minute 15 lies outside the original span, which ends at minute 10. With the end
  // at minute 20, tagging takes it in and applies the wearer named for the 23rd, so it becomes
  // leo's without another reassignment.
  await ann.call('updateTeamSessionById', of, { partialUpdate: true, completedAt: on(23, 20) });
  await ann.call('tagTeamSession', of);
  expect(await wearers()).toEqual(['leo', 'leo', 'lea']);
});
