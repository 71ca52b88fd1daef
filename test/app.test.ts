/*
 * Plays whole journeys through the app in a browser: signing up, signing in, moving between
 * screens, losing the network and locking a kiosk. The tests write their starting records straight
 * into the server's collections, act on the page through Playwright, and then check the page, its
 * local storage or the collections again. Codes and links that would go out by message are read
 * from the outbox. Since the effects of a tap arrive later, records and storage are mostly polled
 * rather than read once. Tests that sign players in by phone use a different number each, so that
 * codes and accounts don't mix.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { entryScreens } from '../src/app/routes/entry';
import { mainScreens } from '../src/app/routes/main-screens';
import { namePlayer } from '../src/app/routes/main-steps';
import { olderCoachScreens } from '../src/app/routes/older-coach';
import { playerScreens } from '../src/app/routes/player';
import { sensorScreens } from '../src/app/routes/sensor';
import { players, teams, users } from '../src/model/people/records.server';
import { phoneOf } from '../src/model/roster/phones.server';
import { ROUTES } from '../src/model/routes';
import { createInitialSurveys } from '../src/model/surveys/initial-surveys.server';
import { Instances } from '../src/model/surveys/instances.server';
import { responses } from '../src/model/surveys/records.server';
import { playerWeights } from '../src/model/weights/records.server';
import { Accounts } from '../src/platform/accounts/accounts.server';
import { newLogin } from '../src/platform/accounts/logins.server';
import { sha256 } from '../src/platform/accounts/sha256';
import { settings } from '../src/platform/settings.server';
import { answerOnce, goOffline, interceptAnswers, phone, pressKey, useBrowsers, visit } from './browser';
import { takeOutbox } from './outbox';

const program = useBrowsers();

const password = 'correct horse';
let accounts = 0;

/** A coach with these teams. */
async function coachOf(...teamNames: string[]): Promise<{ coachId: string; email: string; teamIds: string[] }> {
  const email = `coach${++accounts}@example.com`;
  const profile = { firstName: 'Ann', lastName: 'Miller', timezone: 'America/New_York' };
  // The account gets the digest, while the forms are filled with the plain password. Both come
  // from the one constant above.
  const coachId = await Accounts.create({ username: email, email, profile, digest: sha256(password) });
  const team = { coachId, playerIds: null, metrics: { distance: 'miles', speed: 'mph' }, created: new Date() };
  // The tests rely on the ids standing in the order of the names: after coachOf('Lions', 'Kites'),
  // teamIds[1] is that of Kites.
  return { coachId, email, teamIds: await teams.insertMany(teamNames.map((teamName) => ({ ...team, teamName }))) };
}

const titleOf = (page: Page) => page.locator('.app__header-title');
/**
 * The teams are radio buttons, so `aria-checked` tells which one is current. Without `exact`,
 * Playwright would also accept a longer name that contains this one.
 */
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
  // This field shows that the account exists. The second browser must not try the same address
  // earlier, or it would be the one to get the account.
  await first.getByLabel('Team Name').waitFor();

  const second = await program.open({ path: '/coach/login' });
  await second.getByLabel('Email Address').fill('ANN@example.com');
  // Five characters, so that the sign-up form itself objects. The 14 of "wrong password" below
  // pass that check and get as far as the address that is taken.
  await second.getByLabel('Password').fill('wrong');
  await second.getByRole('button', { name: 'Create one' }).click();
  await second.getByLabel('Password').press('Enter');
  await second.getByText('At least 8 characters').waitFor();
  expect(await second.getByLabel('Password').getAttribute('aria-invalid')).toBe('true');
  await second.getByLabel('Password').fill('wrong password');
  await second.getByLabel('Password').press('Enter');
  await second.getByText('Email already exists').waitFor();
  await second.getByRole('button', { name: 'Sign in' }).click();
  await second.getByRole('button', { name: 'Login', exact: true }).click();
  await second.getByText('Invalid username or password').waitFor();
  await second.getByLabel('Password').fill(password);
  await second.getByLabel('Password').press('Enter');
  await second.waitForURL('**/main/team-summary');
  // The drawer is open before the team exists, so its list has to change by itself for "Lions" to
  // appear.
  await openDrawer(second);

  await first.getByLabel('Team Name').fill('Lions');
  // Taps can come faster than the page draws.
  await first.getByRole('button', { name: 'CREATE TEAM' }).evaluate((button: HTMLElement) => {
    // Both clicks happen in one go, before the page can draw a disabled button. If two teams came
    // of it, the locator for "Lions" would match twice, and Playwright refuses to read an
    // attribute from two elements.
    button.click();
    button.click();
  });
  await teamOf(second, 'Lions').waitFor();

  await first.getByText('Start adding players').waitFor();
  await first.goto('/main/team-summary');
  await openDrawer(first);
  await first.getByText('Coach Miller').waitFor();
  await expect.poll(() => teamOf(first, 'Lions').getAttribute('aria-checked')).toBe('true');
});

/**
 * Makes a path out of a route's pattern. A question mark at the very end goes first, then each
 * `:name` gives way to its id, or to "x" if there is none. With playerId 7, `/a/:playerId/:day?`
 * becomes `/a/7/x`.
 */
const filledWith = (ids: Readonly<Record<string, string>>) => (pattern: string) =>
  pattern.replace(/\?$/, '').replace(/:(\w+)/g, (_, name: string) => ids[name] ?? 'x');

/** That the frame shows the title and the highlighted tab. */
async function expectScreen(page: Page, path: string, shown: { title: unknown; tab: string }) {
  // A title that isn't a string is left unchecked, which is how callers pass over it with
  // undefined.
  const { title, tab } = shown;
  if (typeof title === 'string') await titleOf(page).getByText(title, { exact: true }).waitFor();
  // The texts of all highlighted tabs are compared as a list. So an empty `tab` demands that none
  // is highlighted, and two at once fail as well.
  const selected = page.locator('.app__tabs button[aria-current]');
  await expect
    .poll(() => selected.evaluateAll((tabs) => tabs.map((button) => button.textContent)), { message: path })
    .toEqual(tab ? [tab] : []);
}

test('every path shows its title, its tab and its screen', async () => {
  const { coachId, teamIds } = await coachOf('Lions');
  const playerId = await players.insert({
    firstName: 'Leo',
    lastName: 'Young',
    coach: coachId,
    teams: teamIds,
    created: new Date(),
  });
  const filled = filledWith({ playerId });
  const page = await program.open({ path: '/main', userId: coachId });
  await titleOf(page).getByText('Team Summary').waitFor();
  // Gathers the uncaught errors of the page from here on. They are compared at the very end, so
  // one failing screen doesn't hide what the others do.
  const faults: string[] = [];
  page.on('pageerror', (error) => faults.push(error.message));

  // Place 0 is empty on purpose: a screen that names no tab falls back to 0, and then no tab may
  // be highlighted. A `tab` of 1 means "Home".
  const tabs = ['', 'Home', 'Reports', 'Players', 'Settings'];
  for (const { key, title, tab = 0, afterwards } of mainScreens) {
    const path = filled(ROUTES[key]);
    await visit(page, path);
    // These screens take their title from the player, so it has to be the name of the record
    // inserted above.
    const shown = afterwards === namePlayer ? 'Leo Young' : title;
    await expectScreen(page, path, { title: shown, tab: tabs[tab] ?? '' });
  }
  // For players, place 0 is a real tab: a screen of that layout without a `tab` is expected under
  // "Surveys". A layout that isn't listed here is expected to highlight nothing.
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
    // Without a module in range it leads home.
    if (screen === 'DeviceData') continue;
    await visit(page, filled(path));
    // With undefined, only the tab is compared for these two layouts.
    const shown = layout === 'SimpleLayout' || layout === 'CoachReportLayout' ? undefined : title;
    await expectScreen(page, path, { title: shown, tab: olderTabs[layout]?.[tab] ?? '' });
  }
  const reports = '/main/coach/settings/reports/biometric/generated';
  // Two lengths of the weekly path and one without that word. The ids are mere "x", so it is
  // enough that the report's container is in the page, even if nothing in it can be seen.
  for (const path of ['weekly/x/x/x/x/x', 'weekly/x/x/x/x/x/x', 'x/x/x/x/x/x']) {
    await visit(page, `${reports}/${path}`);
    await page.locator('#pdf-content-area').waitFor({ state: 'attached' });
  }
  // Capitals and a slash at the end must still find the route.
  await visit(page, '/MAIN/players/');
  await titleOf(page).getByText('My Players').waitFor();
  // Neither the look of a group's screens nor that of a report stays.
  await visit(page, filled(ROUTES.GROUP_SUMMARY));
  await visit(page, '/main/players');
  await page.locator('.app__content-container.has-footer').waitFor();
  expect(await titleOf(page).evaluate((title) => getComputedStyle(title).color)).toBe('rgb(43, 44, 49)');
  expect(faults).toEqual([]);
});

test('a path that nobody knows says so, and leads home', async () => {
  const page = await program.open({ path: '/no/such/page' });
  await page.getByRole('button', { name: 'Home' }).click();
  await page.waitForURL('**/setup');
});

test('a screen whose code does not load leaves the rest of the page in place', async () => {
  const { coachId } = await coachOf('Lions');
  // Read anew at each request, so the test can bring the file back later without changing the
  // route.
  let isLost = true;
  const page = await program.open({
    path: '/main/team-summary',
    userId: coachId,
    // The page may load it ahead.
    onOpen: (opened) => opened.route('**/team-forms-*.js', (route) => (isLost ? route.abort() : route.continue())),
  });
  await page.getByText('Lions').first().waitFor();
  await visit(page, ROUTES.ADD_TEAM);
  await page.getByText('This screen could not be shown.').waitFor();
  await titleOf(page).getByText('Add Team').waitFor();
  isLost = false;
  // The server may run on this machine, which has no network itself.
  await page.evaluate(() => Object.defineProperty(navigator, 'onLine', { value: false }));
  // A proxy in front of a server that is gone would take the page away.
  let isServerGone = true;
  // The pattern catches addresses that end in a slash, such as the app's front page. Requests for
  // code files still go through.
  await page.route('**/', (route) => (isServerGone ? route.fulfill({ status: 502 }) : route.continue()));
  // The browser sets this moment anew whenever it loads a document. If it is the same after the
  // tap, the page has not been replaced, and whatever the user had before them is still there.
  const began = await page.evaluate(() => performance.timeOrigin);
  // Set up before the tap, since an answer that came in between would be missed and the wait would
  // run out.
  const refused = page.waitForResponse((response) => response.status() === 502);
  await page.getByRole('button', { name: 'Try again' }).click();
  await refused;
  expect(await page.evaluate(() => performance.timeOrigin)).toBe(began);
  // Now both the front page and the lost file can be had, so the same button has to lead to the
  // form.
  isServerGone = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByLabel('Team Name').waitFor();
});

test('a page whose code an update of the server has taken away loads anew, and shows what was asked for', async () => {
  const { coachId } = await coachOf('Lions');
  const page = await program.open({
    path: '/main/team-summary',
    userId: coachId,
    // A 404 comes from a server that is there but no longer has the file, unlike the broken
    // request in the test above. As the next request gets through and nobody taps "Try again", the
    // form appears only if the page recovers by itself.
    onOpen: (opened) => answerOnce(opened, '**/team-forms-*.js', (route) => route.fulfill({ status: 404 })),
  });
  await visit(page, ROUTES.ADD_TEAM);
  await page.getByLabel('Team Name').waitFor();
});

test('a page whose code was lost in a bad moment of the network begins anew by itself', async () => {
  const page = await program.open({
    path: '/feedback',
    // Here it is one of the index scripts that is lost, and once only. Nothing below reloads the
    // page or taps a button, so the form shows that a new start came without help.
    onOpen: (opened) => answerOnce(opened, '**/assets/index-*.js', (route) => route.abort()),
  });
  await page.getByLabel('Your Message').waitFor();
});

test('feedback that the server refuses can be sent again', async () => {
  const page = await program.open({ path: '/feedback' });
  const message = page.getByLabel('Your Message');
  // Six characters 2000 times make 12,000, which is more than the server takes.
  await message.fill('More! '.repeat(2000));
  await page.getByRole('button', { name: 'Send Feedback' }).click();
  await page.getByText('Your message could not be sent.').waitFor();
  // The text has to remain after the refusal, or the writer would have to begin again.
  expect(await message.inputValue()).toMatch(/^More! /);
  await message.fill('More!');
  await page.getByRole('button', { name: 'Send Feedback' }).click();
  await page.getByText('Thank you for sending your feedback.').waitFor();
  // The page was opened from a link: nothing of the app lies before it.
  await page.getByRole('button', { name: 'Return Home' }).click();
  await page.waitForURL('**/setup');
});

test('a coach who deletes a player and leaves at once has deleted the player', async () => {
  const { coachId, teamIds } = await coachOf('Lions');
  const leo = { firstName: 'Leo', lastName: 'Young', coach: coachId, teams: teamIds, created: new Date() };
  const playerId = await players.insert(leo);
  const page = await program.open({ path: '/main/players', userId: coachId });
  await titleOf(page).waitFor();
  // As taps would lead there.
  await page.evaluate(() => history.replaceState({ depth: 0 }, ''));
  // Lays a trail of three entries: the list at depth 0, the player at 1 and the edit form at 2.
  // `pushState` changes the address without loading anything, so the reload afterwards is what
  // opens the form.
  for (const [depth, path] of [`/main/player/${playerId}`, `/main/coach/players/${playerId}/edit`].entries()) {
    await page.evaluate(([state, next]) => history.pushState(state, '', next), [{ depth: depth + 1 }, path] as const);
  }
  await page.reload();
  await page.getByRole('button', { name: 'Delete Player' }).click();
  await page.getByText('"Leo Young"?').waitFor();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.waitForURL('**/main/players');
  // Depth 0 is the entry of the list itself. The app has thus gone back over both pages of the
  // player, instead of adding the list as a fourth entry behind which those pages would wait.
  expect(await page.evaluate(() => history.state.depth)).toBe(0);

  await openDrawer(page);
  await page.getByRole('button', { name: 'Logout' }).click();
  await page.waitForURL('**/setup');
  // The sign-out follows at once, so the record may still be there when the setup page shows. It
  // has to vanish all the same, without a coach on the page.
  await expect.poll(() => players.find({ _id: playerId })).toEqual([]);
});

test('a switch of team is seen everywhere, and a sign-out leaves nothing', async () => {
  const { coachId, email, teamIds } = await coachOf('Lions', 'Kites');
  const page = await program.open({
    path: '/',
    userId: coachId,
    // Left behind by a coach whose login had ended.
    onOpen: (opened) => opened.addInitScript(() => localStorage.setItem('currentTeamId', 'x')),
  });
  await openDrawer(page);
  const kept = () => page.evaluate(() => localStorage.getItem('currentTeamId'));
  // The "x" in storage is none of this coach's teams, so it has to give way to the first of them.
  await expect.poll(kept).toBe(teamIds[0]);
  await teamOf(page, 'Lions').press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect.poll(kept).toBe(teamIds[1]);

  // A second tap leaves nothing behind, and the drawer goes before the screen does.
  await page.getByRole('navigation').getByRole('button', { name: 'Players', exact: true }).dblclick();
  await page.waitForURL('**/main/players');
  await openDrawer(page);
  // The drawer counts as a step of its own: going back closes it and leaves the screen. The next
  // step back then leaves the screen.
  await page.goBack();
  await teamOf(page, 'Kites').waitFor({ state: 'detached' });
  // One step is enough although "Players" was tapped twice. Had each tap made an entry, the page
  // would still be on the list of players.
  await page.goBack();
  await page.waitForURL('**/main/team-summary');
  await openDrawer(page);
  expect(await teamOf(page, 'Kites').getAttribute('aria-checked')).toBe('true');

  await page.getByRole('button', { name: 'Logout' }).click();
  await page.waitForURL('**/setup');
  // The team goes with the login, so that the next coach on this device doesn't start with it.
  expect(await kept()).toBeNull();
  await page.getByRole('button', { name: 'Login as a Coach' }).click();
  await page.getByLabel('Email Address').waitFor();

  // Whoever follows a link without being signed in comes back to it.
  await visit(page, '/main/players?sort=playerHealth');
  await page.getByLabel('Email Address').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Login', exact: true }).click();
  await page.waitForURL('**/main/players?sort=playerHealth');
  await titleOf(page).getByText('My Players').waitFor();
});

/** What the pattern finds in the last message to a number or an address. */
async function sentTo(receiver: string, pattern: RegExp): Promise<string> {
  let found: string | undefined;
  // Looks at the newest message alone. The end of the receiver is compared, so a number with a
  // prefix still matches: "+15550100111" ends with "5550100111". If the newest message doesn't fit
  // the pattern, the result is undefined and the poll below tries again.
  const look = async () => {
    const message = (await takeOutbox(settings().dataDir)).findLast(({ to }) => to.endsWith(receiver));
    found = pattern.exec(message?.body ?? '')?.[1];
    return found;
  };
  await expect.poll(look, { message: `Nothing came for ${receiver}` }).toBeDefined();
  // The poll has failed the test already if nothing was found. The empty string is there for the
  // type.
  return found ?? '';
}

const codeFor = (phoneNumber: string) => sentTo(phoneNumber, /code: (\d{6})/);

test('a coach who has forgotten the password gets a link, which works once; an invited one is greeted', async () => {
  const { coachId, email } = await coachOf('Lions');
  let asked = 0;
  const page = await program.open({
    path: '/coach/login',
    size: phone,
    // Watches the answers to this one method and lets them pass unchanged, just to count them.
    onOpen: (opened) =>
      interceptAnswers(opened, ['forgotPassword'], ({ send }) => {
        asked++;
        send();
      }),
  });
  await page.getByLabel('Email Address').fill(email);
  // Two quick taps must make one request. A second one would bring the count below to 2.
  await page.getByRole('button', { name: 'Forgot your password?' }).dblclick();
  await page.getByText('a link for a new password is on its way').waitFor();
  expect(asked).toBe(1);
  const link = await sentTo(email, /(\/reset-password\/\S+)/);
  const choosePassword = async () => {
    await page.goto(link);
    await page.getByLabel('New Password').fill('new password');
    // The link works once, so a second submission from the double click would be refused. The page
    // must reach the team summary regardless.
    await page.getByRole('button', { name: 'Continue' }).dblclick();
  };
  await choosePassword();
  await page.waitForURL('**/main/team-summary');
  // The same link again, after it has been used: now it has to offer a new one.
  await page.goto(link);
  await page.getByText('This link has expired or was used already.').waitFor();
  await page.getByLabel('Email Address').fill(email);
  await page.getByRole('button', { name: 'Send New Link' }).click();
  expect(await sentTo(email, /(\/reset-password\/\S+)/)).not.toBe(link);
  await page.getByRole('button', { name: 'Home' }).click();
  // Home is the team summary and not the login, because the new password has signed the coach in.
  await page.waitForURL('**/main/team-summary');

  await Accounts.sendEnrolment(coachId);
  // The last message to this address may still be the one with the reset link. It doesn't fit this
  // pattern, so the search goes on until the invitation is there.
  await page.goto(await sentTo(email, /(\/enroll-account\/\S+)/));
  await page.getByText('An account has been made for you.').waitFor();
});

test('who signs in where somebody else is signed in finds nothing of that one', async () => {
  const [before, next] = [await coachOf('Lions'), await coachOf('Kites')];
  for (const [orgId, { coachId }] of Object.entries({ zoo: before, park: next })) {
    // The two coaches belong to different organisations, so that anything left of the first can be
    // told from what the second brings.
    await users.updateOne({ _id: coachId }, { $set: { 'profile.orgId': orgId } });
  }
  const page = await program.open({ path: '/main/team-summary', userId: before.coachId });
  const kept = (key: string) => page.evaluate((name) => localStorage.getItem(name), key);
  // Waits until the first coach's organisation is really in storage. Without that, there would be
  // nothing for the next sign-in to replace.
  await expect.poll(() => kept('currentOrgId')).toBe('zoo');

  await Accounts.sendEnrolment(next.coachId);
  // Opened in the same browser with no sign-out before it, which is the case that matters here.
  await page.goto(await sentTo(next.email, /(\/enroll-account\/\S+)/));
  await page.getByLabel('New Password').fill(password);
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.waitForURL('**/main/team-summary');
  await expect.poll(() => kept('currentTeamId')).toBe(next.teamIds[0]);
  await expect.poll(() => kept('currentOrgId')).toBe('park');
});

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
  // The record holds bare digits, while the number is typed with brackets and a hyphen. Both must
  // lead to the same player.
  await askForCode(page, '(555) 010-0111');
  await enterCode(page, '000000');
  await page.getByText("This code doesn't work.").waitFor();
  await page.getByRole('button', { name: 'Try Again.' }).click();
  await enterCode(page, await codeFor('5550100111'));
  await page.waitForURL('**/player/surveys');
  await page.goto('/');
  // The front page leads to the surveys without a new code, since the player is remembered on the
  // device.
  await page.waitForURL('**/player/surveys');
  expect(await page.evaluate(() => localStorage.getItem('playerId'))).toBe(playerId);

  // The device is a player's now: it has no way to the coach's screens, whoever is signed in.
  const { token } = await newLogin(coachId);
  const signedIn = JSON.stringify({ userId: coachId, token });
  await page.evaluate((kept) => localStorage.setItem('signedIn', kept), signedIn);
  await page.goto('/main/team-summary');
  await page.getByText("This page doesn't exist.").waitFor();
  await page.getByRole('button', { name: 'Home' }).click();
  await page.waitForURL('**/player/surveys');
  // A page of the app that is still signing in would keep it again.
  await page.goto('/health');
  await page.evaluate(() => localStorage.removeItem('signedIn'));
  await page.goto('/player/surveys');
  await openDrawer(page);
  // The page can't start anew then.
  await goOffline(page);
  await page.getByRole('button', { name: 'Logout' }).click();
  // Reached while the network is still gone, so signing out must not depend on an answer from the
  // server.
  await page.waitForURL('**/setup');
  await page.context().setOffline(false);
  await page.getByRole('button', { name: 'Login as a Coach' }).click();
  await page.getByLabel('Email Address').waitFor();
});

test('a tablet that two players share belongs to the last who signed in, in every tab', async () => {
  const { coachId, teamIds } = await coachOf('Swans');
  const player = { coach: coachId, teams: teamIds, created: new Date() };
  // This player has no phone number and can't ask for a code, so the id is written into storage
  // below.
  const before = await players.insert({ ...player, lastName: 'Hale' });
  const next = await players.insert({ ...player, lastName: 'Reed', cellPhone: '5550100166' });
  // The app's own first page forgets a player who is entered beside it.
  const first = await program.open({ path: '/health' });
  await first.evaluate((id) => localStorage.setItem('playerId', id), before);
  await first.goto('/player/list-weights');
  await first.getByText('No weights recorded.').waitFor();
  // A page of the same context shares its local storage with the first, as two tabs of one browser
  // do.
  const second = await first.context().newPage();
  await second.goto('/player/surveys');
  await openDrawer(second);
  await second.getByRole('button', { name: 'Logout' }).click();
  // The sign-out took place in the other tab, and this one has to follow without a reload.
  await first.getByText("This phone hasn't been set up yet.").waitFor();

  await askForCode(second, '5550100166');
  await second.getByLabel('Security Code').waitFor();
  const link = await first.context().newPage();
  // The code is used up in a third tab, while the second still asks for it. That one has to move
  // on to the surveys too.
  await link.goto(`/pc?s=auto&c=${await codeFor('5550100166')}`);
  await link.waitForURL('**/player/surveys');
  await second.waitForURL('**/player/surveys');
  // This tab was opened for the first player and has not been loaded since. The weight entered in
  // it must go to the one who is signed in now.
  await first.getByRole('button', { name: 'RECORD NEW WEIGHT' }).click();
  await first.getByLabel('Player Weight').fill('150');
  await first.getByRole('button', { name: 'Ok' }).click();
  // Matching against a list of one also fails if the weight was stored twice.
  await expect.poll(() => playerWeights.find({ dailyWeight: 150 })).toMatchObject([{ playerId: next }]);
});

test('a removed player reads so in the middle of a survey, loses no answer, and signs in again once back on the team', async () => {
  const { coachId, teamIds } = await coachOf('Geese');
  const player = { lastName: 'Gray', cellPhone: '5550100144', coach: coachId, teams: teamIds, created: new Date() };
  const playerId = await players.insert(player);
  const { wellnessSurveyId } = await createInitialSurveys({ coachId, teamId: teamIds[0] ?? '' });
  const instanceId = await Instances.createSurveyInstanceForUser(wellnessSurveyId, playerId);
  // Opened first because local storage belongs to an origin: the id has to be in place before a
  // page of the app starts.
  const page = await program.open({ path: '/health', size: phone });
  await page.evaluate((id) => localStorage.setItem('playerId', id), playerId);
  await page.goto(`/player/take-survey/${wellnessSurveyId}/${instanceId}`);
  const answers = page.getByRole('radio');
  // `force` skips Playwright's check that the element can be seen and tapped.
  await answers.first().check({ force: true });
  // The first answer must have arrived before the network goes, so that exactly one is left to be
  // delivered later.
  await expect.poll(() => responses.count({ surveyInstanceId: instanceId })).toBe(1);
  await goOffline(page);
  await answers.last().check({ force: true });

  const coach = await program.open({ path: `/main/coach/players/${playerId}/edit`, userId: coachId });
  await coach.getByRole('button', { name: 'Delete Player' }).click();
  await coach.getByRole('button', { name: 'Delete', exact: true }).click();
  // The player is gone from the server while the phone is still offline and holds an answer. That
  // order is the point of the test.
  await expect.poll(() => players.get(playerId)).toBeUndefined();
  await page.context().setOffline(false);
  await page.getByText('Your coach has removed you from the team.').waitFor();
  // The answer given offline arrives after the player's removal, and is stored as a second record.
  await expect.poll(() => responses.count({ surveyInstanceId: instanceId })).toBe(2);

  // A new record with the same number but another id. The phone still knows the old id, so signing
  // in has to replace it.
  const again = await players.insert({ ...player, created: new Date() });
  await page.getByRole('button', { name: 'Sign In Again' }).click();
  await askForCode(page, '5550100144');
  await enterCode(page, await codeFor('5550100144'));
  await page.getByText('surveys will appear here').waitFor();
  expect(await page.evaluate(() => localStorage.getItem('playerId'))).toBe(again);
});

test("a player's phone doesn't wait for the code of the coach's home screen", async () => {
  const loaded: string[] = [];
  const page = await program.open({
    path: '/player/surveys',
    size: phone,
    // Both are set up before the first page loads, so the list holds its requests from the very
    // first.
    onOpen: async (opened) => {
      await opened.addInitScript(() => localStorage.setItem('playerId', 'leo'));
      opened.on('request', (request) => loaded.push(request.url()));
    },
  });
  await page.getByText('surveys will appear here').waitFor();
  // This also proves that code files are recorded under such names. With an empty list, the next
  // check would pass without saying anything.
  expect(loaded.filter((url) => url.includes('/pieces-'))).toHaveLength(1);
  expect(loaded.filter((url) => url.includes('/home-'))).toEqual([]);
});

test('a player whose number several coaches have chooses the own team, also after the page was loaded anew', async () => {
  const [stranger, own] = [await coachOf('Tigers'), await coachOf('Owls')];
  // Both coaches list a player with the same number, so the code alone can't tell which of the
  // records is meant.
  const listed = ({ coachId, teamIds }: typeof own) =>
    players.insert({ cellPhone: '5550100155', coach: coachId, teams: teamIds, created: new Date() });
  await listed(stranger);
  const playerId = await listed(own);
  const page = await program.open({ path: '/setup', size: phone });
  await askForCode(page, '5550100155');
  await enterCode(page, await codeFor('5550100155'));
  await page.getByText('Which team is yours?').waitFor();
  // The code has been entered but no team chosen. The reload must not lose the choice, nor ask for
  // another code.
  await page.reload();
  await page.getByRole('button', { name: 'Tigers' }).waitFor();
  await page.getByRole('button', { name: 'Owls' }).dblclick();
  await page.waitForURL('**/player/surveys');
  expect(await page.evaluate(() => localStorage.getItem('playerId'))).toBe(playerId);
});

test('brothers on one team who share a phone number each sign in as themselves, and see whose survey a link opens', async () => {
  const { coachId, teamIds } = await coachOf('Cranes');
  const player = { lastName: 'Reed', cellPhone: '5550100177', coach: coachId, teams: teamIds, created: new Date() };
  // The ids come in the order of the records, so the second is the one who signs in below.
  const [, ben = ''] = await players.insertMany([
    { ...player, firstName: 'Sam' },
    { ...player, firstName: 'Ben' },
  ]);
  const { wellnessSurveyId } = await createInitialSurveys({ coachId, teamId: teamIds[0] ?? '' });
  const instanceId = await Instances.createSurveyInstanceForUser(wellnessSurveyId, ben);
  const page = await program.open({ path: '/setup', size: phone });
  await askForCode(page, '5550100177');
  await enterCode(page, await codeFor('5550100177'));
  // Both records belong to one team, so the page asks for the person, and not for the team as in
  // the test above.
  await page.getByText('Who are you?').waitFor();
  await pressKey(page.getByRole('button', { name: 'Ben Reed' }));
  await page.waitForURL('**/player/surveys');
  expect(await page.evaluate(() => localStorage.getItem('playerId'))).toBe(ben);
  await page.goto(`/player/take-survey/${wellnessSurveyId}/${instanceId}`);
  await page.getByText('Ben Reed').waitFor();
});

test('a player joins by the passcode of the team, but not with a wrong code', async () => {
  const { teamIds } = await coachOf('Kites');
  await teams.updateMany({ _id: { $in: teamIds } }, { $set: { passcode: 'kites-2026' } });
  const page = await program.open({ path: '/setup', size: phone });
  // No player has this number, so the page asks for a passcode as well.
  await askForCode(page, '5550100122');
  await page.getByLabel('Team Passcode').fill('lions');
  await page.getByRole('button', { name: 'Find My Account' }).click();
  await page.getByText('No team has the passcode “lions”.').waitFor();
  // Spaces around it and a capital letter don't matter: this has to find the team whose passcode
  // is "kites-2026".
  await page.getByLabel('Team Passcode').fill(' Kites-2026 ');
  await page.getByRole('button', { name: 'Find My Account' }).click();

  const join = async () => {
    await page.getByLabel('First Name').fill('Kit');
    await page.getByLabel('Last Name').fill('Young');
    await page.getByRole('button', { name: 'Complete Setup' }).click();
  };
  // The wrong code is not refused here. The page goes on to ask for the name, and the refusal
  // comes when the setup is completed.
  await enterCode(page, '000000');
  await join();
  await page.getByText("That didn't work. Please check the code.").waitFor();
  // Checked before the second try, so that a player stored in spite of the wrong code can't be
  // taken for the right one.
  expect(await players.find({ teams: { $in: teamIds } })).toEqual([]);

  await page.getByRole('button', { name: 'Try Again.' }).click();
  await enterCode(page, await codeFor('5550100122'));
  await join();
  await page.waitForURL('**/player/surveys');
  expect(await players.find({ teams: { $in: teamIds } })).toMatchObject([
    { firstName: 'Kit', cellPhone: '5550100122' },
  ]);
});

test('a player joins once, though the network breaks before each of the answers', async () => {
  const { teamIds } = await coachOf('Owls');
  await teams.updateMany({ _id: { $in: teamIds } }, { $set: { passcode: 'owls-2026' } });
  // `lost` holds the methods whose first answer was dropped, and `heard` those whose answer has
  // come through on a later try.
  const [lost, heard] = [new Set<string>(), new Set<string>()];
  const page = await program.open({
    path: '/setup',
    size: phone,
    onOpen: (opened) =>
      interceptAnswers(opened, ['createToken', 'validateToken', 'addPlayer'], ({ method, send, lose }) => {
        // By the time an answer can be lost, the server has done its work. The page asks again, so
        // the server sees the same request twice, and a repeated `addPlayer` must not make a
        // second player.
        if (lost.has(method)) {
          heard.add(method);
          return send();
        }
        lost.add(method);
        lose();
      }),
  });
  await askForCode(page, '5550100133');
  await page.getByLabel('Team Passcode').fill('owls-2026');
  await page.getByRole('button', { name: 'Find My Account' }).click();
  await enterCode(page, await codeFor('5550100133'));
  await page.getByLabel('Last Name').fill('Owl');
  // What a page sends before it notices a break never reaches the server, and the player would have to tap again.
  await expect.poll(() => heard.has('validateToken')).toBe(true);
  await page.getByRole('button', { name: 'Complete Setup' }).click();
  await page.waitForURL('**/player/surveys');
  // All three methods must have lost an answer. Otherwise the test could pass without the break
  // that it is about.
  expect(lost.size).toBe(3);
  expect(await players.find({ teams: { $in: teamIds } })).toMatchObject([{ lastName: 'Owl', cellPhone: '5550100133' }]);
});

test('the page tells of a broken link, and goes on by itself', async () => {
  const { coachId } = await coachOf('Lions');
  let open = true;
  // One closing function for each link that was opened, so that the test can cut them all at a
  // moment of its choice.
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
  // Set before the links are cut. A page that tries again at once would otherwise get through, and
  // the notice might not be seen.
  open = false;
  for (const close of breakLink) close();
  await page.getByText('No connection. Trying again…').waitFor();
  // The name changes while the page has no link. To show it, the page must fetch what it missed
  // and not just wait for new changes.
  await teams.updateMany({ coachId }, { $set: { teamName: 'Tigers' } });
  open = true;
  await teamOf(page, 'Tigers').waitFor();
  await page.getByText('No connection. Trying again…').waitFor({ state: 'detached' });
});

test('without a network the page says so at once, and a screen that was opened meanwhile comes by itself', async () => {
  const { coachId } = await coachOf('Lions');
  let isGone = false;
  const page = await program.open({
    path: ROUTES.COACH_SETTINGS,
    userId: coachId,
    size: phone,
    onOpen: (opened) =>
      // A link without a network doesn't break: nothing comes over it any more.
      opened.routeWebSocket(/websocket/, (link) => {
        if (isGone) return link.close();
        const there = link.connectToServer();
        // Drops messages in both directions but leaves the link open, so that the page gets no
        // sign of a break from the link itself.
        link.onMessage((message) => isGone || there.send(message));
        there.onMessage((message) => isGone || link.send(message));
      }),
  });
  const surveys = page.getByText('Surveys', { exact: true });
  await surveys.waitFor();
  // Measured before the notice comes, and compared while it shows: the notice must not push the
  // screen's content to another place.
  const place = await surveys.boundingBox();
  isGone = true;
  await page.context().setOffline(true);
  const notice = page.getByText('No connection. Trying again…');
  // By itself, a silent link is given up after half a minute.
  const soon = { timeout: 20_000 };
  await notice.waitFor(soon);
  expect(await surveys.boundingBox()).toEqual(place);
  await visit(page, ROUTES.ADD_TEAM);
  await titleOf(page).getByText('Add Team').waitFor();

  isGone = false;
  await page.context().setOffline(false);
  await page.getByLabel('Team Name').waitFor(soon);
  await notice.waitFor({ state: 'detached' });
});

test('who isn’t signed in gets the login in place of a coach’s page, but a printed report opens by its signature', async () => {
  const page = await program.open({ path: '/main' });
  for (const path of ['/main/players', '/home', '/coach/settings', ROUTES.NEW_COACH_SETUP]) {
    await page.goto(path);
    // The login carries the wanted path along: for `/main/players` the address ends in
    // `gt=%2Fmain%2Fplayers`.
    await page.waitForURL(`**/coach/login?gt=${encodeURIComponent(path)}`);
    await page.getByLabel('Email Address').waitFor();
    expect(await page.title()).toBe('Login · Brovik');
  }
  for (const key of ['GENERATED_TEAM_WEEKLY_REPORTS', 'GENERATED_TEAM_BIOMETRIC_REPORTS'] as const) {
    // No ids are given, so every parameter of the pattern becomes "x".
    await page.goto(`${filledWith({})(ROUTES[key])}?pdfSig=x`);
    await page.locator('#pdf-content-area').waitFor({ state: 'attached' });
    expect(page.url()).toContain('pdfSig');
  }
});

test('the lock of the kiosk survives a reload, and opens with the password', async () => {
  const { coachId, teamIds } = await coachOf('Lions');
  await users.updateOne({ _id: coachId }, { $set: { isKioskModeProtected: true } });
  const late: (() => void)[] = [];
  let isSlow = false;
  const page = await program.open({
    path: '/main/team-summary',
    userId: coachId,
    // While `isSlow` is set, answers to a login are kept in `late` and not passed on. Calling the
    // kept function delivers one afterwards.
    onOpen: (opened) => interceptAnswers(opened, ['login'], ({ send }) => (isSlow ? late.push(send) : send())),
  });
  // The kiosk's address is made from this id, so it has to be in storage before the lock is
  // switched on.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('currentTeamId'))).toBe(teamIds[0]);
  await page.evaluate(() => localStorage.setItem('isKioskMode', 'true'));
  await page.goto('/');
  await page.waitForURL(`**/kiosk-mode/${teamIds[0]}`);
  await page.reload();
  await page.getByRole('button', { name: 'Back' }).waitFor();
  // These paths are visited from within the locked app, and each has to end at the kiosk again.
  for (const path of ['/main/players', '/coach/players/add', '/home', ROUTES.NEW_COACH_SETUP]) {
    await visit(page, path);
    await page.waitForURL(`**/kiosk-mode/${teamIds[0]}`);
  }
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByLabel('Password').fill('wrong');
  await page.getByRole('button', { name: 'Unlock' }).click();
  await page.getByText('Invalid password').waitFor();
  await page.getByLabel('Password').fill('typed');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Back' }).click();
  // What was typed before "Cancel" must be gone, or the next person at the tablet would find it in
  // the field.
  expect(await page.getByLabel('Password').inputValue()).toBe('');

  // The coach thinks better of it, and hands the tablet to a player before the server has answered.
  isSlow = true;
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Unlock' }).click();
  // The right password is on its way and its answer is held back. Only now does "Cancel" come too
  // early for the server but in time for the coach.
  await expect.poll(() => late.length).toBe(1);
  await page.getByRole('button', { name: 'Cancel' }).click();
  // Answers pass again from here on, so the last attempt below isn't held back. Then the old one
  // is delivered.
  isSlow = false;
  late[0]?.();
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByLabel('Password').fill(password);
  // The late answer was a success, but it belongs to an attempt that was cancelled. The lock must
  // still be on, and open only with the next tap on "Unlock".
  expect(await page.evaluate(() => localStorage.getItem('isKioskMode'))).toBe('true');
  await page.getByRole('button', { name: 'Unlock' }).click();
  await page.waitForURL('**/main/coach/settings');
  expect(await page.evaluate(() => localStorage.getItem('isKioskMode'))).toBeNull();

  await page.evaluate(() => {
    localStorage.setItem('isKioskMode', 'true');
    // Taken out of both storages, so that a locked kiosk has no team to show. The app then has to
    // lead to the team summary, not to an address without a team.
    for (const storage of [localStorage, sessionStorage]) storage.removeItem('currentTeamId');
  });
  await page.goto('/');
  await page.waitForURL('**/main/team-summary');
});

test('a notification opens its survey in the phone app, and the server learns how to reach the player', async () => {
  const { coachId, teamIds } = await coachOf('Lions');
  const playerId = await players.insert({ coach: coachId, teams: teamIds, created: new Date() });
  const page = await program.open({
    path: '/',
    size: phone,
    onOpen: (opened) =>
      opened.addInitScript((kept) => {
        localStorage.setItem('playerId', kept);
        const payload = { action: 'loadSurvey', surveyId: 's', surveyInstanceId: 'i' } as const;
        const ignored = () => {};
        // Stands in for the shell of the phone app, and is in place before the app's own scripts
        // run.
        globalThis.nativeShell = {
          isPhoneApp: true,
          registerPush: (handlers) => {
            // The timeout hands the token over after `registerPush` has returned, not in the
            // middle of the call.
            setTimeout(() => handlers.token('token-1', 'APN'));
            // An event of the window lets the test choose the moment at which the notification is
            // tapped.
            addEventListener('tapped', () => handlers.startedFrom({ payload, foreground: false }));
          },
          setBadge: ignored,
          onReady: ignored,
          onResume: ignored,
          onDeepLink: (open) =>
            addEventListener('link', ({ detail }: CustomEventInit<string>) => detail && open(detail)),
          setBackgroundNotice: ignored,
        };
      }, playerId),
  });
  await page.waitForURL('**/player/surveys');
  await expect.poll(() => phoneOf(playerId)).toMatchObject({ token: 'token-1', service: 'APN' });
  await page.evaluate(() => dispatchEvent(new Event('tapped')));
  // The "s" and "i" are the two ids of the payload above.
  await page.waitForURL('**/player/take-survey/s/i');
  await titleOf(page).getByText('BROVIK').waitFor();

  // With three slashes the address has no host, and `/player/list-weights` is its path, which the
  // app has to open as a screen.
  await page.evaluate(() => dispatchEvent(new CustomEvent('link', { detail: 'wearbrovik:///player/list-weights' })));
  await page.waitForURL('**/player/list-weights');
});
