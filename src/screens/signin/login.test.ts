import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';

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
