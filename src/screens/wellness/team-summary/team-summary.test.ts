/*
 * Drives the home screen in a browser as the coach `ann` and checks what it shows when answers of
 * the server come late or after the coach has moved on. The tests share one program and the clubs
 * stored before the first of them, and no test here removes the records it inserts. Several hold
 * answers back: `interceptAnswers` hands over a `send` function, the test keeps it in an array,
 * changes the screen or the data in the meantime, and calls it when the answer is to arrive.
 */
import { beforeAll, expect, test } from 'vitest';
import { interceptAnswers, phone, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { hurryJobs } from '../../../../test/queue';
import { teams } from '../../../model/people/records.server';
import { teamSessions } from '../../../model/sessions/records.server';
import { createInitialSurveys } from '../../../model/surveys/initial-surveys.server';
import { Instances } from '../../../model/surveys/instances.server';
import { surveys } from '../../../model/surveys/records.server';
import { Submission } from '../../../model/surveys/submission.server';
import { numSessionsForLoad } from './team-summary-data';

const program = useBrowsers();
beforeAll(storeClubs);

// The widths sit on both sides of a step: 500 px still gives 7 days and 501 gives 8, 1229 gives 20
// and 1230 gives 21. The row of 2000 px shows that a wider window asks for no more than 21.
test.each([
  [500, 7],
  [501, 8],
  [600, 10],
  [1229, 20],
  [1230, 21],
  [2000, 21],
])('on a window of %i px the home screen asks for the load of %i days', (width, days) =>
  expect(numSessionsForLoad(width)).toBe(days),
);

test('the figures of the home screen come before the records of the players, which are many', async () => {
  const came: string[] = [];
  const page = await program.open({
    path: '/main/team-summary',
    userId: 'ann',
    // Attached while the page is being opened, because frames received before the listener is
    // there would go unseen.
    onOpen: (opened) =>
      opened.on('websocket', (link) => {
        link.on('framereceived', ({ payload }) => {
          const [found] = /"surveyCompletion"|"collection":"players"/.exec(String(payload)) ?? [];
          // Only the first arrival of each kind is noted, so the many frames with players add one
          // entry and `came` keeps the order in which the two kinds began.
          if (found && !came.includes(found)) came.push(found);
        });
      }),
  });
  await page.locator('.home').waitFor();
  // Entries are never reordered, so the wrong order can't turn into the right one while this
  // polls; it runs into the time limit instead.
  await expect.poll(() => came).toEqual(['"surveyCompletion"', '"collection":"players"']);
  await page.close();
});

test('figures that come when the coach has gone on to another team are not shown for that one', async () => {
  const metrics = { distance: 'miles', speed: 'mph' };
  await teams.insert({ _id: 'new', teamName: 'New', coachId: 'ann', playerIds: null, metrics, created: new Date() });
  const heldBack: (() => void)[] = [];
  // Read anew for each answer, so one interceptor can hold back or let through as the test goes
  // on.
  let isSlow = true;
  const page = await program.open({
    path: '/main/team-summary',
    userId: 'ann',
    onOpen: async (opened) => {
      // An init script runs before the scripts of the page, so the program finds this team already
      // chosen when it starts.
      await opened.addInitScript(() => localStorage.setItem('currentTeamId', 'new'));
      await interceptAnswers(opened, ['getTeamSummaryData'], ({ send }) => (isSlow ? heldBack.push(send) : send()));
    },
  });
  // The answer for the new team has to be in hand before the switch, or it would not be a late
  // one.
  await expect.poll(() => heldBack.length).toBe(1);
  isSlow = false;
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('radio', { name: 'Lions' }).click();
  await page.getByText('Upcoming Sessions').waitFor();
  // `splice(0)` also empties the array, so the later wait for a length of 1 counts a new answer
  // and not this old one.
  for (const send of heldBack.splice(0)) send();

  await page.getByRole('button', { name: 'Players', exact: true }).click();
  await page.getByText('My Players').waitFor();
  isSlow = true;
  await page.getByRole('button', { name: 'Home' }).click();
  // The new answer is in hand but not sent, so what is counted next can't come from it.
  await expect.poll(() => heldBack.length).toBe(1);
  // Until there are new ones, what the home screen showed last.
  expect(await page.getByText('Upcoming Sessions').count()).toBe(1);
  await page.close();
});

test('a coach who opens another screen while a session is being stopped stays there', async () => {
  const date = new Date();
  await teamSessions.insert({ _id: 'now', teamId: 'lions', type: 'practice', date, startedAt: date, isActive: true });
  const answers: (() => void)[] = [];
  const page = await program.open({
    path: '/main/team-summary',
    userId: 'ann',
    onOpen: (opened) => interceptAnswers(opened, ['stopTeamSessionById'], ({ send }) => answers.push(send)),
  });
  await page.getByRole('button', { name: 'Stop' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Stop' }).click();
  // It's the answer that is held, not the request: the server has already stopped the session, as
  // the next check shows, while the browser still waits.
  await expect.poll(() => answers.length).toBe(1);
  expect((await teamSessions.get('now'))?.completedAt).toBeInstanceOf(Date);
  await page.getByRole('button', { name: 'Players', exact: true }).click();
  // The typed text is the probe: a reload or a change of screen would lose it.
  await page.getByLabel('Search Players').fill('Abb');
  answers[0]?.();
  await page.getByText('Stopping Session').waitFor({ state: 'detached' });
  // A page that is loaded anew would be on its way by now.
  await page.waitForTimeout(500);
  expect(await page.getByLabel('Search Players').inputValue()).toBe('Abb');
  await page.close();
  // Its figures come seconds later, and every open home screen asks for them then.
  await hurryJobs();
  // Waiting for this keeps the requests that follow from it out of the next test, which counts its
  // held answers exactly.
  await expect.poll(async () => (await teamSessions.get('now'))?.dataCachedOn).toBeInstanceOf(Date);
});

test('the home screen follows the answers by itself, and its hint stays away once it was read', async () => {
  const { wellnessSurveyId: surveyId, rpeSurveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  await surveys.updateOne({ _id: surveyId }, { $set: { enableAutoSend: true } });
  // One survey for each of two players, which makes the total in "0 / 2". `sent` keeps the order
  // of the names.
  const sent = await Promise.all(['leo', 'lea'].map((id) => Instances.createSurveyInstanceForUser(surveyId, id)));

  const heldBack: (() => void)[] = [];
  let isSlow = false;
  const page = await program.open({
    path: '/main/team-summary',
    userId: 'ann',
    size: phone,
    onOpen: (opened) =>
      interceptAnswers(opened, ['getTeamSummaryData'], ({ send }) => (isSlow ? heldBack.push(send) : send())),
  });
  await page.getByText('0 / 2').waitFor();
  await page.getByRole('button', { name: 'Close' }).click();
  // The reload at the end relies on this having been stored with the team.
  await expect.poll(async () => (await teams.get('lions'))?.onboardingCompleted).toBe(true);

  // The players answer while the coach looks on, faster than a slow network brings the figures.
  isSlow = true;
  const { questions = [] } = (await surveys.get(surveyId)) ?? {};
  for (const [index, surveyInstanceId] of sent.entries()) {
    for (const questionId of questions) {
      await Submission.submitAnswerForUser({ _inst: surveyInstanceId, surveyId, questionId, answer: 4 });
    }
    await Submission.submitSurveyForUser(surveyInstanceId);
    // Waiting after each player ties the first held answer to one finished survey and the second
    // to two. Without it both could be asked for after the second, and "1 / 2" would never show.
    await expect.poll(() => heldBack.length).toBe(index + 1);
  }
  isSlow = false;
  heldBack[0]?.();
  await page.getByText('1 / 2').waitFor();
  heldBack[1]?.();
  await page.getByText('All surveys have been taken.').waitFor();

  // The next surveys went out while the phone was in a pocket.
  for (const id of ['leo', 'lea']) await Instances.createSurveyInstanceForUser(rpeSurveyId, id);
  // The page's clock is set ten minutes (600,000 ms) ahead. The event after it is dispatched by
  // hand, since the tab was never really hidden.
  await page.clock.setFixedTime(Date.now() + 600_000);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByText('0 / 2').waitFor();

  await page.reload();
  // `count()` doesn't wait, so on a page not yet drawn it would find no hint and prove nothing;
  // the figures have to be there first.
  await page.getByText('0 / 2').waitFor();
  expect(await page.getByText('There are more survey preferences').count()).toBe(0);
});
