/*
 * Tests how a text gets from `notifyPlayer` to the text service by way of the job queue: when the
 * service is slow, when it refuses, when another coach's texts fill the queue, and when push fails
 * first. A test sets the answers of the service, queues its notices and then looks at what the
 * service was asked. Jobs run in the background, so effects are awaited with `vi.waitFor` or
 * `dueJobsDone`, not taken for granted once `notifyPlayer` returns.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { dueJobsDone } from '../../../test/due-jobs';
import { useGooglePush } from '../../../test/google-push';
import { hurryRetries } from '../../../test/queue';
import { useStore } from '../../../test/store';
import { useTextService } from '../../../test/text-service';
import { startJobs, stopJobs } from '../../platform/jobs/jobs.server';
import { log } from '../../platform/log.server';
import { readSettings, useSettings } from '../../platform/settings.server';
import { minutesAfter } from '../../platform/time/spans';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { savePhone } from '../roster/phones.server';
import { notifyPlayer } from './notices.server';

useStore();
const texts = useTextService();
beforeAll(async () => {
  useSettings(readSettings({ TEXT_URL: texts.url(), SEND_EXTERNAL_EMAIL: 'true' }));
  // `leo` is declared further down. That works because the hook runs only after the whole module
  // was evaluated.
  await players.insert(leo);
  startJobs();
});
useGooglePush();
afterAll(stopJobs);
// Without this, a moved clock or the call counts of a replaced `log.error` would reach into the
// next case.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const leo: PlayerDoc = { _id: 'leo', coach: 'ann', teams: ['lions'], created: new Date() };
const text = { teamId: 'lions', to: '+12025550123', body: 'New Wellness Survey', whose: 'player leo' };
const notice = { title: '', text: '' };
const tell = () => notifyPlayer(leo, notice, { text });

test('a text goes out once, however long the service needs for it', async () => {
  // Here it waits for a hundredth of the time.
  const { timeout } = AbortSignal;
  // `timeout` was taken out beforehand, as the replacement would otherwise call itself. A limit of
  // 30,000 ms becomes 300 ms.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((milliseconds) => timeout(milliseconds / 100));
  texts.answer({ after: 2000 });
  await tell();
  await dueJobsDone();
  expect(texts.asked()).toHaveLength(1);
});

test('a text that the service refuses comes when it takes some again, and the log says whose it is', async () => {
  const failures = vi.spyOn(log, 'error').mockImplementation(() => {});
  texts.answer({ status: 503 }, { status: 429 });
  await tell();
  // `entries()` gives 0 with 503 and 1 with 429, so one logged failure is awaited first, then two.
  // Only then is the retry hurried.
  for (const [tries, status] of [503, 429].entries()) {
    await vi.waitFor(() => expect(failures).toHaveBeenCalledTimes(tries + 1));
    expect(failures.mock.lastCall?.[0]).toContain(`The text service doesn't take a message for player leo: ${status}`);
    await hurryRetries();
  }
  // Two refused requests and the one that was taken.
  await vi.waitFor(() => expect(texts.asked()).toHaveLength(3));
});

test('texts of a coach whose players never signed in come between those of others, however many', async () => {
  // With the jobs stopped, all 21 texts are waiting before the first one leaves. Otherwise the
  // early ones would go out before there is a choice.
  await stopJobs();
  texts.answer();
  for (let nth = 0; nth < 20; nth++)
    await notifyPlayer(leo, notice, { text: { to: `${nth}`, body: '', coachId: 'bob' } });
  await tell();
  startJobs();
  await vi.waitFor(() => expect(texts.asked()).toHaveLength(21));
  // In order of arrival this text would have index 20, behind all those for bob.
  expect(texts.asked().findIndex(({ to }) => to === text.to)).toBeLessThan(10);
});

// The numbers are the failures awaited before the text comes, and the minutes by which the clock
// moves after a failure.
test.each([
  ['fails each time', 7, 0],
  ['keeps everybody waiting', 1, 26],
])('a player whose push service %s for half an hour gets a text then', async (_, most, minutes) => {
  const failures = vi.spyOn(log, 'error').mockImplementation(() => {});
  await savePhone({ _id: 'leo', token: 'busy', service: 'GCM' });
  texts.answer();
  await notifyPlayer({ ...leo, push: { service: 'GCM' } }, notice, { text });
  for (let tries = 1; tries <= most; tries++) {
    await vi.waitFor(() => expect(failures).toHaveBeenCalledTimes(tries));
    expect(texts.asked()).toEqual([]);
    // Only `Date` is faked: real timers keep running, which `vi.waitFor` needs to poll.
    if (minutes) vi.useFakeTimers({ toFake: ['Date'], now: minutesAfter(Date.now(), minutes) });
    await hurryRetries();
  }
  await vi.waitFor(() => expect(texts.asked()).toHaveLength(1));
});
