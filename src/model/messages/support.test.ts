/*
 * Calls the support methods over a connection, as devices do, and compares what arrives in the
 * outbox and the log. One client stays without a sign-in, the other acts as ann. Both tests end
 * with a flood of calls, to show that mails and log lines are limited.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useOutbox } from '../../../test/outbox';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { log } from '../../platform/log.server';
import { players, users } from '../people/records.server';
import { supportMethods } from './support.server';

const served = useEndpoint({ methods: [becoming, supportMethods], publications: [] });
useStore();
useClubs();
const sent = useOutbox({ SUPPORT_EMAIL: 'help@example.com' });
afterEach(() => vi.restoreAllMocks());

test('support hears who writes and how to reach them', async () => {
  await players.updateOne({ _id: 'leo' }, { $set: { cellPhone: '5551234567' } });
  await users.updateOne({ _id: 'ann' }, { $set: { emails: [{ address: 'ann@example.com', verified: true }] } });
  const [phone, ann] = [await WireClient.connect(served.url()), await clientOf(served.url(), 'ann')];

  await phone.call('sendFeedbackEmail', { playerId: 'leo', coachId: null, message: 'More surveys!' });
  await ann.call('sendFeedbackEmail', { playerId: '', coachId: 'ann', message: 'Fewer surveys!' });
  // The phone isn't signed in as ann, so this call is refused and its mail is missing from the
  // list below.
  await phone.call('sendFeedbackEmail', { coachId: 'ann', message: 'In the name of Ann' });
  await phone.call('sendDidNotReceiveTextEmail', '5559876543');
  const mail = { kind: 'mail', to: 'help@example.com' };
  expect(await sent()).toEqual([
    { ...mail, subject: 'Feedback', body: 'More surveys!\n\nPlayer: Young 5551234567' },
    { ...mail, subject: 'Feedback', body: 'Fewer surveys!\n\nCoach: ann@example.com' },
    { ...mail, subject: 'No sign-in text received', body: expect.stringContaining('5559876543') },
  ]);

  const answers = [];
  // One after the other, so that the last answer belongs to the last call. The exact limit is left
  // open: the twentieth call must be refused and fewer than twenty mails may exist.
  for (let mails = 0; mails < 20; mails++) answers.push(await phone.call('sendDidNotReceiveTextEmail', '5559876543'));
  expect(answers.at(-1)).toMatchObject({ error: { error: 'too-many-requests' } });
  expect((await sent()).length).toBeLessThan(20);
});

test('what a phone reports is written to the log in short lines, and only so many', async () => {
  const lines = vi.spyOn(log, 'info').mockImplementation(() => {});
  const phone = await WireClient.connect(served.url());
  await phone.call('logserver', { status: 'two\nlines' });
  await phone.call('logserver', 'x'.repeat(5000));
  await phone.call('logserver');
  const written = lines.mock.calls.map(([line]) => line);
  // The line break stays escaped, which keeps a report on one line. The long text is cut to 1000
  // characters with its opening quote, which leaves 999 of the 5000 x.
  expect(written).toEqual([
    expect.stringMatching(/^Device \w+: \{"status":"two\\nlines"\}$/),
    expect.stringMatching(/^Device \w+: "x{500,1000}$/),
    expect.stringMatching(/^Device \w+: null$/),
  ]);
  // Sent without waiting for answers, so that they all fall into the same minute.
  for (let reports = 0; reports < 400; reports++) phone.send({ msg: 'method', id: `r${reports}`, method: 'logserver' });
  await phone.call('logserver', 'last');
  // The 3 reports from above, the 400 and the last make 404, of which 300 are written.
  expect(lines).toHaveBeenCalledTimes(300);
});
