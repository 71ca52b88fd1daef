/*
 * Checks that several copies of one survey on a day are judged alike wherever missing answers
 * show: the home summary, the lists for team and group, participation, compliance and the export.
 * The players and first answers are stored once, and the tests then move a faked clock forward and
 * add to the same store. Their order therefore matters, and a new test should take a time that
 * does not disturb the days of the others.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { Instances } from '../surveys/instances.server';
import { surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { GroupScores } from './group-scores.server';
import { PlayerDetails } from './player-details.server';
import { surveyExports } from './survey-exports.server';
import { TeamScores } from './team-scores.server';

useSettingsOf({});
useStore();
useClubs();

const team = { teamId: 'lions', coachId: 'ann' };

/** Leo answers in the morning, Lea only what the coach sends once more by hand. */
beforeAll(async () => {
  // Only `Date` is faked; real timers go on, so waiting for the store still works. New York is
  // four hours behind UTC on these days, which makes this 11:00 there.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T15:00:00Z') });
  const { wellnessSurveyId } = await createInitialSurveys({ ...team, localTimeZone: 'America/New_York' });
  await surveys.updateMany({ teamId: 'lions' }, { $set: { enableAutoSend: true } });
  const survey = (await surveys.get(wellnessSurveyId)) as SurveyDoc;
  // 9:00 and 10:30 in New York, both before the faked present.
  const [morning, byHand] = [new Date('2026-03-10T13:00:00Z'), new Date('2026-03-10T14:30:00Z')];
  // Both players get both copies and each completes a different one, so two of the four instances
  // stay open.
  for (const [playerId, created, complete] of [
    ['leo', morning, true],
    ['lea', morning, false],
    ['leo', byHand, false],
    ['lea', byHand, true],
  ] as const) {
    await storeAnswered({ survey, playerId, created, answers: complete ? 4 : {}, complete });
  }
});

// The second time is 25 hours after the morning copy but only 23 and a half after the one sent by
// hand, so a limit of one day would part the two.
test.each([
  ['the same day', '2026-03-10T15:00:00Z'],
  ['the next morning, when the daily one is more than a day old', '2026-03-11T14:00:00Z'],
])('who has taken one of two copies of a survey is late nowhere: %s', async (_, time) => {
  vi.setSystemTime(time);
  const { surveyCompletion } = await TeamScores.getSummaryOfHome(team);
  // Two players, not four instances: the open copies must not add to the total.
  expect(surveyCompletion).toMatchObject({ completePlayerCount: 2, totalPlayersWithRecentSurveys: 2 });
  expect((await TeamScores.getPlayersMissingSurveys(team)).playerDocs).toEqual([]);
  const ofGroup = await GroupScores.getPlayersMissingSurveysForGroup({ ...team, groupId: 'cubs' });
  expect(ofGroup?.playerDocs).toEqual([]);
  const { playerIncompleteIds } = await Instances.getPlayerIdsWithIncompleteSurveys('ann', 'lions');
  expect(playerIncompleteIds).toEqual([]);
  // Full participation, although half of the stored instances are open.
  expect(await TeamScores.getTeamWeeklyParticipation(team)).toMatchObject({ currentWeekParticipation: 1 });
  for (const playerId of ['leo', 'lea']) {
    const details = await PlayerDetails.getPlayerDetails({ userId: 'ann', teamId: 'lions', playerId });
    expect(details?.compliancePercentage).toBe(1);
  }
  const { data } = await surveyExports.exportPlayersMissingSurveysSimplified({
    teamId: 'lions',
    startDate: new Date('2026-03-10T15:00:00Z'),
  });
  // The first line is the header. Each player's row then has a name and three empty columns.
  expect(data.split('\n').slice(1)).toEqual(['"Young",,,', '"Abbot",,,']);
});

test('who has taken another survey of the day, or yesterday’s, still has this one to answer', async () => {
  vi.setSystemTime('2026-03-11T15:00:00Z');
  // Relies on the order in which the surveys are found: wellness first, the other second.
  const [wellness, rpe] = (await surveys.find({ teamId: 'lions' })) as [SurveyDoc, SurveyDoc];
  const created = new Date('2026-03-11T14:00:00Z');
  await storeAnswered({ survey: rpe, playerId: 'leo', created, answers: 4 });
  // The store helper returns the id of the instance, by which the open one is recognised below.
  const open = await storeAnswered({ survey: wellness, playerId: 'leo', created, answers: {}, complete: false });
  // The list must match in length too, so this also shows that Lea, who was sent nothing on this
  // day, is not in it.
  expect((await TeamScores.getPlayersMissingSurveys(team)).playerDocs).toMatchObject([
    { _id: 'leo', inCompleteSurveys: [{ _id: open }] },
  ]);
});

test('the daily survey of the evening is still to be answered by who has taken what was sent by hand at noon', async () => {
  vi.setSystemTime('2026-03-20T23:30:00Z');
  const [, rpe] = (await surveys.find({ teamId: 'lions' })) as [SurveyDoc, SurveyDoc];
  // Noon and 19:00 in New York; the latter is the time that `delivery` names. The clock stands at
  // 19:30.
  const [noon, evening] = [new Date('2026-03-20T16:00:00Z'), new Date('2026-03-20T23:00:00Z')];
  // Only the evening copies carry a `delivery`; those sent by hand have none.
  const daily = { survey: rpe, created: evening, delivery: '2026-03-20 19:00' };
  for (const playerId of ['leo', 'lea']) await storeAnswered({ survey: rpe, playerId, created: noon, answers: 4 });
  await storeAnswered({ ...daily, playerId: 'leo', answers: 4 });
  const open = await storeAnswered({ ...daily, playerId: 'lea', answers: {}, complete: false });

  const { surveyCompletion } = await TeamScores.getSummaryOfHome(team);
  expect(surveyCompletion).toMatchObject({ completePlayerCount: 1, incompletePlayerIds: ['lea'] });
  expect((await TeamScores.getPlayersMissingSurveys(team)).playerDocs).toMatchObject([
    { _id: 'lea', inCompleteSurveys: [{ _id: open }] },
  ]);
  const { playerIncompleteIds } = await Instances.getPlayerIdsWithIncompleteSurveys('ann', 'lions');
  expect(playerIncompleteIds).toEqual(['lea']);
  // Four instances on this day, two at noon and two in the evening, of which only Lea's evening
  // one is open.
  expect(await TeamScores.getTeamWeeklyParticipation(team)).toMatchObject({ currentWeekParticipation: 3 / 4 });
  const details = await PlayerDetails.getPlayerDetails({ userId: 'ann', teamId: 'lions', playerId: 'lea' });
  // Lea has answered at noon and not in the evening: one of two.
  expect(details?.compliancePercentage).toBe(1 / 2);

  // What was sent by hand later stands for it.
  await storeAnswered({ survey: rpe, playerId: 'lea', created: new Date('2026-03-20T23:20:00Z'), answers: 4 });
  // This copy was created at 19:20, after the daily one of 19:00, and so closes it, which the one
  // of noon did not.
  expect((await TeamScores.getSummaryOfHome(team)).surveyCompletion).toMatchObject({ completePlayerCount: 2 });
  const missing = await TeamScores.getPlayersMissingSurveys(team);
  expect(missing.playerDocs).toEqual([]);
  // A kiosk offers it all the same, as the player's phone does.
  expect(missing.otherDocs).toMatchObject([{ _id: 'lea', inCompleteSurveys: [{ _id: open }] }]);
});
