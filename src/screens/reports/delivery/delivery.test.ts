/*
 * Drives the report settings in a real browser and checks what reaches the database and the
 * outbox. The tests share one set of clubs, the coach "ann" and answers dated yesterday in a
 * chosen zone. They cover storing a schedule, sending at once, building a report anew from later
 * data, recovering from a failed send, and the days that a report or file covers. Stored data
 * carries over from one test to the next, so a test that needs a clean set of answers removes the
 * old ones first.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { interceptAnswers, phone, pressKey, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { takeOutbox } from '../../../../test/outbox';
import { readPdf } from '../../../../test/pdf';
import { insertPackets } from '../../../model/packets/packet-table.server';
import { users } from '../../../model/people/records.server';
import { reportSendTimes } from '../../../model/report-delivery/records.server';
import { biometricReports, wellnessReports, wellnessWeeklyReports } from '../../../model/reports/records.server';
import { createInitialSurveys } from '../../../model/surveys/initial-surveys.server';
import { surveyInstances } from '../../../model/surveys/records.server';
import type { OutboxMessage } from '../../../platform/outgoing/outbox.server';
import { settings } from '../../../platform/settings.server';
import { addDays, dayOf, endOfDay, instantOf, startOfDay } from '../../../platform/time/zones';

const program = useBrowsers({ SEND_EXTERNAL_EMAIL: 'true' });

/** Far from the browser's own, and from midnight: yesterday is the same day until the last test has ended. */
const zone = new Date().getUTCHours() < 12 ? 'Asia/Tokyo' : 'America/Denver';
/**
 * At 03:00 UTC it is noon in Tokyo, and at 20:00 UTC it is early afternoon in Denver, so hours
 * remain before the date changes there.
 */
const yesterday = addDays(dayOf(new Date(), zone), -1);

beforeAll(async () => {
  // The clubs come first, because the update below changes a user that has to be there already.
  await storeClubs();
  const profile = { timezone: zone, lastName: 'Up' };
  await users.updateOne(
    { _id: 'ann' },
    { $set: { profile, emails: [{ address: 'ann@club.example', verified: true }] } },
  );
  // One hour after midnight in the coach's zone, so both answers belong to yesterday there,
  // whatever the date is in UTC.
  await surveyInstances.insertMany(
    ['leo', 'lea'].map((playerId) => ({
      surveyId: 's',
      playerId,
      created: new Date(startOfDay(yesterday, zone).getTime() + 3_600_000),
      complete: true,
    })),
  );
});

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const open = (path: string, onOpen?: (page: Page) => Promise<void>) =>
  program.open({ path: `/main/coach/settings/reports${path}`, userId: 'ann', size: phone, ...(onOpen && { onOpen }) });
/**
 * Looking empties the outbox, so each call gives the mails since the call before. The counts in
 * the tests below rest on this.
 */
const subjects = async () => (await takeOutbox(settings().dataDir)).map(({ subject }) => subject);

test('a coach sets the time of a report on the own clock, finds it again, and turns the report off at once', async () => {
  const page = await open('');
  await page.getByText('Weekly Report', { exact: true }).click();
  await page.getByLabel('Enable Weekly Report Sending').check();
  await page.getByText(`Time zone: ${zone}`).waitFor();
  await page.getByLabel('Report Delivery Day of the Week').click();
  await pressKey(page.getByRole('option', { name: 'Sunday' }));
  await page.getByLabel('Report Delivery Time (Local Time)', { exact: true }).fill('07:30');
  await tap(page, 'Schedule Report');
  // On the list of reports, where the form has led back to.
  await page.getByText('Every Sunday at 7:30 am', { exact: true }).click();
  // A function and not a result, so that poll can read the record again until the save has
  // arrived.
  const stored = () => reportSendTimes.findOne({ coachId: 'ann', teamId: 'lions', typeOfReport: 'weekly' });
  await expect.poll(stored).toMatchObject({ enableWeeklyReportSending: true, dayOfWeek: 0, localTimeOfDay: '07:30' });

  await page.getByText('Every Sunday at 7:30 am to ann@club.example').waitFor();
  // The form has been opened again from the stored record, so nothing is changed yet and there is
  // nothing to save.
  expect(await page.getByRole('button', { name: 'Save Data' }).isDisabled()).toBe(true);
  await page.getByLabel('Enable Weekly Report Sending').uncheck();
  await page.getByText('Reports are disabled').waitFor();
  // The switch was stored without the submit button, and the edit left the time alone.
  expect(await stored()).toMatchObject({ enableWeeklyReportSending: false, localTimeOfDay: '07:30' });
});

test('yesterday’s report is said to be sent when its mail is out, and that of a day without answers is not', async () => {
  const page = await open('/daily/lions');
  await tap(page, 'EMAIL DAILY REPORT NOW');
  await page.getByText('Report sent. No mail server is set up: you find it in the outbox.').waitFor();
  // The day is text like 2026-03-07; the year is skipped, and the subject has 03/07.
  const [, month, day] = yesterday.split('-');
  expect(await subjects()).toEqual([`Lions - Daily Wellness Team Report (${month}/${day})`]);
  // One that was sent early in the morning lacks what players have answered since.
  const builtAt = startOfDay(addDays(yesterday, 1), zone);
  // Dates the stored report back to the midnight that ended yesterday, so that the next send finds
  // one built too early.
  await wellnessReports.updateMany({}, { $set: { builtAt } });
  await tap(page, 'EMAIL DAILY REPORT NOW');
  await expect.poll(async () => (await subjects()).length).toBe(1);
  // A new build time shows that the report was built again, not just mailed a second time.
  expect((await wellnessReports.findOne({}))?.builtAt).not.toEqual(builtAt);
  await page.getByLabel('Choose Date').fill('2026-03-03');
  await tap(page, 'EMAIL DAILY REPORT NOW');
  await page.getByText('There was no survey response data to report for Mar 3rd.').waitFor();
  // The poll above has taken the second mail, so an empty list means that the day without answers
  // sent none.
  expect(await subjects()).toEqual([]);
});

test('a report of yesterday’s loads that is sent anew has what sensors have sent since', async () => {
  // Stores one packet of the same load at a given hour of yesterday. The hour is also the
  // clientId, which keeps the two packets apart.
  const measured = (hour: number) =>
    insertPackets([
      {
        clientId: `${hour}`,
        playerId: 'leo',
        reportTime: new Date(startOfDay(yesterday, zone).getTime() + hour * 3_600_000),
        storedAt: new Date(),
        load: { traditionalPlayerLoad: 5000 },
      },
    ]);
  await measured(10);
  const page = await open('/biometric/lions');
  const send = async () => {
    await tap(page, 'EMAIL BIOMETRIC REPORT NOW');
    // Waiting for the mail makes sure that the report is finished before its load is read. It also
    // takes the mail, so the second send again counts to 1.
    await expect.poll(async () => (await subjects()).length).toBe(1);
    return (await biometricReports.findOne({ teamId: 'lions' }))?.currentTeamLoad;
  };
  const before = await send();
  expect(before).toBeGreaterThan(0);
  await measured(11);
  // Two equal packets must give twice the load of one. A report reused from the first send would
  // still have the old figure.
  expect(await send()).toBe(2 * Number(before));
});

test('a report needs the page until it is sent, and can be sent again after its mail has failed', async () => {
  // The first answer fails. Once this is false, the next one is held back in sendOn until the test
  // lets it go.
  let isBroken = true;
  let sendOn: (() => void) | undefined;
  const page = await open('/daily/lions', (opened) =>
    interceptAnswers(opened, ['sendPDFReport'], ({ fail, send }) => {
      if (isBroken) fail();
      else sendOn = send;
    }),
  );
  await tap(page, 'EMAIL DAILY REPORT NOW');
  await page.getByText('The report could not be sent. Please try again.').waitFor();
  isBroken = false;
  await tap(page, 'EMAIL DAILY REPORT NOW');
  await page.getByText('getting PDF (keep this page open until the report is sent)').waitFor();
  // The answer has to be caught before it can be released. While it is held, the page shows the
  // notice that asks the coach to stay.
  await expect.poll(() => sendOn).toBeDefined();
  sendOn?.();
  await page.getByText('Report sent. No mail server is set up: you find it in the outbox.').waitFor();
});

test('the report of a chosen week covers its last day, and its mail names the same days', async () => {
  // 10:00 UTC is 19:00 in Tokyo and 03:00 in Denver, so the answer falls on March 7 in either
  // zone.
  await surveyInstances.insert({
    surveyId: 's',
    playerId: 'leo',
    created: new Date('2026-03-07T10:00Z'),
    complete: true,
  });
  // A record for the same last day is already stored, with no figures in it; the cast lets it
  // through without the other fields.
  await wellnessWeeklyReports.insert({
    teamId: 'lions',
    reportDate: endOfDay('2026-03-07', zone),
    timezone: zone,
  } as never);
  const page = await open('/weekly/lions');
  await page.getByLabel('End Date').fill('2026-03-07');
  // Changing the end moves the start to 7 days before it, and February 2026 has 28 days.
  await expect.poll(() => page.getByLabel('Start Date').inputValue()).toBe('2026-02-28');
  await tap(page, 'EMAIL WEEKLY REPORT NOW');
  await page.getByText('Report sent. No mail server is set up: you find it in the outbox.').waitFor();
  const { subject, attachments } = (await takeOutbox(settings().dataDir)).at(-1) as OutboxMessage;
  expect(subject).toBe('Lions - Weekly Team Report (02/28 - 03/07)');
  // A PDF travels as base64 text and has to be decoded before it can be read.
  const [{ content }] = attachments as [{ content: string }];
  const { pages } = await readPdf(Buffer.from(content, 'base64'));
  expect(pages[0]).toContain('Feb 28 - Mar 7');
});

test('the file of answers has whole days of a team that is elsewhere, with its last evening', async () => {
  const localTimeZone = 'Pacific/Honolulu';
  await createInitialSurveys({ teamId: 'lions', coachId: 'ann', localTimeZone });
  const given = { surveyId: 's', playerId: 'leo', complete: true };
  // 22:00 in Honolulu is 08:00 UTC of the next day, which is already the next date in Tokyo and in
  // Denver. By the coach's zone yesterday's answer would fall outside the chosen days; by the
  // team's it belongs to the last one.
  const evenings = [yesterday, addDays(yesterday, 1)].map((day) => instantOf(day, '22:00', localTimeZone));
  // Removes the answers of the setup and of earlier tests, so that the rows of the file can be
  // compared as a whole.
  await surveyInstances.remove({});
  await surveyInstances.insertMany(evenings.map((created) => ({ ...given, created })));
  const page = await open('/csv-weekly-dump/lions');
  await tap(page, 'EMAIL DATA EXPORT NOW');
  await page.getByText('Report sent. No mail server is set up: you find it in the outbox.').waitFor();
  const { attachments } = (await takeOutbox(settings().dataDir)).at(-1) as OutboxMessage;
  const [{ content }] = attachments as [{ content: string }];
  // Number drops the leading zeros, as the file writes 3/7/2026 and not 03/07/2026.
  const [year, month, day] = yesterday.split('-').map(Number);
  // Without it Excel shows "Müller" as "MÃ¼ller".
  expect(content.startsWith('\uFEFF')).toBe(true);
  // Past the heading row there is exactly one line: yesterday's evening is in, and the evening
  // after it is out.
  expect(content.split('\n').slice(1)).toEqual([`"${month}/${day}/${year}",,"leo","Young",`]);
});
