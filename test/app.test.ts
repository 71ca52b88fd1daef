import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { entryScreens } from '../src/app/routes/entry';
import { mainScreens } from '../src/app/routes/main-screens';
import { olderCoachScreens } from '../src/app/routes/older-coach';
import { playerScreens } from '../src/app/routes/player';
import { sensorScreens } from '../src/app/routes/sensor';
import { screens } from '../src/app/screens';
import { players, teams, users } from '../src/model/roster/records.server';
import { ROUTES } from '../src/model/routes';
import { Accounts } from '../src/platform/accounts/accounts.server';
import { sha256 } from '../src/platform/accounts/sha256';
import { settings } from '../src/platform/settings.server';
import { phone, useBrowsers } from './browser';
import { takeOutbox } from './outbox';

const program = useBrowsers();

const password = 'correct horse';
let accounts = 0;

/** A coach with these teams. */
async function coachOf(...teamNames: string[]): Promise<{ coachId: string; email: string; teamIds: string[] }> {
  const email = `coach${++accounts}@example.com`;
  const profile = { firstName: 'Ann', lastName: 'Miller', timezone: 'America/New_York' };
  const coachId = await Accounts.create({ username: email, email, profile, digest: sha256(password) });
  const team = { coachId, playerIds: null, metrics: { distance: 'miles', speed: 'mph' }, created: new Date() };
  return { coachId, email, teamIds: await teams.insertMany(teamNames.map((teamName) => ({ ...team, teamName }))) };
}

const titleOf = (page: Page) => page.locator('.app__header-title');
const teamOf = (page: Page, name: string) => page.getByRole('radio', { name, exact: true });
const openDrawer = (page: Page) => page.getByRole('button', { name: 'Menu' }).click();

test('a coach signs up and adds a team, which a second browser shows at once', async () => {
  const first = await program.open({ path: '/', size: phone });
  await first.waitForURL('**/setup');
  await first.getByRole('button', { name: 'Login as a Coach' }).click();
  await first.getByRole('button', { name: 'Create one' }).click();
  await first.getByLabel('First Name').fill('Ann');
  await first.getByLabel('Last Name').fill('Miller');
  await first.getByLabel('Email Address').fill('ann@example.com');
  await first.getByLabel('Password').fill(password);
  await first.getByRole('button', { name: 'Create Account' }).click();
  await first.getByLabel('Team Name').waitFor();

  const second = await program.open({ path: '/coach/login' });
  await second.getByLabel('Email Address').fill('ANN@example.com');
  await second.getByLabel('Password').fill('wrong');
  await second.getByRole('button', { name: 'Login', exact: true }).click();
  await second.getByText('Invalid username or password').waitFor();
  await second.getByLabel('Password').fill(password);
  await second.getByLabel('Password').press('Enter');
  await second.waitForURL('**/main/team-summary');
  await openDrawer(second);

  await first.getByLabel('Team Name').fill('Lions');
  await first.getByRole('button', { name: 'Add Team' }).click();
  await teamOf(second, 'Lions').waitFor();

  await first.waitForURL('**/main/team-summary');
  await first.reload();
  await openDrawer(first);
  await first.getByText('Coach Miller').waitFor();
  expect(await teamOf(first, 'Lions').getAttribute('aria-checked')).toBe('true');
}, 60_000);

/** Goes to a path as a tap does, without loading the page anew. */
const visit = (page: Page, path: string) =>
  page.evaluate((next) => {
    history.pushState(null, '', next);
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);

const filled = (pattern: string) => pattern.replace(/\?$/, '').replace(/:\w+/g, 'x');

/** That the frame shows the title, the highlighted tab and the screen, or the name of one that isn't built yet. */
async function expectScreen(page: Page, path: string, shown: { title: unknown; tab: string; screen: string }) {
  const { title, tab, screen } = shown;
  if (typeof title === 'string') await titleOf(page).getByText(title, { exact: true }).waitFor();
  if (!Object.hasOwn(screens, screen)) await page.getByText(screen, { exact: true }).waitFor();
  const selected = page.locator('nav button.Mui-selected');
  expect(await selected.evaluateAll((tabs) => tabs.map((button) => button.textContent)), path).toEqual(
    tab ? [tab] : [],
  );
}

test('every path shows its title, its tab and its screen', async () => {
  const { coachId } = await coachOf('Lions');
  const page = await program.open({ path: '/main', userId: coachId });
  await titleOf(page).getByText('Team Summary').waitFor();
  const faults: string[] = [];
  page.on('pageerror', (error) => faults.push(error.message));

  const tabs = ['', 'Home', 'Reports', 'Players', 'Settings'];
  for (const { key, title, tab = 0, screen } of mainScreens) {
    const path = filled(ROUTES[key]);
    await visit(page, path);
    await expectScreen(page, path, { title, tab: tabs[tab] ?? '', screen });
  }
  const olderTabs: Partial<Record<string, string[]>> = {
    CoachMainLayout: ['', 'Players', 'Announcements', 'Settings'],
    PlayerMainLayout: ['Surveys', 'Announcements', 'Weight', 'Reaction Time'],
  };
  for (const { path, layout, title, tab = 0, screen, enter } of [
    ...entryScreens,
    ...olderCoachScreens,
    ...playerScreens,
    ...sensorScreens,
  ]) {
    if (enter || layout === 'Welcome' || layout === 'Bare') continue;
    await visit(page, filled(path));
    const shown = layout === 'SimpleLayout' || layout === 'CoachReportLayout' ? undefined : title;
    await expectScreen(page, path, { title: shown, tab: olderTabs[layout]?.[tab] ?? '', screen });
  }
  expect(faults).toEqual([]);
}, 60_000);

test('a path that nobody knows says so, and leads home', async () => {
  const page = await program.open({ path: '/no/such/page' });
  await page.getByRole('button', { name: 'Home' }).click();
  await page.waitForURL('**/setup');
});

test('a switch of team is seen everywhere, and a sign-out leaves nothing', async () => {
  const { coachId, teamIds } = await coachOf('Lions', 'Kites');
  const page = await program.open({ path: '/main/team-summary', userId: coachId });
  await openDrawer(page);
  await teamOf(page, 'Kites').click();
  const kept = () => page.evaluate(() => localStorage.getItem('currentTeamId'));
  expect(await kept()).toBe(teamIds[1]);
  await openDrawer(page);
  expect(await teamOf(page, 'Kites').getAttribute('aria-checked')).toBe('true');

  await page.getByRole('button', { name: 'Logout' }).click();
  await page.waitForURL('**/setup');
  expect(await kept()).toBeNull();
  await page.getByRole('button', { name: 'Login as a Coach' }).click();
  await page.getByLabel('Email Address').waitFor();
});

/** The code of the text message that the number got last. */
async function codeFor(phoneNumber: string): Promise<string> {
  for (let attempt = 0; attempt < 50; attempt++) {
    const message = (await takeOutbox(settings().dataDir)).findLast(({ to }) => to.endsWith(phoneNumber));
    const code = /code: (\d{6})/.exec(message?.body ?? '')?.[1];
    if (code) return code;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  throw new Error(`No code came for ${phoneNumber}`);
}

async function askForCode(page: Page, phoneNumber: string): Promise<void> {
  await page.getByLabel('Your Phone Number').fill(phoneNumber);
  await page.getByRole('button', { name: 'Find My Account' }).click();
}

async function enterCode(page: Page, code: string): Promise<void> {
  await page.getByLabel('Security Code').fill(code);
  await page.getByRole('button', { name: 'Confirm My Account' }).click();
}

test('a player signs in with number and code, and stays signed in', async () => {
  const { coachId, teamIds } = await coachOf('Lions');
  const created = new Date();
  const playerId = await players.insert({ cellPhone: '5550100111', coach: coachId, teams: teamIds, created });
  const page = await program.open({ path: '/', size: phone });
  await askForCode(page, '(555) 010-0111');
  await enterCode(page, '000000');
  await page.getByRole('button', { name: 'Try Again.' }).click();
  await enterCode(page, await codeFor('5550100111'));
  await page.waitForURL('**/player/surveys');
  await page.goto('/');
  await page.waitForURL('**/player/surveys');
  expect(await page.evaluate(() => localStorage.getItem('playerId'))).toBe(playerId);

  // The device is a player's now: it has no way to the coach's screens.
  await page.goto('/main/team-summary');
  await page.getByText("This page doesn't exist.").waitFor();
}, 60_000);

test('a player joins by the passcode of the team, but not with a wrong code', async () => {
  const { teamIds } = await coachOf('Kites');
  await teams.updateMany({ _id: { $in: teamIds } }, { $set: { passcode: 'kites-2026' } });
  const page = await program.open({ path: '/setup', size: phone });
  await askForCode(page, '5550100122');
  await page.getByLabel('Team Passcode').fill('kites-2026');
  await page.getByRole('button', { name: 'Find My Account' }).click();

  const join = async () => {
    await page.getByLabel('First Name').fill('Kit');
    await page.getByLabel('Last Name').fill('Young');
    await page.getByRole('button', { name: 'Complete Setup' }).click();
  };
  await enterCode(page, '000000');
  await join();
  await page.getByText("That didn't work. Please check the code.").waitFor();
  expect(await players.find({ teams: { $in: teamIds } })).toEqual([]);

  await page.getByRole('button', { name: 'Try Again.' }).click();
  await enterCode(page, await codeFor('5550100122'));
  await join();
  await page.waitForURL('**/player/surveys');
  expect(await players.find({ teams: { $in: teamIds } })).toMatchObject([
    { firstName: 'Kit', cellPhone: '5550100122' },
  ]);
}, 60_000);

test('the page tells of a broken link, and goes on by itself', async () => {
  const { coachId } = await coachOf('Lions');
  let open = true;
  const breakLink: (() => void)[] = [];
  const page = await program.open({
    path: '/coach/login',
    onOpen: (opened) =>
      opened.routeWebSocket(/websocket/, (link) => {
        if (!open) return link.close();
        link.connectToServer();
        breakLink.push(() => link.close());
      }),
    userId: coachId,
  });
  await page.waitForURL('**/main/team-summary');
  await openDrawer(page);
  await teamOf(page, 'Lions').waitFor();
  open = false;
  for (const close of breakLink) close();
  await page.getByText('No connection. Trying again…').waitFor();
  await teams.updateMany({ coachId }, { $set: { teamName: 'Tigers' } });
  open = true;
  await teamOf(page, 'Tigers').waitFor();
  await page.getByText('No connection. Trying again…').waitFor({ state: 'detached' });
}, 60_000);

test('the lock of the kiosk survives a reload, and opens with the password', async () => {
  const { coachId, teamIds } = await coachOf('Lions');
  await users.updateOne({ _id: coachId }, { $set: { isKioskModeProtected: true } });
  const page = await program.open({ path: '/main/team-summary', userId: coachId });
  await titleOf(page).waitFor();
  await page.evaluate(() => localStorage.setItem('isKioskMode', 'true'));
  await page.goto('/');
  await page.waitForURL(`**/kiosk-mode/${teamIds[0]}`);
  await page.reload();
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByLabel('Password').fill('wrong');
  await page.getByRole('button', { name: 'Unlock' }).click();
  await page.getByText('Invalid password').waitFor();
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Unlock' }).click();
  await page.waitForURL('**/main/coach/settings');
  expect(await page.evaluate(() => localStorage.getItem('isKioskMode'))).toBeNull();
}, 60_000);
