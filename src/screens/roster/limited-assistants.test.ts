/*
 * Checks in a real browser what assistants with limited access can see and change: groups, other
 * coaches, players and their own access. The clubs are stored once before all tests, so the tests
 * share their data and what one changes stays for the next. Their order therefore matters; the
 * last one deletes a coach whose page earlier ones open. Most steps go through the page, and the
 * outcome is read from the page, its address or the stored records.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { holdBack, phone, useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { groups, players, users } from '../../model/people/records.server';

const program = useBrowsers();
// "Backs" begins with Leo alone, which the test that moves Lea relies on. The assistant "grouped"
// sees this group and "Cubs".
beforeAll(async () => {
  await storeClubs();
  await groups.insert({ _id: 'backs', groupName: 'Backs', players: ['leo'], coachId: 'ann', teams: ['lions'] });
  await users.updateOne({ _id: 'all' }, { $set: { username: 'all@club.example' } });
  await users.updateOne({ _id: 'grouped' }, { $set: { 'access.0.groupArray': ['cubs', 'backs'] } });
});

/**
 * Without `exact`, "Delete" would match "Delete Coach" too, and a click on two matches fails.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Reads the record anew at each call, so it can be polled.
 */
const membersOf = async (groupId: string) => (await groups.get(groupId))?.players;

test('an assistant with single players is offered no group to add', async () => {
  const page = await program.open({ path: '/main/coach/settings/groups', userId: 'some', size: phone });
  // A locator is looked up at each use, so this one also serves after the page has moved on.
  const none = page.getByText("You see only some players of this team, so its groups aren't shown.");
  await none.waitFor();
  // `count` doesn't wait. Only after the sentence above has appeared does a zero mean that the
  // button is not offered.
  expect(await page.getByRole('button', { name: 'Add' }).count()).toBe(0);
  // The form's own address must be closed too, not just the button that leads there.
  await page.goto('/main/coach/settings/groups/add/');
  await none.waitFor();
});

test('an assistant can open to another coach only what it sees itself, and reads why more is refused', async () => {
  const page = await program.open({ path: '/main/coach/settings/othercoaches/add', userId: 'some', size: phone });
  await page.getByLabel('Email Address').fill('new@club.example');
  await page.getByText('Some players', { exact: true }).waitFor();
  expect(await page.getByText('All Players').count()).toBe(0);
  expect(await page.getByText('Player Groups').count()).toBe(0);
  // Nobody is chosen yet, so this first try must be refused; the second one, with a player ticked,
  // goes through.
  await tap(page, 'Add Coach');
  await page.getByText('Please choose whom this coach can view.').waitFor();
  await page.getByLabel('Young').check();
  await tap(page, 'Add Coach');
  // The page leaves the form after saving, so the new coach can be counted then.
  await page.waitForURL((url) => !url.pathname.endsWith('/add'));
  expect(await users.count({ username: 'new@club.example' })).toBe(1);

  // This coach sees all players, more than the assistant does. The form shows that as it is, but
  // saving it is refused.
  await page.goto('/main/coach/settings/othercoaches/all/edit');
  expect(await page.getByLabel('All Players').isChecked()).toBe(true);
  expect(await page.getByRole('button', { name: 'Delete Coach' }).count()).toBe(0);
  await tap(page, 'Update Coach');
  await page.getByText('You can only choose players whom you can view yourself.').waitFor();
});

test('an assistant whose own record arrives late is not offered to delete another coach', async () => {
  // Does nothing until `onOpen` puts the function that releases the held records in its place.
  let goOn = () => {};
  const page = await program.open({
    path: '/main/coach/settings/othercoaches/all/edit',
    userId: 'some',
    size: phone,
    onOpen: async (opened) => {
      // As after a reload.
      await opened.addInitScript(() => localStorage.setItem('currentTeamId', 'lions'));
      goOn = await holdBack(opened, 'userData');
    },
  });
  // While the assistant's own record is held back, the form still offers "Player Groups".
  await page.getByLabel('Player Groups').waitFor();
  goOn();
  // Its going shows that the record has arrived, so the count below judges the final page and not
  // an early one.
  await page.getByLabel('Player Groups').waitFor({ state: 'detached' });
  expect(await page.getByRole('button', { name: 'Delete Coach' }).count()).toBe(0);
});

test('an assistant moves a player from one of its groups to another, in any order, and loses sight of nobody', async () => {
  const page = await program.open({ path: '/main/coach/players/lea/edit', userId: 'grouped', size: phone });
  await page.getByLabel('Groups').click();
  // Leaving the old group first means that for a moment the player is in none of the assistant's
  // groups.
  await page.getByLabel('Cubs').uncheck();
  await page.getByLabel('Backs').check();
  await tap(page, 'Ok');
  // "Ok" only closes the choice; nothing is stored before the form itself is saved.
  expect(await membersOf('cubs')).toContain('lea');
  await tap(page, 'Update Player Details');
  // The click returns before the change is stored, so this is polled. "Backs" is read once after
  // it and must have Lea by then, behind Leo.
  await expect.poll(() => membersOf('cubs')).not.toContain('lea');
  expect(await membersOf('backs')).toEqual(['leo', 'lea']);
});

test('an assistant saves a player though a group that it has ticked was deleted meanwhile', async () => {
  await groups.insert({ _id: 'shorts', groupName: 'Shorts', players: [], coachId: 'ann', teams: ['lions'] });
  await users.updateOne({ _id: 'grouped' }, { $set: { 'access.0.groupArray': ['cubs', 'backs', 'shorts'] } });
  const page = await program.open({ path: '/main/coach/players/leo/edit', userId: 'grouped', size: phone });
  await page.getByLabel('Groups').click();
  await page.getByLabel('Shorts').check();
  await tap(page, 'Ok');
  // Deleted after it was ticked and before the form is saved.
  await groups.remove({ _id: 'shorts' });
  // Waits until the page has heard of the deletion and shows only the group that is left.
  await expect.poll(() => page.getByLabel('Groups').inputValue()).toBe('Backs');
  await tap(page, 'Update Player Details');
  await page.waitForURL((url) => !url.pathname.includes('/edit'));
});

test('a player whom an assistant adds to a chosen group is in that group, and only once', async () => {
  const page = await program.open({ path: '/main/coach/players/add', userId: 'grouped', size: phone });
  await page.getByLabel('Last Name').fill('Chosen');
  await page.getByLabel('Groups').click();
  await page.getByLabel('Backs').check();
  await tap(page, 'Ok');
  await tap(page, 'Add Player');
  await page.waitForURL((url) => !url.pathname.includes('/add'));
  const added = await players.findOne({ lastName: 'Chosen' });
  // Counts how often the id is there, since `toContain` would also pass for a player who is in
  // twice. Had no player been stored, the count would be 0 and fail as well.
  expect((await membersOf('backs'))?.filter((id) => id === added?._id)).toHaveLength(1);
  expect(await membersOf('cubs')).not.toContain(added?._id);
});

test('an assistant whom the head coach removes reads why the login comes, also when the page is opened later', async () => {
  const told = 'You no longer have access to this team.';
  const page = await program.open({ path: '/main/players', userId: 'all', size: phone });
  const closed = await program.open({ path: '/main/players', userId: 'all', size: phone });
  // Both pages must have shown the team first, so that the access is really lost and not just
  // missing from the start.
  for (const one of [page, closed]) await one.getByText('Abbot').first().waitFor();
  // This page is away while the coach is deleted and can learn of it only on its return.
  await closed.goto('about:blank');
  const ann = await program.open({ path: '/main/coach/settings/othercoaches/all/edit', userId: 'ann' });
  await tap(ann, 'Delete Coach');
  // The first button asks, this one confirms.
  await tap(ann, 'Delete');
  await page.getByText(told).waitFor();
  await page.getByRole('button', { name: 'Login', exact: true }).waitFor();
  await closed.goto('/main/players');
  await closed.getByText(told).waitFor();

  // Of two teams one stays.
  const entry = { playerAccess: 'all_players', adminCoachId: 'ann' } as const;
  // Gives this assistant two teams, so that losing one leaves another to go to.
  await users.updateOne(
    { _id: 'none' },
    { $set: { access: ['lions', 'kites'].map((teamId) => ({ ...entry, teamId })) } },
  );
  const other = await program.open({ path: '/main/players', userId: 'none', size: phone });
  await other.getByText('Abbot').first().waitFor();
  // Only "kites" stays. The page must give the reason and then show a player of that team, where
  // the assistant without a team came to the login.
  await users.updateOne({ _id: 'none' }, { $set: { access: [{ ...entry, teamId: 'kites' }] } });
  await other.getByText(told).waitFor();
  await other.getByText('Miller').first().waitFor();
});
