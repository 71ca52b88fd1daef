/*
 * Calls the methods for report send times through a served endpoint, as ann, all and bob, who work
 * on one stored record. The steps build on one another: ann's record comes first, all changes it,
 * the refused calls must leave it as it is, and the removal comes last. The helper `caller` keeps
 * only the `result` of an answer, so a refused call shows as `undefined`.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { reportSendTimes } from './records.server';
import { reportSendTimeMethods } from './send-times.server';

const served = useEndpoint({ methods: [becoming, reportSendTimeMethods], publications: [] });
useStore();
useClubs();

const daily = { teamId: 'lions', coachId: 'ann', typeOfReport: 'daily', localTimeOfDay: '20:00', timeOfDay: null };

test('a coach keeps the time of a report, which an assistant of the team may change and nobody else', async () => {
  const caller = async (who: string) => {
    const client = await clientOf(served.url(), who);
    return async (name: string, ...given: unknown[]) => (await client.call(name, ...given)).result;
  };
  const [ann, all, bob] = [await caller('ann'), await caller('all'), await caller('bob')];
  // The surplus `deliveryJob` must not come back: the exact comparison below would fail on one
  // more field.
  const recordId = await ann('addReportSendTime', { ...daily, enableDailyReportSending: true, deliveryJob: 'x' });
  expect(await ann('getReportSendTimesForTeam', daily)).toEqual({
    ...daily,
    teamName: 'Lions',
    _id: recordId,
    enableDailyReportSending: true,
    enableBiometricReportSending: false,
    enableBiometricWeeklyReportSending: false,
  });

  expect(await all('disableDailyReportSendTime', recordId)).toBe(1);
  expect(await all('updateReportSendTime', recordId, { localTimeOfDay: '18:00', deliveryJob: 'x' })).toBe(1);
  const stored = await reportSendTimes.get(String(recordId));
  expect(stored).toMatchObject({ enableDailyReportSending: false, localTimeOfDay: '18:00' });
  expect(stored).not.toHaveProperty('deliveryJob');

  const foreign: [string, ...unknown[]][] = [
    ['getReportSendTimesForTeam', daily],
    ['addReportSendTime', { ...daily, coachId: 'bob' }],
    ['updateReportSendTime', recordId, { localTimeOfDay: '03:00' }],
    ['enableDailyReportSendTime', recordId],
    ['removeReportSendTime', { id: recordId }],
  ];
  // The name stands in both pairs so that a failure tells which call got through.
  for (const [name, ...given] of foreign) expect([name, await bob(name, ...given)]).toEqual([name, undefined]);
  // Nor does a coach give a report away, or take one to a team that isn't the coach's.
  expect(await ann('updateReportSendTime', recordId, { coachId: 'bob' })).toBeUndefined();
  expect(await ann('updateReportSendTime', recordId, { teamId: 'dogs' })).toBeUndefined();
  // Compared with what was read before the refused calls, so one that answered nothing but still
  // wrote would be noticed.
  expect(await reportSendTimes.find({})).toEqual([stored]);

  expect(await ann('removeReportSendTime', { id: recordId })).toBe(1);
  // With the record gone, only the team's name is left of the answer.
  expect(await ann('getReportSendTimesForTeam', daily)).toEqual({ teamName: 'Lions' });
});
