/*
 * Drives the coach's set-up in a real browser and then checks what reached the database. The first
 * test walks the whole way from sign-up to the team summary, with reloads, steps back and a
 * refused passcode in between. The second holds back the server's answers to show that a late one
 * doesn't disturb the next player being typed. Both share the program that useBrowsers provides,
 * and each works with a coach and team of its own.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { interceptAnswers, phone, pressKey, useBrowsers } from '../../../test/browser';
import { players, teams, users } from '../../model/people/records.server';
import { reportSendTimes } from '../../model/report-delivery/records.server';
import { surveys } from '../../model/surveys/records.server';

const program = useBrowsers();

/**
 * The exact match also respects case. Without it, "ADD PLAYER", which opens the form, and "Add
 * Player", which submits it, would not be told apart.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/** A step that is over leaves the browser's history a moment after the screen. */
const settled = (page: Page) => page.waitForFunction(() => !history.state?.layers);

test('a new coach is led to a team with players, survey times and reports, also over a reload', async () => {
  const page = await program.open({ path: '/coach/login', size: phone });
  await tap(page, 'Create one');
  await page.getByLabel('First Name').fill('Ann');
  await page.getByLabel('Last Name').fill('Miller');
  await page.getByLabel('Email Address').fill('ann@example.com');
  await page.getByLabel('Password').fill('correct horse');
  await tap(page, 'Create Account');

  await page.getByText('Welcome, Ann!').waitFor();
  // Who leaves before there is a team finds the way on where the team would be.
  await page.goto('/');
  await tap(page, 'Create Team');
  await page.getByText('Welcome, Ann!').waitFor();
  // Another coach's team already holds this passcode, so the first attempt is refused. Only the
  // passcode is typed again afterwards, which shows that the form kept the rest.
  await teams.insert({
    teamName: 'Others',
    coachId: 'somebody',
    playerIds: null,
    passcode: 'taken',
    metrics: { distance: 'miles', speed: 'mph' },
    created: new Date(),
  });
  await page.getByLabel('Team Name').fill('Lions');
  await page.getByLabel('Allow players to add themselves').check();
  await page.getByLabel('Passcode').fill('taken');
  await tap(page, 'CREATE TEAM');
  await page.getByText('Another team has this passcode').waitFor();
  await page.getByLabel('Passcode').fill('lions26');
  // Two taps, one team.
  await page.getByRole('button', { name: 'CREATE TEAM' }).dblclick();

  await page.getByText('Start adding players to this team.').waitFor();
  // The number serves both as the player's number and as the last digit of the phone, so Leo gets
  // 2025550107 and Lea 2025550108, as checked at the end.
  for (const [firstName, number] of [
    ['Leo', '7'],
    ['Lea', '8'],
  ] as const) {
    await tap(page, 'ADD PLAYER');
    await page.getByLabel('First Name').fill(firstName);
    await page.getByLabel('Last Name').fill('Young');
    await page.getByLabel('Mobile Phone').fill(`202555010${number}`);
    await page.getByLabel('Player Number').fill(number);
    await tap(page, 'Add Player');
    await page.getByText(`#${number} - ${firstName} Young`).waitFor();
  }
  await settled(page);
  // Once more by mistake: the record that is there can be corrected, and the set-up goes on.
  await tap(page, 'ADD PLAYER');
  // The first name stays empty and the whole name goes into the last name, yet it has to be
  // recognised as Leo Young.
  await page.getByLabel('Last Name').fill('Leo Young');
  await tap(page, 'Add Player');
  await page.getByText('“Leo Young” is on this team already.').waitFor();
  await tap(page, 'Same Player');
  await page.waitForURL('**/edit');
  // Polled, because the field may be there before the player's record has filled it. The ten
  // digits typed earlier appear here in their formatted form.
  await expect.poll(() => page.getByLabel('Mobile Phone').inputValue()).toBe('(202) 555-0107');
  await page.goBack();
  await page.getByText('#7 - Leo Young').waitFor();
  // Opened by mistake.
  await tap(page, 'ADD PLAYER');
  // The form is left once by the browser's way back and once by its own button; both have to end
  // on the team's page.
  await page.goBack();
  await pressKey(page.getByRole('button', { name: 'ADD PLAYER', exact: true }));
  await tap(page, 'Back');
  await settled(page);

  // The page was closed in the middle: the set-up goes on with the same team.
  await page.reload();
  await page.getByText('#7 - Leo Young').waitFor();
  await tap(page, 'CONTINUE WITH SETUP');
  await tap(page, 'SET UP SURVEY NOW');
  await tap(page, 'GO TO REPORT SETUP');
  // Two steps back, without leaving the set-up.
  await page.getByRole('heading', { name: 'REPORT SETTINGS' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: 'EDIT SURVEY' }).waitFor();
  // The step reached before this one and the step reached now share the title "EDIT SURVEY", so
  // waiting for the heading would prove nothing. The tap on "SET UP SURVEY NOW" succeeds only on
  // the earlier one.
  await page.goBack();
  await tap(page, 'SET UP SURVEY NOW');
  // So late that the reminders cross midnight: 30 minutes after 23:45 is 00:15, and 60 minutes
  // after it is 00:45.
  await page.getByLabel('Survey Delivery Time (Local Time)').first().fill('23:45');
  await tap(page, 'GO TO REPORT SETUP');
  await page.getByLabel('Automatically Email Weekly Reports').check();
  await page.getByLabel('Weekly Report Delivery Time (Local Time)', { exact: true }).fill('07:30');
  await tap(page, 'COMPLETE SETUP');
  await page.getByText('You have completed the setup!').waitFor();
  await settled(page);
  // What is done isn't asked again: a second way through would begin with the usual times.
  await page.reload();
  await tap(page, 'GET STARTED!');
  await page.waitForURL('**/main/team-summary');

  // The remainder has to be empty, which proves that the double tap created a single team.
  const [team, ...others] = await teams.find({ teamName: 'Lions' });
  expect(others).toEqual([]);
  expect(team).toMatchObject({ passcode: 'lions26' });
  const teamId = team?._id ?? '';
  expect((await players.find({ teams: teamId })).map(({ cellPhone }) => cellPhone).sort()).toEqual([
    '2025550107',
    '2025550108',
  ]);
  expect(await surveys.findOne({ teamId, title: 'Wellness' })).toMatchObject({
    enableAutoSend: true,
    localSurveyDeliveryTime: '23:45',
    localSurveyReminderTime: '00:15',
    localSurveySecondReminderTime: '00:45',
  });
  const reports = await reportSendTimes.find({ teamId });
  // All three kinds of report are stored, though only the weekly one was switched on.
  expect(reports.map(({ typeOfReport }) => typeOfReport).sort()).toEqual(['biometric', 'daily', 'weekly']);
  // The weekday was never touched on the way, so 1 is the value that the set-up starts with.
  expect(reports.find(({ typeOfReport }) => typeOfReport === 'weekly')).toMatchObject({
    enableWeeklyReportSending: true,
    dayOfWeek: 1,
    localTimeOfDay: '07:30',
  });
});

test('a player who is typed in while the one before is still being stored stays in the form', async () => {
  // User and team are put straight into the database, so the set-up opens at the team instead of
  // asking for a new one.
  await users.insert({ _id: 'eve', created: new Date() });
  const team = { teamName: 'Owls', coachId: 'eve', playerIds: null, created: new Date() };
  await teams.insert({ ...team, metrics: { distance: 'miles', speed: 'mph' } });
  const answers: (() => void)[] = [];
  const page = await program.open({
    path: '/main/new-coach-setup',
    userId: 'eve',
    size: phone,
    // Each addPlayer answer is held as a function in the list, and the test lets it through by
    // calling it.
    onOpen: (opened) => interceptAnswers(opened, ['addPlayer'], ({ send }) => answers.push(send)),
  });
  await tap(page, 'ADD PLAYER');
  await page.getByLabel('First Name').fill('Leo');
  await tap(page, 'Add Player');
  await expect.poll(() => answers.length).toBe(1);
  await tap(page, 'Back');
  await tap(page, 'ADD PLAYER');
  await page.getByLabel('First Name').fill('Lea');
  // Leo's answer arrives while Lea's first name is typed and her last name isn't. If it cleared or
  // closed the form, the next steps would fail or store the wrong name.
  answers[0]?.();
  await page.getByLabel('Last Name').fill('Young');
  await tap(page, 'Add Player');
  await expect.poll(() => answers.length).toBe(2);
  answers[1]?.();
  await page.getByText('Lea Young').waitFor();
  // Leo was added to the list although his answer came while the form was open for somebody else.
  await page.getByText('Leo').waitFor();
});
