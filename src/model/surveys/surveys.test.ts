/*
 * Exercises surveys from end to end: most calls go through a wire client to an endpoint over a
 * test store, and what they left behind is then read from the collections. One team's two surveys
 * are created before the tests and shared by them, as is the store. So the order of the tests
 * matters: the counts for assistants need the instance that leo completes near the start, and
 * tests that change weights, question lists or teams put them back. Answers are sent in the order
 * of a survey's questions, which ties each expected score to known weights.
 */
import { beforeAll, expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { watch } from '../../platform/store/changes.server';
import { players } from '../people/records.server';
import { createInitialSurveys } from './initial-surveys.server';
import { surveyPublications } from './publications.server';
import { questionMethods, questionPublications } from './question.server';
import { QuestionTypes, questionTypePublications } from './question-types.server';
import { questions, responses, surveyInstances, surveys } from './records.server';
import { Survey, surveyMethods } from './survey.server';

/**
 * A method or publication that a test calls by name has to be registered here, including the one
 * that lets a client act as a coach.
 */
const served = useEndpoint({
  methods: [becoming, surveyMethods, questionMethods],
  publications: [surveyPublications, questionPublications, questionTypePublications],
});
useStore();
useClubs();

/**
 * Both ids are empty until beforeAll has run, so only code inside a test may read them. The table
 * of test.each is built earlier and would see empty strings.
 */
let wellness = '';
let rpe = '';

beforeAll(async () => {
  // Loading twice is deliberate: the first test expects exactly three question types, so a second
  // load must not add copies.
  await QuestionTypes.loadFixture();
  await QuestionTypes.loadFixture();
  const created = await createInitialSurveys({ coachId: 'ann', teamId: 'lions', localTimeZone: 'America/New_York' });
  [wellness, rpe] = [created.wellnessSurveyId, created.rpeSurveyId];
});

const hour = 60 * 60 * 1000;
/**
 * Reckoned from the moment of the call, so ago(0) is now and ago(24) is already slightly more than
 * a day old when the server looks at it.
 */
const ago = (hours: number) => new Date(Date.now() - hours * hour);
/**
 * Keeps survey order, which lets callers pair answers with questions by index. A missing survey
 * gives an empty list rather than an error.
 */
const questionsOf = async (surveyId: string) => (await surveys.get(surveyId))?.questions ?? [];

/** Answers and submits a survey as a phone does: without waiting between the calls. */
async function submit(surveyId: string, instanceId: string, answers: readonly unknown[], extra?: object) {
  const phone = await WireClient.connect(served.url());
  const asked = await questionsOf(surveyId);
  // Each call is sent as the map runs. Fewer answers than questions leave the later questions
  // untouched, so a list of one changes just the first answer.
  const calls = answers.map((answer, index) =>
    phone.call('submitAnswerForUser', { surveyId, questionId: asked[index], answer, _inst: instanceId }),
  );
  // Sent while the answers may still be unanswered by the server, so the score is right only if
  // the server finishes them before it handles the submission.
  const submission = phone.call('submitSurveyForUserEx', { surveyInstanceId: instanceId, startedOn: ago(0), extra });
  // A refused answer comes back as a message with an error and does not reject, so a refusal goes
  // unnoticed here; only the submission's message is returned.
  await Promise.all(calls);
  return submission;
}

test('a new team starts with two surveys, which its players can answer', async () => {
  expect(await surveys.get(wellness)).toMatchObject({
    title: 'Wellness',
    surveyType: 'wellness',
    coach: 'ann',
    teamId: 'lions',
    enableAutoSend: false,
    enableSMS: true,
    localSurveyDeliveryTime: '09:00',
    localSurveyCoachUpdateTime: '12:00',
  });
  // Body weights are 0.55 of the wellness survey and 0.6 of the other; the expected group scores
  // further down are worked out from these shares.
  for (const [surveyId, count, body] of [[wellness, 6, 0.55] as const, [rpe, 5, 0.6] as const]) {
    const loaded = await Survey.loadSurveyForUser(surveyId);
    // Without a group it adds up all the weights, which have to make 1 for a score to stay on the
    // scale of the answers. The sums are compared loosely because fractions such as 0.55 are not
    // exact in floating point.
    const weight = (group?: string) =>
      loaded?.questions
        .filter(({ questionGroup }) => !group || questionGroup === group)
        .reduce((sum, question) => sum + question.weight, 0);
    expect(loaded?.questions).toHaveLength(count);
    expect(weight()).toBeCloseTo(1);
    expect(weight('body')).toBeCloseTo(body);
  }
  const types = await QuestionTypes.getQuestionTypes();
  expect(types.map(({ type }) => type)).toEqual(['likert', 'emojiLikert', 'sleepLikert']);
});

test('answers sent right before a submission count, and the score is exact', async () => {
  const instanceId = await Survey.createSurveyInstanceForUser(wellness, 'leo');
  const phone = await WireClient.connect(served.url());
  // Subscribed before the submission, which goes over another connection, so that the completed
  // instance reaches this one as a change.
  await phone.subscribe('s', 'getSurveys', 'leo');
  // The first question weighs 0.2, so the score is 1 × 0.2 + 4 × 0.8 = 3.4. The text '4' has to
  // count as the number, and the last answer has to be in although nothing waited for it.
  const answer = await submit(wellness, instanceId, [1, '4', 4, 4, 4, 4], { playerComments: 'Fine' });
  expect(answer.result).toEqual({ score: 3.4 });

  // Only the first answer is sent again. The other five are still stored as 4, so the score
  // becomes 4, with 4 × 0.55 = 2.2 for body and 4 × 0.45 = 1.8 for mind. The comment of the first
  // submission survives, as this one brings none.
  const again = await submit(wellness, instanceId, [4]);
  expect(again.result).toEqual({ score: 4 });
  expect(await surveyInstances.get(instanceId)).toMatchObject({
    complete: true,
    score: 4,
    groupScores: { body: 2.2, mind: 1.8 },
    playerComments: 'Fine',
    startedOn: expect.any(Date),
    completedOn: expect.any(Date),
  });
  const stored = await responses.find({ surveyInstanceId: instanceId });
  // Still six: the repeated answer replaced the stored one and set its update time instead of
  // adding a seventh.
  expect(stored).toHaveLength(6);
  expect(stored[0]).toMatchObject({ answer: 4, playerId: 'leo', updated: expect.any(Date) });
  await phone.next(
    (message) => message.msg === 'changed' && message.id === instanceId && message.fields?.complete === true,
  );
});

test('an answer counts for the survey that was sent, and only if that asks the question', async () => {
  const instanceId = await Survey.createSurveyInstanceForUser(wellness, 'leo');
  const [asked = '', later = ''] = await questionsOf(wellness);
  const [foreign = ''] = await questionsOf(rpe);
  const phone = await WireClient.connect(served.url());
  const answer = async (questionId: string, of: object = {}) => {
    // The survey named here is deliberately the wrong one, as the instance belongs to the wellness
    // survey. The overrides come last, so a call can replace the answer or the instance.
    const given = { surveyId: rpe, questionId, answer: 3, _inst: instanceId, ...of };
    return (await phone.call('submitAnswerForUser', given)).error?.error;
  };
  const before = await responses.count();
  // Sent at once, so a refusal in the middle must not hold up its neighbours. No error code means
  // the answer was accepted; 404 is for the question that only the other survey asks.
  expect(await Promise.all([answer(asked), answer(foreign), answer(later)])).toEqual([undefined, 404, undefined]);
  expect([await answer('any'), await answer(asked, { _inst: 'any' })]).toEqual([404, 404]);
  expect(await responses.count()).toBe(before + 2);
  // The stored survey is that of the instance, not the one the phone named.
  expect(await responses.find({ surveyInstanceId: instanceId })).toMatchObject([
    { surveyId: wellness, questionId: asked, playerId: 'leo' },
    { surveyId: wellness, questionId: later, playerId: 'leo' },
  ]);

  // The coach takes a question out while the player is still changing its answer.
  await Survey.removeQuestionFromSurvey(wellness, asked);
  // Accepted although the survey no longer asks the question, because this instance already has an
  // answer to it.
  expect(await answer(asked, { answer: 5 })).toBeUndefined();
  expect(await responses.findOne({ surveyInstanceId: instanceId, questionId: asked })).toMatchObject({ answer: 5 });
  // Puts the question back in first place. After the removal the list begins with the second
  // question, so slice(1) drops that before both are set in front. Later tests take the first
  // question by index.
  await surveys.updateOne(
    { _id: wellness },
    { $set: { questions: [asked, later, ...(await questionsOf(wellness)).slice(1)] } },
  );
  // Leo must be left with one instance and its six answers, which the test for assistants counts.
  await surveyInstances.remove({ _id: instanceId });
  await responses.remove({ surveyInstanceId: instanceId });
});

test('submitting a survey changes the record of its player once', async () => {
  const instanceId = await Survey.createSurveyInstanceForUser(wellness, 'lea');
  let changes = 0;
  // Watching starts after the instance is created and ends after the submission, so six answers
  // and a submission together may write the player's record just once.
  const stop = watch({ collection: 'players', changed: () => changes++ });
  // The 1 brings the warning about soreness, while the 3 for sleep brings none. That 3 is shown as
  // '6-7' and as 3 / 5 = 0.6.
  await submit(wellness, instanceId, [1, 5, 5, 3, 5, 5]);
  stop();
  expect(changes).toBe(1);
  const instance = await surveyInstances.get(instanceId);
  // Lea has no completed survey from before today, so there is nothing to average: the seven-day
  // total is NaN, while the one-day average is null.
  expect(await players.get('lea')).toMatchObject({
    coachWarning: 'TODAY: Soreness',
    playerColor: null,
    scoreDetail: { oneDayAverage: null },
    latestSurveyScores: { [wellness]: { totals: { sevenDay: { total: Number.NaN } } } },
    latestSurveyResponses: {
      [wellness]: {
        surveyTitle: 'Wellness',
        updated: instance?.completedOn,
        lastCompleteSurveyInstance: instance?.created,
        responses: expect.arrayContaining([
          { label: 'Sleep (hrs)', answer: 3, answerValue: '6-7', answerPercent: 0.6 },
        ]),
      },
    },
  });
});

// Each row is wrapped in a list of its own because test.each spreads a row into arguments; the
// last row thus sends the list [4] itself. Whole numbers from 1 to 5 remain, and the text '4' is
// accepted elsewhere while '' and '4.5' are not.
test.each([[''], ['four'], [4.5], ['4.5'], [0], [6], [Number.NaN], [null], [[4]]])(
  'the answer %O to a survey’s question is refused',
  async (answer) => {
    // An hour old and incomplete, so the instance is still open and the refusal can only come from
    // the answer.
    const instanceId = await surveyInstances.insert({
      surveyId: rpe,
      playerId: 'lea',
      complete: false,
      created: ago(1),
    });
    const phone = await WireClient.connect(served.url());
    const sent = { surveyId: rpe, questionId: (await questionsOf(rpe))[0], answer, _inst: instanceId };
    expect(await phone.call('submitAnswerForUser', sent)).toMatchObject({ error: { error: 400 } });
    // The refusal has to come before anything is stored.
    expect(await responses.count({ surveyInstanceId: instanceId })).toBe(0);
    await surveyInstances.remove({ _id: instanceId });
  },
);

test('submitting a survey can’t set its score or player, and a survey that isn’t there can’t be submitted', async () => {
  const instanceId = await Survey.createSurveyInstanceForUser(rpe, 'lea');
  // Of the extra fields only the activities are taken over. The score stays 5, reckoned from the
  // answers, and the player stays lea.
  await submit(rpe, instanceId, [5, 5, 5, 5, 5], { todaysActivities: ['Practice'], score: 99, playerId: 'rex' });
  const completed = await surveyInstances.get(instanceId);
  expect(completed).toMatchObject({ score: 5, todaysActivities: ['Practice'], playerId: 'lea' });
  // Without the first question's 0.2, all fives give 5 × 0.8 = 4: body falls to 5 × 0.4 = 2 and
  // mind stays at 5 × 0.4 = 2. The weights are not scaled back up to 1, and rescoring leaves every
  // other field of the instance as it was.
  await questions.updateOne({ _id: (await questionsOf(rpe))[0] }, { $set: { weight: 0 } });
  await Survey.rescoreAllCompletedSurveys('ann');
  expect(await surveyInstances.get(instanceId)).toEqual({
    ...completed,
    score: 4,
    groupScores: { body: 2, mind: 2 },
  });
  // Restores the weight, as the survey is shared with the tests that follow.
  await questions.updateOne({ _id: (await questionsOf(rpe))[0] }, { $set: { weight: 0.2 } });
  // With no answers to send, the 404 is that of the submission itself.
  expect(await submit(rpe, 'gone', [])).toMatchObject({ error: { error: 404 } });
});

test("a player's averages cover the days before today", async () => {
  const asked = await questionsOf(wellness);
  // The same answer to every question makes the score equal to it, as the weights add up to 1. The
  // instance is backdated but submitted now, so the averages must go by its creation and not by
  // its completion.
  const completed = async (days: number, answer: number) => {
    const created = ago(24 * days);
    const id = await surveyInstances.insert({ surveyId: wellness, playerId: 'kit', complete: false, created });
    await submit(
      wellness,
      id,
      asked.map(() => answer),
    );
  };
  // Kit joins the lions for this test, and the record then has scores for both of that team's
  // surveys, even the one kit was never sent.
  await players.updateOne({ _id: 'kit' }, { $set: { teams: ['kites', 'lions'] } });
  for (const [days, answer] of [
    [0, 1],
    [1, 2],
    [2, 3],
    [6, 4],
    [20, 5],
    [30, 1],
  ] as const) {
    await completed(days, answer);
  }
  const latest = (await players.get('kit'))?.latestSurveyScores;
  expect(Object.keys(latest ?? {}).sort()).toEqual([wellness, rpe].sort());
  // Today's 1 is left out. One day gives 2, three days (2 + 3) / 2 = 2.5, seven days (2 + 3 + 4) /
  // 3 = 3 and twenty-one days (2 + 3 + 4 + 5) / 4 = 3.5; the survey of 30 days ago is too old.
  // Changes are measured against the twenty-one days: (2 − 3.5) / 3.5 = −42.86 %, and 0 for that
  // span itself.
  expect(latest?.[wellness]).toMatchObject({
    totals: {
      singleDay: { total: 2, body: 1.1, mind: 0.9, Mood: 2 },
      threeDay: { total: 2.5 },
      sevenDay: { total: 3, 'Sleep (hrs)': 3 },
      twentyOneDay: { total: 3.5, Mood: 3.5 },
    },
    percentChange: { singleDayChange: { total: -42.86 }, twentyOneDayChange: { total: 0, Mood: 0 } },
  });
  // A survey without completed instances has a total of NaN and no entries for groups or
  // questions.
  expect(latest?.[rpe]?.totals.sevenDay).toEqual({ total: Number.NaN });
  await players.updateOne({ _id: 'kit' }, { $set: { teams: ['kites'] } });
});

test('a survey that was sent to a player is open for a day', async () => {
  const at = (created: Date) => surveyInstances.insert({ surveyId: rpe, playerId: 'rex', complete: false, created });
  // The two sides of the limit: exactly 24 hours has expired, 23 hours is still open.
  const [missed, open] = [await at(ago(24)), await at(ago(23))];
  const ids = (found: readonly { _id: string }[]) => found.map(({ _id }) => _id);
  expect(ids(await Survey.getIncompleteSurveysForUser('rex'))).toEqual([open]);
  expect(ids(await Survey.getCompleteOrExpiredSurveysForUser('rex'))).toEqual([missed]);

  // Even an instance of 100 days ago is published to its player. The survey is sent once, although
  // three instances refer to it.
  const old = await at(ago(24 * 100));
  const phone = await WireClient.connect(served.url());
  await phone.subscribe('s', 'getSurveys', 'rex');
  const sent = phone.documents().flatMap((message) => ('id' in message ? message.id : []));
  expect(sent.sort()).toEqual([missed, open, old, rpe].sort());
});

test('players with open surveys are listed once, and only to coaches who see them', async () => {
  // All three are younger than a day and so open at once, which would list leo three times if the
  // ids were not made unique.
  const sent = [0, 1, 21].map((hours) => ({ surveyId: rpe, playerId: 'leo', complete: false, created: ago(hours) }));
  const added = await surveyInstances.insertMany(sent);
  const incomplete = async (coach: string) => {
    const client = await clientOf(served.url(), coach);
    const { result } = await client.call('getPlayerIdsWithIncompleteSurveys', coach, 'lions');
    return result as Awaited<ReturnType<typeof Survey.getPlayerIdsWithIncompleteSurveys>> | undefined;
  };
  const seen = await incomplete('ann');
  expect(seen?.playerIncompleteIds).toContain('leo');
  expect(seen?.playerIncompleteIds.filter((id) => id === 'leo')).toHaveLength(1);
  // Unlike the list of incomplete ids, this one may name a player more than once.
  expect(seen?.playersIdsAllSurveys.filter((id) => id === 'leo').length).toBeGreaterThanOrEqual(2);
  // This coach sees lea but not leo, so leo's open surveys must not show up in either list.
  expect(await incomplete('grouped')).toEqual({ playerIncompleteIds: [], playersIdsAllSurveys: ['lea'] });
  // No access gives no result at all, which differs from the empty list of a coach who sees
  // players without open surveys.
  expect(await incomplete('none')).toBeUndefined();
  expect(await incomplete('bob')).toBeUndefined();
  // Otherwise these would be among leo's instances in the next test and upset its counts.
  await surveyInstances.remove({ _id: { $in: added } });
});

test('assistants work on the surveys of the head coach, others get nothing', async () => {
  const questionId = (await questionsOf(wellness))[0];
  const instances = await surveyInstances.find({ playerId: 'leo' });
  const subscriptions: [string, ...unknown[]][] = [
    ['getMySurveys', 'lions'],
    ['getMySurveysAndQuestions', 'lions'],
    ['getSurveysAndQuestions', [wellness, rpe], 'lions'],
    ['getSurveyAndQuestions', wellness, 'lions'],
    ['getSurveyQuestions', [questionId]],
    ['getSevenDaySurveyForPlayer', 'leo'],
    ['getResponsesForSurveyInstances', instances.map(({ _id }) => _id)],
  ];
  const counts = (coach: string) =>
    Promise.all(
      subscriptions.map(async ([name, ...params]) => {
        // Each subscription gets a connection of its own, so documents that several of them
        // publish are counted for each.
        const client = await clientOf(served.url(), coach);
        await client.subscribe('s', name, ...params);
        return client.documents().length;
      }),
    );
  const answers = 6;
  // 13 is two surveys with their 6 + 5 questions, and 7 is one survey with its 6. The final 1 in
  // the last count is the answer scale, which strangers get too.
  expect(await counts('ann')).toEqual([2, 13, 13, 7, 1, 1, answers + answers + 1]);
  expect(await counts('all')).toEqual([2, 13, 13, 7, 1, 1, answers + answers + 1]);
  for (const stranger of ['bob', 'none']) {
    // The scale of the sleep answers belongs to everybody.
    expect(await counts(stranger)).toEqual([0, 0, 0, 0, 0, 0, 1]);
  }
});

test('nobody without access changes the surveys and questions of a club', async () => {
  const [questionId = ''] = await questionsOf(wellness);
  // Whole collections are kept for comparison, so a stray insert shows up as well as a change.
  const before = [await surveys.find(), await questions.find(), await surveyInstances.find()];
  // A coach of another club, a user without access and a connection that has not signed in must
  // all be treated alike.
  for (const client of [
    await clientOf(served.url(), 'bob'),
    await clientOf(served.url(), 'none'),
    await WireClient.connect(served.url()),
  ]) {
    const answers = [
      await client.call('updateSurveyAutoSend', { surveyId: wellness, enableAutoSend: true }),
      await client.call('updateSurveyWithQuestionIds', { surveyId: wellness, surveyTitle: 'Mine', questionIds: [] }),
      await client.call('updateSurveyDeliveryTimes', { surveyId: wellness, enableAutoSend: true }),
      await client.call('surveyAddNewQuestionToSurvey', wellness, questionId),
      await client.call('questionInsertOrUpdate', { _id: questionId, label: 'Mine' }),
      await client.call('questionRemove', questionId),
      await client.call('createInitialSurveys', { coachId: 'ann', teamId: 'lions' }),
      await client.call('createSurveyInstanceAndLinkForTeam', wellness, 'lions'),
      await client.call('resetJobsAfterUpdate', wellness),
      await client.call('getActiveTeamSurveys', { teamId: 'lions' }),
      await client.call('updateLatestScoreForAllPlayers', 'ann'),
      await client.call('get30DayResponsesForPlayer', 'leo'),
    ];
    // The id differs with each call and is dropped. What remains has neither a result nor an
    // error: these calls are turned down silently.
    for (const { id: _, ...answer } of answers) expect(answer).toEqual({ msg: 'result' });
  }
  expect([await surveys.find(), await questions.find(), await surveyInstances.find()]).toEqual(before);
});

test('a survey can’t take in a question of another club', async () => {
  const bob = await clientOf(served.url(), 'bob');
  const { result } = await bob.call('createInitialSurveys', { coachId: 'bob', teamId: 'dogs', localTimeZone: 'UTC' });
  const { rpeSurveyId: surveyId } = result as { rpeSurveyId: string };
  const before = await questionsOf(surveyId);
  const [foreign = ''] = await questionsOf(wellness);
  // Both ways into a survey's list are tried, adding one question and saving the whole list.
  await bob.call('surveyAddNewQuestionToSurvey', surveyId, foreign);
  await bob.call('updateSurveyWithQuestionIds', { surveyId, surveyTitle: 'Theirs', questionIds: [foreign] });
  expect(await questionsOf(surveyId)).toEqual(before);

  const added = await bob.call('questionInsertOrUpdate', { label: 'Own', weight: '' });
  await bob.call('surveyAddNewQuestionToSurvey', surveyId, added.result);
  // A question of the coach's own is accepted and goes to the end.
  expect(await questionsOf(surveyId)).toEqual([...before, added.result]);
  // An empty label leaves the old one in place, and a weight that is no number ends up as 0 and
  // not as NaN, which would spoil every score it entered.
  await bob.call('questionInsertOrUpdate', { _id: added.result, label: '', weight: Number.NaN, questionGroup: 'Body' });
  expect(await questions.get(String(added.result))).toMatchObject({ label: 'Own', weight: 0, questionGroup: 'Body' });
});

test('settings that a survey is saved without are emptied, and unusable times refused', async () => {
  const ann = await clientOf(served.url(), 'ann');
  // Stored directly, with one question listed twice, to show further down that removal takes out
  // both places.
  const surveyId = await surveys.insert({ title: 'Old', questions: ['a', 'b', 'a'], coach: 'ann', teamId: 'kites' });
  const saved = { surveyId, surveyTitle: 'New', questionIds: ['a', 'b', 'a'], localSurveyDeliveryTime: '07:30' };
  // One unusable time refuses the whole save.
  expect(await ann.call('updateSurveyWithQuestionIds', { ...saved, localSurveyReminderTime: '7 am' })).toMatchObject({
    error: { error: 400 },
  });
  // Settings missing from this save become null, since it doesn't say which fields were changed.
  await ann.call('updateSurveyWithQuestionIds', saved);
  expect(await surveys.get(surveyId)).toMatchObject({
    title: 'New',
    localSurveyDeliveryTime: '07:30',
    localSurveyReminderTime: null,
    enableSMS: null,
    updatedBy: 'ann',
  });
  // A form on a slow link still has the old name and times.
  const greeting = { surveyTitle: 'Old', smsGreeting: 'Hi', changed: ['smsGreeting'] };
  // With a list of changed fields only those are stored: the greeting gets in, while the old title
  // and the time 06:00 are ignored.
  await ann.call('updateSurveyWithQuestionIds', { ...saved, localSurveyDeliveryTime: '06:00', ...greeting });
  expect(await surveys.get(surveyId)).toMatchObject({
    title: 'New',
    smsGreeting: 'Hi',
    localSurveyDeliveryTime: '07:30',
  });
  await Survey.removeQuestionFromSurvey(surveyId, 'a');
  expect(await questionsOf(surveyId)).toEqual(['b']);
  await Survey.deleteSurvey(surveyId, true);
  // Deleting again throws, so a caller learns that the survey was already gone.
  await expect(Survey.deleteSurvey(surveyId, true)).rejects.toThrow('no such survey');
});
