/*
 * Checks that people can read what went wrong while the text service or the mail server is
 * failing, and can carry on from the same page once it is back. Both services are played by test
 * servers whose behaviour each test changes as it goes. The settings point the program to them
 * before the first test, and the clubs are stored once for both.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { phone, useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { useMailServer } from '../../../test/mail-server';
import { useTextService } from '../../../test/text-service';
import { players, users } from '../../model/people/records.server';
import { log } from '../../platform/log.server';
import { settings, useSettings } from '../../platform/settings.server';

const program = useBrowsers();
const mailServer = useMailServer();
const texts = useTextService();
beforeAll(async () => {
  // The failures here are brought about on purpose, so their log entries are kept out of the
  // test's output.
  vi.spyOn(log, 'error').mockImplementation(() => {});
  await storeClubs();
  // The spread keeps all other settings; only the addresses of the two services are exchanged.
  useSettings({ ...settings(), mailUrl: mailServer.url(), textUrl: texts.url() });
});

test('a player reads that no code could be sent, and gets one once the text service is back', async () => {
  await players.updateOne({ _id: 'lea' }, { $set: { cellPhone: '2025550123' } });
  // Twenty refusals leave room for more than one try at sending. The call without answers further
  // down ends them.
  texts.answer(...Array.from({ length: 20 }, () => ({ status: 503 })));
  const page = await program.open({ path: '/setup', size: phone });
  await page.getByRole('textbox').fill('2025550123');
  const find = page.getByRole('button', { name: 'Find My Account' });
  await find.click();
  await page.getByText('The text with your code could not be sent.').waitFor();
  texts.answer();
  // Nothing is typed again: the second click has to work with the number still in the field.
  await find.click();
  await page.getByText('We just sent you a text').waitFor();
  // The list must have exactly one entry, and the ten typed digits arrive with `+1` in front.
  expect(texts.asked()).toMatchObject([{ to: '+12025550123' }]);
});

test('a coach reads why an assistant can’t be saved, and saves again once the mail server is back', async () => {
  const address = 'some@club.example';
  // Gives the assistant a known address, so the test can tell later that a failed save left it
  // alone.
  await users.updateOne({ _id: 'some' }, { $set: { username: address, emails: [{ address, verified: true }] } });
  // The server stays like this for two saves that fail differently: one address is refused, the
  // other is never confirmed.
  mailServer.be('hanging up');
  const page = await program.open({ path: '/main/coach/settings/othercoaches/some/edit', userId: 'ann', size: phone });
  const field = page.getByLabel('Email Address');
  await field.fill('unknown@club.example');
  const save = page.getByRole('button', { name: 'Update Coach' });
  await save.click();
  await page.getByText('The mail server refuses the address unknown@club.example.').waitFor();
  await field.fill('other@club.example');
  await save.click();
  await page.getByText("The mail server didn't confirm the email").waitFor();
  // Read only after the message is on show, when the failed save is over.
  expect((await users.get('some'))?.username).toBe(address);
  mailServer.be('working');
  await save.click();
  // The click returns before the save is done, so the record is asked for until it has the new
  // address.
  await expect.poll(async () => (await users.get('some'))?.username).toBe('other@club.example');
});
