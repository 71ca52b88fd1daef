/*
 * Checks in a real browser that lists of players keep up with changes written straight to the
 * database. The first test changes players and a group while a player's page, the team list and
 * the group list are open in turn. The second makes a change while part of the roster is held
 * back, then returns to the list.
 */
import type { Page } from 'playwright-core';
import { beforeAll, test } from 'vitest';
import { followReady, holdBack, phone, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { groups, players } from '../../../model/people/records.server';

const program = useBrowsers();
beforeAll(storeClubs);

test('the lists of players show what was changed elsewhere, also while another screen was open', async () => {
  const player = (lastName: string) => ({ lastName, coach: 'ann', teams: ['lions'], created: new Date() });
  const niko = await players.insert({ firstName: 'Niko', ...player('Basic') });
  const page = await program.open({ path: '/main/players', userId: 'ann', size: phone });
  await page.getByText('Basic').click();
  await page.waitForURL(`**/${niko}**`);
  // A file is imported, and another coach marries a player off.
  await players.insert({ firstName: 'Ivo', ...player('Imported') });
  await players.updateOne({ _id: niko }, { $set: { lastName: 'Horvat' } });
  await page.getByRole('heading', { name: 'Horvat' }).waitFor();
  // The list wasn't on screen during both changes, yet it must show the new name and the added
  // player on return.
  await page.goBack();
  await page.getByText('Horvat').waitFor();
  await page.getByText('Imported').waitFor();

  await players.updateOne({ _id: niko }, { $set: { lastName: 'Kovac' } });
  await page.getByText('Kovac').waitFor();

  await groups.updateOne({ _id: 'cubs' }, { $set: { players: [niko] } });
  const ready = followReady(page);
  await page.goto('/main/groups/cubs/group-players');
  await page.getByText('Kovac').waitFor();
  // What changes while the roster is still arriving is no news to the page.
  await Promise.all(
    ['userData', 'getTeamsForCoach', 'getMyGroups', 'teamNews', 'getMyPlayers'].map((name) => ready(name)),
  );
  // The group is emptied only now that the named subscriptions are ready; the player has to vanish
  // without a reload.
  await groups.updateOne({ _id: 'cubs' }, { $set: { players: [] } });
  await page.getByText('Kovac').waitFor({ state: 'detached' });
});

test('whoever comes back to a list reads what was changed while the roster was still arriving', async () => {
  // Holding back getMyGroups keeps the roster incomplete while the name is changed below.
  const onOpen = (opened: Page) => holdBack(opened, 'getMyGroups');
  const page = await program.open({ path: '/main/players', userId: 'ann', size: phone, onOpen });
  await page.getByText('Abbot').click();
  await page.waitForURL('**/lea**');
  await players.updateOne({ _id: 'lea' }, { $set: { lastName: 'Able' } });
  await page.getByRole('heading', { name: 'Able' }).first().waitFor();
  await page.goBack();
  // Waiting for another player first makes sure that the list itself is back before the new name
  // is looked for.
  await page.getByText('Young').waitFor();
  await page.getByText('Able').waitFor();
});
