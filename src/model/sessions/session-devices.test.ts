import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { insertPackets, packetsWhere } from '../packets/packet-table.server';
import { players } from '../people/records.server';
import { teamSessions } from './records.server';
import { sessionPacketMethods } from './session-packets.server';
import { teamSessionMethods } from './team-session.server';

const served = useEndpoint({ methods: [sessionPacketMethods, teamSessionMethods, becoming], publications: [] });
useStore();
useClubs();

test("what a transmitter measured becomes another player's, but not what one of the same name did for another club", async () => {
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
  await mergedRunsEnded();
});

test('an assistant decides on no transmitter of a player whom it doesn’t see', async () => {
  const at = new Date('2026-03-11T10:00:00Z');
  const date = new Date('2026-03-12T10:00:00Z');
  const session = { startedAt: at, completedAt: new Date(at.getTime() + 60_000), date };
  await teamSessions.insert({ _id: 'evening', teamId: 'lions', ...session });
  const packet = { clientId: 'lent', transmitterId: 'lent', playerId: 'lea', teamId: 'lions', reportTime: at };
  await insertPackets([{ ...packet, tag: { teamSessionId: 'evening' }, storedAt: at }]);

  const assistant = await clientOf(served.url(), 'some');
  const of = { teamId: 'lions', teamSessionId: 'evening' };
  for (const transmitterId of ['tap-lea', 'lent', 'tap-leo']) {
    await assistant.call('excludeTransmitterFromSession', { ...of, transmitterId, shouldExcludeTransmitter: true });
  }
  await assistant.call('reassignTransmitterForSession', { ...of, transmitterId: 'lent', newPlayerId: 'leo' });
  const { result } = await assistant.call('addTeamSession', { teamId: 'lions', date, selectedPlayerIds: ['kit'] });
  const excluded = (await teamSessions.find({ teamId: 'lions' })).map((stored) => stored.excludedTransmitters);
  expect([typeof result, excluded]).toEqual(['string', [['tap-leo'], ['tap-leo']]]);
  expect((await packetsWhere('"clientId" = $1', ['lent']))[0]?.playerId).toBe('lea');
  await mergedRunsEnded();
});
