/*
 * Checks survey editing from both ends. The first test drives the browser's Survey and Question
 * modules on a stubbed page and compares what they show with the server's records, once for each
 * kind of coach. The second skips those modules and sends raw collection writes as a coach of
 * another club, expecting refusals and an unchanged store.
 */
import { when } from 'mobx';
import { beforeAll, expect, test, vi } from 'vitest';
import { useClubs, withCoaches } from '../../../test/clubs';
import { stubPage } from '../../../test/page';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { userPublications } from '../coaches/user.server';
import { createInitialSurveys } from './initial-surveys.server';
import { surveyPublications } from './publications.server';
import { questionMethods } from './question.server';
import { questions, surveys } from './records.server';
import { surveyMethods } from './survey.server';
import type { QuestionDoc, SurveyDoc } from './surveys';
import { questionWrites, surveyWrites } from './writes.server';

const served = useEndpoint({
  methods: [becoming, surveyMethods, questionMethods, surveyWrites, questionWrites],
  publications: [surveyPublications, userPublications],
});
useStore();
useClubs();

beforeAll(() => {
  stubPage(served.url());
  // Vitest runs a function returned from beforeAll as the teardown after the last test.
  return () => vi.unstubAllGlobals();
});

/** A page on which somebody is signed in. */
async function pageOf(userId: string) {
  // Makes the imports below load fresh modules, so each coach gets a separate account and
  // connection instead of the previous coach's.
  vi.resetModules();
  const { account, server, subscribe } = await import('../../platform/server.client');
  account.userId = userId;
  // Has to be answered before the subscriptions start, since what they send depends on who the
  // user is.
  await server().call('become', userId);
  const subscriptions = [subscribe('userData'), subscribe('getMySurveysAndQuestions', 'lions')];
  await when(() => subscriptions.every(({ ready }) => ready));
  // Imported without another reset, these modules share the connection and records that were just
  // set up.
  return { server, ...(await import('./survey.client')), ...(await import('./question.client')) };
}

test.each(withCoaches([['ann'], ['all']]))(
  '%s (%s) makes a survey for the team, changes it and deletes it',
  async (_, coach) => {
    const { server, Survey, Question } = await pageOf(coach);
    const asked = [
      await Question.add({ label: 'Legs?', weight: 0.5 }),
      await Question.add({ label: 'Head?', type: 'emojiLikert', weight: 0.5 }),
    ];
    // The tail of the positional settings: '09:00' comes back below as localSurveyDeliveryTime and
    // 'lions' as teamId.
    const rest = [true, 'Hello', null, 'UTC', '09:00', null, null, null, true, 'lions'] as const;
    const surveyId = await Survey.createSurveyWithQuestionIds('Today', asked, new Date(), null, null, ...rest);
    // Whoever is signed in, the survey belongs to 'ann'; only createdBy tells who made it.
    expect(await surveys.get(surveyId)).toMatchObject({
      coach: 'ann',
      createdBy: coach,
      teamId: 'lions',
      localSurveyDeliveryTime: '09:00',
      enableSMS: true,
    });
    expect(Survey.getSurveysForUser(undefined, 'lions').map(({ title }) => title)).toEqual(['Today']);
    await when(() => Survey.loadSurveyForUser(surveyId)?.questions.length === 2);

    await Question.update({ _id: asked[0] ?? '', label: 'Both legs?', weight: 0 });
    // The new label is stored, but the weight of 0 sent along with it is not: 0.5 stays.
    expect(await questions.get(asked[0] ?? '')).toMatchObject({ label: 'Both legs?', weight: 0.5, updatedBy: coach });
    await Survey.updateSurvey(surveyId, 'Later', null, null, null, false, null, null, 'UTC');
    // These settings carry no questions, so the list must survive the update.
    expect(Survey.getSurveyById(surveyId)).toMatchObject({ title: 'Later', questions: asked });

    await Survey.deleteSurvey(surveyId, true);
    expect(Survey.getSurveysForUser(undefined, 'lions')).toEqual([]);
    expect(await questions.find()).toEqual([]);
    // The page no longer holds the survey, so the second deletion fails at its own lookup.
    await expect(Survey.deleteSurvey(surveyId, true)).rejects.toThrow('no such survey');
    server().close();
  },
);

test('a coach can’t write surveys or questions of another club, or use its questions in a survey', async () => {
  const { rpeSurveyId: theirs } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  const { rpeSurveyId: own } = await createInitialSurveys({ coachId: 'bob', teamId: 'dogs' });
  const [question = ''] = (await surveys.get(theirs))?.questions ?? [];
  // In no survey, so only its maker 'ann' has a claim to it.
  const loose = await questions.insert({ label: 'Draft', type: 'likert', weight: 1, createdBy: 'ann' });
  const before = [await surveys.find(), await questions.find()];

  const survey: Partial<SurveyDoc> = { title: 'Mine', questions: [], coach: 'bob', teamId: 'dogs' };
  const stolen: Partial<QuestionDoc> = { label: 'Mine', createdBy: 'bob' };
  const bob = await clientOf(served.url(), 'bob');
  // Each entry reaches across clubs in one respect: the team, the coach, a listed question or a
  // loose one. Bob's own survey is included, because moving it to the lions or to 'ann' must fail
  // too.
  const writes: [string, ...object[]][] = [
    ['/surveys/insert', { ...survey, teamId: 'lions' }],
    ['/surveys/insert', { ...survey, coach: 'ann' }],
    ['/surveys/insert', { ...survey, questions: [question] }],
    ['/surveys/insert', { ...survey, questions: [loose] }],
    ['/surveys/update', { _id: theirs }, { $set: survey }],
    ['/surveys/update', { _id: own }, { $set: { teamId: 'lions' } }],
    ['/surveys/update', { _id: own }, { $set: { coach: 'ann' } }],
    ['/surveys/update', { _id: own }, { $set: { questions: [question] } }],
    ['/surveys/remove', { _id: theirs }],
    ['/questions/insert', { ...stolen, createdBy: 'ann' }],
    ['/questions/update', { _id: question }, { $set: stolen }],
    ['/questions/update', { _id: loose }, { $set: stolen }],
    ['/questions/remove', { _id: question }],
    ['/questions/remove', { _id: loose }],
  ];
  for (const [method, ...params] of writes) {
    expect(await bob.call(method, ...params), method).toMatchObject({ error: { error: 403 } });
  }
  // This survey would be Bob's own, so it is the id alone that gets it refused, with 400 instead
  // of 403.
  expect(await bob.call('/surveys/insert', { ...survey, _id: '__proto__' })).toMatchObject({ error: { error: 400 } });
  const anybody = await WireClient.connect(served.url());
  // With nobody signed in, a createdBy of null must not count as a match for the absent user.
  expect(await anybody.call('/questions/insert', { ...stolen, createdBy: null })).toMatchObject({
    error: { error: 403 },
  });
  // An error answer alone would not prove that nothing was written.
  expect([await surveys.find(), await questions.find()]).toEqual(before);
});
