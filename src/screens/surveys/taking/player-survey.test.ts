/*
 * Drives the survey screens in a browser and checks the outcome both on the page and in the
 * server's records. The tests share one set of clubs and the two surveys made at the start, while
 * each test that answers a survey creates its own instances. Much of it is about bad moments: a
 * page closed after a tap, a lost network, replies that never come, full storage.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { answerOnce, followReady, goOffline, interceptAnswers, phone, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { nextLooks, withClock } from '../../../../test/page-clock';
import { createInitialSurveys } from '../../../model/surveys/initial-surveys.server';
import { Instances } from '../../../model/surveys/instances.server';
import { questions, responses, surveyInstances, surveys } from '../../../model/surveys/records.server';
import { daysAgo } from '../../../platform/time/spans';

const program = useBrowsers();
/**
 * Filled in by `beforeAll`, so it can be read inside a test but not while the file is being
 * loaded.
 */
let surveyIds: { wellnessSurveyId: string; rpeSurveyId: string };

beforeAll(async () => {
  await storeClubs();
  surveyIds = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  await surveys.updateMany({ teamId: 'lions' }, { $set: { enableAutoSend: true } });
});

/**
 * A question is found by its heading, which names the radio group.
 */
const question = (page: Page, name: string) => page.getByRole('radiogroup', { name });
/**
 * Values count from 1 and `nth` from 0: value 4 checks the radio button at index 3. `force` skips
 * Playwright's checks that the input can be clicked.
 */
const answer = (page: Page, name: string, value: number) =>
  question(page, name)
    .getByRole('radio')
    .nth(value - 1)
    .check({ force: true });
/**
 * A group has at most one checked button, so this is also the number of answered questions.
 */
const chosen = (page: Page) => page.locator('input[type=radio]:checked').count();

test('a player answers, closes the page, comes back, submits without a network, and the coach sees it', async () => {
  const surveyId = surveyIds.wellnessSurveyId;
  // The coach has just begun one more question.
  const begun = await questions.insert({ label: '', type: 'likert', weight: 0, created: new Date() });
  // It has no label yet, so the player must not see it. It stays in the survey for the tests that
  // follow.
  await surveys.updateOne({ _id: surveyId }, { $push: { questions: begun } });
  const instanceId = await Instances.createSurveyInstanceForUser(surveyId, 'leo');
  const path = `/player/take-survey/${surveyId}/${instanceId}`;
  const coach = await program.open({ path: '/main/team-summary', userId: 'ann', onOpen: withClock });
  // The coach's page has its first count before anything is answered, so the change at the end has
  // to reach a page that is already open.
  await coach.getByText('0 / 1').waitFor();

  const page = await program.open({ path, size: phone });
  // Mood is answered twice on purpose: the 4 has to replace the 2.
  await answer(page, 'Mood', 2);
  await answer(page, 'Mood', 4);
  await answer(page, 'Hours of Sleep', 3);
  // Closed right after the tap.
  const context = page.context();
  await page.close();

  // A new page in the same context shares its local storage, as when a player opens the browser
  // again.
  const later = await context.newPage();
  await later.goto(path);
  await question(later, 'Mood').waitFor();
  // Mood and Hours of Sleep have come back, and the changed answer counts once.
  await expect.poll(() => chosen(later)).toBe(2);
  // Six groups, without the question that has no label.
  expect(await later.getByRole('radiogroup').count()).toBe(6);
  await goOffline(later);
  for (const name of ['Muscle Soreness', 'Motivation', 'Stress Level', 'Quality of Sleep'])
    await answer(later, name, 5);
  await later.getByRole('button', { name: 'Leave Comments' }).click();
  await later.keyboard.type('Left knee hurts');
  await later.getByRole('button', { name: 'SUBMIT SURVEY' }).click();
  await later.getByText('All set, Thank you!').waitFor();
  // The player has been thanked although the server knows nothing of the submission yet.
  expect(await surveyInstances.get(instanceId)).toMatchObject({ complete: false });

  await context.setOffline(false);
  await expect
    .poll(() => surveyInstances.get(instanceId))
    .toMatchObject({
      complete: true,
      playerComments: 'Left knee hurts',
    });
  // The 4 is Mood, the 3 is Hours of Sleep and the four 5s were given offline. There is no 2, so
  // the earlier Mood answer was replaced. `sort` compares as text, which is fine for single
  // digits.
  expect((await responses.find({ surveyInstanceId: instanceId })).map((one) => one.answer).sort()).toEqual([
    3, 4, 5, 5, 5, 5,
  ]);
  await nextLooks(coach, coach.getByText('All surveys have been taken.'), 3000);
  await coach.getByText('Players left comments this week.').waitFor();

  await later.getByRole('button', { name: 'DONE' }).click();
  await later.waitForURL('**/player/surveys');
  // The link came by text, and the rest of the program doesn't know whose phone this is.
  await later.getByText("This phone hasn't been set up yet.").waitFor();
  // Going back from the list must not open the finished survey again.
  await later.goBack();
  expect(later.url()).not.toContain('take-survey');
});

test('with the system’s high contrast a player sees which answer is chosen', async () => {
  const surveyId = surveyIds.rpeSurveyId;
  const instanceId = await Instances.createSurveyInstanceForUser(surveyId, 'leo');
  const page = await program.open({
    path: `/player/take-survey/${surveyId}/${instanceId}`,
    size: phone,
    // Set before the page is used, so that the system's forced colours apply to its styles.
    onOpen: (opened) => opened.emulateMedia({ forcedColors: 'active' }),
  });
  // The spans beside the inputs are what a player sees and taps.
  const boxes = page.getByRole('radiogroup').first().locator('input + span');
  await boxes.nth(1).click();
  const letters = await boxes.evaluateAll((all) => all.map((one) => getComputedStyle(one).color));
  // The chosen answer's colour occurs once among them, so it differs from each of the others.
  expect(letters.filter((color) => color === letters[1])).toHaveLength(1);
});

test('a player whose surveys are still on their way is not told that there are none', async () => {
  await Instances.createSurveyInstanceForUser(surveyIds.wellnessSurveyId, 'kit');
  // Replaced as soon as the promise below is made. Calling it opens the gate for the server's
  // messages.
  let letThrough = () => {};
  const network = new Promise<void>((done) => {
    letThrough = done;
  });
  const page = await program.open({
    path: '/player/surveys',
    size: phone,
    onOpen: async (opened) => {
      await opened.addInitScript(() => localStorage.setItem('playerId', 'kit'));
      await opened.routeWebSocket('**', (socket) => {
        // Only what comes from the server is held back; what the page sends passes through.
        // Messages released together keep their order, because callbacks on one promise run in the
        // order they were added.
        socket.connectToServer().onMessage((text) => void network.then(() => socket.send(text)));
      });
    },
  });
  // The subscription can't become ready while the gate is shut, so this text appears because the
  // list's patience has run out.
  await page.getByText('surveys will appear here').waitFor();
  // The indicator beside the text tells the player that the answer is still awaited.
  await page.getByRole('status', { name: 'loading' }).waitFor();
  letThrough();
  await page.getByRole('button', { name: 'TAKE SURVEY' }).waitFor();
});

test('a player’s answers arrive though the phone, in a pocket by then, never hears that they did', async () => {
  const surveyId = surveyIds.wellnessSurveyId;
  const instanceId = await Instances.createSurveyInstanceForUser(surveyId, 'leo');
  const page = await program.open({
    path: `/player/take-survey/${surveyId}/${instanceId}`,
    size: phone,
    // None of them ever comes.
    onOpen: (opened) => interceptAnswers(opened, ['submitAnswerForUser', 'submitSurveyForUserEx'], () => {}),
  });
  await question(page, 'Mood').waitFor();
  // Whatever is waiting goes out together, such as after a bad moment of the network.
  await goOffline(page);
  // Both taps wait in the outbox together. The 5 was given last and must win.
  for (const value of [1, 5]) await answer(page, 'Mood', value);
  await answer(page, 'Motivation', 3);
  await page.getByRole('button', { name: 'SUBMIT SURVEY' }).click();
  await page.context().setOffline(false);
  await expect.poll(() => surveyInstances.get(instanceId)).toMatchObject({ complete: true });
  const given = await responses.find({ surveyInstanceId: instanceId });
  // Just the two answered questions have a response: 3 for Motivation and 5 for Mood. The
  // submission is accepted with the others left open.
  expect(given.map((one) => one.answer).sort()).toEqual([3, 5]);
});

test('another survey on the same device begins with nothing of the one before, and a list shows how each ended', async () => {
  const surveyId = surveyIds.rpeSurveyId;
  // Two instances of one survey, so that nothing but the instance id can keep their answers apart.
  const [first, second] = await Promise.all([1, 2].map(() => Instances.createSurveyInstanceForUser(surveyId, 'lea')));
  let ready: ReturnType<typeof followReady> | undefined;
  const page = await program.open({
    path: '/player/surveys',
    size: phone,
    onOpen: (opened) => {
      // Set up while the page is being opened, so that it is listening before the first
      // subscriptions.
      ready = followReady(opened);
      return opened.addInitScript(() => localStorage.setItem('playerId', 'lea'));
    },
  });
  await expect.poll(() => page.getByRole('button', { name: 'TAKE SURVEY' }).count()).toBe(2);
  await page.waitForLoadState('networkidle');
  await ready?.('getAllQuestionTypes');
  // The list loads both open surveys ahead. Waiting for the two makes sure that either can be
  // opened offline.
  await ready?.('loadSurvey', 2);
  await goOffline(page);
  await page.getByRole('button', { name: 'TAKE SURVEY' }).first().click();
  await question(page, 'What is your stress level').waitFor();
  await page.context().setOffline(false);
  // A full page load, so what follows comes from what was kept and not from memory.
  await page.goto(`/player/take-survey/${surveyId}/${first}`);
  await page.getByRole('checkbox', { name: 'Weights' }).check({ force: true });
  await page.getByRole('checkbox', { name: 'Practice' }).check({ force: true });
  await answer(page, 'What is your stress level', 1);
  await page.goto(`/player/take-survey/${surveyId}/${second}`);
  await question(page, 'What is your stress level').waitFor();
  // The kept work belongs to the first instance and must not show up in the second.
  expect(await chosen(page)).toBe(0);
  expect(await page.getByRole('checkbox', { name: 'Weights' }).isChecked()).toBe(false);

  // Nothing was tapped there: the first one goes on as it was.
  await page.goto(`/player/take-survey/${surveyId}/${first}`);
  await question(page, 'What is your stress level').waitFor();
  await expect.poll(() => chosen(page)).toBe(1);
  // Practice and Weights were ticked before. Adding Game and removing Weights leaves Practice and
  // Game, in the order of the list of activities.
  await page.getByRole('checkbox', { name: 'Game' }).check({ force: true });
  await page.getByRole('checkbox', { name: 'Weights' }).uncheck({ force: true });
  await page.getByRole('button', { name: 'SUBMIT SURVEY' }).click();
  await page.getByRole('button', { name: 'DONE' }).click();
  await page.getByRole('img', { name: 'Complete' }).first().waitFor();
  // Submitting the first one leaves the second open.
  await expect.poll(() => page.getByRole('button', { name: 'TAKE SURVEY' }).count()).toBe(1);
  await expect
    .poll(() => surveyInstances.get(first ?? ''))
    .toMatchObject({ complete: true, todaysActivities: ['Practice', 'Game'] });

  // It was the same survey twice, so neither is missed once its time is over.
  await surveyInstances.updateMany({ playerId: 'lea' }, { $set: { created: daysAgo(2) } });
  // The second was never answered, yet it counts as complete because the same survey was taken in
  // the other instance.
  await expect.poll(() => page.getByRole('img', { name: 'Complete' }).count()).toBe(2);
});

test('a phone whose storage is full sends its answers all the same', async () => {
  const surveyId = surveyIds.wellnessSurveyId;
  const instanceId = await Instances.createSurveyInstanceForUser(surveyId, 'leo');
  const page = await program.open({
    path: `/player/take-survey/${surveyId}/${instanceId}`,
    size: phone,
    onOpen: (opened) =>
      opened.addInitScript(() => {
        // Replaced on the prototype, so that each write to local or session storage fails as it
        // does when the quota is used up.
        Storage.prototype.setItem = () => {
          throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
        };
      }),
  });
  await answer(page, 'Mood', 2);
  await page.getByRole('button', { name: 'SUBMIT SURVEY' }).click();
  await page.getByText('All set, Thank you!').waitFor();
  await expect.poll(() => surveyInstances.get(instanceId)).toMatchObject({ complete: true });
  // Exactly one response, so the answer was sent from memory and not lost with the failed write.
  expect(await responses.find({ surveyInstanceId: instanceId })).toMatchObject([{ answer: 2 }]);
});

test('a phone that loses its network while the other screens load still shows them when it is back', async () => {
  let failed: Promise<unknown> | undefined;
  const page = await program.open({
    path: '/player/surveys',
    size: phone,
    onOpen: async (opened) => {
      await opened.addInitScript(() => localStorage.setItem('playerId', 'leo'));
      // The code of the weights.
      await answerOnce(opened, '**/assets/survey-input-*', (route) => route.abort());
      // The wait begins before the page loads; started later, it could miss the failure.
      failed = opened.waitForEvent('requestfailed');
    },
  });
  await failed;
  // Going offline and back gives the page the change of network after which it has to recover.
  await goOffline(page);
  await page.context().setOffline(false);
  await page.getByRole('button', { name: 'Weight' }).click();
  await page.getByRole('button', { name: 'RECORD NEW WEIGHT' }).waitFor();
});
