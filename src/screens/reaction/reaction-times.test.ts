/*
 * Tests the reaction tests from the player's phone to the coach's pages, in real browsers against
 * stored records. The first test plays a whole game offline under a clock it moves by hand, and
 * follows the result from the device to the server and on to the coach. The others look at the
 * missing average, at two coaches who schedule at the same time, and at `split` by itself, without
 * a browser.
 */
import { beforeAll, expect, test } from 'vitest';
import { followReady, phone, useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { withClock } from '../../../test/page-clock';
import { users } from '../../model/people/records.server';
import type { ReactionTimeDoc } from '../../model/reaction/reaction';
import { ReactionTime } from '../../model/reaction/reaction-time.server';
import { reactionTimes } from '../../model/reaction/records.server';
import { hoursAgo } from '../../platform/time/spans';
import { split } from './reaction-time-list';

const program = useBrowsers();
beforeAll(storeClubs);

test('a player plays a reaction test without a network, and player and coach find its average', async () => {
  // A negative number of hours lies ahead, so the test stays open for three more hours.
  const completeByDate = hoursAgo(-3);
  const testId = await ReactionTime.add({ playerId: 'leo', coachId: 'ann', completeByDate });
  let ready: ReturnType<typeof followReady> | undefined;
  const page = await program.open({
    path: '/player/reaction-times',
    size: phone,
    // All of this has to be in place before the page's own scripts run: the clock they will read,
    // and the id by which the device knows its player.
    onOpen: async (opened) => {
      ready = followReady(opened);
      await withClock(opened);
      await opened.addInitScript(() => localStorage.setItem('playerId', 'leo'));
    },
  });
  // Material UI keeps an empty badge in the page and only marks it invisible, so those must not be
  // counted.
  const toDo = page.locator('.MuiBadge-badge:not(.MuiBadge-invisible)');
  await page.getByRole('button', { name: 'START NOW' }).waitFor();
  await expect.poll(() => toDo.allInnerTexts()).toEqual(['1']);
  await page.getByRole('button', { name: 'START NOW' }).click();
  // Names match in part unless `exact` is set, and START NOW on the list would already do.
  await page.getByRole('button', { name: 'START', exact: true }).waitFor();
  // By now the server has taken back what only the list had asked for.
  await page.waitForTimeout(1000);
  // The network may go only once the game's page has its own subscription filled, or the list
  // would have nothing to show after the game.
  await ready?.('getPlayerReactionTimes');
  await page.context().setOffline(true);
  // However long this machine takes, the player doesn't.
  await page.clock.pauseAt(Date.now() + 60_000);
  await page.getByRole('button', { name: 'START' }).click();
  for (let target = 0; target < 5; target++) {
    await page.getByText(`${target}/5`).waitFor();
    const blue = page.getByRole('button', { name: 'Tap', exact: true });
    // The circle turns blue after 1000 to 1999 ms, so time advances in steps of 100 until it does.
    // It may have been blue for part of the last step; with the 200 ms that follow, a reaction
    // comes to at least 200, which is the bound checked below.
    while (!(await blue.isVisible())) await page.clock.runFor(100);
    await page.clock.runFor(200);
    await blue.click();
  }
  await page.clock.resume();
  const average = await page.locator('.reaction-game__average').innerText();
  const averageMs = Number.parseInt(average, 10);
  expect(averageMs).toBeGreaterThanOrEqual(200);
  await page.getByRole('button', { name: 'DONE' }).click();
  // The page is still offline, so this figure can only come from the result waiting on the device.
  // The record on the server, read below, is still open.
  await page.getByText(`${averageMs} ms`).waitFor();
  await expect.poll(() => page.getByRole('button', { name: 'START NOW' }).count()).toBe(0);
  await expect.poll(() => toDo.count()).toBe(0);
  expect(await reactionTimes.get(testId)).toMatchObject({ completed: false });

  await page.context().setOffline(false);
  await expect.poll(() => reactionTimes.get(testId)).toMatchObject({ completed: true, averageMs });
  const coach = await program.open({ path: '/main/player/leo/wellness-only', userId: 'ann' });
  await expect.poll(() => coach.locator('main').innerText()).toMatch(new RegExp(`Reaction Time\\s+${averageMs}\\s*ms`));
});

// The page rounds an average only if there is one, as `Math.round(undefined)` would be `NaN`.
test('a player without a test in the last week has no average, rather than one of 0 ms', async () => {
  const coach = await program.open({ path: '/main/player-reaction-times/lea', userId: 'ann' });
  await expect.poll(() => coach.locator('main').innerText()).toMatch(/AVERAGE REACTION TIME\s+N\/A/);
});

test('a coach who is about to schedule reaction tests reads that another coach has done so', async () => {
  // The two coaches live an hour apart, so a time converted to the wrong zone would not read 5:00
  // pm.
  const timezone = 'America/New_York';
  await users.updateOne({ _id: 'all' }, { $set: { profile: { firstName: 'Al', lastName: 'Lee', timezone } } });
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/Chicago' } });
  const path = '/main/coach/settings/editreactiontimes/';
  // Both forms are open before any schedule exists. Ann's first page thus has to learn of Al's
  // tests while it stands open, and the page she opens afterwards shows them from the start.
  const [assistant, opened] = [
    await program.open({ path, userId: 'all' }),
    await program.open({ path, userId: 'ann' }),
  ];
  await opened.getByLabel('Enable Reaction Time Testing').waitFor();
  await assistant.getByLabel('Enable Reaction Time Testing').check();
  await assistant.getByRole('button', { name: 'Create Test' }).click();
  // Leaving the form is the sign that the creation went through; only then does Ann look.
  await assistant.waitForURL((url) => url.pathname !== path);
  const page = await program.open({ path, userId: 'ann', size: phone });
  await page.getByText('Al Lee has tests sent every Monday at 5:00 pm.').waitFor();
  await opened.getByLabel('Enable Reaction Time Testing').check();
  await opened.getByText('Al Lee has tests sent every Monday at 5:00 pm.').waitFor();
});

test('the oldest open reaction test is offered, also in the very second of its deadline', () => {
  // The 900 ms matter: `older` ran out at .100 of the same second and is still open, while
  // `missed` ended in the second before.
  const now = new Date('2026-03-05T12:00:00.900Z');
  const one = (_id: string, completeByDate: string, completed = false): ReactionTimeDoc => ({
    _id,
    playerId: 'leo',
    coachId: 'ann',
    created: now,
    completeByDate: new Date(completeByDate),
    completed,
    recordedDate: completed ? now : null,
    averageMs: 0,
  });
  // Listed from newest to oldest deadline, as `split` needs it. `newer` is open too, but is not
  // the oldest, and so turns up neither as the offer nor among the past ones.
  const all = [
    one('newer', '2026-03-05T14:00:00Z'),
    one('done', '2026-03-05T13:00:00Z', true),
    one('older', '2026-03-05T12:00:00.100Z'),
    one('missed', '2026-03-05T11:59:59.900Z'),
  ];
  const { test: offered, times } = split(all, now);
  expect([offered?._id, ...times.map(({ _id }) => _id)]).toEqual(['older', 'done', 'missed']);
});
