import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { dueJobsDone } from '../../../test/due-jobs';
import { hurryRetries } from '../../../test/queue';
import { useStore } from '../../../test/store';
import { useTextService } from '../../../test/text-service';
import { startJobs, stopJobs } from '../../platform/jobs/jobs.server';
import { log } from '../../platform/log.server';
import { readSettings, useSettings } from '../../platform/settings.server';
import type { PlayerDoc } from '../people/roster';
import { notifyPlayer } from './notices.server';

useStore();
const texts = useTextService();
beforeAll(() => {
  useSettings(readSettings({ TEXT_URL: texts.url(), SEND_EXTERNAL_EMAIL: 'true' }));
  startJobs();
});
afterAll(stopJobs);
afterEach(() => vi.restoreAllMocks());

const leo: PlayerDoc = { _id: 'leo', coach: 'ann', teams: ['lions'], created: new Date() };
const text = { teamId: 'lions', to: '+12025550123', body: 'New Wellness Survey', whose: 'player leo' };
const tell = () => notifyPlayer(leo, { title: '', text: '' }, { text });

test('a text goes out once, however long the service needs for it', async () => {
  // Here it waits for a hundredth of the time.
  const { timeout } = AbortSignal;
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
  for (const [tries, status] of [503, 429].entries()) {
    await vi.waitFor(() => expect(failures).toHaveBeenCalledTimes(tries + 1));
    expect(failures.mock.lastCall?.[0]).toContain(`The text service doesn't take a message for player leo: ${status}`);
    await hurryRetries();
  }
  await vi.waitFor(() => expect(texts.asked()).toHaveLength(3));
});
