import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { insertPackets, packetsWhere } from '../packets/packet-table.server';
import { players } from '../roster/records.server';
import { teamSessions } from './records.server';
import { sessionPacketMethods } from './session-packets.server';

const served = useEndpoint({ methods: [sessionPacketMethods, becoming], publications: [] });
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
