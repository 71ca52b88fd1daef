/*
 * Drives the reports in a browser, against clubs and sessions that are stored once before the
 * tests. Sessions lie a number of days before today, so the expected rows follow from the period
 * that is picked. Where the order of answers matters, a test holds them back and sends them one by
 * one. Others go through the file, the focus, or the layout that has to survive a reload and a
 * change of team.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { interceptAnswers, useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { nextNotice, withClock } from '../../../test/page-clock';
import { storePastSessions } from '../../../test/past-sessions';
import { users } from '../../model/people/records.server';
import { addDays, dayOf, instantOf } from '../../platform/time/zones';

const program = useBrowsers();

/** There it is tomorrow already for most of this device's day. */
const timezone = 'Pacific/Auckland';
/**
 * Today in the coach's zone, which can be another day than on the machine that runs the tests.
 */
const today = dayOf(Date.now(), timezone);
const daysAgo = (days: number) => addDays(today, -days);
/**
 * Turns year-month-day into month/day/year, without the first two digits of the year.
 */
const shown = (days: number) => daysAgo(days).replace(/^..(..)-(..)-(..)$/, '$2/$3/$1');
/**
 * One o'clock at night in Auckland is still the day before in UTC. A day reckoned in the wrong
 * zone would therefore show up as a wrong date.
 */
const at = (days: number) => instantOf(daysAgo(days), '01:00', timezone).toISOString();

beforeAll(async () => {
  // Has to come first: the update below changes nothing while there is no user `ann`.
  await storeClubs();
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': timezone } });
  // The distances tell the periods apart: the page opens with the days 9 and 3, the last seven
  // days have just 3, and day 40 needs "All Time".
  await storePastSessions('lions', {
    old: { at: at(40), loads: { leo: 50 } },
    hot: { at: at(9), notes: 'Hot #1', loads: { leo: 100, lea: 201 } },
    away: { at: at(3), notes: 'Away', type: 'game', loads: { leo: 300 }, minutes: 90 },
  });
  // A day of the other team, which must not appear among those of the Lions.
  await storePastSessions('kites', { flight: { at: at(2), loads: { kit: 7 } } });
});

const open = async (onOpen?: (page: Page) => unknown) =>
  program.open({
    path: '/main/coach/teamreports',
    userId: 'ann',
    // The script runs before the page's own ones at every load, reloads included, so a team that
    // is already set has to be left alone.
    onOpen: async (page) => {
      // Only at first: the page itself changes it later.
      await page.addInitScript(
        () => localStorage.getItem('currentTeamId') ?? localStorage.setItem('currentTeamId', 'lions'),
      );
      await onOpen?.(page);
    },
  });

/**
 * Headings and the gaps that stand in for undrawn rows have no `data-index`, so they are not
 * counted as rows.
 */
const rowOf = (page: Page, text: string) => page.locator('tr[data-index]', { hasText: text });
const dates = (page: Page) => page.locator('tr[data-index] td:first-child').allInnerTexts();
const headings = (page: Page) => page.getByRole('columnheader').allInnerTexts();
/**
 * `exact` is needed because "Load" is also a part of "Load / Min" and "Internal Load".
 */
const heading = (page: Page, name: string) => page.getByRole('columnheader', { name, exact: true });

test('team reports list the team’s own days, and their file has the chosen ones in the order of the taps', async () => {
  const page = await open();
  await rowOf(page, 'Away').click();
  expect(await dates(page)).toEqual([shown(9), shown(3)]);
  await rowOf(page, 'Hot').click();
  await page.getByText('All Rows Selected').waitFor();
  // The wait for the download starts before the click, since a quick one could otherwise be
  // missed.
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Export' }).click(),
  ]);
  expect(file.suggestedFilename()).toBe('team-report.csv');
  // Away was tapped first and leads, although the table shows Hot above it. The loads 100 and 201
  // have the mean 150.5, written as 151. The load per minute comes from the unrounded mean: 150.5
  // / 60 gives 2.51, where 151 / 60 would give 2.52. The mark at the very start tells spreadsheets
  // that the text is UTF-8.
  expect((await readFile(await file.path(), 'utf8')).split('\n')).toEqual([
    '\uFEFFDate,Notes,Time (min),Active Time,Active Percentage,Load,Load / Min,Internal Load,Efficiency,Distance,HS Distance',
    `"${shown(3)}","Away",90,0,0,300,3.33,0,0,30,0`,
    `"${shown(9)}","Hot #1",60,0,0,151,2.51,0,0,15.05,0`,
  ]);
});

test('a tap on a period of team reports loads it once, and a late answer for the last one changes nothing', async () => {
  const answers: (() => void)[] = [];
  const page = await open((opened) =>
    interceptAnswers(opened, ['getTeamSessionDataByDays'], ({ send }) => answers.push(send)),
  );
  await expect.poll(() => answers.length).toBe(1);
  await page.getByRole('button', { name: 'All Time' }).click();
  await expect.poll(() => answers.length).toBe(2);
  // The newer question is answered first. The answer to the older one follows once day 40 is
  // drawn.
  answers[1]?.();
  await rowOf(page, shown(40)).waitFor();
  answers[0]?.();
  // Day 40 can be tapped only if the late answer, which doesn't have it, was dropped.
  await rowOf(page, shown(40)).click();
  await rowOf(page, shown(3)).click();
  await page.getByRole('button', { name: 'Last 7 Days' }).click();
  await expect.poll(() => answers.length).toBe(3);
  // The third answer is still held back, so the rows of "All Time" have to stay until it comes.
  expect(await dates(page)).toEqual([shown(40), shown(9), shown(3)]);
  answers[2]?.();
  await expect.poll(() => dates(page)).toEqual([shown(3)]);
  // Of the days that were chosen this one is still there.
  expect(await page.locator('.table-row--selected').count()).toBe(1);
});

test('a file of team reports that is asked for while another period loads has that period', async () => {
  const answers: (() => void)[] = [];
  const page = await open(async (opened) => {
    await withClock(opened);
    await interceptAnswers(opened, ['getTeamSessionDataByDays'], ({ send }) => answers.push(send));
  });
  await expect.poll(() => answers.length).toBe(1);
  answers[0]?.();
  await rowOf(page, 'Away').waitFor();
  await page.getByRole('button', { name: 'All Time' }).click();
  await expect.poll(() => answers.length).toBe(2);
  // Awaiting the download here would never end, because the answer it depends on is sent further
  // down.
  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Export' }).click();
  await nextNotice(page, 'Exporting Data...', 0);
  answers[1]?.();
  // Day 40 lies outside the period that was on screen at the click, so finding it proves that the
  // file waited for the new rows.
  expect(await readFile(await (await download).path(), 'utf8')).toContain(shown(40));
});

test('a notice of something under way ends with its page', async () => {
  const page = await open(withClock);
  await rowOf(page, 'Away').waitFor();
  await page.getByRole('button', { name: 'Export' }).click();
  await nextNotice(page, 'Exporting Data...', 0);
  await page.reload();
  // Without this wait the count could be 0 simply because the page is still empty.
  await rowOf(page, 'Away').waitFor();
  expect(await page.getByText('Exporting Data...').count()).toBe(0);
});

test('team reports show no days of the last period for one that couldn’t be loaded', async () => {
  let isBroken = false;
  // `isBroken` is read at each request, so the test can switch between failure and success while
  // the page stays open.
  const page = await open((opened) =>
    interceptAnswers(opened, ['getTeamSessionDataByDays'], ({ send, fail }) => (isBroken ? fail() : send())),
  );
  await rowOf(page, 'Away').waitFor();
  isBroken = true;
  await page.getByRole('button', { name: 'All Time' }).click();
  await page.getByText('The report could not be loaded.').waitFor();
  // If the days 9 and 3 were still there, they would pass for the whole of "All Time".
  expect(await dates(page)).toEqual([]);
  isBroken = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await rowOf(page, shown(40)).waitFor();
});

test('"Export" asks again for figures that couldn’t be loaded', async () => {
  let tries = 0;
  const page = await program.open({
    path: '/main/coach/teamanalysis/dynamicview',
    userId: 'ann',
    // The first two requests fail: the one on opening and the one of the first "Export". The
    // second "Export" makes the third request, which gets through.
    onOpen: (opened) =>
      interceptAnswers(opened, ['DataExplorer-getData'], ({ send, fail }) => (tries++ < 2 ? fail() : send())),
  });
  await page.getByText('The sessions could not be loaded.').waitFor();
  const exportThem = page.getByRole('button', { name: 'Export' });
  await exportThem.click();
  await page.getByText('The figures could not be loaded. Please try again.').waitFor();
  const [file] = await Promise.all([page.waitForEvent('download'), exportThem.click()]);
  expect(await readFile(await file.path(), 'utf8')).toContain(' game,');
});

test('the back button closes the details of a row, and Escape the settings, from which the focus comes back', async () => {
  const page = await open();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await rowOf(page, 'Away').click();
  await button('View Details').click();
  await button('Clear Filter').waitFor();
  await page.goBack();
  await button('View Details').waitFor();

  await button('Settings').first().focus();
  // Opened by key and not by click, since the focus has to move into the panel and later return to
  // this button.
  await page.keyboard.press('Enter');
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await expect.poll(() => settings.evaluate((panel) => panel.contains(document.activeElement))).toBe(true);
  await page.keyboard.press('Escape');
  // The panel is labelled "Settings" just like the button, so it has to be gone before the label
  // of the focused element proves anything.
  await settings.waitFor({ state: 'detached' });
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Settings');
});

test('the columns of team reports that a coach arranges stay with the team', async () => {
  const page = await open();
  // The two change places: Load becomes the second column and Notes the fifth, while those between
  // them stay.
  await heading(page, 'Notes').dragTo(heading(page, 'Load'));
  await page.getByRole('button', { name: 'Settings' }).first().click();
  await page.getByRole('switch', { name: 'Efficiency' }).click();
  await page.getByRole('button', { name: 'Save Changes' }).click();
  const arranged = ['Date', 'Load', 'Time (min)', 'Active Time', 'Notes', 'Load / Min', 'Internal Load', 'Distance'];
  await expect.poll(() => headings(page)).toEqual([...arranged, 'HS Distance']);
  // After a reload the order can come only from what was saved.
  await page.reload();
  await expect.poll(() => headings(page)).toEqual([...arranged, 'HS Distance']);

  // Marks Load as rising. The mark belongs to the layout too and is looked for at the end, after a
  // visit to the other team.
  await heading(page, 'Load').click();
  const goTo = async (team: string) => {
    await page.getByRole('button', { name: 'Menu' }).click();
    await page.getByRole('radio', { name: team, exact: true }).click();
  };
  await goTo('Kites');
  // Nothing was arranged for the Kites, so their columns stand as defined and, as checked next,
  // without a mark.
  await expect.poll(async () => (await headings(page)).slice(0, 3)).toEqual(['Date', 'Notes', 'Time (min)']);
  expect(await page.locator('[aria-sort]').count()).toBe(0);
  await goTo('Lions');
  await expect.poll(() => headings(page)).toEqual([...arranged, 'HS Distance']);
  expect(await heading(page, 'Load').getAttribute('aria-sort')).toBe('ascending');
});

test('team reports offer players and drills only on a wide window', async () => {
  const page = await open();
  const views = page.getByRole('navigation', { name: 'View' });
  await views.getByRole('button', { name: 'Players', exact: true }).click();
  await rowOf(page, 'lea').waitFor();
  // The limit is tested from both sides: at 1001 pixels the views can still be switched, at 1000
  // they are hidden.
  await page.setViewportSize({ width: 1001, height: 800 });
  await views.getByRole('button', { name: 'Drills' }).click();
  await page.getByText('No drills on these days.').waitFor();
  await page.setViewportSize({ width: 1000, height: 800 });
  await views.waitFor({ state: 'hidden' });
});
