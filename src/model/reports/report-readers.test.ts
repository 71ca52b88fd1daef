/*
 * Runs the builders and readers of the four kinds of report through a served endpoint, as
 * different people. The setup gives leo and lea the same answers and loads, except for two
 * incomplete surveys of lea's, so that the expected figures can be worked out by hand. The tests
 * then compare what each person gets with what is stored: lists of players differ by reader,
 * figures of the team don't, and neither reading nor a refused call changes a record.
 */
import { beforeAll, expect, test } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import type { Doc } from '../../platform/store/documents';
import { daysAfter } from '../../platform/time/spans';
import { insertPackets } from '../packets/packet-table.server';
import { players, users } from '../people/records.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import type { BiometricReport } from './biometric-report';
import { biometricReportMethods } from './biometric-report.server';
import type { BiometricWeeklyReport } from './biometric-weekly-report';
import { biometricWeeklyReportMethods } from './biometric-weekly-report.server';
import { biometricReports, biometricWeeklyReports, wellnessReports, wellnessWeeklyReports } from './records.server';
import type { WellnessReports } from './wellness-report';
import { wellnessReportMethods } from './wellness-report.server';
import type { WellnessWeeklyReport } from './wellness-weekly-report';
import { wellnessWeeklyReportMethods } from './wellness-weekly-report.server';

const served = useEndpoint({
  methods: [
    becoming,
    biometricReportMethods,
    biometricWeeklyReportMethods,
    wellnessReportMethods,
    wellnessWeeklyReportMethods,
  ],
  publications: [],
});
useStore();
useClubs();

/**
 * Taken once, so that answers, packets and the day asked for all hang on the same instant.
 */
const now = new Date();
/**
 * One object serves all eight methods, which is why it names the coach both as `userId` and as
 * `coachId`.
 */
const asked = { teamId: 'lions', userId: 'ann', coachId: 'ann', reportDate: now };
const builders = [
  'createTeamDailyReportData',
  'createTeamWeeklyData',
  'createTeamBiometricReportData',
  'createTeamBiometricWeeklyData',
];
const readers = [
  'getTeamDailyReportData',
  'getTeamWeeklyData',
  'getTeamBiometricReportData',
  'getTeamBiometricWeeklyData',
];

beforeAll(async () => {
  // Biometric weekly reports can't be built or read for a coach without a timezone. bob has one
  // too, so that his refusals below aren't owed to a missing zone.
  for (const _id of ['ann', 'bob', 'some']) {
    await users.updateOne({ _id }, { $set: { 'profile.timezone': 'America/New_York' } });
  }
  // Every player of the team gets a number that no answer may contain.
  await players.updateMany({ teams: 'lions' }, { $set: { cellPhone: '5550100199' } });
  const { wellnessSurveyId, rpeSurveyId } = await createInitialSurveys({ teamId: 'lions', coachId: 'ann' });
  await surveys.updateMany({}, { $set: { enableAutoSend: true } });
  for (const surveyId of [wellnessSurveyId, rpeSurveyId]) {
    const survey = (await surveys.get(surveyId)) as SurveyDoc;
    for (const playerId of ['leo', 'lea']) {
      await storeAnswered({ survey, playerId, created: now, answers: 3, playerComments: `From ${playerId}` });
      // Too old for the current week. If these four complete surveys counted, the participation
      // expected below would be 8 of 10 and not 4 of 6.
      await storeAnswered({ survey, playerId, created: daysAfter(now, -10), answers: 1 });
    }
    await storeAnswered({ survey, playerId: 'lea', created: daysAfter(now, -1), answers: {}, complete: false });
  }
  await insertPackets(
    ['leo', 'lea'].map((playerId) => ({
      clientId: playerId,
      playerId,
      reportTime: now,
      storedAt: now,
      load: { traditionalPlayerLoad: 300 },
    })),
  );
});

const stored = async (): Promise<Doc[]> =>
  (
    await Promise.all([
      biometricReports.find(),
      biometricWeeklyReports.find(),
      wellnessReports.find(),
      wellnessWeeklyReports.find(),
    ])
  ).flat();

test('a report is built with all players, whoever asks for it, and read without those whom the reader may not see', async () => {
  const assistant = await clientOf(served.url(), 'some');
  // It is some who calls, but for ann's report. The builder has to take in lea as well, whom some
  // can't see when reading.
  for (const builder of builders) expect((await assistant.call(builder, asked)).result).toEqual(expect.any(String));
  const whole = await stored();
  // One record from each builder, so the collections must be empty when this test starts.
  expect(whole).toHaveLength(4);

  for (const [who, seen, hidden] of [
    ['ann', ['leo', 'lea'], []],
    ['all', ['leo', 'lea'], []],
    ['some', ['leo'], ['lea', 'Abbot']],
    ['grouped', ['lea'], ['leo', 'Young']],
  ] as const) {
    const client = await clientOf(served.url(), who);
    const answers: unknown[] = [];
    for (const reader of readers) answers.push((await client.call(reader, asked)).result);
    const [daily, weekly, day, week] = answers as [
      WellnessReports,
      WellnessWeeklyReport,
      BiometricReport,
      BiometricWeeklyReport,
    ];
    const text = JSON.stringify(answers);
    // The quote before a hidden name finds it as an id, a key or the start of a text, but not in
    // the middle of a word: "lea" would otherwise be found in "please".
    for (const name of [...hidden.map((of) => `"${of}`), 'From rex', '5550100199']) expect(text).not.toContain(name);
    for (const name of seen) expect(text).toContain(`"${name}"`);

    const [report] = daily.data;
    // The order counts as well: leo comes before lea.
    expect(report?.teamPlayerDocsWithMoreStats.map(({ _id }) => _id)).toEqual(seen);
    expect(report?.playersVsTeamScatterPlotData[0]?.values).toHaveLength(seen.length);
    // Each player left a comment on both surveys of today, so a reader of one player gets 2 and a
    // reader of both gets 4. The older answers were stored without comments.
    expect(report?.recentTeamComments?.map(({ comment }) => comment)).toHaveLength(2 * seen.length);
    expect(day.allPlayerDocsWithBiometricData.map(({ _id }) => _id)).toEqual(seen);
    expect(week.playerDocs.map(({ _id }) => _id)).toEqual(seen);

    // What is said of the team is for all its coaches.
    expect(report?.teamStats).toMatchObject({ sevenDayAverage: 0.6, teamStatus: 0.85 });
    expect(report?.surveyCompletion).toMatchObject({ completePlayerCount: 1, totalPlayerCount: 2 });
    // Today brought four complete surveys, two from each player; yesterday brought two incomplete
    // ones from lea.
    expect(weekly.currentWeekParticipation).toBeCloseTo(4 / 6, 9);
    // Two packets of 300 make 600, which the reports give as 6. Readers who see one player get 6
    // too, not 3.
    expect([day.traditionalPlayerLoad, week.teamByDayGraphData[0]?.totalTeamLoad]).toEqual([6, 6]);
  }
  // `builtAt` is compared as well, so a read that stored its report again would show up.
  expect(await stored()).toEqual(whole);
});

test('strangers can neither build nor read a report', async () => {
  const before = await stored();
  // The last client connects without becoming anybody.
  for (const client of [
    await clientOf(served.url(), 'bob'),
    await clientOf(served.url(), 'none'),
    await WireClient.connect(served.url()),
  ]) {
    // Asks once for ann's report and once with bob named as the coach, so that naming oneself
    // opens nothing either.
    for (const report of [asked, { ...asked, userId: 'bob', coachId: 'bob' }]) {
      for (const name of [...builders, ...readers]) {
        const { result } = await client.call(name, { ...report, isJob: true, pdfSig: '' });
        // The name stands beside the result so that a failure tells which method answered.
        expect([name, result]).toEqual([name, undefined]);
      }
    }
  }
  expect(await stored()).toEqual(before);
});

test('all coaches of a team read the newest weekly report that one of them has had built', async () => {
  const [ann, some] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'some')];
  await ann.call('createTeamBiometricWeeklyData', asked);
  const load = { traditionalPlayerLoad: 300 };
  await insertPackets([{ clientId: 'late', playerId: 'leo', reportTime: now, storedAt: now, load }]);
  // Stored beside ann's record, since `coachId` is part of the key. Both coaches are in New York,
  // so the two share a `reportDate` and only `builtAt` decides between them.
  await some.call('createTeamBiometricWeeklyData', { ...asked, coachId: 'some' });
  const week = (await ann.call('getTeamBiometricWeeklyData', asked)).result as BiometricWeeklyReport;
  // Three packets of 300 give 9. ann's own record, built before the third, would give 6.
  expect(week.teamByDayGraphData.at(-1)?.totalTeamLoad).toBe(9);
});
