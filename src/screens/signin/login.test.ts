/*
 * Opens the sign-in pages in a browser and checks what somebody reads there in three awkward
 * cases: a refused login, a number that has to wait for its turn, and a browser without storage.
 * The clubs are stored once before all the tests, and the second test changes one of the stored
 * players, so the tests share a single set of records.
 */
import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { players } from '../../model/people/records.server';
import { countNumber } from '../../platform/accounts/guesses.server';
import { runAs } from '../../platform/ddp/caller.server';

const program = useBrowsers();
beforeAll(storeClubs);

test('a refused login is not told over the form for a new account', async () => {
  const page = await program.open({ path: '/coach/login' });
  await page.getByLabel('Email Address').fill('ann@club.example');
  await page.getByLabel('Password').fill('wrong');
  await page.getByRole('button', { name: 'Login', exact: true }).click();
  await page.getByText('Invalid username or password').waitFor();
  await page.getByRole('button', { name: 'Create one' }).click();
  // `count()` below doesn't wait, so the other form has to be on show first; otherwise the old one
  // could still be counted.
  await page.getByLabel('First Name').waitFor();
  expect(await page.getByText('Invalid username or password').count()).toBe(0);
});

test('a player for whom a school leaves no room at first reads when it is her turn, and the page goes on by itself', async () => {
  // This has to be the number typed below, or the search wouldn't find her once her turn comes.
  await players.updateOne({ _id: 'lea' }, { $set: { cellPhone: '2025550123' } });
  const page = await program.open({ path: '/setup' });
  await page.getByRole('textbox').fill('2025550123');
  // A caller with no user and no session: all the numbers of the loop are counted under its one
  // address.
  const school = { userId: null, session: null, connectionId: '', address: '127.0.0.1', signIn: () => {} };
  // The last ones come too early as well, and have their turns before her.
  for (let pupil = 0; pupil < 1502; pupil++) {
    // Each pupil has another number, from 0 to 1501. A refused one throws, and the empty `catch`
    // lets the loop go on to the next.
    try {
      runAs(school, () => countNumber(`${pupil}`));
    } catch {}
  }
  await page.getByRole('button', { name: 'Find My Account' }).click();
  // The button is clicked only once: the text that follows the turn has to come from the page's
  // own timer.
  await page.getByText("It's your turn at").waitFor();
  await page.getByText('We just sent you a text').waitFor();
});

test('a browser that keeps nothing for the page is told why nobody can sign in with it', async () => {
  const page = await program.open({
    path: '/coach/login',
    // An init script runs before the scripts of the page, so even the first look at the storage
    // meets the getter.
    onOpen: (opened) =>
      opened.addInitScript(() => {
        for (const name of ['localStorage', 'sessionStorage']) {
          Object.defineProperty(window, name, {
            // Merely reading `window.localStorage` throws here, before any method of it could be
            // called.
            get() {
              throw new DOMException('Access is denied for this document.', 'SecurityError');
            },
          });
        }
      }),
  });
  await page.getByLabel('Email Address').fill('ann@club.example');
  await page.getByLabel('Password').fill('a password');
  await page.getByRole('button', { name: 'Login', exact: true }).click();
  await page.getByText('Your browser blocks storage').waitFor();
});
