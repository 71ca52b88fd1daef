/*
 * Calls the account methods through a bare wire client against a served endpoint and the store,
 * checking the answers, the pushed documents and the stored records. Mail is caught in a list,
 * from which the tests take the tokens of links. Time and the callers' network are set by hand, to
 * let links and logins run out and to tell guessers from owners. Server-side operations such as
 * `Accounts.setEmail` are called directly, and their effect is then seen through clients. Both the
 * clock and the network are put back after each test.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { callerId } from '../ddp/caller.server';
import { methods } from '../ddp/contract.server';
import { newId } from '../ids';
import { readSettings, useSettings } from '../settings.server';
import { query } from '../store/database.server';
import { Accounts, accountMethods, ownRecord } from './accounts.server';
import { watchLogins } from './logins.server';
import { sha256 } from './sha256';
import { users } from './users.server';

/**
 * Vitest moves `vi.mock` above the imports, so the list that its factory uses has to be hoisted as
 * well. It isn't emptied between tests: each takes out the mails that it causes.
 */
const mails = vi.hoisted(() => [] as { to: string; text: string }[]);
vi.mock('../outgoing/mail.server', () => ({ sendMail: async (mail: (typeof mails)[number]) => void mails.push(mail) }));

/** The address that the next clients come from. */
let network = '10.0.0.1';
const served = useEndpoint({
  methods: [accountMethods, methods({ whoAmI: { args: [], may: () => true, run: () => callerId() } })],
  publications: [],
  always: [ownRecord],
  addressOf: () => network,
});
useStore();

beforeAll(() => {
  // Mailed links start with this address, and `linkIn` finds only those that do.
  useSettings(readSettings({ ROOT_URL: 'https://club.example' }));
  watchLogins(served.endpoint().signOut);
});

afterEach(() => {
  vi.useRealTimers();
  network = '10.0.0.1';
});

/**
 * The form in which the browser sends a password. The server's schema takes nothing but 64 hex
 * digits.
 */
const digested = (password: string) => ({ digest: sha256(password), algorithm: 'sha-256' });
const connect = () => WireClient.connect(served.url());
/**
 * Answers for this one connection: two clients of the same user can differ.
 */
const whoIs = async (client: WireClient) => (await client.call('whoAmI')).result;

/** Somebody new, signed in. */
async function signUp(more: object = {}) {
  // The capital letter is deliberate: it lets tests ask in another case and still expect the
  // stored spelling back.
  const email = `${newId()}@Club.example`;
  const client = await connect();
  const { result } = await client.call('createUser', { email, username: email, password: digested('first'), ...more });
  return { email, client, ...(result as { id: string; token: string; tokenExpires: Date }) };
}

/**
 * Opens a new connection each time. A refusal isn't thrown but comes back as `error` beside the
 * client.
 */
async function signIn(email: string, password: string, more: object = {}) {
  const client = await connect();
  const answer = await client.call('login', { user: { email }, password: digested(password), ...more });
  return { client, ...answer };
}

/**
 * Group 1 is the path and group 2 the token. Without a mail or a link the result is null, hence
 * the `?? []` of the callers.
 */
const linkIn = (mail: { text: string } | undefined) =>
  /https:\/\/club\.example\/([a-z-]+)\/(\w+)/.exec(mail?.text ?? '');

/**
 * Only `Date` is faked, so sockets and timeouts go on as usual. The shift starts from the current
 * `Date.now()`, so a second call adds to the first unless the real clock is restored in between.
 */
function pass(time: number) {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + time });
}

test('who signs up is signed in, sees the own record, and nothing else of the profile is stored', async () => {
  // `orgId`, `admin` and the outer `role` aren't in the method's schema, and zod drops unknown
  // keys before `Accounts.create` sees them.
  const profile = { firstName: 'Ann', lastName: 'Lee', timezone: 'Europe/Berlin', orgId: 'other', admin: true };
  const { client, id, email } = await signUp({ profile, role: 'admin' });
  expect(await whoIs(client)).toBe(id);
  const fields = {
    username: email,
    emails: [{ address: email, verified: false }],
    profile: { firstName: 'Ann', lastName: 'Lee', timezone: 'Europe/Berlin' },
  };
  // `created` is stored but not among the published fields, so it is missing here and present in
  // the record below.
  expect(client.documents()).toEqual([{ msg: 'added', collection: 'users', id, fields }]);
  expect(await users.get(id)).toEqual({ _id: id, ...fields, created: expect.any(Date) });

  await client.call('logout');
  expect(client.documents()).toEqual([{ msg: 'removed', collection: 'users', id }]);
  expect(await whoIs(client)).toBeNull();
});

test('user names match in any case, and a login’s token works on a new link until the sign-out', async () => {
  const { email, id, token, client: first } = await signUp();
  const client = await connect();
  // Each round makes a new login on the same connection, which is why the sign-out of `first`
  // doesn't touch this client.
  for (const user of [{ email: email.toUpperCase() }, { username: email.toLowerCase() }, { id }]) {
    expect(await client.call('login', { user, password: digested('first') })).toMatchObject({ result: { id } });
  }
  const resumed = await connect();
  // Resuming returns the same token: both connections share one login and end together when
  // `first` logs out.
  expect(await resumed.call('login', { resume: token })).toMatchObject({ result: { id, token } });
  expect(await whoIs(resumed)).toBe(id);

  await first.call('logout');
  expect(await whoIs(resumed)).toBeNull();
  expect(await whoIs(client)).toBe(id);
  expect(await resumed.call('login', { resume: token })).toMatchObject({ error: { error: 403 } });
});

test('a wrong user and a wrong password get the same answer', async () => {
  const { email, token } = await signUp();
  const answers = [await signIn(email, 'wrong'), await signIn(`x${email}`, 'first')].map(({ error }) => error);
  expect(answers[0]).toMatchObject({ error: 403 });
  // The whole error is compared, not just its code, so that a message can't reveal which addresses
  // have an account.
  expect(answers[1]).toEqual(answers[0]);
  pass(91 * 24 * 60 * 60_000);
  expect(await (await connect()).call('login', { resume: token })).toMatchObject({ error: { error: 403 } });
});

// The empty password is sent as a digest of the right form, so it passes the schema and has to be
// refused further on. The clear one fails at the schema, and the last two at the address check.
test.each([
  ['no name', { password: digested('a') }],
  ['an empty password', { username: 'empty', password: digested('') }],
  ['a password in the clear', { username: 'clear', password: 'secret' }],
  ['two addresses in one', { email: 'a@club.example,b@club.example', password: digested('a') }],
  ['a mail header', { email: 'a@club.example\nBcc: b@club.example', password: digested('a') }],
])('a sign-up with %s is refused', async (_, account) => {
  expect(await (await connect()).call('createUser', account)).toMatchObject({ error: { error: 400 } });
});

test('of many sign-ups with one address at once, one gets it', async () => {
  const email = `${newId()}@club.example`;
  const answers = await Promise.all(
    [email, email.toUpperCase(), email, email].map(async (address) =>
      (await connect()).call('createUser', { email: address, password: digested('a') }),
    ),
  );
  expect(answers.filter(({ result }) => result)).toHaveLength(1);
  // One success and three refusals make up all four calls, so none failed in another way, such as
  // a database error.
  expect(answers.filter(({ error }) => error?.error === 403)).toHaveLength(3);
  expect(await users.count({ 'emails.address': { $regex: email, $options: 'i' } })).toBe(1);
});

test('a new password ends the other logins, and only with the old one can it be set', async () => {
  const { email, client, id, token } = await signUp();
  const other = await signIn(email, 'first');
  const { token: otherToken } = other.result as { token: string };
  expect(await client.call('changePassword', digested('wrong'), digested('second'))).toMatchObject({
    error: { error: 403 },
  });
  // The refused change has ended nothing: the old password is checked before any login is touched.
  expect(await whoIs(other.client)).toBe(id);

  expect(await client.call('changePassword', digested('first'), digested('second'))).toMatchObject({
    result: { passwordChanged: true },
  });
  expect(await whoIs(client)).toBe(id);
  expect(await whoIs(other.client)).toBeNull();
  expect(await other.client.call('login', { resume: otherToken })).toMatchObject({ error: { error: 403 } });
  // The login that made the change lives on, and its token works even on the connection whose own
  // login has ended.
  expect(await other.client.call('login', { resume: token })).toMatchObject({ result: { id } });
  expect(await signIn(email, 'first')).toMatchObject({ error: { error: 403 } });
  expect(await signIn(email, 'second')).toMatchObject({ result: { id } });
});

test('a mailed link sets a new password once, also when it is used twice at the same time', async () => {
  const { email, client, id } = await signUp();
  const stranger = await connect();
  await stranger.call('forgotPassword', { email: `x${email}` });
  // Holds only if no earlier test has left a mail in the list.
  expect(mails).toEqual([]);
  await stranger.call('forgotPassword', { email: email.toLowerCase() });
  const mail = mails.pop();
  // Asked for in lower case, but sent to the address as stored.
  expect(mail?.to).toBe(email);
  const [, path, token] = linkIn(mail) ?? [];
  expect(path).toBe('reset-password');

  // Both may find the link open at first; `takeLink` inside the transaction lets just one through.
  const answers = await Promise.all(
    ['second', 'third'].map(async (password) => (await connect()).call('resetPassword', token, digested(password))),
  );
  expect(answers.filter(({ result }) => result)).toMatchObject([{ result: { id } }]);
  expect(answers.filter(({ error }) => error)).toMatchObject([{ error: { error: 403 } }]);
  // A reset keeps no login, unlike `changePassword`, which spares that of its caller.
  expect(await whoIs(client)).toBeNull();
  expect(await users.get(id)).toMatchObject({ emails: [{ address: email, verified: true }] });
});

test.each([
  ['reset-password', 24, (id: string) => Accounts.sendReset(id)],
  ['enroll-account', 30 * 24, (id: string) => Accounts.sendEnrolment(id)],
])('a %s link works for %d hours', async (path, hours, send) => {
  const id = await Accounts.create({ email: `${newId()}@club.example` });
  const client = await connect();
  await send(id);
  const [, sentPath, token] = linkIn(mails.pop()) ?? [];
  expect(sentPath).toBe(path);
  // Six minutes either side of the limit: for 24 hours, the link is tried at 24.1 and then at
  // 23.9. The refused try must not use it up.
  pass((hours + 0.1) * 60 * 60_000);
  expect(await client.call('resetPassword', token, digested('a'))).toMatchObject({ error: { error: 403 } });
  // Without this the two shifts would add up, to 48 hours in the first case.
  vi.useRealTimers();
  pass((hours - 0.1) * 60 * 60_000);
  expect(await client.call('resetPassword', token, digested('a'))).toMatchObject({ result: { id } });
});

test('a new address takes the place of the old one, for the sign-in and for an invitation under way', async () => {
  const [email, better] = [`${newId()}@club.example`, `${newId()}@club.example`];
  const id = await Accounts.create({ email, username: email });
  const { email: foreign } = await signUp();
  // Upper case shows that addresses collide whatever their spelling. The claim fails before an
  // invitation is sent, so the next mail in the list is that of the enrolment.
  await expect(Accounts.setEmail(id, foreign.toUpperCase())).rejects.toMatchObject({ error: 403 });
  await Accounts.sendEnrolment(id);
  const [, , oldToken] = linkIn(mails.pop()) ?? [];

  await Accounts.setEmail(id, better);
  // The user name follows because it was the address; any other name would have stayed.
  expect(await users.get(id)).toMatchObject({ username: better, emails: [{ address: better, verified: false }] });
  const mail = mails.pop();
  expect(mail?.to).toBe(better);
  const client = await connect();
  expect(await client.call('resetPassword', oldToken, digested('a'))).toMatchObject({ error: { error: 403 } });
  // This also signs `client` in, which the check after the removal relies on.
  expect(await client.call('resetPassword', linkIn(mail)?.[2], digested('a'))).toMatchObject({ result: { id } });
  expect(await signIn(better, 'a')).toMatchObject({ result: { id } });
  expect(await Accounts.findByEmail(email)).toBeUndefined();

  await Accounts.remove(id);
  expect(await whoIs(client)).toBeNull();
  expect(await Accounts.findByEmail(better)).toBeUndefined();
  // Would be rejected if the removal had left the address or the user name claimed.
  await Accounts.create({ email: better, username: better });
});

test('of two new addresses at once, only the one that stays belongs to the account', async () => {
  const addresses = [`${newId()}@club.example`, `${newId()}@club.example`];
  const id = await Accounts.create({ email: `${newId()}@club.example` });
  // The row lock in `setEmail` puts the two in turn, and either may come last, so the test first
  // reads which address stayed.
  await Promise.all(addresses.map((address) => Accounts.setEmail(id, address)));
  const [kept] = (await users.get(id))?.emails ?? [];
  const found = await Promise.all(addresses.map((address) => Accounts.findByEmail(address)));
  expect(found.map((account) => account?._id)).toEqual(
    addresses.map((address) => (address === kept?.address ? id : undefined)),
  );
});

test('guessing passwords is slowed down, however many guess at once, and the owner still gets in', async () => {
  const { email, id, token } = await signUp();
  network = '10.6.6.6';
  // Guesses are counted before the password is checked. Were they counted afterwards, all 30 could
  // pass together; so 10 are checked and 20 turned away.
  const answers = await Promise.all(Array.from({ length: 30 }, () => signIn(email, newId())));
  expect(answers.filter(({ error }) => error?.error === 403)).toHaveLength(10);
  expect(answers.filter(({ error }) => error?.error === 'too-many-requests')).toHaveLength(20);
  // Not even the right password helps whoever has guessed too often, unless the device was the owner's before.
  expect(await signIn(email, 'first')).toMatchObject({ error: { error: 'too-many-requests' } });
  expect(await signIn(email, 'first', { device: sha256(token) })).toMatchObject({ result: { id } });
  network = '10.0.0.2';
  // The same account from another network isn't held up by the guesses made from the first.
  expect(await signIn(email, 'first')).toMatchObject({ result: { id } });
  network = '10.6.6.6';
  // The original is bound first, since the replacement calls it and would otherwise call itself.
  const now = performance.now.bind(performance);
  const passing = vi.spyOn(performance, 'now').mockImplementation(() => now() + 60_000);
  // A 403 means that the guess was checked again: a minute later there is room for another.
  expect(await signIn(email, 'wrong')).toMatchObject({ error: { error: 403 } });
  passing.mockRestore();
});

test('no secret is stored, sent or logged', async () => {
  // The spies only record; the output is still written.
  const written = vi.spyOn(process.stdout, 'write');
  const failed = vi.spyOn(process.stderr, 'write');
  const { client, email, token } = await signUp();
  await signIn(email, 'wrong');
  await client.call('forgotPassword', { email });
  const [, , mailed = ''] = linkIn(mails.pop()) ?? [];
  // An empty string is contained in every text, so a missing mail would otherwise show up below as
  // a leaked secret.
  expect(mailed).not.toBe('');
  const logged = [...written.mock.calls, ...failed.mock.calls].join();
  vi.restoreAllMocks();

  // Reads the table names from the database, so a table added later is covered without a change
  // here.
  const tables = await query<{ name: string }>("select tablename as name from pg_tables where schemaname = 'public'");
  const rows = await Promise.all(tables.map(({ name }) => query(`select * from "${name}"`)));
  // The digests count as secrets because a client signs in with them; the clear passwords never
  // reach the server.
  const secrets = ['first', 'wrong'].map(sha256).concat(token, mailed);
  for (const secret of secrets) expect(JSON.stringify(rows) + logged).not.toContain(secret);
  expect(JSON.stringify(client.documents())).not.toMatch(/digest|token|salt|key/i);
});
