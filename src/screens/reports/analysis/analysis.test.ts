/*
 * Checks that three report pages catch up with new answers when a phone comes back to the
 * foreground. Surveys of two players are stored for the past four days, a page is opened, one more
 * day's answers are added, and the label of its first chart has to change. The tests share the
 * stored data, and each adds to it.
 */
import { beforeAll, expect, test } from 'vitest';
import { storeAnswered } from '../../../../test/answers';
import { useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { createInitialSurveys } from '../../../model/surveys/initial-surveys.server';
import { surveys } from '../../../model/surveys/records.server';
import type { SurveyDoc } from '../../../model/surveys/surveys';
import { PlayerScores } from '../../../model/wellness/player-scores.server';
import { dayLength } from '../../../platform/time/spans';

const program = useBrowsers();
let survey: SurveyDoc;

const answer = async (answers: number, daysAgo: number) => {
  const created = new Date(Date.now() - daysAgo * dayLength);
  // Lea answers 3 throughout while Leo varies, so the two differ from day to day. The averages are
  // asked for after each stored survey, and only for their effect.
  for (const playerId of ['leo', 'lea']) {
    await storeAnswered({ survey, playerId, created, answers: playerId === 'leo' ? answers : 3 });
    await PlayerScores.getPlayerAverages(playerId);
  }
};

beforeAll(async () => {
  await storeClubs();
  const { wellnessSurveyId } = await createInitialSurveys({ teamId: 'lions', coachId: 'ann', localTimeZone: 'UTC' });
  survey = (await surveys.get(wellnessSurveyId)) as SurveyDoc;
  // The first number is yesterday's: Leo answered 4 one day ago, 2 two days ago, then 4 and 3.
  for (const [daysAgo, answers] of [4, 2, 4, 3].entries()) await answer(answers, daysAgo + 1);
});

test.each(['trends', 'correlations', 'player-distribution/lions'])(
  'a phone that was in a pocket shows what the team has answered meanwhile: %s',
  async (path) => {
    const page = await program.open({ path: `/main/coach/settings/reports/${path}`, userId: 'ann' });
    const summary = () => page.getByRole('img', { name: /\d/ }).first().getAttribute('aria-label');
    const before = await summary();
    await answer(1, 1);
    // Ten minutes pass on the page's clock only. The event then stands in for taking the phone
    // out, as the tab was never really hidden.
    await page.clock.setFixedTime(Date.now() + 600_000);
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect.poll(summary).not.toBe(before);
  },
);
