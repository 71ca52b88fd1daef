/*
 * Drives the weight screens in real browser pages and checks both what a page shows and what the
 * database holds. Players and groups are stored once, while the weights are emptied before each
 * test, because the tests count them exactly. Several tests cut the network, act, look at page and
 * database, and connect again, and that order is what proves that an entry waited on the device.
 * Results that arrive by themselves are polled for, not read once.
 */
import type { Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { goOffline, phone, useBrowsers, visit } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { pass, withClock } from '../../../test/page-clock';
import { asPhoneApp } from '../../../test/phone-app';
import { groups, players } from '../../model/people/records.server';
import { playerWeights } from '../../model/weights/records.server';
import { daysAgo } from '../../platform/time/spans';

const program = useBrowsers();
beforeAll(async () => {
  await storeClubs();
  await players.updateOne({ _id: 'leo' }, { $set: { firstName: 'Leo' } });
  await players.updateOne({ _id: 'lea' }, { $set: { firstName: 'Lea' } });
  // The group names three ids, but the first test expects "Cubs (2)": `gone` must not be counted.
  await groups.updateOne({ _id: 'cubs' }, { $set: { players: ['lea', 'leo', 'gone'] } });
});
beforeEach(async () => {
  await playerWeights.remove({});
});

/**
 * The script runs before those of the page, so the id is in place when the program first looks for
 * its player.
 */
const phoneOf = (playerId: string, path: string) =>
  program.open({
    path,
    size: phone,
    onOpen: (page) => page.addInitScript((id) => localStorage.setItem('playerId', id), playerId),
  });
/**
 * The uuid is made of player and days, as in `leo60`, so one player needs different days for
 * different records.
 */
const daily = (playerId: string, dailyWeight: number, days: number) => ({
  uuid: `${playerId}${days}`,
  playerId,
  dailyWeight,
  preWeight: null,
  postWeight: null,
  difference: null,
  date: daysAgo(days),
});
/**
 * Reads the rows as they are at this moment, without waiting for them; callers therefore poll.
 */
const rows = (page: Page) => page.locator('.player-log .row').allInnerTexts();

test('a coach weighs in the team, without a network too, and each player finds the weight in the log', async () => {
  await playerWeights.insert(daily('lea', 140, 0));
  const calls: string[] = [];
  const heard: string[] = [];
  const coach = await program.open({
    path: '/main/players',
    userId: 'ann',
    size: phone,
    onOpen: (page) =>
      page.on('websocket', (socket) => {
        // One frame may carry several calls, and the `g` flag collects them all. A frame without
        // any gives `null`, which becomes an empty list.
        socket.on('framesent', ({ payload }) => calls.push(...(String(payload).match(/(?<="method":")get\w+/g) ?? [])));
        socket.on('framereceived', ({ payload }) => heard.push(...(String(payload).match(/teamNews.*weights/) ?? [])));
      }),
  });
  const quickAdd = async () => {
    await coach.getByRole('button', { name: 'More' }).click();
    await coach.getByRole('menuitem', { name: 'Quick-Add Player Weights' }).click();
  };
  await coach.getByText('Abbot').waitFor();
  // A screen that hears of a weight asks again.
  await expect.poll(() => heard.length).toBeGreaterThan(0);
  // Empties the very array that the listener fills, so that only the calls of the next screen are
  // counted. It has to follow the wait above, or a repeated request of this screen could slip in.
  calls.length = 0;
  await quickAdd();
  await coach.getByRole('button', { name: 'All Players (2)' }).click();
  await coach.getByRole('button', { name: 'Cubs (2)' }).click();
  const fields = (name: string) => coach.getByRole('textbox', { name });
  // Waiting for the stored weight makes sure that the answers are in before the calls are
  // compared. With both lists unfolded Lea has two fields, hence `first` and `last`.
  await expect.poll(() => fields('Lea Abbot').first().inputValue()).toBe('140');
  // However many players there are.
  expect(calls.sort()).toEqual(['getDailyWeightsSinceToday', 'getFilteredPlayers', 'getGroupsListData']);

  await fields('Lea Abbot').first().fill('');
  await fields('Lea Abbot').first().pressSequentially('141.26', { delay: 30 });
  // Typed in one field and read in the other: both must show the same weight, rounded from 141.26
  // to one decimal.
  await expect.poll(() => fields('Lea Abbot').last().inputValue()).toBe('141.3');
  await goOffline(coach);
  // The text ends in a point, as if the coach were still typing. The 185 must be kept on the
  // device all the same.
  await fields('Leo Young').last().pressSequentially('185.', { delay: 400 });
  await expect.poll(() => coach.evaluate(() => localStorage.getItem('outbox'))).toContain('185');
  // Nothing has reached the database, so the 185 that is found after coming back can only be from
  // the device.
  expect(await playerWeights.count({ playerId: 'leo' })).toBe(0);
  await coach.getByRole('button', { name: 'Back' }).click();
  await quickAdd();
  await coach.getByRole('button', { name: 'All Players (2)' }).click();
  expect(await fields('Leo Young').inputValue()).toBe('185');
  // Puts the cursor behind the 185, so that the next two keys make it 185.5.
  await fields('Leo Young').press('End');
  await fields('Leo Young').press('.');
  // Put away right after the last key.
  await fields('Leo Young').last().press('5');
  // A page of the same context shares its `localStorage`. The first page closes right after the
  // last key, so the second can send 185.5 only if that key was stored at once.
  const later = await coach.context().newPage();
  await coach.close();
  await coach.context().setOffline(false);
  await later.goto('/main/players/add-multiple-weights');

  // One record for each player: 141.3 has taken the place of 140, and 185.5 that of the earlier
  // 185. Sorting makes the order of arrival irrelevant.
  await expect
    .poll(async () => (await playerWeights.find()).map(({ playerId, dailyWeight }) => [playerId, dailyWeight]).sort())
    .toEqual([
      ['lea', 141.3],
      ['leo', 185.5],
    ]);
  for (const [playerId, weight] of [
    ['lea', '141.3 lbs'],
    ['leo', '185.5 lbs'],
  ] as const) {
    const page = await phoneOf(playerId, '/player/list-weights');
    await page.getByText(weight, { exact: true }).last().waitFor();
  }
});

test('a page of weights that is open since yesterday shows those of today', async () => {
  await playerWeights.insert(daily('lea', 140, 0));
  const page = await program.open({ path: '/main/players/add-multiple-weights', userId: 'ann' });
  await page.getByRole('button', { name: 'All Players (2)' }).click();
  const field = (name: string) => page.getByRole('textbox', { name });
  await expect.poll(() => field('Lea Abbot').inputValue()).toBe('140');
  await playerWeights.remove({});
  const tomorrow = daysAgo(-1);
  await page.clock.install({ time: tomorrow });
  // Stands in for the coach coming back to the page, after its clock has been moved to the next
  // day.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })));
  // Typed before the new day is seen to have arrived: yesterday's 140 must go, but this entry has
  // to survive the change.
  await field('Leo Young').fill('181');
  await expect.poll(() => field('Lea Abbot').inputValue()).toBe('');
  const date = tomorrow.toLocaleDateString('en-US', { month: 'short', day: '2-digit', year: 'numeric' });
  await page.getByText(date).waitFor();
  expect(await field('Leo Young').inputValue()).toBe('181');
  await expect.poll(() => playerWeights.count({ dailyWeight: 181 })).toBe(1);
});

test('a player records, corrects and deletes weights; practice makes one record', async () => {
  const page = await phoneOf('leo', '/player/list-weights');
  const record = async (weight: string, type: string) => {
    await page.getByRole('button', { name: 'RECORD NEW WEIGHT' }).click();
    await page.getByLabel('Player Weight').fill(weight);
    await page.getByRole('combobox', { name: 'Weight Type' }).click();
    await page.getByRole('option', { name: type }).click();
    await page.getByRole('button', { name: 'Ok' }).click();
  };
  // A weight from after practice needs one from before. The refusal leaves the dialog open, which
  // is why it is cancelled by hand.
  await record('182', 'Post Weight');
  await page.getByText('There is no weight from before practice yet.').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await record('184', 'Pre Weight');
  await expect.poll(() => rows(page)).toEqual([expect.stringContaining('184 lbs')]);
  // Completes the record of the 184 and makes no second one: still one row, with a difference of
  // 184 - 182.5 = 1.5.
  await record('182.5', 'Post Weight');
  await expect.poll(() => rows(page)).toEqual([expect.stringContaining('182.5 lbs')]);
  await expect.poll(() => playerWeights.find()).toMatchObject([{ preWeight: 184, postWeight: 182.5, difference: 1.5 }]);

  await page.locator('.player-log .row').click();
  expect(await page.getByLabel('Player Weight').inputValue()).toBe('182.5');
  await page.getByLabel('Player Weight').fill('183');
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect.poll(() => playerWeights.find()).toMatchObject([{ dailyWeight: 183 }]);

  await page.locator('.player-log .row').click();
  await page.getByRole('button', { name: 'Delete' }).click();
  // Both dialogs have a button named "Delete". Waiting for the question makes sure that the next
  // click confirms and doesn't just ask again.
  await page.getByText('Are you sure you want to delete this player weight?').waitFor();
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByText('No weights recorded.').waitFor();
  await expect.poll(() => playerWeights.count()).toBe(0);
});

test('a player who comes to the log without a network records a weight all the same', async () => {
  const page = await phoneOf('lea', '/player/list-weights');
  // With a network and no weights the log says that it is empty; further down, without a network,
  // it must not claim that.
  await page.getByText('No weights recorded.').waitFor();
  // The link of a text message leads to a survey, beside which nothing else is loaded.
  await visit(page, '/player/take-survey/x/y');
  await page.getByText("This survey doesn't exist any more.").waitFor();
  await goOffline(page);
  await visit(page, '/player/list-weights');
  await page.getByText('Earlier weights load as soon as there is a connection.').waitFor();
  await page.getByRole('button', { name: 'RECORD NEW WEIGHT' }).click();
  await page.getByLabel('Player Weight').fill('150.5');
  await page.getByRole('button', { name: 'Ok' }).click();
  // The unsent weight alone is enough to turn the notice into a list.
  await page.getByText('150.5 lbs', { exact: true }).waitFor();
  await page.context().setOffline(false);
  await expect.poll(() => playerWeights.find({ playerId: 'lea' })).toMatchObject([{ dailyWeight: 150.5 }]);
});

test('a coach hears that a weight could not be changed, because somebody else has deleted it', async () => {
  await playerWeights.insert(daily('leo', 180, 1));
  const page = await program.open({ path: '/main/coach/players/leo/list-weights', userId: 'ann' });
  await page.locator('.player-log .row').click();
  await page.getByLabel('Player Weight').fill('181');
  // Has to come before "Ok": with a network the change could be saved before the record is deleted
  // below.
  await goOffline(page);
  await page.getByRole('button', { name: 'Ok' }).click();
  // The log shows the change at once, though it hasn't been sent. Only the reconnection brings out
  // that its record is gone.
  await expect.poll(() => rows(page)).toEqual([expect.stringContaining('181 lbs')]);
  await playerWeights.remove({});
  await page.context().setOffline(false);
  await page.getByText('A weight could not be saved.').waitFor();
});

test('a weight that is recorded in a chosen range stays on show, and lies on the day on which it was taken', async () => {
  // Three months reach back to the weights of 1 and 60 days ago but not to that of 100, so two
  // rows are expected.
  await playerWeights.insertMany([daily('leo', 180, 1), daily('leo', 178, 60), daily('leo', 170, 100)]);
  const page = await program.open({ path: '/main/coach/players/leo/list-weights', userId: 'ann' });
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Last 3 Months' }).click();
  await expect.poll(() => rows(page)).toHaveLength(2);
  expect(page.url()).toContain('/main/coach/players/leo/list-weights/');
  await goOffline(page);
  // Together with `after` this encloses the moment of recording. Both are read before the network
  // returns, so a date set on arrival at the server would fall outside.
  const before = Date.now();
  await page.getByRole('button', { name: 'RECORD NEW WEIGHT' }).click();
  await page.getByLabel('Player Weight').fill('181');
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect.poll(() => rows(page)).toHaveLength(3);
  const after = Date.now();
  expect(await playerWeights.count({ dailyWeight: 181 })).toBe(0);
  await page.context().setOffline(false);
  await expect.poll(() => playerWeights.count({ dailyWeight: 181 })).toBe(1);
  const taken = Number((await playerWeights.findOne({ dailyWeight: 181 }))?.date);
  expect(taken).toBeGreaterThanOrEqual(before);
  expect(taken).toBeLessThanOrEqual(after);
  await expect.poll(() => rows(page)).toHaveLength(3);
  // Recording may have moved the end of the range, yet it must still be recognised as the same
  // choice.
  await expect.poll(() => page.getByRole('combobox').innerText()).toBe('Last 3 Months');
});

test('a phone that can read a scale takes the weight from it, until the dialog is closed', async () => {
  const page = await program.open({
    path: '/player/list-weights',
    size: phone,
    onOpen: async (opened) => {
      // Puts the page's time in the hands of the test, which `pass` needs further down.
      await withClock(opened);
      await opened.addInitScript(() => localStorage.setItem('playerId', 'lea'));
      await asPhoneApp(opened, { scale: 64 });
    },
  });
  await page.getByRole('button', { name: 'RECORD NEW WEIGHT' }).click();
  await page.getByRole('button', { name: 'Import from Scale' }).click();
  await expect.poll(() => page.getByLabel('Player Weight').inputValue()).toBe('141.1');
  await page.getByText('Import from Scale').waitFor();
  await page.getByRole('button', { name: 'Ok' }).click();
  await page.getByText('141.1 lbs', { exact: true }).waitFor();
  // Polls until the simulated phone holds no connection to the scale any more, since letting go
  // takes a moment.
  const letGo = () => expect.poll(() => page.evaluate(() => simulatedPhone.connectedDevices('FFE0'))).toEqual([]);
  await letGo();

  // The scale goes on telling its weight, which isn't the one that counts.
  await page.getByRole('button', { name: 'RECORD NEW WEIGHT' }).click();
  // A new dialog starts empty: the former reading must not come back unasked.
  expect(await page.getByLabel('Player Weight').inputValue()).toBe('');
  await page.getByRole('button', { name: 'Import from Scale' }).click();
  await expect.poll(() => page.getByLabel('Player Weight').inputValue()).toBe('141.1');
  // Typing by hand overrules the scale. The connection must end, or its next reading could replace
  // the 139.
  await page.getByLabel('Player Weight').fill('139');
  await letGo();
  await page.getByRole('button', { name: 'Ok' }).click();
  await page.getByText('139 lbs', { exact: true }).waitFor();

  // Somebody takes the scale away.
  await page.evaluate(() => simulatedPhone.takeAway('id-of-YUNMAI-ISSE-US'));
  await page.getByRole('button', { name: 'RECORD NEW WEIGHT' }).click();
  await page.getByRole('button', { name: 'Import from Scale' }).click();
  // The search has to be under way before the clock is moved, or the five seconds would pass
  // before it starts to wait.
  await page.getByText('Looking for scale...').waitFor();
  await pass(page, 5000);
  await page.getByRole('button', { name: 'No scale found' }).waitFor();
});
