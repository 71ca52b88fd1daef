/*
 * Drives the app in a browser at phone size and checks what a step back does to drawers, typed
 * text, repeated screens and a form being saved. The tests share one browser setup and the stored
 * clubs, and each opens its own pages. They go back both through the browser's history and through
 * the app's own buttons, then judge by the address, the question shown and the text left in the
 * field.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { interceptAnswers, phone, pressKey, useBrowsers } from '../../test/browser';
import { storeClubs } from '../../test/clubs';

const program = useBrowsers();
beforeAll(storeClubs);

/**
 * The exact name matters: by default Playwright also matches a part of a name, in any case.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const drawer = (page: Page) => page.getByRole('radiogroup', { name: 'Team' });
const gone = { state: 'detached' } as const;
/**
 * An init script runs before the page's own scripts, so the player is already set when the app
 * first reads the storage.
 */
const asLea = (page: Page) => page.addInitScript(() => localStorage.setItem('playerId', 'lea'));
const toPlayers = (page: Page) =>
  page.getByRole('navigation').getByRole('button', { name: 'Players', exact: true }).click();

test('the back button closes the drawer, and only then leaves the screen', async () => {
  const page = await program.open({ path: '/main/team-summary', userId: 'ann', size: phone });
  await toPlayers(page);
  await page.waitForURL('**/main/players');
  await button(page, 'Menu').click();
  await drawer(page).waitFor();
  await page.goBack();
  await drawer(page).waitFor(gone);
  // The step was used up by the drawer, so the address is still that of the players.
  expect(new URL(page.url()).pathname).toBe('/main/players');
  // Nor does one that was closed by hand cost a step, or a screen that the drawer has led to.
  await pressKey(button(page, 'Menu'));
  await page.keyboard.press('Escape');
  await drawer(page).waitFor(gone);
  await pressKey(button(page, 'Menu'));
  await button(page, 'Edit Profile').click();
  await page.waitForURL('**/editprofile');
  // Two steps lead from the profile to the players and on to the summary. An entry left over from
  // either drawer would use up one of them, and the second wait would fail.
  await page.goBack();
  await page.waitForURL('**/main/players');
  await page.goBack();
  await page.waitForURL('**/main/team-summary');
});

// The form is the first page opened here, so there is no earlier screen of the app to return to.
// Discarding then leads to the team summary.
test('whoever goes back from typed text is asked first, also after a link from outside', async () => {
  const page = await program.open({ path: '/main/coach/players/add', userId: 'ann', size: phone });
  const name = page.getByLabel('First Name');
  await name.pressSequentially('Mia');
  const question = page.getByRole('alertdialog', { name: 'Discard what you typed?' });
  await page.goBack();
  await question.waitFor();
  // The question has its own entry in the history.
  await page.waitForFunction(() => history.state?.layers === 1);
  // A step back while the question is open only closes the question. The form and its text stay.
  await page.goBack();
  await question.waitFor(gone);
  expect(await name.inputValue()).toBe('Mia');
  await button(page, 'Back').click();
  await button(page, 'Discard').click();
  await page.waitForURL('**/main/team-summary');
});

test('neither steps back in quick succession nor a long one lead out of the app or lose typed text', async () => {
  const page = await program.open({ path: '/main/team-summary', userId: 'ann', size: phone });
  await toPlayers(page);
  await page.waitForURL('**/main/players');
  await button(page, 'More').click();
  await page.getByRole('menuitem', { name: 'Add Player', exact: true }).click();
  const name = page.getByLabel('First Name');
  await name.pressSequentially('Mia');
  const entries = () => page.evaluate(() => history.length);
  // Counted after typing, so that the comparison below shows only what the question itself does to
  // the length of the history.
  const before = await entries();
  const question = page.getByRole('alertdialog', { name: 'Discard what you typed?' });
  await page.goBack();
  await question.waitFor();
  // Browsers pass over all entries of a page that adds one before it is touched again.
  expect(await entries()).toBe(before);
  await button(page, 'Cancel').click();
  await question.waitFor(gone);
  // One jump over two entries, unlike two single steps: the page gets no chance to react at the
  // entry between.
  await page.evaluate(() => history.go(-2));
  await question.waitFor();
  expect(await name.inputValue()).toBe('Mia');
  await button(page, 'Discard').click();
  // Discarding leads to the list that the form was opened from, not to a screen further back.
  await page.waitForURL('**/main/players');
});

test('a second step back right after the first doesn’t lose typed text', async () => {
  const page = await program.open({ path: '/main/players', userId: 'ann', size: phone });
  await button(page, 'More').click();
  await page.getByRole('menuitem', { name: 'Add Player', exact: true }).click();
  const name = page.getByLabel('First Name');
  await name.pressSequentially('Mia');
  // Typing gives the form an entry of its own, and the steps below are counted from there.
  await page.waitForFunction(() => history.state?.layers === 1);
  // The browser's own protocol moves through the history without waiting for the page to load or
  // settle, as `goBack` would. Such sessions exist only in Chromium.
  const browser = await page.context().newCDPSession(page);
  const { currentIndex, entries } = await browser.send('Page.getNavigationHistory');
  // Listening starts before the steps, as the navigation could otherwise be over before anyone
  // waits for it.
  const left = page.waitForEvent('framenavigated', (frame) => frame.url().endsWith('/main/players'));
  // Both targets are counted from the index read at the start: with a `currentIndex` of 3 the
  // browser is sent to entry 2 and then to entry 1, not to 2 and then 0.
  for (const steps of [1, 2])
    await browser.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - steps]?.id ?? 0 });
  await left;
  // The list was really reached, as the wait before this one shows, and the app then returned to
  // the form by itself.
  await page.waitForURL('**/players/add');
  expect(await name.inputValue()).toBe('Mia');
});

test('a step back passes over a list that was shown twice, and makes no kiosk of the device again', async () => {
  const player = await program.open({ path: '/player/announcements', size: phone, onOpen: asLea });
  await player.getByRole('button', { name: 'Surveys' }).click();
  await player.waitForURL('**/player/surveys');
  // A survey from a link that is old.
  await player.evaluate(() => {
    history.pushState({ depth: 2 }, '', '/player/take-survey/gone/gone');
    dispatchEvent(new PopStateEvent('popstate'));
  });
  // `pushState` fires no event, so the `popstate` sent by hand above is what tells the app of the
  // new address. This button then shows the survey list a second time.
  await button(player, 'My Surveys').click();
  await player.waitForURL('**/player/surveys');
  // A single step must skip the first showing of the list as well and reach the announcements.
  await player.goBack();
  await player.waitForURL('**/player/announcements');

  const coach = await program.open({ path: '/main/team-summary', userId: 'ann', size: phone });
  await coach.getByRole('navigation').getByRole('button', { name: 'Settings' }).click();
  await coach.getByRole('button', { name: 'Kiosk Mode' }).click();
  await coach.waitForURL('**/kiosk-mode/*');
  await button(coach, 'Back').click();
  await coach.waitForURL('**/main/coach/settings');
  // The step must pass over the kiosk's entry, since returning there would turn the device into a
  // kiosk again.
  await coach.goBack();
  await coach.waitForURL('**/main/team-summary');
});

test('a form that is saved while somebody leaves for another page doesn’t hold him back', async () => {
  const answers: (() => void)[] = [];
  const page = await program.open({
    path: '/main/coach/settings/othercoaches/add',
    userId: 'ann',
    size: phone,
    onOpen: (opened) => interceptAnswers(opened, ['addCoach'], ({ send }) => answers.push(send)),
  });
  await page.getByLabel('Email Address').fill('new@club.example');
  await button(page, 'Add Coach').click();
  // Once the answer is caught, the call has been made but the form hasn't heard of it, so the save
  // is still under way.
  await expect.poll(() => answers.length).toBe(1);
  // The other page takes longer to come than the browser needs for a step.
  await page.route('**/main/players', async (route) => {
    // The answer is let go while the browser is already asking for the next page. The 1500 ms
    // after it give the saved form time to try a step back, which would cut this navigation short.
    answers[0]?.();
    await page.waitForTimeout(1500);
    await route.continue();
  });
  await page.goto('/main/players');
  expect(new URL(page.url()).pathname).toBe('/main/players');
});
