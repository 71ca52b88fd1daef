/*
 * Follows invitations and password links from a coach's call through a mail server that can be
 * told to fail in different ways, to the opening of the mailed link. What matters is which
 * account, password and link are valid after each failure. Ann's connection makes the calls that
 * need a signed-in coach, while links are opened and passwords tried on fresh connections. Taking
 * the mails also empties the list, so each test has to collect them at the right moment.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useMailServer } from '../../../test/mail-server';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { Accounts, accountMethods } from '../../platform/accounts/accounts.server';
import { sha256 } from '../../platform/accounts/sha256';
import { log } from '../../platform/log.server';
import { readSettings, useSettings } from '../../platform/settings.server';
import { otherCoachesMethods } from './other-coaches.server';

const served = useEndpoint({ methods: [becoming, accountMethods, otherCoachesMethods], publications: [] });
useStore();
useClubs();
const mailServer = useMailServer();
const logged = vi.spyOn(log, 'error');

let ann: WireClient;
beforeAll(async () => {
  useSettings(readSettings({ MAIL_URL: mailServer.url() }));
  ann = await clientOf(served.url(), 'ann');
});
beforeEach(() => {
  mailServer.be('working');
  logged.mockReset();
  logged.mockImplementation(() => {});
});
afterAll(() => logged.mockRestore());

const usual = { teamId: 'lions', playerAccess: 'all_players' };
const add = (emailAddress: string) =>
  ann.call('addCoach', { ...usual, mainCoach: 'ann', addedBy: 'ann', emailAddress });
const update = (otherCoachId: string, emailAddress: string) =>
  ann.call('updateCoach', { ...usual, otherCoachId, updatingCoachId: 'ann', emailAddress });

/**
 * Passwords go over the wire as a SHA-256 digest, in the form that both `login` and
 * `resetPassword` take.
 */
const digested = (password: string) => ({ digest: sha256(password), algorithm: 'sha-256' });
/**
 * A new connection each time, so that signing in as somebody else doesn't change who `ann` is.
 */
const stranger = () => WireClient.connect(served.url());
const signIn = async (email: string, password: string) =>
  (await stranger()).call('login', { user: { email }, password: digested(password) });

/** The tokens of the mailed links that have come since this was last asked, with whom they went to. */
const links = () =>
  mailServer.taken().map(({ to: [to], content }) => {
    // Mail bodies break long lines with `=` at the end, which could cut a token in two, so the
    // lines are joined first. A mail without a link gives an empty token.
    const [, token = ''] = /(?:enroll-account|reset-password)\/(\w+)/.exec(content.replaceAll('=\n', '')) ?? [];
    return { to, token };
  });
const open = async (token = '', password = 'new') =>
  (await stranger()).call('resetPassword', token, digested(password));

test('an assistant keeps account and password when no invitation can go to the new address, and the next save sends it', async () => {
  await add('eve@club.example');
  // Opening the invitation gives Eve the password whose survival is checked below.
  await open(links()[0]?.token, 'old');
  const eve = await Accounts.findByEmail('eve@club.example');

  mailServer.be('away');
  // More often than an address gets mails in a row.
  for (let save = 0; save < 5; save++) {
    expect(await update(eve?._id ?? '', 'eva@club.example')).toMatchObject({ error: { error: 500 } });
  }
  expect(logged.mock.lastCall?.map(String).join()).toMatch(
    `The mail server doesn't take a message for user ${eve?._id}`,
  );
  // The whole record is compared, so a failed save may leave no trace in it, neither the new
  // address nor a token.
  expect(await Accounts.findByEmail('eve@club.example')).toEqual(eve);
  expect(await signIn('eve@club.example', 'old')).toMatchObject({ result: { id: eve?._id } });

  // What has arrived after all works once the address is the account's.
  mailServer.be('hanging up');
  // The server takes the mail and hangs up before it confirms, so the sender can't know whether it
  // arrived. Here it did, as `links` finds it.
  const unsure = await update(eve?._id ?? '', 'eva@club.example');
  expect(unsure.error).toMatchObject({ reason: expect.stringContaining("didn't confirm the email") });
  const [first] = links();
  // The account still has the old address, so the link to the new one opens nothing yet.
  expect(await open(first?.token)).toMatchObject({ error: { error: 403 } });
  mailServer.be('working');
  expect(await update(eve?._id ?? '', 'eva@club.example')).toMatchObject({ result: 1 });
  expect(links()).toMatchObject([{ to: '<eva@club.example>' }]);
  // With the new address the old password ends, and only a link lets Eve in again.
  expect(await signIn('eva@club.example', 'old')).toMatchObject({ error: { error: 403 } });
  expect(await open(first?.token)).toMatchObject({ result: { id: eve?._id } });
});

// Deleting the account would make a link that did arrive useless. So it stays, the second try
// finds it instead of failing on a taken address, and the first link still works after the second
// was sent.
test('an invitation that may have arrived keeps its account, and the next try sends another', async () => {
  mailServer.be('hanging up');
  expect(await add('fay@club.example')).toMatchObject({ error: { error: 'unconfirmed-mail' } });
  const [first] = links();
  mailServer.be('working');
  expect(await add('fay@club.example')).toMatchObject({ result: true });
  expect(links()).toHaveLength(1);
  const fay = await Accounts.findByEmail('fay@club.example');
  expect(fay).toMatchObject({ access: [{ teamId: 'lions' }] });
  expect(await open(first?.token)).toMatchObject({ result: { id: fay?._id } });
});

test('while the mail server keeps an invitation or a mail with a new password waiting, the page goes on', async () => {
  await add('hal@club.example');
  const hal = await Accounts.findByEmail('hal@club.example');
  mailServer.be('silent');
  // Functions rather than promises, so that each mail starts only when the loop gets to it.
  const mails = [
    () => add('ida@club.example'),
    () => update(hal?._id ?? '', 'hugo@club.example'),
    () => ann.call('forgotPassword', { email: 'hal@club.example' }),
  ];
  for (const mail of mails) {
    let isAnswered = false;
    const waiting = mail().finally(() => (isAnswered = true));
    // A second call on the same connection has to be answered while the mail is still waiting. If
    // the mail held up the connection, this answer would come after it and `isAnswered` would be
    // true already.
    await ann.call('become', 'ann');
    expect(isAnswered).toBe(false);
    await vi.waitFor(() => {
      mailServer.be('silent');
      expect(isAnswered).toBe(true);
    });
    expect(await waiting).toMatchObject({ error: { error: 500 } });
  }
});

test('a coach reads that the mail server refuses an address, and nobody is added', async () => {
  const { error } = await add('unknown@club.example');
  expect(error?.reason).toBe('The mail server refuses the address unknown@club.example.');
  // The server's own words go to the log, while the coach gets a plain sentence with the address.
  expect(logged.mock.lastCall?.map(String).join()).toContain('no such mailbox');
  expect(await Accounts.findByEmail('unknown@club.example')).toBeUndefined();
});

test('links for a new password go out once the mail server is back, however many have failed', async () => {
  await add('gus@club.example');
  // Takes the invitation away, so that the last check sees only the new link.
  links();
  mailServer.be('away');
  const ask = async () => (await stranger()).call('forgotPassword', { email: 'gus@club.example' });
  // Failed mails must not use up the number that an address may get, or the try after them would
  // be refused although the server works again.
  for (let time = 0; time < 25; time++) expect(await ask()).toMatchObject({ error: { error: 500 } });
  mailServer.be('working');
  expect((await ask()).error).toBeUndefined();
  expect(links()).toMatchObject([{ to: '<gus@club.example>' }]);
});
