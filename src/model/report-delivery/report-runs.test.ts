/*
 * Checks against a test store that reports cover the right day and the right players. Each test
 * prepares people and answers, asks `knownOf` for the facts of a run and hands them to `reportOf`,
 * as the schedules do. Both steps are repeated for each report, so a change of rights between two
 * runs shows in the second.
 */
import { expect, test } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { insertPackets } from '../packets/packet-table.server';
import { users } from '../people/records.server';
import { ReportsBiometricData } from '../reports/biometric-report.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { surveys } from '../surveys/records.server';
import { knownOf, reportOf } from './report-runs.server';

// `CSVWeeklyDump` makes no file unless external mail is on, and the second test needs that file.
useSettingsOf({ SEND_EXTERNAL_EMAIL: 'true' });
useStore();
useClubs();

test('a coach without a time zone gets the report of the team’s day', async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Australia/Sydney' } });
  // Sydney is ten hours ahead of UTC in June, so this is 06:00 on 11 June there, while UTC still
  // has the 10th.
  const reportTime = new Date('2026-06-10T20:00Z');
  const load = { traditionalPlayerLoad: 500 };
  await insertPackets([{ clientId: 'early training', playerId: 'leo', reportTime, storedAt: reportTime, load }]);

  // Sydney has 07:00 on 12 June at this moment, which makes `yesterday` 11 June. Counted in UTC it
  // would be 10 June, and the subject would show that.
  const known = await knownOf({ teamId: 'lions', coachId: 'all', due: new Date('2026-06-11T21:00Z') });
  const report = known && (await reportOf.biometric(known));
  expect(report?.subject).toContain('2026-06-11');
  // The record is looked up by the date in the page's address, so the test also proves that
  // address and record agree on the day.
  const [reportDate = ''] = /2026-\d\d-\d\d/.exec(report?.page?.path ?? '') ?? [];
  const printed = { teamId: 'lions', userId: 'all', reportDate };
  expect(await ReportsBiometricData.getTeamBiometricReportData(printed)).toMatchObject({ traditionalPlayerLoad: 5 });
});

test('the tables mailed to an assistant have only the players whom it sees when they are sent', async () => {
  const { wellnessSurveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'lions' });
  const survey = await surveys.get(wellnessSurveyId);
  const yesterday = new Date(Date.now() - 86_400_000);
  for (const playerId of ['leo', 'lea']) {
    if (survey) await storeAnswered({ survey, playerId, created: yesterday, answers: 3 });
  }
  const namesIn = async (kind: 'CSVWeeklyDump' | 'surveyCompliance', due: Date) => {
    const known = await knownOf({ teamId: 'lions', coachId: 'some', due });
    const report = known && (await reportOf[kind](known));
    // No report at all gives `undefined`, a report that names neither player an empty list. The
    // expectations below rely on the difference.
    return report && ['Young', 'Abbot'].filter((name) => String(report.file?.data).includes(name));
  };
  // The two kinds count their days differently: the weekly file ends on the day before `due`, the
  // other is of the day of `due` itself. With these moments both take in yesterday's answers.
  const both = () => Promise.all([namesIn('CSVWeeklyDump', new Date()), namesIn('surveyCompliance', yesterday)]);
  expect(await both()).toEqual([['Young'], ['Young']]);
  await users.updateOne({ _id: 'some' }, { $set: { 'access.0.playerArray': ['kit'] } });
  expect(await both()).toEqual([[], []]);
  await users.updateOne({ _id: 'some' }, { $set: { access: [] } });
  expect(await both()).toEqual([undefined, undefined]);
});

test('the report of who has answered covers only the day in its subject, also where the coach’s zone is ahead', async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'Europe/Berlin' } });
  const localTimeZone = 'America/New_York';
  const { wellnessSurveyId } = await createInitialSurveys({ coachId: 'ann', teamId: 'kites', localTimeZone });
  const survey = await surveys.get(wellnessSurveyId);
  if (!survey) throw new Error('There is no survey');
  const answered = { survey, playerId: 'kit', answers: 3 };
  // This unfinished answer is of 9 March, the day before the one reported, and must not weigh on
  // the result.
  await storeAnswered({ ...answered, created: new Date('2026-03-09T13:00Z'), complete: false });
  await storeAnswered({ ...answered, created: new Date('2026-03-10T13:00Z') });
  // It is 22:00 in Berlin and 17:00 in New York, so both zones still have 10 March.
  const known = await knownOf({ teamId: 'kites', coachId: 'ann', due: new Date('2026-03-10T21:00Z') });
  const report = known && (await reportOf.surveyCompliance(known));
  expect(report?.subject).toContain('03/10');
  // The first column is for those who have answered all.
  expect(report?.file?.data).toContain('\n"Miller"');
});
