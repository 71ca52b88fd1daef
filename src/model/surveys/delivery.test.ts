/*
 * Drives survey delivery from the outside: it calls the server methods and the delivery functions
 * against a test store, moves the clock, and then checks jobs, instances, texts, push notices and
 * coach mails. The job runner is started once and shared by the tests, so a test that stops it has
 * to start it again. Before each test a fresh wellness survey of Ann for the lions is stored and
 * its id put in surveyId, which the helpers read. Where the clock is faked, only Date is, so real
 * timers go on and waiting still works.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { dueJobsDone } from '../../../test/due-jobs';
import { useGooglePush } from '../../../test/google-push';
import { useOutbox } from '../../../test/outbox';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, type WireClient } from '../../../test/wire';
import { watchClock, watchedNow } from '../../platform/jobs/clock.server';
import { startJobs, stopJobs } from '../../platform/jobs/jobs.server';
import { log } from '../../platform/log.server';
import type { OutboxMessage } from '../../platform/outgoing/outbox.server';
import { settings, useSettings } from '../../platform/settings.server';
import { daysAfter, hoursAfter } from '../../platform/time/spans';
import { instantOf } from '../../platform/time/zones';
import { players, users } from '../people/records.server';
import { savePhone } from '../roster/phones.server';
import { playerverification } from '../roster/player-verification.server';
import { deliveries } from './delivery.server';
import { remindPlayers, sendByHand, sendCoachUpdate, sendPlayerSurveyInstance } from './delivery-run.server';
import { noteDeliveries } from './old-deliveries.server';
import { surveyInstances, surveys } from './records.server';
import { Survey, surveyMethods } from './survey.server';
import { surveySendMethods } from './survey-sends.server';
import { surveyWrites } from './writes.server';

const served = useEndpoint({ methods: [becoming, surveyMethods, surveySendMethods, surveyWrites], publications: [] });
useStore();
useClubs();
/**
 * ROOT_URL turns up again as the start of the links that the expected texts contain.
 */
const takeOutbox = useOutbox({ SEND_EXTERNAL_EMAIL: 'true', ROOT_URL: 'https://club.example' });
const takeNotices = useGooglePush();
beforeAll(startJobs);
afterAll(stopJobs);

let ann: WireClient;
let surveyId: string;

beforeEach(async () => {
  vi.spyOn(log, 'info').mockImplementation(() => {});
  ann = await clientOf(served.url(), 'ann');
  // The expected UTC times rest on this zone: the survey's 09:00 is 14:00 UTC in winter and 13:00
  // UTC in summer time.
  const localTimeZone = 'America/New_York';
  surveyId = (await Survey.createInitialSurveys({ coachId: 'ann', teamId: 'lions', localTimeZone })).wellnessSurveyId;
});
// Clearing by an empty filter also takes the extra surveys that some tests add, so their jobs and
// broken times don't reach the next test. Players aren't cleared here, which is why tests remove
// their own by last name.
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await surveys.remove({});
});

/**
 * Reads the job names off the stored survey, in the order of deliveries: delivery, two reminders,
 * coach's update. A deleted survey gives undefined four times, a survey without jobs gives null.
 */
const jobNames = async () => {
  const survey = await surveys.get(surveyId);
  return deliveries.map(({ job }) => survey?.[job]);
};

/** What UTC's clocks will show when the jobs run. */
const times = () =>
  Promise.all(deliveries.map(async ({ schedule }) => (await schedule.next(surveyId))?.toISOString().slice(11, 16)));

/**
 * What times() gives when no delivery has a next run.
 */
const none = [undefined, undefined, undefined, undefined];

test('a survey has jobs only while its delivery is switched on, and new ones replace the old', async () => {
  // This is 18:00 in New York on the eve of summer time. The next 09:00 there is therefore 13:00
  // UTC, not 14:00, and the other three times shift likewise.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-07T23:00:00Z') });
  await ann.call('resetJobsAfterUpdate', surveyId);
  expect(await jobNames()).toEqual([null, null, null, null]);

  // The clocks change that night.
  await ann.call('updateSurveyAutoSend', { surveyId, enableAutoSend: true });
  const first = await jobNames();
  expect(await times()).toEqual(['13:00', '14:00', '14:30', '16:00']);
  // Creating jobs for an unchanged survey must keep the names it has, or repeated calls would pile
  // up jobs.
  await Survey.createJobsForSurvey(surveyId);
  expect(await jobNames()).toEqual(first);

  // The survey isn't Bob's. His call is answered without an error but must leave the jobs as they
  // are.
  const bob = await clientOf(served.url(), 'bob');
  await bob.call('resetJobsAfterUpdate', surveyId);
  expect(await jobNames()).toEqual(first);

  // The zone doesn't exist, so the times count as UTC and 07:15 stays 07:15. The reminder times
  // are left out, which clears them, while the coach's 12:00 isn't part of this call and stays.
  const changed = { surveyId, enableAutoSend: true, localTimeZone: 'Nowhere/Town', localSurveyDeliveryTime: '07:15' };
  // Both calls rebuild the jobs at the same time. Whichever finishes last, one set must remain,
  // and it must follow the changed times.
  await Promise.all([
    ann.call('updateSurveyAutoSend', { surveyId, enableAutoSend: true }),
    ann.call('updateSurveyDeliveryTimes', changed),
  ]);
  const second = await jobNames();
  expect(second).toEqual([expect.any(String), null, null, expect.any(String)]);
  // A new name shows that the old delivery job was replaced and not merely moved.
  expect(first).not.toContain(second[0]);
  expect(await times()).toEqual(['07:15', undefined, undefined, '12:00']);

  await ann.call('updateSurveyAutoSend', { surveyId, enableAutoSend: false });
  expect(await times()).toEqual(none);
});

test('a survey that a page has stored is delivered, whatever becomes of the page', async () => {
  const sent = { title: 'New', questions: [], coach: 'ann', teamId: 'lions', enableAutoSend: true };
  const delivered = { localTimeZone: 'UTC', localSurveyDeliveryTime: '07:15' };
  // The helpers read surveyId, so it has to point to the survey that the page stores.
  surveyId = 'new';
  // The page writes the document directly and calls no method to set up jobs, so the insert itself
  // has to lead to them. Only a delivery time is given, hence the three undefined.
  await ann.call('/surveys/insert', { _id: surveyId, ...sent, ...delivered });
  expect(await times()).toEqual(['07:15', undefined, undefined, undefined]);
});

test('when a survey’s delivery is switched on and off in a row, the last choice counts', async () => {
  // Even rounds end switched on and odd rounds switched off, so each round has to undo the one
  // before. Twenty rounds give overlapping calls many chances to finish in the wrong order.
  for (let round = 0; round < 20; round++) {
    const wanted = round % 2 === 0;
    // Round 0 sends false and then true, round 1 true and then false. Neither call waits for the
    // other's answer.
    const calls = [!wanted, wanted].map((enableAutoSend) =>
      ann.call('updateSurveyAutoSend', { surveyId, enableAutoSend }),
    );
    await Promise.all(calls);
    expect((await surveys.get(surveyId))?.enableAutoSend).toBe(wanted);
    // The jobs must agree with the stored switch: four names when it is on, at least one missing
    // when it is off.
    expect((await jobNames()).every(Boolean)).toBe(wanted);
  }
});

// The removals are wrapped in functions because surveyId and ann get their values in beforeEach,
// after this table has been built.
test.each([
  ['deleted by the server', () => Survey.deleteSurvey(surveyId)],
  ['removed from the page', () => ann.call('/surveys/remove', { _id: surveyId })],
])('a survey that is %s takes its jobs with it', async (_, remove) => {
  await ann.call('updateSurveyAutoSend', { surveyId, enableAutoSend: true });
  // Without this check the last expectation would also hold if nothing had been scheduled in the
  // first place.
  expect(await times()).not.toContain(undefined);
  await remove();
  expect(await times()).toEqual(none);
});

test('a server that was away at the time of a survey sends it at its return, once and on no copy of production', async () => {
  // Five minutes before the delivery: summer time has begun, so 09:00 in New York is 13:00 UTC.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-08T12:55:00Z') });
  const ofLions = { title: '', questions: [], coach: 'ann', teamId: 'lions', enableAutoSend: true };
  // A survey that can't be delivered holds up no other one.
  await surveys.insert({ ...ofLions, localSurveyDeliveryTime: '9' });
  // The survey with the time '9' makes the server log errors, which are expected here.
  vi.spyOn(log, 'error').mockImplementation(() => {});
  await ann.call('updateSurveyAutoSend', { surveyId, enableAutoSend: true });
  await stopJobs();

  // Plays the start of a server at a given time. The clock is moved first, so that the scheduled
  // sends are set up for the time of the return, and then the jobs run.
  const restarted = async (at: string) => {
    vi.setSystemTime(new Date(at));
    await Survey.initializeScheduledSends();
    startJobs();
  };
  await restarted('2026-03-08T13:05:00Z');
  // Lea and Leo are the two players of the lions, so two instances mean one survey for each.
  await vi.waitFor(async () => expect(await surveyInstances.count({ surveyId })).toBe(2));
  // Once the next run is tomorrow's, today's is dealt with, and the jobs can be stopped without
  // cutting it off.
  await vi.waitFor(async () =>
    expect(await deliveries[0]?.schedule.next(surveyId)).toEqual(new Date('2026-03-09T13:00Z')),
  );
  await stopJobs();

  const production = settings();
  useSettings({ ...production, deliversByItself: false });
  // Five minutes after the next delivery, as in the first return, but with deliversByItself off:
  // no job is set up and the count stays at two.
  await restarted('2026-03-09T13:05:00Z');
  // The settings are shared, so they are put back before the expectations, where a failure would
  // skip it.
  useSettings(production);
  expect(await times()).toEqual(none);
  expect(await surveyInstances.count({ surveyId })).toBe(2);
});

/**
 * Passed to remindPlayers and sendCoachUpdate as their last argument; it resolves at once, so they
 * aren't held up here.
 */
const settle = async () => {};

/** Waits until so many messages have come. */
async function messages(count: number): Promise<OutboxMessage[]> {
  // Kept outside the retried callback, because messages may come over several attempts and those
  // already taken must go on counting. One message too many can't be taken back, so the wait then
  // runs out and the test fails.
  const all: OutboxMessage[] = [];
  await vi.waitFor(async () => {
    all.push(...(await takeOutbox()));
    expect(all).toHaveLength(count);
  });
  // Sorted by recipient, so that expectations don't depend on the order of sending.
  return all.sort((a, b) => a.to.localeCompare(b.to));
}

test('a delivery that is cut off and goes on gives each player one survey, and reminders until it is complete', async () => {
  const player = { coach: 'ann', teams: ['lions'], created: new Date(), lastName: 'X' };
  // Leo is reached by a push notice, Tim by a text, and Lea by neither, though she gets an
  // instance too.
  await savePhone({ _id: 'leo', token: 'android', service: 'GCM' });
  await players.insert({ ...player, _id: 'tim', cellPhone: '(202) 555-0199', surveysEnabled: true });
  await players.insert({ ...player, _id: 'off', cellPhone: '2025550198', surveysEnabled: false });

  // Texts are on until they are turned off.
  await surveys.updateOne({ _id: surveyId }, { $set: { enableSMS: null } });
  const due = new Date();
  // Two runs for the same due time overlap, as when one is cut off and another takes over.
  // Together they must create one instance for each of the three players and send one text and one
  // notice.
  await Promise.all([sendPlayerSurveyInstance(surveyId, due), sendPlayerSurveyInstance(surveyId, due)]);
  const instances = await surveyInstances.find({ surveyId });
  const instanceOf = (playerId: string) => instances.find((instance) => instance.playerId === playerId)?._id ?? '';
  expect(instances.map(({ playerId }) => playerId).sort()).toEqual(['lea', 'leo', 'tim']);
  const body = `New Wellness Survey https://club.example/player/take-survey/${surveyId}/${instanceOf('tim')}`;
  const text = { kind: 'text', to: '+12025550199', body };
  expect(await messages(1)).toMatchObject([text]);
  const data = { action: 'loadSurvey', surveyId, surveyInstanceId: instanceOf('leo') };
  const notice = { token: 'android', data };
  await vi.waitFor(() => expect(takeNotices()).toMatchObject([notice]));

  await surveyInstances.updateOne({ _id: instanceOf('lea') }, { $set: { complete: true } });
  // With texts off and Lea done, Leo's phone is the only one left to remind. The notice carries
  // the same instance id as before, so the reminder creates no new survey.
  await surveys.updateOne({ _id: surveyId }, { $set: { enableSMS: false } });
  await remindPlayers(surveyId, new Date(), settle);
  await vi.waitFor(() => expect(takeNotices()).toMatchObject([notice]));

  await users.updateOne({ _id: 'ann' }, { $set: { emails: [{ address: 'ann@club.example', verified: true }] } });
  await sendCoachUpdate(surveyId, new Date(), settle);
  const [mail] = await messages(1);
  // Lea (Abbot) has answered, Tim (X) and Leo (Young) haven't. The player with surveys disabled
  // isn't counted, which makes it 1 of 3.
  expect(mail).toMatchObject({ to: 'ann@club.example', subject: 'Lions, Wellness: 1 of 3 players have answered' });
  expect(mail?.body).toContain('Not yet:\n- X\n- Young\n\nAnswered:\n- Abbot\n');
  await players.remove({ lastName: 'X' });
});

test('who answers only what the coach has sent by hand isn’t reminded of the daily survey, nor called late', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: instantOf('2026-03-04', '10:00', 'America/New_York') });
  const player = { coach: 'ann', teams: ['kites'], created: new Date(), lastName: 'X' };
  await players.remove({ teams: 'kites' });
  await players.insertMany(['2025550101', '2025550102'].map((cellPhone) => ({ ...player, _id: cellPhone, cellPhone })));
  await surveys.updateOne({ _id: surveyId }, { $set: { teamId: 'kites' } });
  await sendPlayerSurveyInstance(surveyId, new Date());
  await sendByHand(surveyId, new Date());
  // Two players times two sends, the daily one and the one by hand. Taking these four leaves the
  // outbox empty for the reminder.
  await messages(4);
  // A null in the filter also matches a missing field, and instances sent by hand carry no
  // delivery. So the first player completes that one while the daily one stays open.
  await surveyInstances.updateOne({ surveyId, playerId: '2025550101', delivery: null }, { $set: { complete: true } });

  vi.setSystemTime(hoursAfter(Date.now(), 1));
  await remindPlayers(surveyId, new Date(), settle);
  expect(await messages(1)).toMatchObject([{ to: '+12025550102' }]);
  await users.updateOne({ _id: 'ann' }, { $set: { emails: [{ address: 'ann@club.example', verified: true }] } });
  await sendCoachUpdate(surveyId, new Date(), settle);
  // Counted by player, not by instance: an answer to the survey sent by hand is enough for the
  // first player.
  expect(await messages(1)).toMatchObject([{ subject: 'Kites, Wellness: 1 of 2 players have answered' }]);
  await players.remove({ lastName: 'X' });
});

test('a player whose app is gone gets a text, at once and from then on', async () => {
  const player = { coach: 'ann', teams: ['kites'], created: new Date(), lastName: 'X' };
  await players.insertMany([
    { ...player, _id: 'ana', cellPhone: '2025550101' },
    // This server has no credentials for iPhones.
    { ...player, _id: 'ike', cellPhone: '2025550102' },
  ]);
  await savePhone({ _id: 'ana', token: 'gone', service: 'GCM' });
  await savePhone({ _id: 'ike', token: 'iphone', service: 'APN' });
  await surveys.updateOne({ _id: surveyId }, { $set: { teamId: 'kites' } });
  const both = [{ to: '+12025550101' }, { to: '+12025550102' }];
  await sendByHand(surveyId, new Date());
  expect(await messages(2)).toMatchObject(both);
  // The dead token is dropped from the player, so the second send goes straight to a text.
  expect(await players.get('ana')).not.toHaveProperty('push');
  await sendByHand(surveyId, new Date());
  expect(await messages(2)).toMatchObject(both);
  await players.remove({ lastName: 'X' });
});

/** Signs a phone in as the player who has its number. */
async function phoneSignsIn(phoneNumber: string): Promise<void> {
  const clientToken = phoneNumber;
  await playerverification.createToken({ phoneNumber, sendSMS: true, clientToken });
  const [{ body } = { body: '' }] = await messages(1);
  const serverToken = Number(/\d{6}/.exec(body)?.[0]);
  await playerverification.validateToken({ phoneNumber, clientToken, serverToken });
}

test('players who have signed in get every text, other phones a few of one coach, who reads how many got none', async () => {
  const player = { created: new Date(), lastName: 'X' };
  const [known, other] = ['2025550111', '2025550112'];
  // Who is Bob's player has shown nothing to Ann.
  await players.insert({ ...player, coach: 'bob', teams: ['dogs'], cellPhone: other });
  // The order matters. At this point only Bob has a player with this number, so signing in proves
  // the phone for him and not for Ann, whose player with the same number is added afterwards.
  await phoneSignsIn(other);
  await players.remove({ teams: 'kites' });
  const ofAnn = { ...player, coach: 'ann', teams: ['kites'] };
  await players.insertMany([known, other].map((cellPhone) => ({ ...ofAnn, cellPhone })));
  await phoneSignsIn(known);
  await surveys.updateOne({ _id: surveyId }, { $set: { teamId: 'kites' } });

  // Six sends reach both phones. The seventh goes only to the phone that signed in as Ann's
  // player, and the survey then notes one unsent text.
  for (let sent = 0; sent < 6; sent++) {
    await sendByHand(surveyId, new Date());
    expect(await messages(2)).toMatchObject([{ to: `+1${known}` }, { to: `+1${other}` }]);
  }
  expect(await surveys.get(surveyId)).not.toHaveProperty('unsentTexts');
  await sendByHand(surveyId, new Date());
  expect(await messages(1)).toMatchObject([{ to: `+1${known}` }]);
  expect(await surveys.get(surveyId)).toMatchObject({ unsentTexts: { count: 1 } });
  await players.remove({ lastName: 'X' });
});

test('a survey comes once a morning, also when its clock moves west after it came', async () => {
  // The first two instants are both 09:00 on 10 June, in New York and three hours later in Los
  // Angeles. That is one morning, so Leo's count stays at 1 until 09:00 on the 11th.
  const mornings = [
    ['2026-06-10T13:00Z', 'America/New_York', 1],
    ['2026-06-10T16:00Z', 'America/Los_Angeles', 1],
    ['2026-06-11T16:00Z', 'America/Los_Angeles', 2],
  ] as const;
  for (const [time, localTimeZone, given] of mornings) {
    const due = new Date(time);
    vi.useFakeTimers({ toFake: ['Date'], now: due });
    await surveys.updateOne({ _id: surveyId }, { $set: { localTimeZone } });
    await sendPlayerSurveyInstance(surveyId, due);
    expect(await surveyInstances.count({ surveyId, playerId: 'leo' })).toBe(given);
  }
});

test('who got today’s survey from an earlier version is reminded of it, and gets no second one', async () => {
  // Those versions noted no deliveries.
  const given = { surveyId, complete: false };
  const due = instantOf('2026-03-04', '09:00', 'America/New_York');
  await surveys.updateOne({ _id: surveyId }, { $set: { enableAutoSend: true } });
  await surveys.insert({ title: '', questions: [], coach: 'ann', enableAutoSend: true, localSurveyDeliveryTime: '9' });
  // Leo has yesterday's survey and one from 36 seconds after today's due time, which counts as
  // today's. Lea's is from an hour before it, so it can't be the daily one.
  await surveyInstances.insertMany([
    { ...given, _id: 'old', playerId: 'leo', created: daysAfter(due, -1) },
    { ...given, _id: 'daily', playerId: 'leo', created: hoursAfter(due, 0.01) },
    { ...given, _id: 'by hand', playerId: 'lea', created: hoursAfter(due, -1) },
  ]);
  vi.spyOn(log, 'error').mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ['Date'], now: hoursAfter(due, 0.5) });
  await noteDeliveries();

  // The process was ended before Lea's turn.
  await sendPlayerSurveyInstance(surveyId, due);
  const surveysOf = async (playerId: string) => (await surveyInstances.find({ surveyId, playerId })).length;
  // Leo keeps the two he had. Lea's earlier one doesn't count as today's, so she gets a second.
  expect([await surveysOf('leo'), await surveysOf('lea')]).toEqual([2, 2]);
  await users.updateOne({ _id: 'ann' }, { $set: { emails: [{ address: 'ann@club.example', verified: true }] } });
  await sendCoachUpdate(surveyId, hoursAfter(due, 1), settle);
  expect(await messages(1)).toMatchObject([{ subject: 'Lions, Wellness: 0 of 2 players have answered' }]);
});

test('surveys sent while the clock was weeks ahead keep nobody from the survey of that day', async () => {
  const due = daysAfter(Date.now(), 30);
  for (const given of [1, 2]) {
    vi.useFakeTimers({ toFake: ['Date'], now: due });
    // The watched clock has to see the date ahead first, so that the later return to the real time
    // shows up as a jump back.
    watchedNow();
    await sendPlayerSurveyInstance(surveyId, due);
    expect(await surveyInstances.count({ surveyId, playerId: 'leo' })).toBe(given);
    vi.useRealTimers();
    await watchClock();
    // After the jump back no instance may lie in the future. The second round uses the same due
    // time, and Leo has to get a survey again, which makes two.
    expect(await surveyInstances.count({ surveyId, created: { $gt: new Date() } })).toBe(0);
  }
});

test('a clock that is put back by seconds right after a survey came brings no second one', async () => {
  const due = instantOf('2026-03-04', '09:00', 'America/New_York');
  // Sets the clock to so many seconds from the due time: the survey goes out at 09:00:01, the
  // clock falls back to 08:59:57, and 09:00:00 comes a second time. Unlike a jump of weeks, this
  // must leave the delivery noted as made.
  const turnClock = (seconds: number) => vi.useFakeTimers({ toFake: ['Date'], now: due.getTime() + seconds * 1000 });
  turnClock(1);
  await watchClock();
  await sendPlayerSurveyInstance(surveyId, due);
  turnClock(-3);
  await watchClock();
  turnClock(0);
  await sendPlayerSurveyInstance(surveyId, due);
  expect(await surveyInstances.count({ surveyId, playerId: 'leo' })).toBe(1);
});

/** Lets the clock show this, and gives what is sent by then: of a survey, to whom, and whether it was known already. */
async function at(day: string, time: string): Promise<string[]> {
  vi.useFakeTimers({ toFake: ['Date'], now: instantOf(day, time, 'America/New_York') });
  await dueJobsDone();
  return (await takeOutbox()).map(({ kind, to, subject, body }) => {
    if (kind === 'mail') return String(subject);
    // The text ends with its link, and the part after the last slash is the instance id. A
    // reminder repeats the id of the first text and so reads '2 again', while a new survey reads
    // '2 new'.
    const link = body.slice(body.lastIndexOf('/'));
    const known = links.has(link);
    links.add(link);
    return `${to.slice(-1)} ${known ? 'again' : 'new'}`;
  });
}
/**
 * Lasts through the whole test, because a reminder may come a day after the text it repeats.
 */
const links = new Set<string>();

test('a week of evening surveys arrives, with reminders the next morning, sends by hand and a day without a server', async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { emails: [{ address: 'ann@club.example', verified: true }] } });
  const numbers = { one: '2025550101', two: '2025550102' };
  const player = { coach: 'ann', teams: ['kites'], created: new Date(), lastName: 'X' };
  await players.remove({ teams: 'kites' });
  await players.insertMany(Object.entries(numbers).map(([_id, cellPhone]) => ({ ...player, _id, cellPhone })));
  // Both phones sign in first, since the many texts of this week would otherwise run into the
  // limit for unknown phones.
  for (const cellPhone of Object.values(numbers)) await phoneSignsIn(cellPhone);
  await at('2026-03-04', '12:00');
  await surveys.updateOne({ _id: surveyId }, { $set: { teamId: 'kites', title: 'Evening' } });
  // The reminder is earlier in the day than the delivery, so it belongs to the survey of the
  // evening before. No second reminder is given, so none is expected.
  const times = { localSurveyDeliveryTime: '21:30', localSurveyReminderTime: '07:00' };
  const settingsOfSurvey = { enableAutoSend: true, localTimeZone: 'America/New_York' };
  await ann.call('updateSurveyDeliveryTimes', { surveyId, ...settingsOfSurvey, ...times });
  await surveys.updateOne({ _id: surveyId }, { $set: { localSurveyCoachUpdateTime: '07:30' } });
  await ann.call('resetJobsAfterUpdate', surveyId);
  const plan = (day: string, time: string) =>
    ann.call('scheduleManualSurveySend', { surveyId, teamId: 'kites', date: instantOf(day, time, 'America/New_York') });

  // Completes whatever the first player has at that moment, which leaves only the second to be
  // reminded in the morning.
  const oneAnswers = () => surveyInstances.updateMany({ playerId: 'one' }, { $set: { complete: true } });
  const evening = async (day: string) => {
    expect((await at(day, '21:30')).sort()).toEqual(['1 new', '2 new']);
    await oneAnswers();
  };
  const morning = async (day: string) => {
    expect(await at(day, '07:00')).toEqual(['2 again']);
    expect(await at(day, '07:30')).toEqual(['Kites, Evening: 1 of 2 players have answered']);
  };

  await evening('2026-03-04');
  await plan('2026-03-04', '22:30');
  await plan('2026-03-06', '15:00');
  // Nobody answers this extra survey. Even so, the next morning reminds only the second player,
  // and once, because reminders follow the daily survey.
  expect((await at('2026-03-04', '22:30')).sort()).toEqual(['1 new', '2 new']);
  await morning('2026-03-05');
  await evening('2026-03-05');
  await morning('2026-03-06');

  // Two texts are still waiting when the server goes, and a survey is planned for the time in which it is away.
  await stopJobs();
  await sendByHand(surveyId, new Date());
  vi.setSystemTime(instantOf('2026-03-07', '12:00', 'America/New_York'));
  await Survey.initializeScheduledSends();
  startJobs();
  // Nothing is caught up after so long: neither the two waiting texts, nor the survey planned for
  // the 6th at 15:00, nor that day's 21:30 delivery.
  expect(await at('2026-03-07', '12:01')).toEqual([]);

  // The clocks change that night.
  await evening('2026-03-07');
  // The reminder still comes at 07:00 local time, although the night was an hour shorter.
  await morning('2026-03-08');
  await evening('2026-03-08');
  await morning('2026-03-09');
  await players.remove({ lastName: 'X' });
});
