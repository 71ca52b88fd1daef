/*
 * Walks through the home screen of a demo team as its coach does, then looks at what a switch of
 * team and an outdated address do. The first part goes from cards to their screens and back, and
 * once all the way from a group to the trend of one player. Then an empty second team is chosen,
 * whose pages must show nothing of the first. At the end, addresses of the first team are opened
 * while the second is the stored choice.
 */
import { expect, test } from 'vitest';
import { addDemo } from '../src/app/demo/demo.server';
import { groups, players, teams } from '../src/model/people/records.server';
import { phone, useBrowsers } from './browser';

const program = useBrowsers();

test('each card of the home screen leads one level deeper and back, and a switch of team leaves nothing behind', async () => {
  const { coachId, teamId } = await addDemo({ sensors: false });
  await teams.updateOne({ _id: teamId }, { $set: { onboardingCompleted: true } });
  const juniors = await teams.insert({
    teamName: 'Juniors',
    coachId,
    playerIds: null,
    metrics: { distance: 'miles', speed: 'mph' },
    created: new Date(),
    onboardingCompleted: true,
  });
  const page = await program.open({ path: '/main/team-summary', userId: coachId, size: phone });
  // Starts and ends at the home screen, so the calls can follow one another in any order.
  const deeper = async (card: string, title: string, text: string) => {
    await page.getByText(card).first().click();
    await page.getByRole('heading', { level: 1, name: title }).waitFor();
    await page.getByText(text).first().waitFor();
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByText('Upcoming Sessions').waitFor();
  };
  await deeper('7-Day Mental vs Physical', 'Team Average Scores', 'Practice Difficulty');
  await deeper('Players left comments this week.', 'Recent Comments', 'Last');
  await deeper('View Summary By Group', 'Groups', 'Centers');

  await page.getByText('View Summary By Group').click();
  await page.getByText('Guards').first().click();
  await page.getByText('Guards Breakdown').click();
  await page.getByRole('button', { name: 'ALL 6' }).waitFor();
  await page.locator('.player-card__top').first().click();
  await page.getByText('21-DAY AVERAGE').waitFor();
  await page.getByText('Body (7-DAY Trend)').click();
  await page.getByText('7-Day Breakdown vs. Chronic').first().waitFor();

  await page.goto('/main/groups');
  await page.getByText('Guards').first().waitFor();
  await page.goto('/main/team-summary');
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('radio', { name: 'Juniors', exact: true }).click();
  await page.getByText('Click here to start adding players').waitFor();
  // Changes the address within the running page, as a new load would clear the memory that this is
  // about. `pushState` fires no event by itself, so `popstate` is sent by hand.
  await page.evaluate(() => {
    history.pushState(null, '', '/main/groups');
    dispatchEvent(new PopStateEvent('popstate'));
  });
  await page.getByText('ALL GROUPS').waitFor();
  // `count` doesn't wait, so it means something only after the heading above has come.
  expect(await page.getByText('Guards').count()).toBe(0);

  // An address of the other team leads back to it.
  const [[group], [player]] = await Promise.all([groups.find({ teams: teamId }), players.find({ teams: teamId })]);
  for (const [path, text] of [
    [`/main/player/${player?._id}`, '21-DAY AVERAGE'],
    [`/main/coach/players/${player?._id}/edit`, 'Update Player Details'],
    [`/main/groups/${group?._id}/group-summary`, `${group?.groupName} Breakdown`],
  ] as const) {
    // Both storages name the Juniors before each load, so the team can only be found through the
    // address.
    await page.evaluate((id) => {
      for (const storage of [localStorage, sessionStorage]) storage.setItem('currentTeamId', id);
    }, juniors);
    await page.goto(path);
    await page.getByText(text).waitFor();
    // The stored choice must follow too, or the next screen would be that of the Juniors again.
    expect(await page.evaluate(() => localStorage.getItem('currentTeamId'))).toBe(teamId);
  }

  // Somebody else removes the group that the address names.
  await groups.remove({ _id: group?._id });
  await page.goto(`/main/groups/${group?._id}/group-summary`);
  await page.getByText("This group doesn't exist any more.").waitFor();
});
