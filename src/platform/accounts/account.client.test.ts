/*
 * Runs the browser's account code against a served endpoint over real sockets, comparing what the
 * page believes (`account.userId`) with what the server answers (`whoAmI`). A page load is
 * imitated by resetting the modules and importing the client afresh, so one test can hold several
 * pages at once. Pages that are given the same storage act as tabs or later loads of one device;
 * separate storages act as separate devices. Changes that the server starts are awaited through
 * MobX, as no call of the page marks their end.
 */
import { createHash, randomBytes } from 'node:crypto';
import { when } from 'mobx';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { stubPage } from '../../../test/page';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { callerId } from '../ddp/caller.server';
import { methods } from '../ddp/contract.server';
import { newId } from '../ids';
import { Accounts, accountMethods, ownRecord } from './accounts.server';
import { watchLogins } from './logins.server';
import { sha256 } from './sha256';

vi.mock('../outgoing/mail.server', () => ({ sendMail: async () => {} }));

const about = methods({ whoAmI: { args: [], may: () => true, run: () => callerId(), again: true } });
const served = useEndpoint({ methods: [accountMethods, about], publications: [], always: [ownRecord] });
useStore();
beforeAll(() => void watchLogins(served.endpoint().signOut));

/**
 * Links of the current test. `splice(0)` empties the list while closing them, so the next test
 * starts with none.
 */
const opened: { close: () => void }[] = [];
afterEach(() => {
  for (const link of opened.splice(0)) link.close();
  vi.unstubAllGlobals();
});

/** What a device keeps between two page loads. */
function newDevice() {
  // Gives null for a missing key, as a browser's Storage does. Handing the same object to two
  // pages is what makes them share a login.
  const kept = new Map<string, string>();
  return {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
}

/** A page load on the device, with everything that a page makes for itself. */
async function openPage(localStorage = newDevice()) {
  const page = stubPage(served.url(), { localStorage });
  const sockets: WebSocket[] = [];
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(url: string) {
        super(url);
        sockets.push(this);
        // An 'error' event without a listener would be thrown by Node and fail the run when a link
        // is broken on purpose.
        this.on('error', () => {});
      }
    },
  );
  // Without the reset, the import would return the previous page's module with its account and
  // link.
  vi.resetModules();
  const { account, documents, remote, server } = await import('../server.client');
  const firstUserId = account.userId;
  // No socket exists yet, so `firstUserId` can only come from the storage.
  expect(sockets).toEqual([]);
  opened.push(server());
  return {
    account,
    firstUserId,
    localStorage,
    whoAmI: remote<typeof about>().whoAmI,
    ownRecord: () => documents('users').get(account.userId),
    breakLink: () => sockets.at(-1)?.terminate(),
    // Only reading stops: what the page sends still reaches the server, but the answers go
    // unheard.
    stopHearing: () => sockets.at(-1)?.pause(),
    // Browsers send this event only to the other tabs, so a test has to raise it itself.
    otherTabWrote: () => page.dispatchEvent(new Event('storage')),
  };
}

async function signUp() {
  const page = await openPage();
  const email = `${newId()}@club.example`;
  await page.account.createUser({ email, username: email, password: 'first', profile: { firstName: 'Ann' } });
  return { ...page, email };
}

test('a login outlives a page load and a broken link, and ends with the sign-out', async () => {
  const first = await signUp();
  const { userId } = first.account;
  expect(userId).toEqual(expect.any(String));
  expect(first.ownRecord()).toMatchObject({ _id: userId, profile: { firstName: 'Ann' } });

  const second = await openPage(first.localStorage);
  expect(second.firstUserId).toBe(userId);
  expect(await second.whoAmI()).toBe(userId);
  second.breakLink();
  expect(await second.whoAmI()).toBe(userId);

  const ended = second.account.signOut();
  // Checked before awaiting: `signOut` forgets the login before it waits for the server.
  expect(second.account.userId).toBeNull();
  await ended;
  expect(await second.whoAmI()).toBeNull();
  first.otherTabWrote();
  expect(first.account.userId).toBeNull();
  expect(await first.whoAmI()).toBeNull();
  expect((await openPage(first.localStorage)).firstUserId).toBeNull();
});

test('a sign-in with a wrong password leaves whoever is signed in as they were', async () => {
  const { account, email, whoAmI } = await signUp();
  const { userId } = account;
  // `enter` stores a login only after the server's answer, so a refusal leaves the kept one
  // untouched.
  await expect(account.signIn(email, 'wrong')).rejects.toMatchObject({ error: 403 });
  expect(account.userId).toBe(userId);
  expect(await whoAmI()).toBe(userId);
});

test('a new password signs out the other devices at once, and those that come back later', async () => {
  const first = await signUp();
  const second = await openPage();
  await second.account.signIn(first.email, 'first');
  // Saved now, because the refusal that follows removes the entry from the storage.
  const away = JSON.stringify(second.localStorage.getItem('signedIn'));
  await first.account.changePassword('first', 'second');
  await when(() => second.account.userId === null);

  // Puts the ended login back, as if the device had been offline meanwhile. It counts at first,
  // until the server's 403 makes the page forget it.
  second.localStorage.setItem('signedIn', JSON.parse(away));
  const later = await openPage(second.localStorage);
  expect(later.firstUserId).toBe(first.account.userId);
  await when(() => later.account.userId === null);
  expect(await first.whoAmI()).toBe(first.account.userId);
});

test('a tab signs in whoever has signed in on another tab', async () => {
  const first = await signUp();
  const second = await openPage(first.localStorage);
  const email = `${newId()}@club.example`;
  await second.account.createUser({ email, password: 'b' });
  first.otherTabWrote();
  // `follow` reads the storage synchronously, then resumes with the other token because it differs
  // from the one in memory.
  expect(first.account.userId).toBe(second.account.userId);
  expect(await first.whoAmI()).toBe(second.account.userId);
});

test('somebody who signs in while the link breaks is signed in on the next link too', async () => {
  const page = await signUp();
  await page.whoAmI();
  page.stopHearing();
  const email = `${newId()}@club.example`;
  const signedUp = page.account.createUser({ email, password: 'b' });
  // Waits until the server has made the account, so the link breaks between the deed and its
  // answer.
  await vi.waitFor(async () => expect(await Accounts.findByEmail(email)).toBeDefined());
  page.breakLink();
  await signedUp;
  expect(page.account.userId).toBe((await Accounts.findByEmail(email))?._id);
  // A link that opens before the answer is signed in with the old token; `enter` sees that
  // `logins` has grown and resumes with the new one.
  expect(await page.whoAmI()).toBe(page.account.userId);
});

test('a removed account is signed out', async () => {
  const { account } = await signUp();
  await Accounts.remove(account.userId ?? '');
  await when(() => account.userId === null);
});

test.each([0, 3, 55, 56, 63, 64, 1000])('the digest of %d bytes is that of every other SHA-256', (length) => {
  for (let i = 0; i < 20; i++) {
    // One character per byte, but Node hashes strings as UTF-8, where those from 0x80 up take two
    // bytes. `sha256` must encode them likewise.
    const text = randomBytes(length).toString('latin1');
    expect(sha256(text)).toBe(createHash('sha256').update(text).digest('hex'));
  }
});
