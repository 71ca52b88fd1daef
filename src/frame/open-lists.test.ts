/*
 * Opens screens in a real browser, then changes the records behind them directly in the
 * collections or through server code, and waits for the screens to follow. No page is reloaded in
 * between, so what appears later must have come over the live connection. The first test covers
 * plain lists, the second covers charts, refreshed cards and a form with unsaved typing.
 */
import { beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../test/browser';
import { storeClubs } from '../../test/clubs';
import { players } from '../model/people/records.server';
import type { SessionSummaryRecord } from '../model/results/summaries';
import { teamSessions, teamSessionTags } from '../model/sessions/records.server';
import { surveyInstances, surveys } from '../model/surveys/records.server';
import { PlayerWeights } from '../model/weights/weights.server';
import { sundayOf } from '../platform/time/calendar';
import { daysAgo } from '../platform/time/spans';
import { dayOf } from '../platform/time/zones';

const program = useBrowsers();
// Both tests share these records, and what the first one adds is still there for the second.
beforeAll(storeClubs);

test('lists that are open show what other coaches and players change meanwhile', async () => {
  await surveys.insert({
    _id: 'daily',
    title: 'Daily',
    teamId: 'lions',
    coach: 'ann',
    questions: [],
    created: new Date(),
  });
  // Opens as ann unless told otherwise; the calendar below is opened by a second user.
  const open = (path: string, userId = 'ann') => program.open({ path, userId });
  const [home, calendar, list, tags, missed] = await Promise.all([
    open('/main/team-summary'),
    open('/main/coach/teamsession/calendar', 'all'),
    open('/main/coach/teamsession/list'),
    open('/main/coach/tags/list'),
    open('/main/team-surveys-missed'),
  ]);
  // Each screen must first show that it is empty. Without these waits a page could load after the
  // inserts and pass without any live update.
  await home.getByText('No future team sessions scheduled').waitFor();
  await list.getByText('No Team Sessions Found').waitFor();
  await tags.getByText('No tags yet.').waitFor();
  await missed.getByText('All Players').click();
  await missed.getByText('Nobody has a survey to answer.').waitFor();
  await calendar.locator('.schedule').waitFor();

  // The calendar shows the week of this moment.
  const startedAt = new Date();
  // Started but not completed, so the summary offers to stop it. The same moment serves as date
  // and start.
  const session = { teamId: 'lions', type: 'practice', notes: 'Set pieces', date: startedAt, startedAt, tags: [] };
  const teamSessionId = await teamSessions.insert(session);
  await home.getByRole('button', { name: 'Stop' }).waitFor();
  // Completing the session moves it on: the summary is empty again, and the list now shows it.
  await teamSessions.updateOne({ _id: teamSessionId }, { $set: { completedAt: new Date() } });
  await home.getByText('No future team sessions scheduled').waitFor();
  await list.getByText('Set pieces').waitFor();
  await calendar.locator('.schedule__event').waitFor();

  await teamSessionTags.insert({ teamId: 'lions', name: 'Rondo', sessionType: null, isActive: true });
  await tags.getByText('Rondo').waitFor();

  const instance = await surveyInstances.insert({
    surveyId: 'daily',
    playerId: 'leo',
    complete: false,
    created: new Date(),
  });
  await missed.getByText('Young').first().waitFor();
  // Once the only open survey is answered, the player must leave the list again, not just have
  // entered it.
  await surveyInstances.updateOne({ _id: instance }, { $set: { complete: true } });
  await missed.getByText('Nobody has a survey to answer.').waitFor();
  // The session reached the list through an insert and a later update, and must not stand there
  // twice.
  expect(await list.getByText('Set pieces').count()).toBe(1);
});

test('weekly charts, cards that a coach refreshed and the weights of today show what others change, too', async () => {
  // Kept in a variable because the refresh is recognised further down by this value having
  // changed.
  const cachedOn = new Date();
  // Stores a finished session that already has cached data, with an average load of 7 for the
  // chart to draw.
  const completed = (completedAt: Date, notes: string) =>
    teamSessions.insert({
      ...{ teamId: 'lions', date: completedAt, startedAt: completedAt, completedAt, notes, tags: [] },
      ...{ dataCachedOn: cachedOn, sessionData: { avgLoad: 7 } as SessionSummaryRecord },
    });
  const passing = await completed(new Date(), 'Passing');
  const [list, weights] = await Promise.all([
    program.open({ path: '/main/coach/teamsession/list', userId: 'ann' }),
    program.open({ path: '/main/players/add-multiple-weights', userId: 'ann' }),
  ]);

  await list.getByRole('button', { name: 'Weekly' }).click();
  const chart = list.locator('section', { has: list.getByRole('heading', { name: 'Weekly Load' }) });
  await chart.waitFor();
  const earlier = daysAgo(14);
  // The chart's label for a week is the month and day of its Sunday: slice drops the year, and
  // 03-10 becomes 03/10.
  const week = sundayOf(dayOf(earlier, 'UTC')).slice(5).replace('-', '/');
  // Proves that the label is absent before the older session is stored, so that its later
  // appearance means something.
  expect(await chart.getByText(week).count()).toBe(0);
  await completed(earlier, 'Shooting');
  await chart.getByText(week).first().waitFor();

  await list.getByRole('button', { name: 'All' }).click();
  const card = list.locator('article', { hasText: 'Passing' });
  await card.getByRole('button', { name: 'More' }).click();
  await list.getByRole('menuitem', { name: 'Refresh Data' }).click();
  // Waits for the server to have stored a new caching time. Only then is the card one that a coach
  // has refreshed.
  await expect.poll(async () => (await teamSessions.get(passing))?.dataCachedOn).not.toEqual(cachedOn);
  await list.locator('article[aria-busy=true]').waitFor({ state: 'detached' });
  // Changes the notes after the refresh, to see that the refreshed card still follows the record.
  await teamSessions.updateOne({ _id: passing }, { $set: { notes: 'Crossing' } });
  await list.getByText('Crossing').waitFor();

  await weights.getByRole('button', { name: 'All Players' }).click();
  const mistyped = weights.getByRole('textbox', { name: 'Abbot' });
  // Stands for a coach's own entry in the form. The changes that arrive next concern another
  // player and must leave it as typed.
  await mistyped.fill('1850');
  await mistyped.blur();
  await PlayerWeights.updatePlayerDailyWeight({ uuid: 'morning', playerId: 'leo', dailyWeight: 180 });
  await expect.poll(() => weights.getByRole('textbox', { name: 'Young' }).inputValue()).toBe('180');
  // Renaming the player changes a row's label as well as its value, a second chance for the form
  // to lose the entry.
  await players.updateOne({ _id: 'leo' }, { $set: { lastName: 'Younger' } });
  await weights.getByText('Younger').waitFor();
  expect(await mistyped.inputValue()).toBe('1850');
});
