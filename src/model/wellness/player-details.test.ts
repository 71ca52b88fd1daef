/*
 * Checks what a coach sees of a player, with answers simple enough to work out each average by
 * hand. Most tests call PlayerDetails and PlayerScores directly; the one about two coaches goes
 * through a served method, since the answer there depends on who calls. They share the store, the
 * fixed time and the wellness survey made at the start. The test on ordering relabels questions
 * and writes made-up scores onto the same player, so it belongs after those that read the computed
 * ones.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { daysAfter } from '../../platform/time/spans';
import { insertPackets } from '../packets/packet-table.server';
import { players, users } from '../people/records.server';
import { reactionTimes } from '../reaction/records.server';
import { teamSessions } from '../sessions/records.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { questions, surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { playerWeights } from '../weights/records.server';
import { PlayerDetails, type PlayerDetailsRecord, playerDetailsMethods } from './player-details.server';
import { PlayerScores } from './player-scores.server';

const served = useEndpoint({ methods: [playerDetailsMethods, becoming], publications: [] });
useStore();
useClubs();

const now = new Date('2026-01-05T15:00:00Z');
/**
 * Days are expected as their midnight in UTC, while answers are stored at 15:00.
 */
const today = new Date('2026-01-05T00:00:00Z');
const asked = { userId: 'ann', teamId: 'lions', playerId: 'lea' };
let wellness: SurveyDoc;

/** Lea has answered 4 for two weeks of the old year and 2 since; today's survey is open. */
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now });
  // No such zone exists, so the coach has none that can be used, and the tests expect the days of
  // UTC.
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Nowhere/Town' } });
  const ids = await createInitialSurveys({ teamId: 'lions', coachId: 'ann', localTimeZone: 'UTC' });
  wellness = (await surveys.get(ids.wellnessSurveyId)) as SurveyDoc;
  // Makes 14 days of 4 (18 to 5 days ago), four days of 2 (4 to 1 days ago) and the incomplete
  // survey of today.
  for (let ago = 18; ago >= 0; ago--) {
    const created = daysAfter(now, -ago);
    const answered = { survey: wellness, playerId: 'lea', created, answers: ago > 4 ? 4 : 2, complete: ago > 0 };
    // The empty comment of two days ago is there to show that it is still listed among the
    // comments.
    await storeAnswered({ ...answered, playerComments: ago === 2 ? '' : `${ago} days ago` });
  }
  // The changes below are measured against the averages that this stores.
  await PlayerScores.getPlayerAverages('lea');
});

test('a player’s details cover the last week, also for a coach without a time zone', async () => {
  const weight = { uuid: '', playerId: 'lea', preWeight: null, postWeight: null, difference: null };
  // Days ago and weight. The 99 is older than a week and the null is no weight, which leaves (80 +
  // 82) / 2 = 81.
  const weights = [
    [8, 99],
    [6, 80],
    [2, 82],
    [1, null],
  ] as const;
  await playerWeights.insertMany(
    weights.map(([ago, dailyWeight]) => ({ ...weight, dailyWeight, date: daysAfter(now, -ago) })),
  );
  // The unfinished test with 0 ms must not count, or the average would be 150 instead of 300.
  const reaction = { coachId: 'ann', playerId: 'lea', created: now, completeByDate: now, recordedDate: now };
  await reactionTimes.insertMany([
    { ...reaction, completed: true, averageMs: 300 },
    { ...reaction, completed: false, averageMs: 0 },
  ]);
  const details = await PlayerDetails.getPlayerDetails(asked);
  // Eight surveys lie in the week, as the one of exactly seven days ago is included, and today's
  // is not taken yet.
  expect(details).toMatchObject({
    lastSurveyComments: '0 days ago',
    compliancePercentage: 7 / 8,
    averagePlayerWeight: 81,
    averageReactionTime: 300,
  });
  const [{ values }] = details?.bodyChangeGraphData ?? [{ values: [] }];
  // The average over the 18 completed days, 64 / 18 or about 3.56.
  const usual = (14 * 4 + 4 * 2) / 18;
  // The first three days, at 4, are above the usual and blue; the four at 2 are below it and red.
  expect(values.map(({ label, color }) => [label, color])).toEqual([
    ...[1, 2, 3].map((label) => [label, '#00A3DA']),
    ...[4, 5, 6, 7].map((label) => [label, 'red']),
  ]);
  // 4 / 3.56 is 1.125, so the graph shows the difference from the usual, 0.125, and not the ratio.
  expect(values[0]?.value).toBeCloseTo(4 / usual - 1, 9);
  expect(values[0]).toMatchObject({ day: daysAfter(today, -7), localDay: '2025-12-29' });
  const { surveyInstanceDocs } = await PlayerDetails.getPlayerComments({
    playerId: 'lea',
    startRange: daysAfter(now, -3),
  });
  // Today's survey has a comment too, but is left out because it is not complete.
  expect(surveyInstanceDocs.map(({ playerComments }) => playerComments)).toEqual(['1 days ago', '', '3 days ago']);
});

test('a coach who has one of a player’s teams sees only the sessions of that team', async () => {
  // Only for this test is leo on two teams, so that a coach can have one of them without the
  // other.
  await players.updateOne({ _id: 'leo' }, { $set: { teams: ['lions', 'kites'] } });
  for (const teamId of ['lions', 'kites']) {
    await teamSessions.insert({ _id: `${teamId}'s`, teamId, date: now, notes: `Only for ${teamId}` });
    const tag = { teamSessionId: `${teamId}'s` };
    // The packet's tag ties the player to the session.
    await insertPackets([{ clientId: teamId, playerId: 'leo', teamId, tag, reportTime: now, storedAt: now }]);
  }
  // Calls as the given coach. Both name the lions as the team, and still the sessions depend on
  // the coach: ann gets those of the kites as well.
  const notesFor = async (coach: string) => {
    const { result } = await (await clientOf(served.url(), coach)).call('getPlayerDetails', {
      userId: coach,
      teamId: 'lions',
      playerId: 'leo',
    });
    return (result as PlayerDetailsRecord).allTeamSessionsForPlayer.map(({ notes }) => notes).sort();
  };
  expect(await notesFor('ann')).toEqual(['Only for kites', 'Only for lions']);
  expect(await notesFor('all')).toEqual(['Only for lions']);
});

test('a player’s answers of a week come with the averages before each of its days', async () => {
  const [questionId = ''] = wellness.questions;
  const { acuteResults, chronicResults, responseArray } = await PlayerScores.getSevenDayChronicAcuteNumbers({
    playerId: 'lea',
    questionId,
  });
  // Eight midnights, from 29 December to today.
  const week = Array.from({ length: 8 }, (_, index) => daysAfter(today, index - 7).getTime());
  expect(acuteResults.map(([day]) => day)).toEqual(week);
  // The seven days before today hold three answers of 4 and four of 2, so 20 / 7 or about 2.86.
  // Today's own 2 doesn't count.
  expect(acuteResults.at(-1)?.[1]).toBeCloseTo((3 * 4 + 4 * 2) / 7, 9);
  expect(chronicResults.at(-1)?.[1]).toBeCloseTo((14 * 4 + 4 * 2) / 18, 9);
  // Seven answers for eight days, since today's survey is still open.
  expect(responseArray).toEqual(week.slice(0, 7).map((day, index) => [day, index < 3 ? 4 : 2]));
});

test('a player’s questions are ordered by how they changed, then by average, whatever their labels', async () => {
  const body = await questions.find({ _id: { $in: wellness.questions }, questionGroup: 'body' });
  // Awkward as keys: a dot could be taken for a path into the record, and every plain object
  // already has a `constructor`.
  const labels = ['a.b', 'constructor', 'c'];
  // Change over the week and average, in the order of the labels.
  const scores = [
    [-5, 4],
    [3, 2],
    [-5, 3],
  ] as const;
  for (const [index, { _id }] of body.entries()) {
    await questions.updateOne({ _id }, { $set: { reportLabel: labels[index] ?? '' } });
  }
  // Builds whole objects, so that "a.b" is stored as one key and not as a `b` inside an `a`.
  const byLabel = (part: 0 | 1) => Object.fromEntries(labels.map((label, index) => [label, scores[index]?.[part]]));
  await players.updateOne(
    { _id: 'lea' },
    {
      $set: {
        [`latestSurveyResponses.${wellness._id}`]: { lastCompleteSurveyInstance: daysAfter(now, -1) },
        [`latestSurveyScores.${wellness._id}`]: {
          percentChange: { sevenDayChange: byLabel(0) },
          totals: { sevenDay: byLabel(1) },
        },
      },
    },
  );
  const group = { ...asked, groupType: 'body' };
  const ordered = await PlayerScores.getPlayerGroupScores(group);
  // The lowest change comes first. Both c and a.b have -5, so the lower average, 3 before 4,
  // decides between them.
  expect(ordered.map(({ reportLabel }) => reportLabel)).toEqual(['c', 'a.b', 'constructor']);
  // Nobody has asked it this week.
  const week = `latestSurveyScores.${wellness._id}` as const;
  // With an average of 0 the change of -100 says nothing. It would otherwise put c first, but c is
  // expected last and without figures.
  await players.updateOne(
    { _id: 'lea' },
    { $set: { [`${week}.percentChange.sevenDayChange.c`]: -100, [`${week}.totals.sevenDay.c`]: 0 } },
  );
  expect((await PlayerScores.getPlayerGroupScores(group)).at(-1)).toEqual({
    _id: expect.any(String),
    reportLabel: 'c',
  });
  // The last complete survey is a day before now and so 11 days before this report: out of reach
  // with 7 days, just within it with 11.
  const later = { ...group, reportDate: daysAfter(now, 10) };
  expect(await PlayerScores.getPlayerGroupScores({ ...later, includeDaysBeforeNow: 7 })).toEqual([]);
  expect(await PlayerScores.getPlayerGroupScores({ ...later, includeDaysBeforeNow: 11 })).toHaveLength(3);
});

test('in a player’s changes a day that asked for nothing about the body is a usual one, and one without a score is left out', async () => {
  // A survey with a single question about the mind. With a weight of 0 its answers give no score.
  const surveyOf = async (title: string, weight: number) => {
    const asked = await questions.insertMany([{ label: title, type: 'likert', weight, questionGroup: 'mind' }]);
    const surveyId = await surveys.insert({ title, questions: asked, coach: 'ann', teamId: 'lions', created: now });
    return (await surveys.get(surveyId)) as SurveyDoc;
  };
  const [mood, notes] = [await surveyOf('Mood', 1), await surveyOf('Notes', 0)];
  for (const [ago, survey] of [
    [5, wellness] as const,
    [4, mood] as const,
    [3, notes] as const,
    [2, wellness] as const,
  ]) {
    await storeAnswered({ survey, playerId: 'leo', created: daysAfter(now, -ago), answers: 4 });
  }
  await PlayerScores.getPlayerAverages('leo');
  const { localDays, bodyChanges, mindChanges } = (await PlayerScores.getPlayerChangeForDays('leo', 7)) ?? {};
  // 2 January, the day of the notes, is missing because its one question has no weight.
  expect(localDays).toEqual(['2025-12-31', '2026-01-01', '2026-01-03']);
  // All body answers are 4, so those days equal the usual, a ratio of 1. The day of the mood
  // survey asked nothing about the body and gets 1 as well.
  expect(bodyChanges).toEqual([1, 1, 1]);
  expect(mindChanges).toHaveLength(3);
});
