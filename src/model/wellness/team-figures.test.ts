/*
 * Checks the figures that coaches see of a team, from colours and daily averages to z-scores,
 * correlations and training loads. One small team is stored once before the tests, with answers
 * for the seven days before a pinned present. The tests share that store and run in order, so what
 * one of them adds stays for the next unless it is removed. The expected numbers follow from the
 * stored answers, in which Lea gives 3 throughout while Leo's either climb or stay at 4.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { useStore } from '../../../test/store';
import { textOfDay } from '../../platform/time/calendar';
import { daysAfter } from '../../platform/time/spans';
import { dayOf } from '../../platform/time/zones';
import { groups, players } from '../people/records.server';
import { getPlayerAverages } from '../scores/player-record.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import { Submission } from '../surveys/submission.server';
import type { SurveyDoc } from '../surveys/surveys';
import { GroupScores } from './group-scores.server';
import { sessions } from './records.server';
import { Session } from './session-log.server';
import { TeamForecast } from './team-forecast.server';
import { TeamScores } from './team-scores.server';
import { TeamStats } from './team-stats.server';

useStore();
useClubs();

const team = { teamId: 'lions', coachId: 'ann' };
/** The team's clocks have gone forward two days ago. */
const now = new Date('2026-03-10T15:00:00Z');
/**
 * Noon UTC is morning in New York on both sides of the clock change, so an answer has the same
 * date in both zones, and noon(0) is already past at `now`.
 */
const noon = (ago: number) => daysAfter(new Date('2026-03-10T12:00:00Z'), -ago);

let wellness: SurveyDoc;
let rpe: SurveyDoc;

/** Leo's sleep and stress rise together over the week; Lea always answers 3. */
beforeAll(async () => {
  // Only `Date` is pinned. Timers stay real, so awaited work that depends on them can still
  // finish.
  vi.useFakeTimers({ toFake: ['Date'], now });
  const ids = await createInitialSurveys({ ...team, localTimeZone: 'America/New_York' });
  await surveys.updateMany({ teamId: 'lions' }, { $set: { enableAutoSend: true } });
  wellness = (await surveys.get(ids.wellnessSurveyId)) as SurveyDoc;
  rpe = (await surveys.get(ids.rpeSurveyId)) as SurveyDoc;
  for (let ago = 7; ago >= 1; ago--) {
    // From seven days ago to yesterday this gives 1, 1, 1, 2, 3, 4, 5: 6 - 7 is -1 and is raised
    // to 1, and 6 - 1 is 5.
    const rising = Math.min(5, Math.max(1, 6 - ago));
    const answers = { 'Sleep (hrs)': rising, Stress: rising, Mood: 4, Soreness: 4, Motivation: 4, 'Sleep Quality': 4 };
    await storeAnswered({ survey: wellness, playerId: 'leo', created: noon(ago), answers });
    await storeAnswered({ survey: wellness, playerId: 'lea', created: noon(ago), answers: 3 });
    // Lea gets no RPE answers, so figures that rest on this survey are Leo's alone, and her
    // group's are expected to be 0.
    await storeAnswered({ survey: rpe, playerId: 'leo', created: noon(ago), answers: 4 });
  }
  // These colours and healths are set by hand after the answers are stored, so the tests know them
  // exactly: the mean health is (0.8 + 0.2) / 2 = 0.5.
  await players.updateOne({ _id: 'leo' }, { $set: { playerColor: 'green', playerHealth: 0.8 } });
  await players.updateOne(
    { _id: 'lea' },
    { $set: { playerColor: 'red', playerHealth: 0.2, coachWarning: 'TODAY: Mood' } },
  );
});

test('the team’s colours, health, body and mind are those of its players', async () => {
  expect(await TeamScores.getTeamBreakDown(team)).toEqual({ redCount: 1, yellowCount: 0, greenCount: 1, allCount: 2 });
  expect(await TeamScores.getTeamStatus(team)).toEqual([{ _id: null, teamAVG: 0.5 }]);
  const { body, mind } = (await TeamScores.getTeamMentalVsPhysical(team)) ?? {};
  expect(body).toBeGreaterThan(0.5);
  expect(mind).toBeLessThan(1);
  // An assistant sees what its head coach sees.
  expect(await TeamScores.getTeamBreakDown({ teamId: 'lions', coachId: 'all' })).toMatchObject({ allCount: 2 });
});

test('a new survey changes no figures before it is answered, and then counts by its own highest score', async () => {
  const figures = async () => {
    // The seven-day average is read from the player's record below, so it has to be worked out
    // anew first.
    await getPlayerAverages('leo');
    const { bodyScoreGroup } = await TeamStats.calculateRangeOfZScoresForTeam({ ...range, startDate: noon(2) });
    return [
      (await players.get('leo'))?.scoreDetail?.sevenDayAverage,
      await TeamScores.getTeamMentalVsPhysical(team),
      await TeamScores.getTeamAverageByDay({ teamId: 'lions' }),
      bodyScoreGroup,
    ] as const;
  };
  // `figures` uses this range although it stands above it; that works because its first call comes
  // after this line.
  const range = { teamId: 'lions', numDays: 3 };
  const before = await figures();
  // The copies must not carry the `_id` of the wellness survey, which is already taken. They have
  // no `surveyType` either.
  const { _id, surveyType, ...like } = wellness;
  // Both questions ask about the body, so that the mind's share can be expected to stay the same
  // later on.
  const heavy = { label: 'Knee', type: 'likert', questionGroup: 'body' };
  const asked = await questions.insertMany([
    { ...heavy, weight: 100 },
    { ...heavy, weight: 300 },
  ]);
  // One survey has nothing to ask and the other has heavy questions. Neither may shift an average
  // merely by existing.
  const added = [
    await surveys.insert({ ...like, title: 'Travel', questions: [] }),
    await surveys.insert({ ...like, title: 'Knees', questions: asked }),
  ];
  expect(await figures()).toEqual(before);

  const knees = (await surveys.get(added[1] ?? '')) as SurveyDoc;
  // 5 is the highest answer, so each of these three surveys reaches its full score whatever its
  // weights are.
  const answered = [1, 2, 3].map((ago) => ({ survey: knees, playerId: 'leo', created: noon(ago), answers: 5 }));
  const ids = await Promise.all(answered.map(storeAnswered));
  const [week, team7] = await figures();
  const [weekBefore] = before;
  // Fourteen surveys with a mean of 4 or less, and three with all that there is to reach.
  const total = (14 * (weekBefore?.scorePercent ?? 0) + 3) / 17;
  // Each survey counts once, however heavy its questions: Leo has seven wellness and seven RPE
  // surveys besides these three. A former average of 0.8 would become (14 * 0.8 + 3) / 17, about
  // 0.835.
  expect(week?.scorePercent).toBeCloseTo(total, 9);
  expect(week?.bodyPercent).toBeCloseTo((14 * (weekBefore?.bodyPercent ?? 0) + 3) / 17, 9);
  // The added survey asks nothing about the mind, so it must not count as a zero there.
  expect(week?.mindPercent).toBeCloseTo(weekBefore?.mindPercent ?? 0, 9);
  // Weights of 100 and 300 held against another survey's highest score could push this share above
  // 1.
  expect(team7?.body).toBeLessThan(1);

  // Later tests count on the first two surveys alone, such as the eleven questions of the
  // breakdown. Instances and responses go too, since they would otherwise outlive their survey.
  await surveys.remove({ _id: { $in: added } });
  await surveyInstances.remove({ _id: { $in: ids } });
  await responses.remove({ surveyInstanceId: { $in: ids } });
});

test('the team’s breakdown has a score for each question and day', async () => {
  const { questionArray, dateRangeLabel } = await TeamScores.getTeamBreakDownByQuestion(team);
  const mood = questionArray.find(({ label }) => label === 'Mood');
  // Yesterday Leo answered 4 and Lea 3, and their mean of 3.5 out of 5 is 0.7.
  expect(mood?.scores.at(-1)).toBeCloseTo(0.7);
  expect(mood?.dateRange.days).toHaveLength(mood?.scores.length ?? 0);
  expect(questionArray).toHaveLength(11);
  // The label has the form of "Tue 3/3 - Mon 3/9"; the dates themselves are not checked.
  expect(dateRangeLabel).toMatch(/^\w{3} \d+\/\d+ - \w{3} \d+\/\d+$/);
});

test('the team’s daily averages cover the seven days up to yesterday', async () => {
  const days = await TeamScores.getTeamAverageByDay({ teamId: 'lions' });
  expect(days).toHaveLength(7);
  expect(days.at(-1)?.score).toBeGreaterThan(days[0]?.score ?? 5);
  const byQuestion = await TeamScores.getTeamAverageByQuestionByDay({
    teamId: 'lions',
    questionIds: [wellness.questions[1] ?? ''],
  });
  // This question is one that Leo always answers with 4 and Lea with 3, hence 3.5 on each of the
  // seven days.
  expect(byQuestion.map(({ scoreAverage }) => scoreAverage)).toEqual(Array(7).fill(3.5));
});

test('the summary of the team counts who has not answered today', async () => {
  // A minute before the pinned present is still today for the team, and not in the future.
  const created = new Date(now.getTime() - 60_000);
  await storeAnswered({ survey: wellness, playerId: 'leo', created, answers: 4 });
  // An unfinished survey counts as recent but not as answered, so one of two players is complete
  // and Lea is listed as missing.
  await storeAnswered({ survey: wellness, playerId: 'lea', created, answers: { Mood: 2 }, complete: false });
  const { teamBreakdown, surveyCompletion, activeTeamSurveys, timezone } = await TeamScores.getSummaryOfHome(team);
  expect(teamBreakdown.allCount).toBe(2);
  expect(activeTeamSurveys.map(({ title }) => title)).toEqual(['Wellness', 'RPE']);
  expect(timezone).toBe('America/New_York');
  expect(surveyCompletion).toMatchObject({
    completePlayerCount: 1,
    totalPlayersWithRecentSurveys: 2,
    percentComplete: 0.5,
    incompletePlayerIds: ['lea'],
    totalPlayerIdsAlltime: 2,
  });
  const missing = await TeamScores.getPlayersMissingSurveys(team);
  expect(missing.playerDocs).toMatchObject([
    { _id: 'lea', lastSurvey: 'N/A', inCompleteSurveys: [{ playerId: 'lea' }] },
  ]);
  expect(missing.groupDocs).toMatchObject([{ groupName: 'Cubs', players: [{ lastName: 'Abbot' }] }]);
});

test('a group has the figures of its own players', async () => {
  const cubs = { ...team, groupId: 'cubs' };
  // The red player is Lea. Leo is green and doesn't belong to this group, so the green count stays
  // 0.
  expect(await GroupScores.getGroupBreakdownData(cubs)).toMatchObject({ redCount: 1, greenCount: 0, blueCount: 0 });
  // An assistant who doesn't see the group's players gets the same figures, without their ids.
  const forSome = await GroupScores.getGroupBreakdownData({ ...cubs, coachId: 'some' });
  // The ids are blanked and not dropped, so the list still has the group's length of two.
  expect(forSome).toMatchObject({ redCount: 1, groupDoc: { players: ['', ''] } });
  // Sleep and stress are Lea's answers of 3. The zeros stand for questions that she was never
  // given an answer to.
  expect(await GroupScores.getKeyScoresForAllGroups(team)).toEqual([
    { name: 'Cubs', 'Sleep (hrs)': 3, Stress: 3, Nutrition: 0, 'Practice Difficulty': 0 },
  ]);
  expect(await GroupScores.getGroupBreakdownData({ ...team, groupId: 'pack' })).toBeUndefined();
});

test('a group of other coaches’ players is counted by answers, and a player with a warning is red', async () => {
  // These players belong to another coach and another team, and no colour is stored for them.
  const guest = { coach: 'bob', teams: ['dogs'], created: now };
  await players.insertMany([
    { _id: 'gus', ...guest },
    { _id: 'gil', ...guest, coachWarning: 'TODAY: Mood' },
  ]);
  await groups.insert({
    _id: 'guests',
    groupName: 'Guests',
    players: ['gus', 'gil'],
    coachId: 'ann',
    teams: ['lions'],
  });
  // Eight days ago lies before the week that is counted. With this 1 the fatigue score below would
  // not be a single 0.9.
  await storeAnswered({ survey: rpe, playerId: 'gus', created: noon(8), answers: 1 });
  await storeAnswered({ survey: rpe, playerId: 'gus', created: noon(0), answers: 4 });
  await storeAnswered({ survey: rpe, playerId: 'gil', created: noon(0), answers: 5 });
  const guests = { ...team, groupId: 'guests' };
  // Gil is red through the warning despite an answer of 5, and Gus is yellow with his 4.
  expect(await GroupScores.getGroupBreakdownData(guests)).toMatchObject({ redCount: 1, yellowCount: 1, greenCount: 0 });
  const { questionArray = [] } = (await GroupScores.getGroupBreakDownByQuestion(guests)) ?? {};
  // (4 + 5) / 2 is 4.5, and out of 5 that is 0.9, for the one day on which both answered.
  expect(questionArray.find(({ label }) => label === 'Fatigue')).toMatchObject({ scores: [0.9], percentage: 0.9 });
  // Neither guest answered the wellness survey. Its questions are still listed, with "N/A" in
  // place of numbers.
  expect(questionArray.find(({ label }) => label === 'Mood')).toEqual({
    label: 'Mood',
    scores: Array(5).fill('N/A'),
    percentage: 'N/A',
    dateRange: { days: [] },
  });
});

test('questions whose answers move together are found, and those with constant answers never', async () => {
  const pairs = await TeamForecast.teamCorrelations({ teamId: 'lions' });
  // Labels are sorted within the pair because their order in the record follows the question ids,
  // which the test doesn't know.
  expect(pairs.map(({ questionALabel, questionBLabel }) => [questionALabel, questionBLabel].sort())).toEqual([
    ['Sleep (hrs)', 'Stress'],
  ]);
  expect(pairs[0]?.corr).toBeCloseTo(1);
  // Only Leo has answers to this question in the week, and they are all 4.
  expect(await TeamForecast.startingPoint({ teamId: 'lions', reportLabel: 'Nutrition' })).toBe(4);
  // "constructor" is a name that every plain object inherits, so a careless lookup by label would
  // find something here instead of 0.
  expect(await TeamForecast.startingPoint({ teamId: 'lions', reportLabel: 'constructor' })).toBe(0);
  expect(await TeamForecast.sevenDaySimpleForecast({ teamId: 'lions', x: 1 })).toBeGreaterThan(2);
});

test('the team’s z-scores say how unusual its answers were on each of the last days', async () => {
  const range = { teamId: 'lions', startDate: noon(2), numDays: 2 };
  const { scoresByQuestion, bodyScoreGroup } = await TeamStats.calculateRangeOfZScoresForTeam(range);
  const stress = Object.values(scoresByQuestion).find(({ questionDoc }) => questionDoc?.reportLabel === 'Stress');
  // Stress climbs towards 5 on the last two days, so both lie more than one standard deviation
  // above the usual.
  expect(stress?.zScores.map(({ score }) => score > 1)).toEqual([true, true]);
  const mood = Object.values(scoresByQuestion).find(({ questionDoc }) => questionDoc?.reportLabel === 'Mood');
  // Answers that never vary have no spread to divide by, and the score is expected to be 0 and not
  // NaN.
  expect(mood?.zScores.map(({ score }) => score)).toEqual([0, 0]);
  expect(bodyScoreGroup).toHaveLength(2);
  // The same day asked for on its own gives the same score.
  const single = await TeamStats.calculateZScoreForTeam({ teamId: 'lions', scoreDate: noon(1), sampleSize: 21 });
  // The range runs forward from two days ago, so its second entry is yesterday, the day of the
  // single score.
  expect(single[stress?.questionDoc?._id ?? '']).toBeCloseTo(stress?.zScores[1]?.score ?? 0, 10);
});

test('the weekly report and the counts of answers look back from the day that is asked for', async () => {
  const sleepOf = async (startDate: Date) => {
    const { reportZscores } = await TeamStats.getZscoresForCoachWeeklyReport({ teamId: 'lions', startDate });
    return reportZscores.find(({ graphData }) => graphData.questionDoc.reportLabel === 'Sleep (hrs)');
  };
  // Leo's first five answers and five 3s from Lea make 23 / 10 = 2.3. His 4 and 5 come after the
  // day asked for and stay out. With no week before, there is no change to tell.
  expect(await sleepOf(noon(3))).toMatchObject({
    currentWeekAvgScore: (1 + 1 + 1 + 2 + 3 + 5 * 3) / 10,
    lastWeekAvgScore: null,
    percentWeeklyChange: 'N/A',
  });
  const byQuestion = await TeamStats.teamAnswerBreakdownByQuestion({
    teamId: 'lions',
    startDate: noon(1),
    numDays: 3,
    groupBy: 'week',
  });
  // Three days back from yesterday make four days, Friday to Monday. Weeks begin on Sunday, so
  // each has two days with a 4 from Leo and a 3 from Lea: four answers with a mean of 3.5.
  const counts = { totalResponses: 4, teamAverage: 3.5, threeReponses: 2, fourReponses_percent: 0.5 };
  expect(byQuestion[wellness.questions[1] ?? '']).toMatchObject([
    { _id: { week: 9 }, ...counts },
    { _id: { week: 10 }, ...counts },
  ]);
});

test('a logged session carries the load of its day', async () => {
  const localSessionDate = textOfDay(dayOf(noon(1), 'UTC'));
  const logged = { teamId: 'lions', sessionDate: noon(1), localSessionDate, recordedBy: 'ann' };
  await Session.addSession({ ...logged, sessionType: 'practice', sessionDuration: 60 });
  await Session.addSession({ ...logged, sessionType: 'weights', sessionDuration: 30 });
  // Each session carries the load of its whole day, not its own part: (60 + 30) minutes times a
  // difficulty of 4 is 360.
  expect((await sessions.find()).map(({ sessionTeamLoad }) => sessionTeamLoad)).toEqual([360, 360]);
  expect(await TeamStats.calculateTeamLoad(team)).toEqual({
    teamLoadByDay: { [localSessionDate]: 360 },
    currentTeamLoad: 360,
  });
  // 45 is the mean length of the two sessions, and 4 is how hard Leo found them.
  expect(await TeamStats.calculateChronicTeamLoad(team)).toBe(45 * 4);
  const loads = await TeamStats.calculateTeamPlayersLoad({ teamId: 'lions', sessionDate: new Date() });
  expect(Object.keys(loads ?? {})).toEqual(['leo']);
  // For a player the sessions stay apart, 60 * 4 and 30 * 4, and the weights session is listed
  // under `practice` as well.
  expect(loads?.leo?.practice?.map(({ load }) => load)).toEqual([240, 120]);
});

test('a session that is logged, changed or removed weeks later changes the load of its day', async () => {
  // These days lie beyond the seven that are refreshed on every change, so their loads depend on
  // the refresh of the changed days.
  const days = [noon(20), noon(21)].map((sessionDate) => ({
    sessionDate,
    localSessionDate: textOfDay(dayOf(sessionDate, 'UTC')),
  }));
  for (const [index, { sessionDate }] of days.entries()) {
    // The first day gets a difficulty of 2 and the second one of 3, which makes it visible whose
    // difficulty a load used.
    await storeAnswered({ survey: rpe, playerId: 'leo', created: sessionDate, answers: index + 2 });
  }
  const logged = { teamId: 'lions', sessionType: 'practice', sessionDuration: 30, recordedBy: 'ann' } as const;
  const [first, second] = [
    await Session.addSession({ ...logged, ...(days[0] as (typeof days)[0]) }),
    await Session.addSession({ ...logged, ...(days[0] as (typeof days)[0]) }),
  ];
  const loads = async () =>
    (await sessions.find({ _id: { $in: [first, second] } })).map(({ sessionTeamLoad }) => sessionTeamLoad);
  // Two sessions of 30 minutes share the day: 60 * 2 is 120.
  expect(await loads()).toEqual([120, 120]);
  await Session.updateSessionById({ teamId: 'lions', sessionId: second }, { ...days[1], sessionDuration: 40 });
  // The day that was left must be worked out again too: 30 * 2 is 60 there, and 40 * 3 is 120 on
  // the new day.
  expect(await loads()).toEqual([60, 120]);
  await Session.updateSessionById({ teamId: 'lions', sessionId: second }, { ...days[0] });
  // The session keeps its 40 minutes when only its day changes, so the day has 70 * 2 = 140.
  expect(await loads()).toEqual([140, 140]);
  await Session.deleteSession({ teamId: 'lions', sessionId: second });
  expect(await loads()).toEqual([60]);
});

test('what was answered keeps its worth when the coach changes a survey’s weights and questions, and what was left out has none', async () => {
  // The group doubles as the label, so answers can be given by group name, as in `{ mind: 2 }`
  // below.
  const insert = (questionGroup: string, weight: number) =>
    questions.insert({ label: questionGroup, reportLabel: questionGroup, type: 'likert', questionGroup, weight });
  const [knee, will, back] = [await insert('body', 100), await insert('mind', 100), await insert('body', 900)];
  const { _id, surveyType, ...like } = wellness;
  const surveyId = await surveys.insert({ ...like, title: 'Own', questions: [knee, will] });
  const survey = (await surveys.get(surveyId)) as SurveyDoc;
  const week = async () => {
    await getPlayerAverages('lea');
    return (await players.get('lea'))?.scoreDetail?.sevenDayAverage;
  };
  const before = await week();
  // Lea leaves out what the survey asks about the body.
  const given = { survey, playerId: 'lea', created: noon(1), answers: { mind: 2 }, complete: false };
  await Submission.submitSurveyForUser(await storeAnswered(given));
  const known = await week();
  // The body question without an answer must not count as a zero, so the body's share stays as it
  // was.
  expect(known?.bodyPercent).toBeCloseTo(before?.bodyPercent ?? 0, 9);

  // Figures worked out from today's weights or questions would move now: the mind question shrinks
  // from 100 to 1, and a body question of 900 joins.
  await questions.updateOne({ _id: will }, { $set: { weight: 1 } });
  await surveys.updateOne({ _id: surveyId }, { $set: { questions: [knee, will, back] } });
  expect(await week()).toEqual(known);
});
