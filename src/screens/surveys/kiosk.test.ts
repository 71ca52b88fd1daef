/*
 * Drives the kiosk in a browser through one long story: two players submit surveys while the page
 * is offline, the submissions reach the database when the network is back, and the coach's
 * password ends the kiosk. The steps build on each other, so their order counts: records first,
 * then the list with a network, then the offline part, then reconnecting and unlocking. The state
 * of a section is read from its button's name, which starts with Open or Complete.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { goOffline, useBrowsers } from '../../../test/browser';
import { groups, players, teams, users } from '../../model/people/records.server';
import { createInitialSurveys } from '../../model/surveys/initial-surveys.server';
import { Instances } from '../../model/surveys/instances.server';
import { surveyInstances } from '../../model/surveys/records.server';
import { Accounts } from '../../platform/accounts/accounts.server';
import { sha256 } from '../../platform/accounts/sha256';

const program = useBrowsers();
const password = 'correct horse';

/**
 * Needs a survey on its way to the screen and leaves the page back on the list. The wait comes
 * first because all() takes the groups that are there at that moment. nth counts from zero, so the
 * fourth label of each question is clicked.
 */
async function answerAll(page: Page): Promise<void> {
  await page.getByRole('radiogroup').first().waitFor();
  for (const question of await page.getByRole('radiogroup').all()) await question.locator('label').nth(3).click();
  await page.getByRole('button', { name: 'SUBMIT SURVEY' }).click();
  await page.getByRole('button', { name: 'DONE' }).click();
}

test('a tablet takes the surveys of two players while the network is away, and only the password ends it', async () => {
  const email = 'kim@example.com';
  const coach = await Accounts.create({ username: email, email, digest: sha256(password) });
  await users.updateOne({ _id: coach }, { $set: { isKioskModeProtected: true } });
  const created = new Date();
  const metrics = { distance: 'miles', speed: 'mph' };
  const teamId = await teams.insert({ teamName: 'Owls', coachId: coach, playerIds: null, metrics, created });
  const ofTeam = { coach, teams: [teamId], created };
  const [ida = '', tom = '', eve = ''] = await players.insertMany([
    { ...ofTeam, firstName: 'Ida', lastName: 'Berg' },
    { ...ofTeam, firstName: 'Tom', lastName: 'Hill' },
    { ...ofTeam, firstName: 'Eve', lastName: 'Moor' },
  ]);
  const group = { coachId: coach, teams: [teamId] };
  // One of the two ids belongs to no player. The section counts ids and reads (2), while only Eve
  // gets a row; as neither id has an open survey, it reads Complete.
  await groups.insert({ ...group, groupName: 'Day', players: [eve, 'somebody who left'] });
  await groups.insert({ ...group, groupName: 'Night', players: [tom, ida] });
  const { wellnessSurveyId, rpeSurveyId } = await createInitialSurveys({ coachId: coach, teamId });
  // Created a minute before the RPE instance, so that the two have a definite order: the list is
  // expected to show the later one first.
  await Instances.createSurveyInstanceForUser(wellnessSurveyId, ida, new Date(Date.now() - 60_000));
  await Instances.createSurveyInstanceForUser(rpeSurveyId, ida);
  await Instances.createSurveyInstanceForUser(wellnessSurveyId, tom);

  const tablet = { width: 820, height: 1180 };
  const page = await program.open({ path: `/main/coach/settings/kiosk-mode/${teamId}`, userId: coach, size: tablet });
  const section = (name: string) => page.getByRole('button', { name });
  const row = (name: string) => page.locator('.kiosk__player', { hasText: name });
  await section('Open All Players (3)').waitFor();
  await section('Complete Day (2)').click();
  await row('Eve').waitFor();
  expect(await page.locator('.kiosk__player').count()).toBe(1);
  await section('Open Night (2)').click();
  await expect.poll(() => row('Ida').getByRole('button').allTextContents()).toEqual(['RPE Survey', 'Wellness Survey']);

  // Not hers: she needs no password to get back to the list.
  await row('Ida').getByRole('button', { name: 'RPE Survey' }).click();
  await page.getByText('Ida Berg').waitFor();
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('button', { name: 'Back to the list' }).click();
  await section('Open Night (2)').click();
  await row('Ida').getByRole('button', { name: 'Wellness Survey' }).click();
  await page.getByRole('radiogroup').first().waitFor();
  // The network goes only after the list and the questions have loaded, so everything up to the
  // reconnect has to work from what the page holds.
  await goOffline(page);
  await answerAll(page);
  await page.getByPlaceholder('Search Players').fill('berg');
  await row('Ida').waitFor();
  await expect.poll(() => row('Ida').getByRole('button').allTextContents()).toEqual(['RPE Survey']);
  await page.getByPlaceholder('Search Players').fill('hill');
  await row('Tom').getByRole('button', { name: 'Wellness Survey' }).click();
  await answerAll(page);
  // The list comes back with its sections folded. Night still reads Open, because Ida's RPE survey
  // is left.
  await section('Open Night').click();
  await row('Tom').waitFor();
  expect(await row('Tom').getByRole('button').count()).toBe(0);
  // The list already hides both surveys although the database has neither as complete: the
  // submissions are still waiting in the page.
  expect(await surveyInstances.count({ complete: true })).toBe(0);
  await page.context().setOffline(false);
  await expect.poll(() => surveyInstances.count({ complete: true })).toBe(2);

  // A full page load of another address must not be a way out either; each one has to end at the
  // kiosk again.
  for (const path of ['/', '/main/team-summary', '/main/coach/settings']) {
    await page.goto(path);
    await page.waitForURL(`**/kiosk-mode/${teamId}`);
  }
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByLabel('Password').fill('guess');
  await page.getByRole('button', { name: 'Unlock' }).click();
  await page.getByText('Invalid password').waitFor();
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Unlock' }).click();
  await page.waitForURL('**/main/coach/settings');
  // One of the addresses that led back to the kiosk before must now stay as it is.
  await page.goto('/main/team-summary');
  expect(page.url()).toContain('/main/team-summary');
});
