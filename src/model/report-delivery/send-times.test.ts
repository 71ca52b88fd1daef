/*
 * Calls the methods for send times over the wire as three signed-in people, and then asks the
 * schedule when a stored record is next due. The first test compares what the calls answer with
 * what the store holds afterwards. The other two fix the date and the coach's zone, so that local
 * times can be checked against exact instants in UTC.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { users } from '../people/records.server';
import { reportSendTimes } from './records.server';
import { reportSends } from './report-schedules.server';
import type { ReportSendTime } from './send-times';
import { ReportSendTimes, reportSendTimeMethods } from './send-times.server';

const served = useEndpoint({ methods: [becoming, reportSendTimeMethods], publications: [] });
useStore();
useClubs();
// Two of the tests put a fixed `Date` in place. This brings the real one back even when such a
// test fails halfway.
afterEach(() => {
  vi.useRealTimers();
});

const daily = { teamId: 'lions', coachId: 'ann', typeOfReport: 'daily', localTimeOfDay: '20:00', timeOfDay: null };

test('the time at which a coach gets a report can be changed by assistants of the team, and by nobody else', async () => {
  // Signs the person in and passes on just the result of a call, so that a call without one, such
  // as a refused call, reads as undefined.
  const caller = async (who: string) => {
    const client = await clientOf(served.url(), who);
    return async (name: string, ...given: unknown[]) => (await client.call(name, ...given)).result;
  };
  const [ann, all, bob] = [await caller('ann'), await caller('all'), await caller('bob')];
  // The client's `deliveryJob` must not be kept: the record read back has a name of 17 characters
  // in place of "x".
  const recordId = await ann('addReportSendTime', { ...daily, enableDailyReportSending: true, deliveryJob: 'x' });
  expect(await ann('getReportSendTimesForTeam', daily)).toEqual({
    ...daily,
    teamName: 'Lions',
    _id: recordId,
    enableDailyReportSending: true,
    enableBiometricReportSending: false,
    enableBiometricWeeklyReportSending: false,
    deliveryJob: expect.stringMatching(/^\w{17}$/),
  });

  // From a second tab, which knew of no record yet.
  expect(await ann('addReportSendTime', { ...daily, enableDailyReportSending: true })).toBe(recordId);

  expect(await all('disableDailyReportSendTime', recordId)).toBe(1);
  expect(await all('updateReportSendTime', recordId, { localTimeOfDay: '18:00', deliveryJob: 'x' })).toBe(1);
  // With its one switch off, the record has no delivery name, and the "x" sent along with the new
  // time hasn't become one. `stored` is also the state that the calls below must leave as it is.
  const stored = await reportSendTimes.get(String(recordId));
  expect(stored).toMatchObject({ enableDailyReportSending: false, localTimeOfDay: '18:00' });
  expect(stored?.deliveryJob).toBeNull();

  const foreign: [string, ...unknown[]][] = [
    ['getReportSendTimesForTeam', daily],
    ['addReportSendTime', { ...daily, coachId: 'bob' }],
    ['updateReportSendTime', recordId, { localTimeOfDay: '03:00' }],
    ['enableDailyReportSendTime', recordId],
    ['removeReportSendTime', { id: recordId }],
  ];
  for (const [name, ...given] of foreign) expect([name, await bob(name, ...given)]).toEqual([name, undefined]);
  // Nor does a coach give a report away, or take one to a team that isn't the coach's.
  await ann('updateReportSendTime', recordId, { coachId: 'bob', teamId: 'dogs' });
  // Compares the whole collection, so a second record made for bob would show as well as a changed
  // field.
  expect(await reportSendTimes.find({})).toEqual([stored]);

  expect(await ann('removeReportSendTime', { id: recordId })).toBe(1);
  // Without a record the answer still names the team, which tells the screen nothing is set yet.
  expect(await ann('getReportSendTimesForTeam', daily)).toEqual({ teamName: 'Lions' });
});

test('a report is due only while it is switched on, at its last valid time and in the coach’s zone', async () => {
  // A Wednesday.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-01-14T12:00Z') });
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/New_York' } });
  const weekly: ReportSendTime = { teamId: 'lions', coachId: 'ann', typeOfReport: 'weekly' };
  const id = await ReportSendTimes.add({ ...weekly, localTimeOfDay: '22:00', enableWeeklyReportSending: true });
  // The next instant in UTC, cut to the minute, or undefined when nothing is scheduled.
  const due = async () => (await reportSends.next(id))?.toISOString().slice(0, 16);
  // Switched on and with a time, but a weekly report without a day has no next date.
  expect(await due()).toBeUndefined();
  // The steps build on one another. Monday 22:00 in New York is Tuesday 03:00 UTC, and Sunday
  // 07:00 is 12:00 UTC. The invalid time leaves 07:00 in force, also after the report is switched
  // off and on again.
  const steps: [Partial<ReportSendTime>, string | undefined][] = [
    [{ dayOfWeek: 1 }, '2026-01-20T03:00'],
    [{ dayOfWeek: 0, localTimeOfDay: '07:00' }, '2026-01-18T12:00'],
    [{ timeOfDay: null, localTimeOfDay: 'Invalid date' }, '2026-01-18T12:00'],
    [{ enableWeeklyReportSending: false }, undefined],
    [{ enableWeeklyReportSending: true }, '2026-01-18T12:00'],
  ];
  for (const [changes, expected] of steps) {
    await ReportSendTimes.update(id, changes);
    expect([changes, await due()]).toEqual([changes, expected]);
  }
  // No record is touched here, just the coach's zone. Sunday 07:00 in Sydney, eleven hours ahead
  // in January, is Saturday 20:00 UTC. The schedule may take a moment to follow, hence the
  // polling.
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Australia/Sydney' } });
  await expect.poll(due).toBe('2026-01-17T20:00');
  await ReportSendTimes.remove({ id });
  expect(await due()).toBeUndefined();
});

// The day moves along with the time: Monday 22:00 becomes Tuesday 03:00. The answer's day is 3 for
// that Tuesday, one more than in a record, where Sunday is 0.
test.each([
  [
    { localTimeOfDay: '22:00', dayOfWeek: 1 },
    { time: '03:00', dayOfWeek: 3 },
  ],
  [{ localTimeOfDay: '07:00' }, { time: '12:00' }],
  [{ localTimeOfDay: 'Invalid date' }, null],
])('the send time %j, five hours behind UTC, is %j there', async (asked, expected) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-01-14T12:00Z') });
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/New_York' } });
  const { utc, ...found } = (await ReportSendTimes.getUTCBasedOnOffset({ ...asked, coachId: 'ann' })) ?? {};
  expect(utc ? found : null).toEqual(expected);
});
