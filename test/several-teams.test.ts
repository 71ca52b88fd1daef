import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { OtherCoaches } from '../src/model/coaches/other-coaches.server';
import { players, users } from '../src/model/people/records.server';
import { Player } from '../src/model/roster/player.server';
import { teamSessions } from '../src/model/sessions/records.server';
import { createInitialSurveys } from '../src/model/surveys/initial-surveys.server';
import { phone, useBrowsers } from './browser';
import { storeClubs } from './clubs';
import { nextLooks, pass, withClock } from './page-clock';

/** People who belong to more than one team, or to more than one club. */

const program = useBrowsers();
let surveyId = '';

beforeAll(async () => {
  await storeClubs();
  const date = new Date();
  await teamSessions.insert({ _id: 'flight', teamId: 'kites', date, notes: 'Flight', type: 'practice', tags: [] });
  surveyId = (await createInitialSurveys({ coachId: 'ann', teamId: 'kites' })).wellnessSurveyId;
  const playerAccess = 'all_players';
  await users.insert({
    _id: 'max',
    created: date,
    role: 'other_coach',
    adminCoachId: 'ann',
    access: [
      { playerAccess, teamId: 'lions', adminCoachId: 'ann' },
      { playerAccess, teamId: 'dogs', adminCoachId: 'bob' },
    ],
  });
});

const teamOf = (page: Page) => page.evaluate(() => localStorage.getItem('currentTeamId'));

const openOn = (teamId: string, userId: string, path: string) =>
  program.open({
    path,
    userId,
    size: phone,
    // Only at first: the page itself changes it later.
    onOpen: (page) =>
      page.addInitScript(
        (id) => localStorage.getItem('currentTeamId') ?? localStorage.setItem('currentTeamId', id),
        teamId,
      ),
  });

test("an address of the coach's other team leads to that team", async () => {
  for (const [path, text] of [
    ['/main/coach/teamsession/active/flight', 'Flight'],
    ['/main/coach/teamsession/edit/flight', 'Session Notes'],
    ['/main/coach/teamanalysis/editsession/flight', 'When was the session?'],
    [`/main/coach/settings/surveys/${surveyId}/edit`, 'Save Survey'],
  ] as const) {
    const page = await openOn('lions', 'ann', path);
    await page.getByText(text).first().waitFor();
    await expect.poll(() => teamOf(page), { message: path }).toBe('kites');
    await page.context().close();
  }
});

test('the form of a drill that the team no longer has says so, in place of another try', async () => {
  const page = await openOn('lions', 'ann', '/main/coach/tags/edit/gone');
  await page.getByText("This tag doesn't exist.").waitFor();
});

test('each tab stays on its own team, also after a reload', async () => {
  const one = await openOn('lions', 'ann', '/main/players');
  const heading = (page: Page, team: string) => page.locator('header').getByText(team, { exact: true }).waitFor();
  await heading(one, 'Lions');
  const other = await one.context().newPage();
  await other.goto('/main/players');
  await heading(other, 'Lions');
  await other.getByRole('button', { name: 'Menu' }).click();
  await other.getByRole('radio', { name: 'Kites', exact: true }).click();
  await heading(other, 'Kites');
  await one.reload();
  await heading(one, 'Lions');
  await one.goto('/main/coach/players/add');
  await one.getByLabel('Last Name').fill('Tabby');
  await one.getByRole('button', { name: 'Add Player' }).click();
  await expect.poll(async () => (await players.findOne({ lastName: 'Tabby' }))?.teams).toEqual(['lions']);
  await other.reload();
  await heading(other, 'Kites');
});

test('every screen of a player whom the coach may not see says that there is none', async () => {
  // Another club's player, and one whom the assistant isn't to see.
  for (const [userId, playerId] of [
    ['ann', 'rex'],
    ['some', 'lea'],
  ] as const) {
    const page = await openOn('lions', userId, '/main/team-summary');
    for (const path of [
      `/main/player/${playerId}`,
      `/main/player-comments/${playerId}`,
      `/main/player-reaction-times/${playerId}`,
      `/main/player/${playerId}/session/flight`,
      `/main/coach/players/${playerId}/list-weights`,
      `/main/coach/players/${playerId}/add-weight`,
    ]) {
      await page.goto(path);
      await page.getByText("This player doesn't exist.").waitFor();
      expect(await page.getByText(/Abbot|Barker/).count(), path).toBe(0);
    }
  }
});

test('open screens of a team lose what they show when an assistant loses access to it', async () => {
  const [form, player] = await Promise.all([
    openOn('dogs', 'max', '/main/coach/announcements/add'),
    openOn('dogs', 'max', '/main/player/rex'),
  ]);
  const message = form.getByLabel('Your Announcement');
  await message.fill('Dogs only');
  await player.getByText('No player data available.').waitFor();

  const max = { otherCoachId: 'max', emailAddress: '', teamId: 'dogs', updatingCoachId: 'bob' };
  await OtherCoaches.updateCoach({ ...max, playerAccess: 'some_players', playerArray: [] });
  await player.getByText("This player doesn't exist.").waitFor();

  await message.fill('Dogs only');
  await OtherCoaches.removeCoach({ otherCoachId: 'max', adminCoachId: 'bob' });
  await expect.poll(() => teamOf(form)).toBe('lions');
  // It would now go to the other club's players.
  await expect.poll(() => message.inputValue()).toBe('');
});

test("a deleted player's phone says so, and offers to sign in again", async () => {
  const page = await program.open({
    path: '/player/surveys',
    size: phone,
    onOpen: async (opened) => {
      await withClock(opened);
      await opened.addInitScript(() => localStorage.setItem('playerId', 'kit'));
    },
  });
  await page.getByText('Welcome to the Brovik Performance App.').waitFor();
  const signIn = page.getByRole('button', { name: 'Sign In Again' });
  await pass(page, 5000);
  await Player.removePlayer('kit');
  await signIn.waitFor();
  await page.reload();
  await nextLooks(page, signIn, 5000);
  // Should the server know the player again, the phone is the player's as before.
  expect(await page.evaluate(() => localStorage.getItem('playerId'))).toBe('kit');
});
