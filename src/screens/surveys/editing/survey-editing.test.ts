/*
 * Drives the survey pages in real browsers and compares what they show with what the database
 * holds afterwards. One survey, made before the first test, is shared by most tests and keeps the
 * changes each makes, so their order matters and several read its state anew at their start. Some
 * tests also write to the database while a page is open, to check that the page follows without
 * losing what was typed. Since much arrives with a delay, expectations on it poll rather than look
 * once.
 */
import { DateTime } from 'luxon';
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { interceptAnswers, moveTo, phone, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { withClock } from '../../../../test/page-clock';
import { createInitialSurveys } from '../../../model/surveys/initial-surveys.server';
import { questions, surveyInstances, surveys } from '../../../model/surveys/records.server';

const program = useBrowsers();
let surveyId: string;

beforeAll(async () => {
  await storeClubs();
  // The zone is fixed, so the stored times don't depend on the machine that runs the tests.
  const made = await createInitialSurveys({ coachId: 'ann', teamId: 'lions', localTimeZone: 'UTC' });
  surveyId = made.wellnessSurveyId;
  // The greeting field is on the page only while automatic sending is on, and the tests below fill
  // it.
  await surveys.updateOne({ _id: surveyId }, { $set: { enableAutoSend: true } });
});

/**
 * An exact name, since Playwright otherwise matches parts: "Delete" would also find "Delete
 * Scheduled Survey".
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Reads the record anew at each call. Throwing when it is missing spares the callers a check for
 * undefined.
 */
const stored = async () => {
  const survey = await surveys.get(surveyId);
  if (!survey) throw new Error('The survey is gone');
  return survey;
};
/**
 * A function, because the id is known only after beforeAll has run, later than this line is
 * evaluated.
 */
const editor = () => `/main/coach/settings/surveys/${surveyId}/edit?showQuestions=1`;

test('a coach changes a survey, its times and its questions, and a failure keeps what was typed', async () => {
  const before = await stored();
  const [first = '', second = ''] = before.questions;
  // In floating point 100 * 0.29 is slightly less than 29. Without the rounding in `editable` the
  // field would show a long fraction, and parsing that as a whole number would give 28.
  await questions.updateOne({ _id: first }, { $set: { weight: 0.29 } });
  // Shown as 12.5, though a typed weight is stored in whole per cents. It can only stay 0.125 if
  // saving leaves out a weight that nobody touched.
  await questions.updateOne({ _id: second }, { $set: { weight: 0.125 } });
  const page = await program.open({ path: editor(), userId: 'ann', size: phone });
  const name = page.getByLabel('Survey Name');
  const card = (index: number) => page.locator('.question-card').nth(index);
  await expect.poll(() => name.inputValue()).toBe('Wellness');
  expect(await page.getByRole('button', { name: 'Save Survey' }).isDisabled()).toBe(true);
  expect(await card(0).getByLabel('Weight (%)').inputValue()).toBe('29');
  expect(await card(1).getByLabel('Weight (%)').inputValue()).toBe('12.5');

  // The question is stored and comes back; the survey isn't.
  await card(0).getByLabel('Question', { exact: true }).fill('How sore are you?');
  await card(1).getByLabel('Report Label').fill('Spirits');
  // Far too long a name, so that storing the survey fails while its questions go through.
  await name.fill('x'.repeat(100_000));
  const delivery = page.getByLabel('Survey Delivery Time (Local Time)', { exact: true });
  await delivery.fill('07:05');
  await tap(page, 'Save Survey');
  await page.getByText(/could not be saved|Invalid arguments/).waitFor();
  expect(await questions.get(first)).toMatchObject({ label: 'How sore are you?', weight: 0.29 });
  expect(await questions.get(second)).toMatchObject({ reportLabel: 'Spirits', weight: 0.125 });
  expect(await delivery.inputValue()).toBe('07:05');

  // A name of nothing but blanks counts as missing.
  await name.fill(' ');
  await tap(page, 'Save Survey');
  await page.getByText('Please enter a name for the survey.').waitFor();
  await name.fill('Morning');
  await tap(page, 'Clear Survey Reminder Time (Local Time)');
  await tap(page, 'Save Survey');
  await page.waitForURL((url) => !url.pathname.endsWith('/edit'));
  // Asked of the browser and not of the test process, as the two may differ. Once a time is
  // changed, the survey takes over the zone of the coach's device.
  const zone = await page.evaluate(() => new Intl.DateTimeFormat().resolvedOptions().timeZone);
  expect(await stored()).toMatchObject({
    title: 'Morning',
    localTimeZone: zone,
    localSurveyDeliveryTime: '07:05',
    localSurveyReminderTime: null,
    surveyReminderTime: null,
    questions: before.questions,
  });
});

test('what is typed into a survey waits for an answer at its preview, and for another try when only the questions were stored', async () => {
  let tries = 0;
  const page = await program.open({
    path: editor(),
    userId: 'ann',
    size: phone,
    // Only the first call fails: `tries` is 0 then and 1 at the next, which is sent on.
    onOpen: (opened) =>
      interceptAnswers(opened, ['updateSurveyWithQuestionIds'], ({ fail, send }) => (tries++ === 0 ? fail() : send())),
  });
  await page.locator('.question-card').first().getByLabel('Report Label').fill('Once more');
  // Leaving for the preview with unsaved input asks first; Cancel stays in the editor with the
  // label still typed.
  await tap(page, 'Preview');
  await page.getByRole('alertdialog', { name: 'Discard what you typed?' }).getByText('Cancel').click();
  await tap(page, 'Save Survey');
  await page.getByText('The survey could not be saved. Please try again.').waitFor();
  await tap(page, 'Save Survey');
  await page.waitForURL((url) => !url.pathname.endsWith('/edit'));
  // The label was typed once and saved twice, so exactly one question may carry it.
  expect(await questions.count({ reportLabel: 'Once more' })).toBe(1);
});

test('a coach who travels can change the greeting without moving the survey to another hour', async () => {
  // The clock times as the survey keeps them in Tokyo. Changing the greeting alone must leave them
  // as they are.
  const own = { localTimeZone: 'Asia/Tokyo', localSurveyDeliveryTime: '09:00', localSurveyCoachUpdateTime: '12:00' };
  const made = await createInitialSurveys({ coachId: 'ann', teamId: 'lions', localTimeZone: 'Asia/Tokyo' });
  const travelling = made.wellnessSurveyId;
  // Chosen while the clocks there were an hour ahead.
  const surveyDeliveryTime = new Date('2026-07-01T23:00Z');
  // That moment is 08:00 in Tokyo, while the stored clock time says 09:00. The two disagree on
  // purpose, to show which of them the form goes by.
  await surveys.updateOne({ _id: travelling }, { $set: { enableAutoSend: true, surveyDeliveryTime } });
  const page = await program.open({
    path: `/main/coach/settings/surveys/${travelling}/edit`,
    userId: 'ann',
    onOpen: (opened) => moveTo(opened, 'Asia/Kolkata'),
  });
  const delivery = page.getByLabel('Survey Delivery Time (Local Time)', { exact: true });
  // 09:00 in Tokyo is midnight UTC and so 05:30 in Kolkata. Going by the stored moment, the field
  // would say 04:30.
  await expect.poll(() => delivery.inputValue()).toBe('05:30');
  await page.getByLabel('SMS Greeting').fill('Good morning');
  await tap(page, 'Save Survey');
  await page.waitForURL((url) => !url.pathname.endsWith('/edit'));
  expect(await surveys.get(travelling)).toMatchObject({ smsGreeting: 'Good morning', ...own });

  await page.goto(`/main/coach/settings/surveys/${travelling}/edit`);
  // Changing one time moves the whole survey to the device's zone, since all its times share one.
  // The untouched coach update goes from 12:00 in Tokyo to 08:30 in Kolkata, the same instant.
  await page.getByLabel('Survey Reminder Time (Local Time)', { exact: true }).fill('07:00');
  await tap(page, 'Save Survey');
  await expect
    .poll(() => surveys.get(travelling))
    .toMatchObject({
      localTimeZone: expect.stringMatching(/^Asia.(Kolkata|Calcutta)$/),
      localSurveyDeliveryTime: '05:30',
      localSurveyReminderTime: '07:00',
      localSurveyCoachUpdateTime: '08:30',
    });
  // This survey belongs to this test alone; the shared one was not touched.
  await surveys.remove({ _id: travelling });
});

test('two coaches edit one survey: what each has typed stays, and the rest follows', async () => {
  const before = await stored();
  const [ann, all] = await Promise.all(['ann', 'all'].map((userId) => program.open({ path: editor(), userId })));
  if (!ann || !all) throw new Error('No pages');
  const card = (page: Page, field: string) => page.locator('.question-card').first().getByLabel(field);
  // Ann types into four fields and saves none of them until the other coach has saved.
  await ann.getByLabel('Survey Name').fill('Morning check');
  await card(ann, 'Question Group').fill('Legs');
  await ann.getByLabel('Survey Reminder Time (Local Time)', { exact: true }).fill('08:15');
  await ann.getByLabel('Enable SMS Delivery:').uncheck();

  await all.getByLabel('SMS Greeting').fill('Good morning');
  await all.getByLabel('Survey Name').fill('Evening');
  await card(all, 'Report Label').fill('Feet');
  await tap(all, 'Save Survey');
  // Ann hasn't touched these two fields, so they take over what was just stored, while her own
  // stay as typed.
  await expect.poll(() => ann.getByLabel('SMS Greeting').inputValue()).toBe('Good morning');
  await expect.poll(() => card(ann, 'Report Label').inputValue()).toBe('Feet');
  // The switch is stored at once, apart from "Save Survey". Neither switching nor undoing may
  // disturb the unsaved fields.
  await ann.getByLabel('Automatically send to players:').click();
  // A notice stays while the mouse is over it.
  await ann.getByText('Survey will not be sent.').hover();
  await tap(ann, 'undo');
  await ann.getByText('Survey will be sent automatically.').waitFor();
  // "Evening" is stored by now, yet the name Ann typed still stands and wins when she saves.
  expect(await ann.getByLabel('Survey Name').inputValue()).toBe('Morning check');
  expect(await card(ann, 'Question Group').inputValue()).toBe('Legs');

  await tap(ann, 'Save Survey');
  await ann.waitForURL((url) => !url.pathname.endsWith('/edit'));
  expect(await stored()).toMatchObject({
    title: 'Morning check',
    smsGreeting: 'Good morning',
    localSurveyReminderTime: '08:15',
    localSurveyDeliveryTime: before.localSurveyDeliveryTime,
    enableSMS: false,
    enableAutoSend: true,
  });
  // One question holds the work of both coaches, because only the fields somebody changed are
  // stored.
  expect(await questions.get(before.questions[0] ?? '')).toMatchObject({ questionGroup: 'Legs', reportLabel: 'Feet' });
});

test('what a coach types into a survey and takes back leaves what another coach stores meanwhile', async () => {
  const { questions: [first = ''] = [] } = await stored();
  await questions.updateOne({ _id: first }, { $set: { label: 'Sore?', weight: 0.2 } });
  // Survey and page both go by UTC here, so the stored 07:00 shows as 07:00 in the field.
  await surveys.updateOne({ _id: surveyId }, { $set: { localSurveyDeliveryTime: '07:00', localTimeZone: 'UTC' } });
  const page = await program.open({ path: editor(), userId: 'ann', onOpen: (opened) => moveTo(opened, 'UTC') });
  const card = page.locator('.question-card').first();
  const delivery = page.getByLabel('Survey Delivery Time (Local Time)', { exact: true });
  const isUntouched = () => page.getByRole('button', { name: 'Save Survey' }).isDisabled();
  // Each field with another value to type and the value it starts from.
  const fields: [Locator, string, string][] = [
    [card.getByLabel('Question', { exact: true }), 'Sore? Or', 'Sore?'],
    [card.getByLabel('Weight (%)'), '25', '20'],
    [delivery, '08:00', '07:00'],
  ];
  for (const [field, other, before] of fields) {
    await expect.poll(() => field.inputValue()).toBe(before);
    await field.fill(other);
    expect(await isUntouched()).toBe(false);
    await field.fill(before);
    // Typing the old value again counts as no change. For the time this needs `timeSet`, which
    // gives back the stored moment when the clock reads the same; 07:00 of today would be a
    // different moment.
    expect(await isUntouched()).toBe(true);
  }
  // Stored after the coach took back the typing. Had the old values still counted as typed, the
  // save below would bring back "Sore?" and 0.2.
  await questions.updateOne({ _id: first }, { $set: { label: 'Stiff?', weight: 0.3 } });
  // Something has to be changed, or the save button would stay disabled.
  await page.getByLabel('SMS Greeting').fill('Hello');
  await tap(page, 'Save Survey');
  await page.waitForURL((url) => !url.pathname.endsWith('/edit'));
  expect(await questions.get(first)).toMatchObject({ label: 'Stiff?', weight: 0.3 });
});

test('questions of a survey are added and removed at once, and its daily sending can be switched off and undone', async () => {
  const before = await stored();
  const page = await program.open({ path: editor(), userId: 'ann' });
  const cards = page.locator('.question-card');
  // Waits until all cards have loaded, as the counts below build on this number.
  await expect.poll(() => cards.count()).toBe(before.questions.length);
  await page.getByRole('button', { name: 'New Question' }).click();
  await expect.poll(() => cards.count()).toBe(before.questions.length + 1);
  await cards.last().getByLabel('Question', { exact: true }).fill('Did you eat?');
  await cards.last().getByLabel('Weight (%)').fill('10');
  await cards.last().getByRole('combobox').click();
  await page.getByRole('option', { name: 'Emoji Likert' }).click();
  const [gone = ''] = before.questions;
  await cards.first().getByRole('button', { name: 'Delete' }).click();
  await expect.poll(async () => (await stored()).questions).not.toContain(gone);
  // Needs no polling: the delete button removes the question first and takes it off the survey's
  // list afterwards.
  expect(await questions.get(gone)).toBeUndefined();
  // One was added and one removed, so the count is back where it began.
  await expect.poll(() => cards.count()).toBe(before.questions.length);

  // What was typed into the cards is still to be saved.
  await tap(page, 'Save Survey');
  await page.waitForURL((url) => !url.pathname.endsWith('/edit'));
  // New questions go to the end of the list, hence the last id. The 10 per cent typed is stored as
  // 0.1.
  await expect
    .poll(async () => questions.get((await stored()).questions.at(-1) ?? ''))
    .toMatchObject({ label: 'Did you eat?', type: 'emojiLikert', weight: 0.1 });

  await page.goto(editor());
  const sending = page.getByLabel('Automatically send to players:');
  await expect.poll(() => sending.isChecked()).toBe(true);
  // What still arrives of the survey sets the switch back for a moment.
  await sending.click();
  // Resting the mouse on the notice keeps it open, and with it the "undo" that is tapped further
  // down.
  await page.getByText('Survey will not be sent.').hover();
  expect(await stored()).toMatchObject({ enableAutoSend: false });
  await expect.poll(() => page.getByLabel('SMS Greeting').count()).toBe(0);
  await tap(page, 'undo');
  await page.getByText('Survey will be sent automatically.').waitFor();
  expect(await stored()).toMatchObject({ enableAutoSend: true });
  await expect.poll(() => sending.isChecked()).toBe(true);
});

test('a one-off send of a survey is planned and taken back, and one for this minute arrives', async () => {
  const page = await program.open({ path: editor(), userId: 'ann' });
  await tap(page, 'Add New Survey Tiime');
  // Only the digits of the date and time reach the form, which reads them on the browser's clock.
  // The form stays open after a success, so this can be called again.
  const plan = async (at: DateTime) => {
    await page.getByLabel('Survey Date', { exact: true }).fill(at.toFormat('yyyy-MM-dd'));
    // The daily delivery time carries the same label and stands further up, so the last match is
    // the one of this form.
    await page.getByLabel('Survey Delivery Time (Local Time)', { exact: true }).last().fill(at.toFormat('HH:mm'));
    await tap(page, 'Schedule');
  };
  // With a date but no time, the form refuses by itself.
  await page.getByLabel('Survey Date', { exact: true }).fill('2030-01-02');
  await tap(page, 'Schedule');
  await page.getByText('Please specify date and time').waitFor();
  await plan(DateTime.fromISO('2019-03-06T09:30'));
  // These words aren't the form's own: they come with the Failure that planning throws for a date
  // in the past.
  await page.getByText('Please specify a date and time to come').waitFor();
  await plan(DateTime.fromISO('2040-03-06T09:30'));
  await page.getByText('Tue Mar 6th, 40 @ 9:30 am').waitFor();
  // The first tap asks for confirmation, the second gives it.
  await tap(page, 'Delete Scheduled Survey');
  await tap(page, 'Delete');
  await expect.poll(() => page.getByText('Tue Mar 6th, 40 @ 9:30 am').count()).toBe(0);

  const zone = await page.evaluate(() => new Intl.DateTimeFormat().resolvedOptions().timeZone);
  // "Now" has to be written in the browser's zone, for its form reads it there. The seconds are
  // lost: 10:15:40 becomes 10:15:00, which must still be accepted.
  await plan(DateTime.now().setZone(zone));
  await expect
    .poll(async () => (await surveyInstances.find({ surveyId })).map(({ playerId }) => playerId).sort())
    .toEqual(['lea', 'leo']);
});

test('the preview of a survey shows what a player sees, follows the editor, and takes no answer', async () => {
  const page = await program.open({ path: `/main/coach/settings/surveys/${surveyId}/preview`, userId: 'ann' });
  const mood = page.getByRole('radiogroup').first().getByRole('radio').first();
  // Forced, so that Playwright clicks without waiting for the radio to be ready for input.
  await mood.click({ force: true });
  expect(await mood.isChecked()).toBe(false);
  await page.getByRole('button', { name: 'Leave Comments' }).click();
  expect(await page.getByRole('textbox').count()).toBe(0);
  expect(await page.getByRole('button', { name: 'SUBMIT SURVEY' }).isDisabled()).toBe(true);
  // Written past the page, which must show the new label without being loaded again.
  await questions.updateOne({ _id: (await stored()).questions[0] }, { $set: { label: 'All well?' } });
  await page.getByText('All well?').waitFor();
  // The shared survey keeps this type for the tests that follow.
  await surveys.updateOne({ _id: surveyId }, { $set: { surveyType: 'rpe' } });
  await page.getByText("Select today's activities:").waitFor();
  expect(await page.getByRole('button', { name: 'Leave Comments' }).count()).toBe(0);
});

test('a new survey has the questions that were filled in, and nothing of a deleted card', async () => {
  const page = await program.open({ path: '/coach/settings/surveys/add', userId: 'ann' });
  const cards = page.locator('.question-card');
  // The survey isn't stored yet, so these two cards exist only in its form.
  await page.getByRole('button', { name: 'New Question' }).click();
  await page.getByRole('button', { name: 'New Question' }).click();
  await cards.first().getByLabel('Question', { exact: true }).fill('Ready?');
  // An emptied weight is stored as 0, not left out.
  await cards.first().getByLabel('Weight (%)').fill('');
  await cards.last().getByLabel('Question', { exact: true }).fill('Not this one');
  await cards.last().getByRole('button', { name: 'Delete' }).click();
  await page.getByLabel('Survey Name').fill('Short');
  // Filled in before automatic sending is switched off, and expected to be stored nevertheless.
  await page.getByLabel('Survey Delivery Time (Local Time)').fill('19:05');
  await page.getByLabel('Automatically send to players:').uncheck();
  await tap(page, 'Save Survey');
  await expect.poll(() => surveys.count({ title: 'Short' })).toBe(1);
  const survey = await surveys.findOne({ title: 'Short' });
  expect(survey).toMatchObject({
    teamId: 'lions',
    coach: 'ann',
    enableAutoSend: false,
    enableSMS: true,
    localSurveyDeliveryTime: '19:05',
    localSurveyReminderTime: null,
  });
  // Matching against an array also checks its length, so a question from the deleted card would
  // fail here.
  expect(await questions.find({ _id: { $in: survey?.questions ?? [] } })).toMatchObject([
    { label: 'Ready?', type: 'likert', weight: 0 },
  ]);
});

test('a double tap on the "Delete" of a question deletes that one, and not the next, which comes to its place', async () => {
  const before = await stored();
  // A clock under the test's control allows two taps at one and the same time of the page.
  const page = await program.open({ path: editor(), userId: 'ann', size: phone, onOpen: withClock });
  const cards = page.locator('.question-card');
  await expect.poll(() => cards.count()).toBe(before.questions.length);
  const first = cards.first().getByRole('button', { name: 'Delete' });
  // Nothing lies over it from then on, such as the page's header.
  await first.click({ trial: true });
  const place = await first.boundingBox();
  if (!place) throw new Error('The question is not on the page');
  // The page's time now stands still, so the taps remain a double tap however long the server
  // needs in between.
  await page.clock.pauseAt(Date.now() + 60_000);
  // Clicks a point rather than a locator, as a finger would: it hits whatever card has moved
  // there.
  const tapThere = () => page.mouse.click(place.x + place.width / 2, place.y + place.height / 2);
  await tapThere();
  await expect.poll(() => cards.count()).toBe(before.questions.length - 1);
  await tapThere();
  await page.clock.resume();
  // Comes after the second tap, so the list is compared only when a later change has been stored.
  await tap(page, 'New Question');
  await expect.poll(async () => (await stored()).questions.at(-1)).not.toBe(before.questions.at(-1));
  // Without the new question at the end, this must be the old list less its first entry. A second
  // delete would have taken one more.
  expect((await stored()).questions.slice(0, -1)).toEqual(before.questions.slice(1));
});
