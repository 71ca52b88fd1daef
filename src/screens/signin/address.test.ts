/*
 * Runs two browser tests against the stored clubs: one checks how a faulty address is reported
 * when an account is made, the other what a coach reads after asking for a new password without a
 * mail server. The second covers both the login page and the profile page.
 */
import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { users } from '../../model/people/records.server';

const program = useBrowsers();
beforeAll(storeClubs);

test('whoever makes an account without an address, or with half of one, reads beside the field what is missing', async () => {
  const page = await program.open({ path: '/coach/login' });
  await page.getByRole('button', { name: 'Create one' }).click();
  await page.getByLabel('Password').fill('a long password');
  const address = page.getByRole('textbox', { name: 'Email Address' });
  // Both rounds use the same open page: first nothing at all, then an address that ends at its @
  // sign.
  for (const typed of ['', 'ann@']) {
    await address.fill(typed);
    await page.getByRole('button', { name: 'Create Account' }).click();
    // Polled, because the field is marked only after the click has been handled and drawn.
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
  // Stored before the profile page opens, so that the reset has an address to go to.
  await users.updateOne({ _id: 'ann' }, { $set: { emails: [{ address: 'ann@club.example', verified: true }] } });
  const coach = await program.open({ path: '/main/coach/editprofile', userId: 'ann' });
  await coach.getByRole('button', { name: 'Reset Password' }).click();
  await coach.getByText(`An email has been sent with instructions. ${outbox}`).waitFor();
});
