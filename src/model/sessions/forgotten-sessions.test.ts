import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { mergedRunsEnded } from '../../platform/jobs/merged-runs.server';
import { hoursAgo } from '../../platform/time/spans';
import { insertPackets } from '../packets/packet-table.server';
import { endForgottenSessions } from './forgotten-sessions.server';
import { teamSessions } from './records.server';
import { tagTeamSession } from './tagging.server';

useStore();
useClubs();

test('a session that nobody has stopped for a day ends where its data end, and one without data or from today runs on', async () => {
  const begin = (_id: string, hours: number) => {
    const startedAt = hoursAgo(hours);
    const tags = [{ _id: 'run', name: 'Run', startedAt }];
    return teamSessions.insert({ _id, teamId: 'lions', date: startedAt, startedAt, tags, isActive: true });
  };
  await begin('forgotten', 30);
  await begin('empty', 100);
  const last = hoursAgo(28.5);
  // In the evening there was another training.
  const times = [hoursAgo(29.9), hoursAgo(29), last, hoursAgo(20)];
  await insertPackets(
    times.map((reportTime, nth) => ({
      clientId: `${nth}`,
      playerId: 'leo',
      transmitterId: 'tap-leo',
      reportTime,
      storedAt: reportTime,
    })),
  );
  await tagTeamSession({ teamId: 'lions', teamSessionId: 'forgotten' });
  await begin('today', 23);

  await endForgottenSessions();
  const completedAt = new Date(last.getTime() + 1000);
  expect(await teamSessions.get('forgotten')).toMatchObject({ completedAt, tags: [{ completedAt }] });
  for (const id of ['empty', 'today']) expect(await teamSessions.get(id)).not.toHaveProperty('completedAt');
  await mergedRunsEnded();
});
