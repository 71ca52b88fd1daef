import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { players, users } from '../../model/people/records.server';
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
  await page.getByLabel('First Name').waitFor();
  expect(await page.getByText('Invalid username or password').count()).toBe(0);
});

test('a player for whom a school leaves no room at first reads when it is her turn, and the page goes on by itself', async () => {
  await players.updateOne({ _id: 'lea' }, { $set: { cellPhone: '2025550123' } });
  const page = await program.open({ path: '/setup' });
  await page.getByRole('textbox').fill('2025550123');
  const school = { userId: null, session: null, connectionId: '', address: '127.0.0.1', signIn: () => {} };
  // The last ones come too early as well, and have their turns before her.
  for (let pupil = 0; pupil < 1502; pupil++) {
    try {
      runAs(school, () => countNumber(`${pupil}`));
    } catch {}
  }
  await page.getByRole('button', { name: 'Find My Account' }).click();
  await page.getByText("It's your turn at").waitFor();
  await page.getByText('We just sent you a text').waitFor();
});

test('whoever makes an account without an address, or with half of one, reads beside the field what is missing', async () => {
  const page = await program.open({ path: '/coach/login' });
  await page.getByRole('button', { name: 'Create one' }).click();
  await page.getByLabel('Password').fill('a long password');
  const address = page.getByRole('textbox', { name: 'Email Address' });
  for (const typed of ['', 'ann@']) {
    await address.fill(typed);
    await page.getByRole('button', { name: 'Create Account' }).click();
    await expect.poll(() => address.evaluate((field) => field.ariaInvalid)).toBe('true');
    await page.getByText('Please enter your email address.').waitFor();
  }
});

test('where no mail server is set up, a coach who asks for a new password reads where the mail is', async () => {
  const outbox = 'No mail server is set up: you find it in the outbox.';
  const stranger = await program.open({ path: '/coach/login' });
  await stranger.getByLabel('Email Address').fill('ann@club.example');
  await stranger.getByRole('button', { name: 'Forgot your password?' }).click();
  await stranger.getByText(outbox).waitFor();
  await users.updateOne({ _id: 'ann' }, { $set: { emails: [{ address: 'ann@club.example', verified: true }] } });
  const coach = await program.open({ path: '/main/coach/editprofile', userId: 'ann' });
  await coach.getByRole('button', { name: 'Reset Password' }).click();
  await coach.getByText(`An email has been sent with instructions. ${outbox}`).waitFor();
});

test('a browser that keeps nothing for the page is told why nobody can sign in with it', async () => {
  const page = await program.open({
    path: '/coach/login',
    onOpen: (opened) =>
      opened.addInitScript(() => {
        for (const name of ['localStorage', 'sessionStorage']) {
          Object.defineProperty(window, name, {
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
