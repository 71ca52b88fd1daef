/*
 * Tests the schedules by which coaches have reaction tests sent to their teams, from the wire call
 * down to the recurring job and the push notice. Calls go through a served endpoint as a given
 * coach, and `testSchedule` tells when the next job is due, so a change is checked by its effect
 * on that time. Where a certain moment is needed, only `Date` is faked, so that timers and the
 * network go on working.
 */
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { dueJobsDone } from '../../../test/due-jobs';
import { useOutbox } from '../../../test/outbox';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { watchClock, watchedNow } from '../../platform/jobs/clock.server';
import { startJobs, stopJobs } from '../../platform/jobs/jobs.server';
import { log } from '../../platform/log.server';
import { settings, useSettings } from '../../platform/settings.server';
import { daysAfter } from '../../platform/time/spans';
import { users } from '../people/records.server';
import { savePhone } from '../roster/phones.server';
import { ReactionTime } from './reaction-time.server';
import { ReactionTimeTests, reactionTimeTestMethods, testSchedule } from './reaction-time-tests.server';
import { reactionTimes, reactionTimeTests } from './records.server';

const served = useEndpoint({ methods: [becoming, reactionTimeTestMethods], publications: [] });
useStore();
useClubs();
const sent = useOutbox({ SEND_EXTERNAL_EMAIL: 'true' });
afterAll(stopJobs);
// Some tests fake the date and silence the log, and both would carry over into the next test.
// Schedules left behind would bring it jobs of their own.
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await reactionTimeTests.remove({});
});

const hour = 60 * 60 * 1000;
const monday = { enableReactionTimeTesting: true, dayOfWeek: 1, timeOfDay: new Date(), localTimeOfDay: '21:00' };
const ofAnn = { ...monday, teamId: 'lions', coachId: 'ann' };
const inNewYork = () => users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/New_York' } });
/**
 * The time of the next job, or undefined when the schedule has none.
 */
const jobOf = (id: unknown) => testSchedule.next(String(id));

test("a coach's schedule of reaction tests has a job only while it is switched on and has a time", async () => {
  await inNewYork();
  const ann = await clientOf(served.url(), 'ann');
  // A client can't choose the job's name: 'mine' is sent here, but the stored one has 17
  // characters of the server's making.
  const { result: id } = await ann.call('addCoachReactionTimeTest', { ...ofAnn, deliveryJob: 'mine' });
  // Adding the same schedule again gives the id of the first, not a second schedule.
  expect((await ann.call('addCoachReactionTimeTest', ofAnn)).result).toBe(id);
  const { result } = await ann.call('getReactionTimeTestForTeam', { teamId: 'lions', coachId: 'ann' });
  expect(result).toEqual({ ...ofAnn, _id: id, deliveryJob: expect.stringMatching(/^\w{17}$/) });

  // The zone has to be named, as the job's time is a moment: Monday 21:00 in New York is already
  // Tuesday in UTC.
  const local = new Intl.DateTimeFormat('en', {
    timeZone: 'America/New_York',
    weekday: 'long',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
  expect(local.format(await jobOf(id))).toBe('Monday 21:00');
  await ann.call('disableCoachReactionTimeTest', id);
  expect(await jobOf(id)).toBeUndefined();
  await ann.call('enableCoachReactionTimeTest', id);
  expect(local.format(await jobOf(id))).toBe('Monday 21:00');
  expect(await ann.call('updateCoachReactionTimeTest', id, { dayOfWeek: 3 })).toMatchObject({ result: 1 });
  expect(local.format(await jobOf(id))).toBe('Wednesday 21:00');
  // Still switched on, but without a time there is nothing to plan, so the job goes.
  await ann.call('updateCoachReactionTimeTest', id, { timeOfDay: null, localTimeOfDay: null });
  expect(await jobOf(id)).toBeUndefined();

  // The time is put back first, so that there is a job for the removal to take away. Otherwise the
  // next check would hold already.
  await ann.call('updateCoachReactionTimeTest', id, monday);
  await ann.call('removeCoachReactionTimeTest', { id });
  expect(await jobOf(id)).toBeUndefined();
  expect(await ann.call('removeCoachReactionTimeTest', { id })).toMatchObject({ error: { error: 404 } });
});

test('nobody can schedule reaction tests for another club’s team or in another coach’s name', async () => {
  const id = await ReactionTimeTests.add(ofAnn);
  const before = await reactionTimeTests.find();
  const [ann, bob, assistant] = await Promise.all(
    ['ann', 'bob', 'some'].map((coachId) => clientOf(served.url(), coachId)),
  );
  if (!ann || !bob || !assistant) throw new Error('Nobody is there');
  // Someone else's schedule, another club's team, another coach's name, and at the end Ann's own
  // schedule moved to a team or coach that isn't hers.
  const answers = [
    await assistant.call('updateCoachReactionTimeTest', id, { coachId: 'some' }),
    await assistant.call('disableCoachReactionTimeTest', id),
    await assistant.call('removeCoachReactionTimeTest', { id }),
    await bob.call('addCoachReactionTimeTest', { ...ofAnn, coachId: 'bob' }),
    await bob.call('addCoachReactionTimeTest', { ...ofAnn, teamId: 'dogs' }),
    await bob.call('updateCoachReactionTimeTest', id, { dayOfWeek: 2 }),
    await bob.call('disableCoachReactionTimeTest', id),
    await bob.call('removeCoachReactionTimeTest', { id }),
    await bob.call('getReactionTimeTestForTeam', { teamId: 'lions', coachId: 'ann' }),
    await ann.call('updateCoachReactionTimeTest', id, { teamId: 'dogs' }),
    await ann.call('updateCoachReactionTimeTest', id, { coachId: 'bob' }),
  ];
  // A refused call is answered with neither a result nor an error. That nothing was changed shows
  // only in the store.
  for (const answer of answers) expect(Object.keys(answer)).toEqual(['msg', 'id']);
  expect(await reactionTimeTests.find()).toEqual(before);
});

test('after a restart each player gets one reaction test and one notice, though two coaches have scheduled it', async () => {
  vi.spyOn(log, 'info').mockImplementation(() => {});
  await savePhone({ _id: 'leo', token: 'leos', service: 'APN' });
  const id = await ReactionTimeTests.add({ ...ofAnn, dayOfWeek: 7 });
  const profile = { firstName: 'Al', lastName: 'Lee', timezone: 'America/New_York' };
  await users.updateMany({ _id: { $in: ['ann', 'none', 'all'] } }, { $set: { profile } });
  // One of them no longer has access to the team.
  for (const coachId of ['none', 'all']) await ReactionTimeTests.add({ ...ofAnn, dayOfWeek: 7, coachId });
  const due = (await jobOf(id)) ?? new Date();
  const production = settings();
  // A server that doesn't deliver by itself drops the job at its start, and one that does puts it
  // back at the same time as before.
  useSettings({ ...production, deliversByItself: false });
  await ReactionTimeTests.initializeScheduledTests();
  expect(await jobOf(id)).toBeUndefined();
  useSettings(production);
  await ReactionTimeTests.initializeScheduledTests();
  expect(await jobOf(id)).toEqual(due);
  const ann = await clientOf(served.url(), 'ann');
  const { result: others } = await ann.call('getOtherReactionTimeTests', { teamId: 'lions' });
  // Ann's own schedule isn't listed, nor that of the coach without access, which leaves one of the
  // three.
  expect(others).toEqual([{ name: 'Al Lee', next: due, isDaily: true }]);

  // The clock is put on the due moment itself, so the jobs are due as soon as they start.
  vi.useFakeTimers({ toFake: ['Date'], now: due });
  startJobs();
  await dueJobsDone();
  const issued = await reactionTimes.find();
  expect(issued.map(({ playerId }) => playerId)).toEqual(['leo', 'lea']);
  const hours = issued.map(({ completeByDate }) => (completeByDate.getTime() - due.getTime()) / hour);
  // The limit is 3 hours after the due time, and the rounding lets it be some minutes off.
  expect(hours.map(Math.round)).toEqual([3, 3]);
  const payload = { reactionTimeId: issued[0]?._id, action: 'loadReactionTime' };
  const text = 'New Reaction Time Test Available\nClick here to start reaction time test';
  // Only Leo's phone has a token saved, so two tests lead to one push. Matching against an array
  // of one also fails if more were sent.
  await vi.waitFor(async () =>
    expect(await sent()).toMatchObject([{ kind: 'push', to: 'leos', body: text, sound: 'default', payload }]),
  );
});

test('a reaction test that came while the clock was weeks ahead keeps no player from the next one', async () => {
  vi.spyOn(log, 'info').mockImplementation(() => {});
  const due = new Date();
  // The test is made 30 days ahead, with its limit 0.1 days, or 2.4 hours, later. Once the real
  // date is back, its `created` lies in the future.
  vi.useFakeTimers({ toFake: ['Date'], now: daysAfter(due, 30) });
  watchedNow();
  const completeByDate = daysAfter(due, 30.1);
  await ReactionTime.add({ playerId: 'lea', coachId: 'ann', completeByDate });
  vi.useRealTimers();
  await watchClock();
  // A `created` in the future would count as recent for weeks. Neither it nor the far limit may be
  // left, whether the record is removed or dated anew.
  expect(await reactionTimes.count({ playerId: 'lea', created: { $gt: new Date() } })).toBe(0);
  expect(await reactionTimes.count({ completeByDate })).toBe(0);
});

// Monday 21:00 in New York is Tuesday 02:00 in UTC. The days found count from 1 for Sunday, so
// Tuesday is 3, though the schedule's own Monday is 1. The 7 for every day comes out as 1, and a
// schedule without a time as null.
test.each([
  [
    { localTimeOfDay: '21:00', dayOfWeek: 1 },
    { time: '02:00', dayOfWeek: 3 },
  ],
  [
    { localTimeOfDay: '09:30', dayOfWeek: 7 },
    { time: '14:30', dayOfWeek: 1 },
  ],
  [{ localTimeOfDay: null, dayOfWeek: 1 }, null],
])('the schedule %j, five hours behind UTC, is %j there', async (schedule, expected) => {
  // A fixed winter date, as in summer New York is only four hours behind and the expected times
  // would be an hour off.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-01-14T12:00:00Z') });
  await inNewYork();
  const found = await ReactionTimeTests.getUTCBasedOnOffset({ ...schedule, coachId: 'ann' });
  expect(found && { time: found.time, dayOfWeek: found.dayOfWeek }).toEqual(expected);
});
