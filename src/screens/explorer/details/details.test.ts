/*
 * Drives the coach's reports in a real browser against stored sessions, and checks what opens from
 * a chosen row: one day, several days, one player or several players. The sessions are stored once
 * for the tests, at times counted back from today in the coach's zone, and each test opens a page
 * of its own. Small helpers find rows, buttons and charts by the text or the accessible name that
 * a user would meet. The expected numbers follow from the loads stored at the start, so a change
 * there reaches many tests.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { storePastSessions } from '../../../../test/past-sessions';
import { users } from '../../../model/people/records.server';
import { addDays, dayOf, instantOf } from '../../../platform/time/zones';

const program = useBrowsers();

/**
 * A zone twelve or thirteen hours ahead of UTC: ten in the morning there is still the day before
 * in UTC, so code that counts days in the wrong zone shows up.
 */
const timezone = 'Pacific/Auckland';
const today = dayOf(Date.now(), timezone);
const daysAgo = (days: number) => addDays(today, -days);
/**
 * Turns a day into the form of the tables, so 2026-03-09 becomes 03/09/26.
 */
const shown = (days: number) => daysAgo(days).replace(/^..(..)-(..)-(..)$/, '$2/$3/$1');
const at = (days: number, time: string) => instantOf(daysAgo(days), time, timezone).toISOString();

// The clubs come first, as the update of the zone needs ann to be stored already.
beforeAll(async () => {
  await storeClubs();
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': timezone } });
  // Leo has two days within the last three weeks, lea has one of them, and kit has two sessions on
  // a single day. The load of 5000 lies more than a month back, where it would spoil leo's usual
  // day if it were counted.
  await storePastSessions('lions', {
    old: { at: at(40, '10:00'), loads: { leo: 5000 } },
    // The last three weeks begin between the two.
    dawn: { at: at(21, '00:02'), notes: 'Dawn', loads: { kit: 10 } },
    dusk: { at: at(21, '23:57'), notes: 'Dusk', loads: { kit: 20 } },
    // It ends on the next day.
    late: { at: at(9, '23:30'), notes: 'Late', loads: { leo: 100, lea: 200 }, drills: { Rondo: 30 } },
    away: { at: at(3, '10:00'), notes: 'Away', type: 'game', loads: { leo: 300 }, minutes: 90 },
  });
  // One session a day from 1 to 30 days ago, enough for three parts of ten in the comparison.
  const season = Array.from({ length: 30 }, (_, day) => [
    `kites${day}`,
    { at: at(day + 1, '10:00'), loads: { kit: 7 } },
  ]);
  await storePastSessions('kites', Object.fromEntries(season));
});

const open = (teamId = 'lions') =>
  program.open({
    path: '/main/coach/teamreports',
    userId: 'ann',
    // An init script runs before the page's own scripts on each load, so the team is still chosen
    // after a reload or a move to another address.
    onOpen: (page) => page.addInitScript((id) => localStorage.setItem('currentTeamId', id), teamId),
  });

/**
 * The exact name keeps a button with a longer name from matching, and the first is taken where
 * several tables have the same button.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();
/**
 * The text has to occur in one row only, as a click on several matches fails.
 */
const choose = (page: Page, row: string) => page.locator('tr[data-index]', { hasText: row }).click();
/**
 * The name of a chart holds its values, and a part of the name is enough to match.
 */
const chart = (page: Page, says: string) => page.getByRole('img', { name: says }).waitFor();
const rowsOf = (page: Page, title: string) =>
  page.locator('.data-table', { has: page.getByRole('heading', { name: title }) }).locator('tr[data-index]');

test('a day has bars for its players, which stay as the coach arranges them', async () => {
  const page = await open();
  // Used again after the reload, which closes the details. It waits for a chart, as the titles are
  // read afterwards without waiting.
  const openDay = async () => {
    await choose(page, 'Late');
    await tap(page, 'View Details');
    await chart(page, 'Ext. Load Per Player: leo: 100, lea: 200');
  };
  const titles = () => page.locator('.pane h2').allInnerTexts();
  await openDay();
  // Both sessions last an hour: 100 over 60 is 1.67, and 200 over 60 is 3.33.
  await chart(page, 'LPM Per Player: leo: 1.67, lea: 3.33');
  expect((await titles()).slice(0, 3)).toEqual(['Total Daily Load', 'Internal Load', 'Total Distance']);

  await page.locator('.pane').getByRole('button', { name: 'Settings' }).click();
  await tap(page, 'Total Daily Load down');
  await page.getByRole('switch', { name: 'Total Distance' }).click();
  // The new order has no effect before it is saved.
  expect((await titles())[0]).toBe('Total Daily Load');
  await tap(page, 'Save Changes');
  // Total Daily Load has moved down by one, and Total Distance is switched off, so High Speed
  // Distance comes third.
  const arranged = ['Internal Load', 'Total Daily Load', 'High Speed Distance'];
  expect((await titles()).slice(0, 3)).toEqual(arranged);
  await page.reload();
  await openDay();
  expect((await titles()).slice(0, 3)).toEqual(arranged);
});

test('a day of which the range has only a part opens with what its row counts', async () => {
  const page = await open();
  await choose(page, 'Dusk');
  await tap(page, 'View Details');
  // Dawn, on the same day, lies before the start of the range. Were it counted, the bar would say
  // 30.
  await chart(page, 'Ext. Load Per Player: kit: 20');
});

test('a session that ends after midnight is one of the day on which it begins, in every view', async () => {
  const page = await open();
  const chooseDay = async (days: number) => {
    // The end goes first because the range moves from 9 to 8 days ago later on: with the start
    // first, it would for a moment begin after its end.
    for (const end of ['End Date', 'Start Date']) await page.getByLabel(end).fill(daysAgo(days));
  };
  await chooseDay(9);
  for (const [view, row] of [
    ['Team', 'Late'],
    ['Players', 'lea'],
    ['Drills', 'Rondo'],
  ] as const) {
    await page.getByRole('navigation', { name: 'View' }).getByRole('button', { name: view }).click();
    await page.locator('tr[data-index]', { hasText: row }).waitFor();
  }
  // The day on which the session ends must not have it. The view is still that of the drills.
  await chooseDay(8);
  await page.getByText('No drills on these days.').waitFor();

  await page.goto('/main/coach/teamanalysis/dynamicview');
  await chooseDay(9);
  await page
    .getByText(`${shown(9)} practice`)
    .first()
    .waitFor();
});

test('days are compared in the order of the taps, each player with the usual day of a month', async () => {
  const page = await open();
  // The later day is tapped first, so an order by date would fail here.
  await choose(page, 'Away');
  await choose(page, 'Late');
  await tap(page, 'Compare');
  // The second row shows that both leo and lea have arrived.
  await rowsOf(page, `Player Data from ${shown(9)}:`)
    .nth(1)
    .waitFor();
  expect(await page.locator('.reports__days h2').allInnerTexts()).toEqual([
    `Player Data from ${shown(3)}:`,
    `Player Data from ${shown(9)}:`,
  ]);
  // Leo's days within the month have 300 and 100, so the usual is 200. With the 5000 of 40 days
  // ago it would be 1800.
  const away = rowsOf(page, `Player Data from ${shown(3)}:`);
  // 300 where 200 is usual.
  expect(await away.locator('rect').first().getAttribute('width')).toBe('33');
  // Waiting starts before the click, as a download that began earlier would be missed.
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.locator('.reports__days').getByRole('button', { name: 'Export' }).first().click(),
  ]);
  expect(file.suggestedFilename()).toBe('day-report.csv');
  // The file starts with a byte order mark and has a column for the active percentage. The session
  // took 90 minutes, so 300 gives 3.33, and an internal load of 0 gives an efficiency of 0.
  expect((await readFile(await file.path(), 'utf8')).split('\n')).toEqual([
    '\uFEFFName,Active Time,Active Percentage,Load,Load / Min,Distance,HS Distance,Internal Load,Efficiency',
    '"leo",0,0,300,3.33,30,0,0,0',
  ]);
});

test('the compared days of a season are loaded as far as somebody scrolls', async () => {
  const page = await open('kites');
  await tap(page, 'All Time');
  // Select All has to wait until the oldest day is in the table, or it could miss days.
  await page.locator('tr[data-index]', { hasText: shown(30) }).waitFor();
  await tap(page, 'Select All');
  await tap(page, 'Compare');
  await rowsOf(page, `Player Data from ${shown(30)}:`)
    .getByText('kit')
    .waitFor();
  // The newest day is in the last part, which has not been asked for yet.
  const last = rowsOf(page, `Player Data from ${shown(1)}:`).getByText('kit');
  expect(await last.count()).toBe(0);
  // One scroll may bring on just one more part, so the scroll is repeated until the last day is
  // there.
  await expect
    .poll(async () => {
      await page.locator('.reports__days > :last-child').scrollIntoViewIfNeeded();
      return last.count();
    })
    .toBe(1);
});

test('a player’s tables have all kinds of sessions, and each session opens', async () => {
  const page = await open();
  // The filter for games holds for the chart but not for the tables of the player.
  await page.getByRole('combobox', { name: 'Session Type' }).click();
  await page.getByRole('option', { name: 'Game', exact: true }).click();
  await page.getByRole('navigation', { name: 'View' }).getByRole('button', { name: 'Players', exact: true }).click();
  await choose(page, 'leo');
  await tap(page, 'View Details');
  // The name goes on to LPM right after 300, so the game is the only day in the chart, without the
  // practice of 9 days ago.
  await chart(page, `External Load: ${shown(3).slice(0, 5)}: 300. LPM`);
  await rowsOf(page, 'All Sessions').nth(1).waitFor();
  const kinds = () => rowsOf(page, 'Session Breakdown').locator('td:first-child').allInnerTexts();
  // Late was stored without a type and counts as practice.
  await expect.poll(kinds).toEqual(['game', 'practice']);
  await rowsOf(page, 'All Sessions')
    .filter({ hasText: shown(9) })
    .click();
  const dialog = page.getByRole('dialog', { name: 'leo leo' });
  await dialog.getByText(`Session: ${shown(9)} - Late`).waitFor();
  await dialog.getByRole('button', { name: 'Close' }).click();
  await dialog.waitFor({ state: 'hidden' });
});

test('players are compared day by day', async () => {
  const page = await open();
  await page.getByRole('navigation', { name: 'View' }).getByRole('button', { name: 'Players', exact: true }).click();
  // Lea is tapped first, yet leo's line comes first below: the lines follow the rows of the
  // answer, not the taps.
  await choose(page, 'lea');
  await choose(page, 'leo');
  await tap(page, 'Compare');
  // Who didn't train is at 0.
  await chart(page, 'leo: 100, 300. lea: 200, 0');
});
