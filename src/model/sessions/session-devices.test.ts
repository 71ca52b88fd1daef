import { afterAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { insertPackets, packetsWhere } from '../packets/packet-table.server';
import { storePacketsArrayFromApp } from '../packets/upload.server';
import { players } from '../people/records.server';
import { namedWearers, noteDaysOfWearers } from './named-wearers.server';
import { teamSessions } from './records.server';
import { sessionPacketMethods } from './session-packets.server';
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
  await players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'tap-kit' } });
  const newPackets = [{ clientId: 'disputed', transmitterId: 'tap-kit', reportTime: at }];
  await storePacketsArrayFromApp({ newPackets, gatewayName: 'gate' });
  const claim = async (coach: string, teamId: string, teamSessionId: string, newPlayerId: string) => {
    const client = await clientOf(served.url(), coach);
    const asked = { teamId, teamSessionId, transmitterId: 'tap-kit', newPlayerId };
    expect((await client.call('reassignTransmitterForSession', asked)).error).toBeUndefined();
    return (await packetsWhere('"clientId" = $1', ['disputed']))[0]?.playerId;
  };
  expect(await claim('ann', 'kites', 'flight', 'kit')).toBeUndefined();
  expect(await claim('bob', 'dogs', 'walk', 'rex')).toBeUndefined();
  await players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'tap-rex' } });
  expect(await claim('bob', 'dogs', 'walk', 'rex')).toBeUndefined();
  expect(await claim('ann', 'kites', 'flight', 'kit')).toBe('kit');
});

test('an assistant can’t exclude or reassign a session’s transmitter whose player it doesn’t see', async () => {
  const at = new Date('2026-03-11T10:00:00Z');
  const date = new Date('2026-03-12T10:00:00Z');
  const session = { startedAt: at, completedAt: new Date(at.getTime() + 60_000), date };
  await teamSessions.insert({ _id: 'evening', teamId: 'lions', ...session });
  const packet = { clientId: 'lent', transmitterId: 'lent', playerId: 'lea', teamId: 'lions', reportTime: at };
  const { teamId, ...leftOut } = { ...packet, clientId: 'left out', transmitterId: 'left out', storedAt: at };
  await insertPackets([{ ...packet, tag: { teamSessionId: 'evening' }, storedAt: at }, leftOut]);

  const assistant = await clientOf(served.url(), 'some');
  const of = { teamId: 'lions', teamSessionId: 'evening' };
  for (const transmitterId of ['tap-lea', 'lent', 'left out', 'tap-leo']) {
    await assistant.call('excludeTransmitterFromSession', { ...of, transmitterId, shouldExcludeTransmitter: true });
  }
  await assistant.call('reassignTransmitterForSession', { ...of, transmitterId: 'lent', newPlayerId: 'leo' });
  const { result } = await assistant.call('addTeamSession', { teamId: 'lions', date, selectedPlayerIds: ['kit'] });
  const excluded = (await teamSessions.find({ teamId: 'lions' })).map((stored) => stored.excludedTransmitters);
  expect([typeof result, excluded]).toEqual(['string', [['tap-leo'], ['tap-leo']]]);
  expect((await packetsWhere('"clientId" = $1', ['lent']))[0]?.playerId).toBe('lea');
});

test('a session of chosen players goes by who wore the sensors then, and lists those of others too', async () => {
  const at = (minutes: number) => new Date(Date.UTC(2026, 2, 20, 10, minutes));
  // Leo and Lea have each other's by now, and Max has got one that wasn't there.
  await players.insert({ _id: 'max', coach: 'ann', teams: ['lions'], created: at(0), transmitterId: 'new' });
  const wore = { leo: 'tap-lea', lea: 'tap-leo' };
  await insertPackets(
    Object.entries(wore).map(([playerId, transmitterId]) => ({
      ...{ clientId: `then of ${playerId}`, transmitterId, playerId, reportTime: at(5), storedAt: at(5) },
    })),
  );
  const ann = await clientOf(served.url(), 'ann');
  const times = { date: at(0), startedAt: at(0), completedAt: at(10) };
  const { result } = await ann.call('addTeamSession', { teamId: 'lions', ...times, selectedPlayerIds: ['leo'] });
  const of = { teamId: 'lions', teamSessionId: String(result) };
  expect((await teamSessions.get(of.teamSessionId))?.excludedTransmitters).toEqual(['tap-leo', 'new']);
  await ann.call('tagTeamSession', of);
  const counted = async () =>
    (await packetsWhere('"teamSessionId" = $1 order by "clientId"', [of.teamSessionId])).map(
      ({ playerId }) => playerId,
    );
  expect(await counted()).toEqual(['leo']);

  const listed = (await ann.call('getPlayersAndTransmittersForSession', of)).result;
  expect(listed).toMatchObject([
    { transmitterId: 'tap-lea', playerId: 'leo' },
    { transmitterId: 'tap-leo', playerId: 'lea' },
  ]);
  await ann.call('excludeTransmitterFromSession', { ...of, transmitterId: 'tap-leo', shouldExcludeTransmitter: false });
  await ann.call('tagTeamSession', of);
  expect(await counted()).toEqual(['lea', 'leo']);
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
  const wearers = async () =>
    (await packetsWhere('"clientId" like $1 order by "reportTime"', ['2_ %'])).map(({ playerId }) => playerId);
  await ann.call('reassignTransmitterForSession', { ...of, transmitterId: 'tap-lea', newPlayerId: 'leo' });
  // An earlier version didn't note the day.
  await namedWearers.updateMany({ teamSessionId: 'wandering' }, { $unset: { day: true } });
  await noteDaysOfWearers();
  await move(1);
  expect(await wearers()).toEqual(['leo', 'lea']);
  await move(-1);
  // What comes late, and is in the session only by its new end.
  await measured(23, 15);
  await ann.call('updateTeamSessionById', of, { partialUpdate: true, completedAt: on(23, 20) });
  await ann.call('tagTeamSession', of);
  expect(await wearers()).toEqual(['leo', 'leo', 'lea']);
});
