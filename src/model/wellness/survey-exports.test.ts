/*
 * Checks the spreadsheet exports of a team's answers and of who took which survey, comparing the
 * produced text with expected rows. One setup stores the surveys and answers of two players, and
 * the tests share that store and a faked clock. Order therefore matters: the test of compliance
 * moves the clock and removes what it adds, while the joint questions stay and would add columns
 * to the headers expected earlier. The last cases check which file names an export accepts.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { storeAnswered } from '../../../test/answers';
import { useClubs } from '../../../test/clubs';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { writeExport } from '../../platform/export-files.server';
import { players } from '../people/records.server';
import { createInitialSurveys } from '../surveys/initial-surveys.server';
import { questions, responses, surveyInstances, surveys } from '../surveys/records.server';
import type { SurveyDoc } from '../surveys/surveys';
import { PlayerScores } from './player-scores.server';
import { surveyExports } from './survey-exports.server';

const settings = useSettingsOf({});
useStore();
useClubs();

/**
 * Instants, unlike days given as text, are used as they are and not widened to whole days.
 */
const startDate = new Date('2026-03-09T12:00:00Z');
const endDate = new Date('2026-03-12T12:00:00Z');

beforeAll(async () => {
  // Only `Date` is faked, so real timers keep running for the store and the files. The compliance
  // export compares the end of its day with this clock.
  vi.useFakeTimers({ toFake: ['Date'], now: endDate });
  // The quotes in the name make the tables escape them: each has to come out doubled.
  await players.updateMany({ teams: 'lions' }, { $set: { firstName: 'Kim "K"' } });
  const ids = await createInitialSurveys({ teamId: 'lions', coachId: 'ann', localTimeZone: 'America/New_York' });
  const [wellness, rpe] = await Promise.all([surveys.get(ids.wellnessSurveyId), surveys.get(ids.rpeSurveyId)]);
  // 03:00 UTC on 10 March is 23:00 on 9 March in New York, so a day taken from UTC would be the
  // wrong one.
  const answered = { playerId: 'lea', created: new Date('2026-03-10T03:00:00Z') };
  await storeAnswered({ survey: wellness as SurveyDoc, ...answered, answers: { Mood: 4, Stress: 1 } });
  // Left open, this puts lea under wellness only; the file of answers skips it, as it reads
  // completed surveys alone.
  await storeAnswered({ survey: rpe as SurveyDoc, ...answered, answers: {}, complete: false });
  await storeAnswered({ survey: wellness as SurveyDoc, ...answered, playerId: 'leo', answers: {}, complete: false });
  await storeAnswered({ survey: rpe as SurveyDoc, ...answered, playerId: 'leo', answers: {}, complete: false });
});

test('in the file of answers, one given late in the evening belongs to that day', async () => {
  const range = { teamId: 'lions', startDate, endDate, includeNames: true };
  const { filename, data } = await PlayerScores.exportAllSurveyInstancesByDay(range);
  expect(filename).toBe('lions_surveyAnswersByDay.csv');
  // The average is that of the day's answers: (4 + 1) / 2 = 2.5.
  expect(data.split('\n')).toEqual([
    '"responseDate","playerGroup","playerId","playerName","Mood","Stress","average"',
    '"3/9/2026","Cubs","lea","Kim ""K"" Abbot",4,1,2.5',
  ]);
  // The stored file has no team in its name, unlike the returned one, but the text must be the
  // same.
  expect(await readFile(join(settings.dataDir(), 'exports', 'surveyAnswersByDay.csv'), 'utf8')).toBe(data);
});

test('the file of answers names every question, also where there are no answers', async () => {
  // Nobody completed a survey in this span. The columns still appear because they come from all
  // questions ever answered, not from the rows.
  const range = { teamId: 'lions', startDate: endDate, endDate: new Date('2026-03-13T12:00:00Z') };
  const { data } = await PlayerScores.exportAllSurveyInstancesByDay(range);
  expect(data).toBe('"responseDate","playerGroup","playerId","Mood","Stress","average"');
});

test('the file of compliance says who took which survey', async () => {
  const { data } = await PlayerScores.exportPlayersMissingSurveysSimplified({ teamId: 'lions', startDate });
  // The columns are all, none, wellness only, RPE only. Leo has both open and lands in the second,
  // lea in the third.
  expect(data.split('\n').slice(1)).toEqual([',"Kim ""K"" Young","Kim ""K"" Abbot",']);
});

test('the file of compliance is about yesterday before surveys are sent, and an unfinished survey counts as not taken', async () => {
  const complianceAt = async (time: string) => {
    vi.setSystemTime(time);
    const { day, data } = await surveyExports.exportComplianceOfDay({ teamId: 'lions', day: '2026-03-10' });
    return [day, ...data.split('\n').slice(1)];
  };
  // It is 07:00 in New York and nothing has gone out on the 10th, so the export steps back to the
  // 9th.
  expect(await complianceAt('2026-03-10T11:00:00Z')).toEqual(['2026-03-09', ',"Kim ""K"" Young","Kim ""K"" Abbot",']);
  const survey = (await surveys.findOne({ surveyType: 'wellness' })) as SurveyDoc;
  const created = new Date('2026-03-10T13:00:00Z');
  const id = await storeAnswered({ survey, playerId: 'leo', created, answers: {}, complete: false });
  expect(await complianceAt('2026-03-10T14:00:00Z')).toEqual(['2026-03-10', ',"Kim ""K"" Young",,']);
  // The coach has sent it a second time.
  const again = await storeAnswered({ survey, playerId: 'leo', created, answers: {} });
  // The completed copy makes the open one count as taken too, so nothing is open and leo moves to
  // the first column.
  expect(await complianceAt('2026-03-10T14:00:00Z')).toEqual(['2026-03-10', '"Kim ""K"" Young",,,']);
  // Who has taken one of the two isn't without a survey, whatever else there was.
  const others = { playerId: 'leo', created, complete: false };
  const rpe = (await surveys.findOne({ surveyType: 'rpe' }))?._id ?? '';
  const open = await surveyInstances.insertMany([rpe, 'knees', 'soup'].map((surveyId) => ({ ...others, surveyId })));
  // Wellness is taken and RPE open, which decides for the third column; the other two open surveys
  // don't change that.
  expect(await complianceAt('2026-03-10T14:00:00Z')).toEqual(['2026-03-10', ',,"Kim ""K"" Young",']);
  await surveyInstances.remove({ _id: { $in: [id, again, ...open] } });
  // The 10th is over by now, so the export stays on it although it has no surveys left, and only
  // the header remains. This also sets the clock back to where the setup had it.
  expect(await complianceAt('2026-03-12T12:00:00Z')).toEqual(['2026-03-10']);
});

test('in the file of answers each question without a short name has a column of its own', async () => {
  const ids = await questions.insertMany(['Knee', 'Hip'].map((label) => ({ label, type: 'likert', weight: 0 })));
  const survey = { title: 'Joints', questions: ids, coach: 'ann', teamId: 'lions' };
  const stored = { ...survey, _id: await surveys.insert(survey) };
  const created = new Date('2026-03-11T15:00:00Z');
  const surveyInstanceId = await surveyInstances.insert({
    surveyId: stored._id,
    playerId: 'leo',
    created,
    complete: true,
  });
  const given = { surveyId: stored._id, surveyInstanceId, playerId: 'leo', created };
  // Knee gets 3 and Hip 4. The columns are sorted by name, so the row reads 4,3, with Mood and
  // Stress empty and an average of 3.5.
  await responses.insertMany(ids.map((questionId, place) => ({ ...given, questionId, answer: place + 3 })));
  const { data } = await PlayerScores.exportAllSurveyInstancesByDay({ teamId: 'lions', startDate, endDate });
  const [head, ...rows] = data.split('\n');
  expect(head).toBe('"responseDate","playerGroup","playerId","Hip","Knee","Mood","Stress","average"');
  expect(rows.at(-1)).toBe('"3/11/2026",,"leo",4,3,,,3.5');
});

// A name with a folder in it is refused even where it would only lead to a subfolder.
test.each(['../outside.csv', '/tmp/outside.csv', '..', 'a/b.csv', ''])(
  'an export refuses the file name %j',
  async (name) => {
    await expect(writeExport(name, '')).rejects.toThrow('plain file name');
  },
);
