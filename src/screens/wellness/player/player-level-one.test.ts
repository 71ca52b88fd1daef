/*
 * Checks the screens of one player in a real browser against stored records. The first test moves
 * from one player to another while the server's answer is held back, then deletes the second
 * player with a double tap. The other opens the body page for a player with scores for just one
 * question. The clubs are stored once for both tests, so what the first test changes is still
 * there in the second.
 */
import { DateTime } from 'luxon';
import { beforeAll, expect, test } from 'vitest';
import { interceptAnswers, phone, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { players, users } from '../../../model/people/records.server';
import { createInitialSurveys } from '../../../model/surveys/initial-surveys.server';
import { surveyInstances } from '../../../model/surveys/records.server';
import { playerWeights } from '../../../model/weights/records.server';

const program = useBrowsers();
beforeAll(storeClubs);

test("one player's screen shows nothing of the player before, and its menu deletes at once", async () => {
  // The mere presence of transmitterId in the record opens the page for sensors, so it is removed
  // rather than emptied. The same goes for lea below.
  await players.updateOne(
    { _id: 'leo' },
    { $set: { coachWarning: 'TODAY: Soreness' }, $unset: { transmitterId: true } },
  );
  await players.updateOne({ _id: 'lea' }, { $unset: { transmitterId: true } });
  // The tile rounds 179.96 to one decimal before it cuts, so 180 is expected below and not 179.
  const weight = { uuid: 'w', preWeight: null, postWeight: null, difference: null };
  await playerWeights.insert({ ...weight, playerId: 'leo', date: new Date(), dailyWeight: 179.96 });

  // Late in the day of this device, and on the next one where the team is.
  const zone = 'Pacific/Kiritimati';
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': zone } });
  // Yesterday at 23:30 UTC is 13:30 today in a zone 14 hours ahead, so a date formatted in the
  // wrong zone would be a day off.
  const evening = DateTime.utc().minus({ days: 1 }).set({ hour: 23, minute: 30 });
  const completedOn = evening.toJSDate();
  const survey = { surveyId: 'morning', playerId: 'leo' };
  // The newer survey has no comment, so the screen has to go back to the older one to find the
  // words.
  await surveyInstances.insertMany([
    { ...survey, complete: true, created: completedOn, completedOn, playerComments: 'My knee hurts.' },
    { ...survey, complete: false, created: new Date() },
  ]);

  // Answers held back while isSlow is set, each as a function that sends it.
  const late: (() => void)[] = [];
  let isSlow = false;
  const page = await program.open({
    path: '/main/players',
    userId: 'ann',
    size: phone,
    // Reads isSlow at the time of each answer, so the first player loads without delay and the
    // second one waits.
    onOpen: (opened) => interceptAnswers(opened, ['getPlayerById'], ({ send }) => (isSlow ? late.push(send) : send())),
  });
  await page.getByRole('heading', { name: 'Young' }).click();
  await page.getByText('TODAY: Soreness').waitFor();
  await page.getByText('180', { exact: false }).waitFor();
  // The evening's survey is still open.
  await page.getByText('My knee hurts.').waitFor();
  await page.getByText(evening.setZone(zone).toFormat('ccc, MMM dd, yyyy')).waitFor();

  isSlow = true;
  // A change of page inside the running app: a reload would clear the state that might leak from
  // one player to the next. pushState fires no popstate by itself, so the event is sent by hand.
  await page.evaluate(() => {
    history.pushState(null, '', '/main/player/lea');
    dispatchEvent(new PopStateEvent('popstate'));
  });
  // The answer is still held, so this name comes from what the app already had. Waiting for it
  // first makes the count of 0 below mean something.
  await page.getByText('Abbot').waitFor();
  expect(await page.getByText('TODAY: Soreness').count()).toBe(0);

  await page.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Delete Player' }).click();
  await page.getByText('Are you sure you want to delete').waitFor();
  // With the answer still held, the dialog must not name the player before.
  expect(await page.getByRole('alertdialog').textContent()).not.toContain('Young');
  // Switched off before the held answers go out, so that later ones aren't held in turn.
  isSlow = false;
  for (const send of late) send();
  await page.getByRole('alertdialog').getByText('Abbot').waitFor();
  // The second tap must not start a deletion that fails and says so.
  await page.getByRole('button', { name: 'Delete', exact: true }).dblclick();
  await expect.poll(() => players.count({ _id: 'lea' })).toBe(0);
  // What comes with the next answer comes after the one to a second tap.
  await page.getByText('My knee hurts.').waitFor();
  expect(await page.getByText('could not be deleted').count()).toBe(0);
});

test('a question without answers has no share on the page of a player’s body', async () => {
  const { wellnessSurveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  // Soreness alone has a total and a change. The total of 4 is expected to read as 80%, while
  // Sleep Quality has to show N/A instead of a share.
  const scores = { percentChange: { sevenDayChange: { Soreness: 25 } }, totals: { sevenDay: { Soreness: 4 } } };
  await players.updateOne(
    { _id: 'leo' },
    {
      $set: {
        [`latestSurveyResponses.${wellnessSurveyId}`]: { lastCompleteSurveyInstance: new Date() },
        [`latestSurveyScores.${wellnessSurveyId}`]: scores,
      },
    },
  );
  const page = await program.open({ path: '/main/player/leo/body', userId: 'ann', size: phone });
  await page.getByRole('img', { name: 'Soreness: 80%' }).waitFor();
  await page.getByRole('img', { name: 'Sleep Quality: N/A' }).waitFor();
  // Once, for Soreness: a question without a change must not mention the average.
  expect(await page.getByText('from 21-day average').count()).toBe(1);
});
