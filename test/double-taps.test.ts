/*
 * Presses twice at one spot of a page and checks that the second press does nothing to what has
 * appeared there meanwhile. `tapTwice` holds the page's clock, presses, waits for the next thing,
 * shifts the whole page until that thing lies under the same spot, and presses again. So the time
 * between presses is exact, however slow the machine is. The clubs are stored once for the whole
 * file and records stay from test to test, which is why tests add players, groups or sessions of
 * their own. The last tests check the opposite, that quick but deliberate taps, drags and swipes
 * still count.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { announcements } from '../src/model/messages/records.server';
import { groups, players } from '../src/model/people/records.server';
import { teamSessions } from '../src/model/sessions/records.server';
import { createInitialSurveys } from '../src/model/surveys/initial-surveys.server';
import { Instances } from '../src/model/surveys/instances.server';
import { surveyInstances } from '../src/model/surveys/records.server';
import { settings } from '../src/platform/settings.server';
import { desktop, interceptAnswers, phone, useBrowsers } from './browser';
import { storeClubs } from './clubs';
import { takeOutbox } from './outbox';
import { withClock } from './page-clock';

/** The second half of a double tap is never meant for what has come to the place of the first. */

const program = useBrowsers();
let rpeSurveyId = '';

beforeAll(async () => {
  await storeClubs();
  ({ rpeSurveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' }));
});

/** Milliseconds from one press of a double tap to the other, and in which a finger rests on the screen. */
const [pressToPress, rest] = [250, 140];

/**
 * Pixels from the corner of the visible page, as both the mouse and `boundingBox` count them.
 */
interface Spot {
  x: number;
  y: number;
}

/**
 * A box 100 wide that starts at 20 has its centre at 70. There is no box for something that isn't
 * visible, and a press at a made-up place would prove nothing.
 */
async function centreOf(thing: Locator): Promise<Spot> {
  const box = await thing.boundingBox();
  if (!box) throw new Error('It is not on the page');
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

/**
 * The clock is moved on by hand between down and up, since a held clock would make the press last
 * no time at all for the page.
 */
async function press(page: Page, { x, y }: Spot): Promise<void> {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.clock.runFor(rest);
  await page.mouse.up();
}

/** From now on the page's time passes only where a test lets it. */
const holdClock = async (page: Page) => page.clock.pauseAt((await page.evaluate(() => Date.now())) + 60_000);

/** Taps, and once more at the same place. What comes there may be the same button, once something else has come. */
async function tapTwice(page: Page, first: Locator, next: Locator, comes = next, taps = 2): Promise<void> {
  // A trial click waits until the thing could be clicked, but doesn't click. This has to happen
  // while the page's time still runs, or an animation might never end.
  await first.click({ trial: true });
  await holdClock(page);
  const spot = await centreOf(first);
  await press(page, spot);
  // The second press must not come before the new content, or it would only hit the old one again.
  await comes.waitFor();
  // The first press is already done, so `taps` = 3 goes round twice.
  for (let tap = 2; tap <= taps; tap++) {
    // The press itself has used up 140 of the 250 milliseconds, so 110 are left until the next one
    // starts.
    await page.clock.runFor(pressToPress - rest);
    await bringTo(page, spot, next);
    await press(page, spot);
  }
  // The shift is only for the presses; later clicks should find the page as it is laid out.
  await bringBack(page);
  // Whoever goes on looks first.
  await page.clock.runFor(1000);
  await page.clock.resume();
}

/**
 * The whole document is moved, without scrolling and without changing the order of anything in it.
 * An empty text takes the shift away.
 */
const movePage = (page: Page, by: string) =>
  page.evaluate((translate) => {
    document.documentElement.style.translate = translate;
  }, by);

const bringBack = (page: Page) => movePage(page, '');

/** On another device what comes next would be at that very place. */
async function bringTo(page: Page, spot: Spot, next: Locator): Promise<void> {
  // The old shift has to go before anything is measured, as it would be part of the measured
  // place. If the spot is at (195, 700) and the next thing at (195, 300), the page moves by `0px
  // 400px`.
  await bringBack(page);
  await next.scrollIntoViewIfNeeded();
  const { x, y } = await centreOf(next);
  await movePage(page, `${spot.x - x}px ${spot.y - y}px`);
}

const openAs = (playerId: string, path: string) =>
  program.open({
    path,
    size: phone,
    // The clock is installed and the player's id is stored before the page's own scripts run, so
    // they find both at their start.
    onOpen: async (page) => {
      await withClock(page);
      await page.addInitScript((id) => localStorage.setItem('playerId', id), playerId);
    },
  });

const openFor = (userId: string, path: string) => program.open({ path, userId, size: phone, onOpen: withClock });

/**
 * Without `exact` a name would also match as a part of a longer one, and in any case of letters.
 */
const button = (page: Page | Locator, name: string) => page.getByRole('button', { name, exact: true });

test('a player opens a survey and submits it, and neither answers nor leaves it with the same tap', async () => {
  const _id = await Instances.createSurveyInstanceForUser(rpeSurveyId, 'leo');
  const page = await openAs('leo', '/player/surveys');
  const answers = page.getByRole('radiogroup').first().locator('label');
  // The second press falls on the third answer of the first question, and none may be chosen by
  // it.
  await tapTwice(page, button(page, 'TAKE SURVEY'), answers.nth(2));
  expect(await page.getByRole('radio', { checked: true }).count()).toBe(0);
  for (const question of await page.getByRole('radiogroup').all()) await question.locator('label').nth(3).click();
  await tapTwice(page, button(page, 'SUBMIT SURVEY'), button(page, 'DONE'));
  // Had the second press counted, DONE would have led away from this screen.
  expect(await button(page, 'DONE').isVisible()).toBe(true);
  // The page may show DONE before the answers are stored, so the database is asked until they are.
  await expect.poll(() => surveyInstances.get(_id)).toMatchObject({ complete: true });
});

test('the second half of a double tap on DONE opens no other survey', async () => {
  // Kit gets two surveys: one to fill in, and one that is still in the list when DONE leads back
  // there.
  const [first] = await Promise.all([1, 2].map(() => Instances.createSurveyInstanceForUser(rpeSurveyId, 'kit')));
  const page = await openAs('kit', `/player/take-survey/${rpeSurveyId}/${first}`);
  await page.getByRole('radiogroup').first().waitFor();
  for (const question of await page.getByRole('radiogroup').all()) await question.locator('label').nth(3).click();
  await button(page, 'SUBMIT SURVEY').click();
  const other = button(page, 'TAKE SURVEY').last();
  await tapTwice(page, button(page, 'DONE'), other);
  // The button can still be clicked, so the list is what is shown and the other survey hasn't been
  // opened.
  await other.click({ trial: true });
  expect(page.url()).toContain('/player/surveys');
});

test('a player who steps back from a survey of the kiosk comes to its list, and not out of the kiosk', async () => {
  await Instances.createSurveyInstanceForUser(rpeSurveyId, 'lea');
  const page = await openFor('ann', '/main/coach/settings/kiosk-mode/lions');
  await page.getByRole('button', { name: 'Open All Players' }).click();
  // Abbot is the last name of Lea, for whom the survey was just made.
  const survey = page.locator('.kiosk__player', { hasText: 'Abbot' }).getByRole('button');
  await tapTwice(page, survey, page.getByRole('radiogroup').first().locator('label').nth(2));
  expect(await page.getByRole('radio', { checked: true }).count()).toBe(0);
  // Survey and list both have a button called Back, so its presence doesn't tell that the screen
  // has changed. The search field does, as it belongs to the list.
  await tapTwice(page, button(page, 'Back'), button(page, 'Back'), page.getByPlaceholder('Search Players'));
  await page.getByRole('button', { name: 'Open All Players' }).click();
  expect(page.url()).toContain('/kiosk-mode/lions');
});

test('"Confirm My Account" chooses nobody on "Who are you?", however late that comes', async () => {
  // Two players with one number make the setup ask which of them it is.
  await players.updateMany({ _id: { $in: ['leo', 'lea'] } }, { $set: { cellPhone: '5550100177' } });
  // Holds what lets the server's answer through, so that the test decides when the page gets it.
  let answer: (() => void) | undefined;
  const page = await program.open({
    path: '/setup',
    size: phone,
    onOpen: async (opened) => {
      await withClock(opened);
      await interceptAnswers(opened, ['validateToken'], ({ send }) => {
        answer = send;
      });
    },
  });
  await page.getByLabel('Your Phone Number').fill('5550100177');
  await button(page, 'Find My Account').click();
  let code: string | undefined;
  await expect
    .poll(async () => {
      const texts = await takeOutbox(settings().dataDir);
      // A text with `code: 123456` gives `123456`. Other texts give undefined, and the poll goes
      // on until one fits.
      code = texts.map(({ body }) => /code: (\d{6})/.exec(body)?.[1]).find(Boolean);
      return code;
    })
    .toBeDefined();
  await page.getByLabel('Security Code').fill(code ?? '');
  const spot = await centreOf(button(page, 'Confirm My Account'));
  await page.mouse.click(spot.x, spot.y);
  await expect.poll(() => answer).toBeDefined();
  // The clock has to stand before the answer is let through, or the time between the arrival of
  // the names and the press would depend on the machine.
  await holdClock(page);
  answer?.();
  // Emptied so that it shows whether another `validateToken` is sent: a second answer would fill
  // it again.
  answer = undefined;
  const choice = page.getByRole('button', { name: 'Young' });
  await choice.waitFor();
  // The press comes 100 milliseconds after the choice has appeared, no matter how long ago the
  // first one was.
  await page.clock.runFor(100);
  await bringTo(page, spot, choice);
  await press(page, spot);
  await page.clock.resume();
  await choice.click({ trial: true });
  expect(answer).toBeUndefined();
  // Nothing on the page is waiting for an answer, so the press started no request of another kind
  // either.
  expect(await page.locator('[aria-busy=true]').count()).toBe(0);
});

test('GOT IT! confirms one announcement, also when somebody taps three times', async () => {
  const sendDate = new Date();
  // `as const` keeps the words as literal types, which a plain object would widen to `string`.
  const sent = { schedule: 'send_now', status: 'sent', sendDate, created: sendDate, updated: sendDate } as const;
  const toLeo = { coach: 'ann', teamId: 'lions', audience: 'some_players' } as const;
  await announcements.insertMany(
    ['Bus at 8', 'Boots'].map((message) => ({
      ...sent,
      ...toLeo,
      playerArray: ['leo'],
      playersConfirmed: [],
      message,
    })),
  );
  const confirmed = () => announcements.count({ playersConfirmed: 'leo' });
  const page = await openAs('leo', '/player/announcements');
  await expect.poll(() => button(page, 'GOT IT!').count()).toBe(2);
  const first = button(page, 'GOT IT!').first();
  // `first` is looked up anew at each use. Once one announcement is confirmed and gone, it means
  // the other, which is just what moves under the finger.
  await tapTwice(page, first, first, first, 3);
  await expect.poll(confirmed).toBe(1);
  // A click fails if its locator matches more than one button, so this also shows that a single
  // one is left.
  await button(page, 'GOT IT!').click();
  await expect.poll(confirmed).toBe(2);
});

test('a dialog or a menu takes no tap from before it opened, and what lies under it none from before it closed', async () => {
  const page = await openFor('ann', '/main/coach/players/leo/edit');
  const surveys = page.getByLabel('Send Surveys');
  await surveys.waitFor();
  await page.getByLabel('Groups').click();
  // Ok closes the choice of groups, and the second press falls on the switch that it had covered.
  await tapTwice(page, button(page, 'Ok'), surveys);
  expect(await surveys.isChecked()).toBe(true);

  // A start without an end makes this a session that is still running.
  const running = { teamId: 'lions', type: 'practice', date: new Date(), startedAt: new Date(), tags: [] };
  const _id = await teamSessions.insert(running);
  await page.goto('/main/team-summary');
  // The button that opens the dialog has the same name, so this one is looked up inside the
  // dialog.
  const stop = page.getByRole('alertdialog').getByRole('button', { name: 'Stop' });
  await tapTwice(page, button(page, 'Stop'), stop);
  expect(await stop.isVisible()).toBe(true);
  expect((await teamSessions.get(_id))?.completedAt).toBeUndefined();
  // A later tap of its own does end the session, so the dialog hasn't been made deaf for good.
  await stop.click();
  await expect.poll(async () => (await teamSessions.get(_id))?.completedAt).toBeInstanceOf(Date);
});

test('a double tap on "Resume" adds the drill once', async () => {
  const [from, to] = [new Date(Date.now() - 60_000), new Date(Date.now() - 30_000)];
  // A drill of thirty seconds that is already over, which leaves the session without a running
  // one.
  const rondo = { _id: 'rondo', name: 'Rondo', duration: 1, startedAt: from, completedAt: to };
  const session = { teamId: 'lions', type: 'practice', date: from, startedAt: from, tags: [rondo] };
  const _id = await teamSessions.insert(session);
  const drills = async () => (await teamSessions.get(_id))?.tags?.length;
  const page = await openFor('ann', `/main/coach/teamsession/active/${_id}`);
  // Resume may stay at its place after the first press, so the button for the new drill tells that
  // the press has worked.
  await tapTwice(page, button(page, 'Resume'), button(page, 'Resume'), button(page, 'Start Rondo'));
  await button(page, 'Start Rondo').click();
  await expect.poll(async () => (await teamSessions.get(_id))?.tags?.[1]?.startedAt).toBeInstanceOf(Date);
  // One is the finished drill, the other the resumed one. A second press that counted would have
  // made it three.
  expect(await drills()).toBe(2);
});

test('a double tap on a player of a group leaves the one who moves up as he was', async () => {
  await players.insertMany(
    ['Ash', 'Birk'].map((lastName) => ({ lastName, coach: 'ann', teams: ['lions'], created: new Date() })),
  );
  await groups.insert({ _id: 'new', groupName: 'New', players: [], coachId: 'ann', teams: ['lions'] });
  const page = await openFor('ann', '/main/coach/settings/groups/new/edit');
  // Once Ash is ticked he leaves his place in the list, and Birk is brought to where the finger
  // is.
  await tapTwice(page, page.getByLabel('Ash'), page.getByLabel('Birk'));
  await page.getByText('Players In Group').waitFor();
  // The tick that remains is that of Ash.
  expect(await page.getByRole('checkbox', { checked: true }).count()).toBe(1);
});

/** With a session that is just over. */
async function openCalendar(size: typeof phone) {
  const [startedAt, completedAt] = [new Date(Date.now() - 60_000), new Date()];
  const session = { teamId: 'kites', type: 'practice', date: startedAt, startedAt, completedAt, tags: [] };
  // Several tests call this function, and the first event drawn must be the session stored here.
  await teamSessions.remove({ teamId: 'kites' });
  const _id = await teamSessions.insert(session);
  const page = await program.open({
    path: '/main/coach/teamsession/calendar',
    userId: 'ann',
    size,
    onOpen: async (opened) => {
      await withClock(opened);
      // Ann has two teams, so the page is told before it starts to show the Kites, whose sessions
      // are only those made here.
      await opened.addInitScript(() => localStorage.setItem('currentTeamId', 'kites'));
    },
  });
  const details = page.getByRole('complementary', { name: 'Selected session' });
  return { _id, page, drawn: page.locator('.schedule__event').first(), details };
}

test.each([
  ['a phone', phone],
  ['a desktop', desktop],
])('a double tap on a session of the calendar opens its form on %s', async (_, size) => {
  const { _id, page, drawn, details } = await openCalendar(size);
  // Here the second press is meant to count: it falls on the same session after its details have
  // come, and opens the form.
  await tapTwice(page, drawn, drawn, details);
  await page.waitForURL(`**/${_id}`);
});

test('a session of the calendar can be dragged as soon as it was tapped', async () => {
  const { page, drawn, details } = await openCalendar(desktop);
  await drawn.click({ trial: true });
  await holdClock(page);
  const spot = await centreOf(drawn);
  await press(page, spot);
  await details.waitFor();
  // The details may have changed the layout, so the session is brought back under the pointer
  // before the drag starts.
  await bringTo(page, spot, drawn);
  await page.mouse.down();
  // The way is made in five moves, as a drag is made of several, and ends 100 pixels further up.
  await page.mouse.move(spot.x, spot.y - 100, { steps: 5 });
  await page.mouse.up();
  await bringBack(page);
  await page.clock.resume();
  await page.getByText('Move Session Here').waitFor();
});

test('whoever is in a hurry loses no tap', async () => {
  const page = await openFor('ann', '/main/coach/settings');
  const entry = page.getByText('Groups', { exact: true });
  await entry.click({ trial: true });
  await holdClock(page);
  // Between this press and the next one no time passes for the page except the 140 milliseconds of
  // the press, yet both must count because they are at different places.
  await press(page, await centreOf(entry));
  await page.getByText('Cubs').waitFor();
  await press(page, await centreOf(button(page, 'Back')));
  await entry.waitFor();
  await page.clock.resume();

  await players.insertMany(
    ['Zach', 'Zorn'].map((lastName) => ({ lastName, coach: 'ann', teams: ['lions'], created: new Date() })),
  );
  await page.goto('/main/coach/settings/groups/cubs/edit');
  const ticked = page.getByRole('checkbox', { checked: true });
  // The Cubs name Lea and Rex, but Rex plays for Bob, so only one of them is ticked in Ann's list.
  await expect.poll(() => ticked.count()).toBe(1);
  const chosen = page.getByLabel('Zorn');
  await chosen.click({ trial: true });
  await holdClock(page);
  const spot = await centreOf(chosen);
  await press(page, spot);
  await expect.poll(() => ticked.count()).toBe(2);
  // The next one has come to the place.
  await page.clock.runFor(350 - rest);
  await press(page, spot);
  await expect.poll(() => ticked.count()).toBe(3);
});

test('whoever taps to a screen and swipes at once scrolls it', async () => {
  // The low window makes the settings longer than the screen, as there would otherwise be nothing
  // to scroll.
  const page = await program.open({
    path: '/main/team-summary',
    userId: 'ann',
    size: { width: 390, height: 400 },
    onOpen: withClock,
  });
  const tab = page.getByRole('navigation').getByRole('button', { name: 'Settings', exact: true });
  await page.getByText('Lions').first().waitFor();
  await holdClock(page);
  await tab.click();
  // The tab is drawn first.
  await page.clock.runFor(100);
  await page.getByText('Team Session Tags').waitFor();
  await page.mouse.move(200, 200);
  // The clock still stands here, so the swipe comes at most 100 milliseconds of page time after
  // the tap.
  await page.mouse.wheel(0, 100);
  await expect.poll(() => page.evaluate(() => document.querySelector('main')?.scrollTop)).toBeGreaterThan(0);
});
