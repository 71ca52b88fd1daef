/*
 * Plans survey sends over a served endpoint as signed-in coaches, while a running job queue
 * carries them out. The tests judge by two things: the list of sends still waiting, and the survey
 * instances that a delivery leaves in the store. The queue runs for the whole suite, but the first
 * test stops and restarts it to move the clock to a due time.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useOutbox } from '../../../test/outbox';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { inTurn } from '../../platform/in-turn';
import { startJobs, stopJobs } from '../../platform/jobs/jobs.server';
import { surveyInstances, surveys } from './records.server';
import type { ScheduledJobRecord } from './survey-sends.server';
import { surveySendMethods } from './survey-sends.server';

const served = useEndpoint({ methods: [becoming, surveySendMethods], publications: [] });
useStore();
useClubs();
useOutbox();
beforeAll(startJobs);
afterAll(stopJobs);

const hour = 60 * 60 * 1000;
const survey = { surveyId: 's', teamId: 'lions' };

test('a coach plans sends of a survey, takes one back, and the other goes out', async () => {
  const fields = { title: 'Wellness', questions: [], created: new Date(), coach: 'ann' };
  await surveys.insert({ ...fields, _id: 's', teamId: 'lions' });
  const [ann, bob] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'bob')];
  const planned = async () => (await ann.call('getManuallyScheduledJobs', survey)).result as ScheduledJobRecord[];
  const [soon, later] = [new Date(Date.now() + hour), new Date(Date.now() + 2 * hour)];

  await ann.call('scheduleManualSurveySend', { ...survey, date: later });
  await ann.call('scheduleManualSurveySend', { ...survey, date: soon });
  await ann.call('scheduleManualSurveySend', { ...survey, date: soon });
  // An hour back is far beyond the three minutes of grace, so this one is refused.
  expect(await ann.call('scheduleManualSurveySend', { ...survey, date: new Date(Date.now() - hour) })).toMatchObject({
    error: { error: 'Please specify a date and time to come' },
  });
  // Neither answer is looked at: the list below shows that nothing was added. Bob fails first on
  // the lions, then because survey 's' is not one of the dogs'.
  await bob.call('scheduleManualSurveySend', { ...survey, date: soon });
  await bob.call('scheduleManualSurveySend', { surveyId: 's', teamId: 'dogs', date: soon });
  const jobs = await planned();
  expect(jobs).toEqual([soon, later].map((after) => ({ _id: expect.any(String), after })));

  const jobId = jobs[0]?._id;
  // Bob does coach the dogs, so he passes the permission rule; the job stays because its own
  // details name the lions.
  await bob.call('deleteManuallyScheduledSurvey', { jobId, teamId: 'dogs' });
  expect(await planned()).toEqual(jobs);
  await ann.call('deleteManuallyScheduledSurvey', { jobId, teamId: 'lions' });
  expect(await planned()).toEqual(jobs.slice(1));

  await stopJobs();
  // Only Date is faked, so real timers still drive the queue and the waiting. Starting at `later`
  // makes the remaining send due.
  vi.useFakeTimers({ toFake: ['Date'], now: later });
  startJobs();
  const reached = async () => (await surveyInstances.find({ surveyId: 's' })).map(({ playerId }) => playerId).sort();
  await vi.waitFor(async () => expect(await reached()).toEqual(['lea', 'leo'])).finally(() => vi.useRealTimers());
  await vi.waitFor(async () => expect(await planned()).toEqual([]));
});

test('a survey that takes long holds up no other one, however often its coach has it sent', async () => {
  const fields = { title: 'Wellness', questions: [], created: new Date() };
  await surveys.insertMany([
    { ...fields, _id: 'long', coach: 'ann', teamId: 'lions' },
    { ...fields, _id: 'other', coach: 'bob', teamId: 'dogs' },
  ]);
  let release = () => {};
  // Holds the turn of this name until release() is called, in place of a slow delivery.
  const long = inTurn('delivery of long', () => new Promise<void>((resolve) => (release = resolve)));
  const [ann, bob] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'bob')];
  for (let nth = 0; nth < 30; nth++) {
    await ann.call('scheduleManualSurveySend', { surveyId: 'long', teamId: 'lions', date: new Date(Date.now() - nth) });
  }
  await bob.call('scheduleManualSurveySend', { surveyId: 'other', teamId: 'dogs', date: new Date() });
  // Release comes only after this wait, so Bob's one player is reached while the long delivery is
  // still held.
  await vi
    .waitFor(async () => expect(await surveyInstances.count({ surveyId: 'other' })).toBe(1))
    .finally(() => release());
  await long;
});
