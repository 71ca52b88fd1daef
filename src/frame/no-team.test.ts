/*
 * Stores a coach without a team and checks in a browser that the screens which need a team say so,
 * then that the button leads to the set-up.
 */
import { expect, test } from 'vitest';
import { phone, useBrowsers, visit } from '../../test/browser';
import { users } from '../model/people/records.server';

const program = useBrowsers();

test('a coach without a team reads so on every screen that needs one', async () => {
  await users.insert({ _id: 'cara', created: new Date() });
  const page = await program.open({ path: '/main/team-summary', userId: 'cara', size: phone });
  const none = page.getByText("You don't have a team yet.");
  await none.waitFor();
  for (const path of [
    'players',
    'groups',
    'team-average-scores',
    'team-surveys-missed',
    'team-recent-comments',
    'coach/teamsession/list',
    'coach/teamsession/calendar',
    'coach/teamsession/add',
    'coach/teamsession/addnow',
    'coach/teamanalysis/createsession',
    'coach/teamreports',
    'coach/settings',
  ]) {
    // A screen without the message comes in between. Otherwise the text left from the previous
    // path would satisfy the wait before the next screen had drawn.
    await visit(page, '/main/coach/feedback');
    await none.waitFor({ state: 'detached' });
    await visit(page, `/main/${path}`);
    await none.waitFor();
    // A screen could show the message and still wait for data that never comes. The path names the
    // failing screen.
    expect(await page.getByRole('progressbar').count(), path).toBe(0);
  }
  await page.getByRole('button', { name: 'Create Team' }).click();
  await page.waitForURL('**/new-coach-setup');
});
