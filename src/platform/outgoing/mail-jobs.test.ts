/*
 * Puts one mail in a real queue and lets it meet a server that is away, then one that hangs up,
 * then one that works. Each try is awaited through the error log before the server changes and the
 * next retry is hurried along.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { useMailServer } from '../../../test/mail-server';
import { hurryRetries } from '../../../test/queue';
import { useStore } from '../../../test/store';
import { startJobs, stopJobs } from '../jobs/jobs.server';
import { log } from '../log.server';
import { readSettings, useSettings } from '../settings.server';
import { mailJobs } from './mail-jobs.server';

const letters = mailJobs('letters');

useStore();
const server = useMailServer();
beforeAll(() => {
  useSettings(readSettings({ MAIL_URL: server.url(), SEND_EXTERNAL_EMAIL: 'true' }));
  startJobs();
});
afterAll(stopJobs);
afterEach(() => vi.restoreAllMocks());

test('a mail outlasts a mail server that is away, and comes again as the same one where it may have arrived', async () => {
  const told = vi.spyOn(log, 'info').mockImplementation(() => {});
  const failures = vi.spyOn(log, 'error').mockImplementation(() => {});
  server.be('away');
  await letters.add({ to: 'ann@club.example', subject: '', text: 'Hello', whose: 'user ann', done: 'greeted ann' });
  for (const [tries, next] of [
    [1, 'hanging up'],
    [2, 'working'],
  ] as const) {
    await vi.waitFor(() => expect(failures).toHaveBeenCalledTimes(tries));
    expect(failures.mock.lastCall?.[0]).toMatch(/The mail server .* user ann: Connection closed/);
    server.be(next);
    await hurryRetries();
  }
  expect(told).not.toHaveBeenCalledWith('greeted ann');
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith('greeted ann'));
  const ids = server.taken().map(({ content }) => /^Message-ID: .*/m.exec(content)?.[0]);
  // The server that was away got nothing, the one hanging up and the working one got a copy each,
  // so there are two ids. They match because `add` picks the id before the first try.
  expect(ids).toEqual([expect.stringContaining('@localhost>'), ids[0]]);
});
