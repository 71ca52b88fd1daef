import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { insertPackets } from '../src/model/packets/packet-table.server';
import { orgs, players, teams, users } from '../src/model/people/records.server';
import type { UserDoc } from '../src/model/people/roster';
import type { ReportKind } from '../src/model/report-delivery/send-times';
import { ReportSendTimes } from '../src/model/report-delivery/send-times.server';
import { pathOf, ROUTES } from '../src/model/routes';
import { teamSessions } from '../src/model/sessions/records.server';
import { TeamSession } from '../src/model/sessions/team-session.server';
import { surveyInstances } from '../src/model/surveys/records.server';
import { newLogin } from '../src/platform/accounts/logins.server';
import { log } from '../src/platform/log.server';
import type { OutboxMessage } from '../src/platform/outgoing/outbox.server';
import { settings } from '../src/platform/settings.server';
import { useBrowsers } from './browser';
import { storeClubs } from './clubs';
import { takeOutbox } from './outbox';
import { readPdf } from './pdf';
import { WireClient } from './wire';

const program = useBrowsers({ SEND_EXTERNAL_EMAIL: 'true' });

const turnClock = (to: string | Date) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(to) });

beforeAll(async () => {
  await storeClubs();
  const sydney = { timezone: 'Australia/Sydney', lastName: 'Down' };
  const newYork = { timezone: 'America/New_York', lastName: 'Up' };
  for (const [_id, profile] of Object.entries({ ann: newYork, grouped: newYork, bob: sydney })) {
    await users.updateOne({ _id }, { $set: { profile, emails: [{ address: `${_id}@club.example`, verified: true }] } });
  }
  await players.updateOne({ _id: 'lea' }, { $set: { playerHealth: 0.9 } });
});
beforeEach(() => {
  vi.spyOn(log, 'info').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Has the players answer a survey at noon, UTC. */
const answer = (playerIds: readonly string[], ...days: string[]) =>
  surveyInstances.insertMany(
    days.flatMap((day) =>
      playerIds.map((playerId) => ({ surveyId: 's', playerId, created: new Date(`${day}T12:00Z`), complete: true })),
    ),
  );

async function nextMails(count: number): Promise<OutboxMessage[]> {
  const mails: OutboxMessage[] = [];
  await vi.waitFor(async () => {
    mails.push(...(await takeOutbox(settings().dataDir)));
    expect(mails).toHaveLength(count);
  });
  return mails;
}

/** The next mail, with the text of what is attached. */
async function nextMail(): Promise<{ to: string; subject: string; body: string; filename: string; pages: string }> {
  const mails = await nextMails(1);
  const [{ to = '', subject = '', body = '', attachments } = {} as OutboxMessage] = mails;
  const [{ filename, content }] = attachments as [{ filename: string; content: string }];
  const { pages } = await readPdf(Buffer.from(content, 'base64'));
  return { to, subject, body, filename, pages: pages.join('\n') };
}

test.each([
  [
    'New York',
    'ann',
    'lions',
    ['leo', 'lea'],
    ['2026-03-06', '2026-03-07'],
    ['2026-03-07T12:00Z', '2026-03-08T11:00Z'],
  ],
  ['Sydney', 'bob', 'dogs', ['rex'], ['2026-04-03', '2026-04-04'], ['2026-04-03T20:00Z', '2026-04-04T21:00Z']],
] as const)(
  'a coach in %s gets the figures of the day before at seven, whatever the clocks are changed to',
  async (...of) => {
    const [, coachId, teamId, roster, days, mornings] = of;
    await answer(roster, ...days);
    turnClock(new Date(Date.parse(mornings[0]) - 60_000));
    const daily: { typeOfReport: ReportKind } = { typeOfReport: 'daily' };
    const sevenOClock = { ...daily, coachId, teamId, localTimeOfDay: '07:00', enableDailyReportSending: true };
    const id = await ReportSendTimes.add(sevenOClock);
    for (const [index, morning] of mornings.entries()) {
      turnClock(morning);
      const mail = await nextMail();
      const [, month, day] = (days[index] ?? '').split('-');
      expect(mail.subject).toContain(` - Daily Wellness Team Report (${month}/${day})`);
      expect(mail.to).toBe(`${coachId}@club.example`);
      expect(mail.pages).toContain(`${Number(day)}, 2026`);
    }
    await ReportSendTimes.remove({ id });
  },
);

const client = async (userId?: string) => {
  const wire = await WireClient.connect(`${program.url().replace('http', 'ws')}/websocket`);
  if (userId) await wire.call('login', { resume: (await newLogin(userId)).token });
  return wire;
};

const pageOf = (userId: string) => {
  const of = { userId, teamId: 'lions', teamName: 'Lions #1?', reportDate: '2026-03-07' };
  return pathOf(ROUTES.GENERATED_TEAM_DAILY_WELLNESS_REPORTS, of);
};

test('an assistant prints a report with the players that it looks after, and only the caller gets it', async () => {
  await answer(['leo', 'lea'], '2026-03-07');
  const grouped = await client('grouped');
  const asked = { teamId: 'lions', userId: 'grouped', reportDate: new Date('2026-03-07T20:00Z') };
  expect((await grouped.call('createTeamDailyReportData', asked)).error).toBeUndefined();
  // Whatever server the address names, the page is one of this server.
  const reportUrl = `https://evil.example${pageOf('grouped')}?pdfSig=x`;
  const { result, error } = await grouped.call('generatePDF', { reportUrl });
  expect(error).toBeUndefined();
  const others = { subject: 'You owe us', text: 'Pay now', emailAddress: 'bob@club.example' };
  const sent = { ...(result as object), ...others, filename: 'invoice.exe' };
  expect(await grouped.call('sendPDFReport', sent)).toMatchObject({ result: true });
  const mail = await nextMail();
  expect(mail).toMatchObject({
    to: 'grouped@club.example',
    subject: 'Lions - Daily Wellness Team Report (03/07)',
    filename: 'Lions 1 Daily Wellness Report 2026-03-07.pdf',
  });
  expect(mail.body).toContain('Attached is a copy of your daily wellness report for Lions');
  expect(mail.body).not.toContain('Pay now');
  // Neither a file of one's own nor one that was made for somebody else.
  const own = { ...sent, data: 'MZ' };
  for (const [who, file] of [
    [grouped, own],
    [await client('ann'), sent],
  ] as const) {
    expect((await who.call('sendPDFReport', file)).error).toMatchObject({ error: 'no-report' });
  }
  expect(await takeOutbox(settings().dataDir)).toEqual([]);
  expect(mail.pages).toContain('Lions #1?');
  expect(mail.pages).toContain('Abbot');
  expect(mail.pages).not.toContain('Young');
});

test('a stranger and another club’s coach get nothing from any reader, builder, printer or mailer', async () => {
  const reportUrl = program.url() + pageOf('ann');
  const of = {
    teamId: 'lions',
    coachId: 'ann',
    userId: 'ann',
    createdBy: 'ann',
    reportDate: new Date('2026-03-07T20:00Z'),
  };
  const methods = [
    'getTeamDailyReportData',
    'getTeamWeeklyData',
    'getTeamBiometricReportData',
    'getTeamBiometricWeeklyData',
    'createTeamDailyReportData',
    'createTeamWeeklyData',
    'createTeamBiometricReportData',
    'createTeamBiometricWeeklyData',
    'sendSpecificDateBiometricReport',
    'createSurveyComplianceReport',
    'sendSurveyResultsToAllCoaches',
    'getManuallyScheduledReportJobs',
    'scheduleManualCoachReportSend',
    'deleteManuallyScheduledReport',
    'generatePDF',
  ];
  for (const who of [undefined, 'bob', 'none']) {
    const wire = await client(who);
    for (const method of methods) {
      const given = { ...of, reportUrl, isJob: true, pdfSig: 'x', date: new Date(), jobId: 'x' };
      const { result, error } = await wire.call(method, given);
      expect([who, method, result, error]).toEqual([who, method, undefined, undefined]);
    }
  }
  const mail = { filename: 'a.pdf', data: 'x', subject: '', text: '' };
  expect((await (await client()).call('sendPDFReport', mail)).result).toBeUndefined();
  const ann = await client('ann');
  for (const elsewhere of ['file:///etc/passwd', '/main/team-summary', 'https://evil.example/', '/%E0%A4%A']) {
    expect(await ann.call('generatePDF', { reportUrl: elsewhere })).not.toHaveProperty('result');
  }
  expect(await takeOutbox(settings().dataDir)).toEqual([]);
});

test('a report that a coach orders for one moment is listed, can be taken back, and is sent then', async () => {
  await answer(['lea'], '2026-05-01');
  turnClock('2026-05-01T20:00Z');
  const ann = await client('ann');
  const at = (date: string) => ann.call('scheduleManualCoachReportSend', { teamId: 'lions', date: new Date(date) });
  const listed = async () => (await ann.call('getManuallyScheduledReportJobs', { teamId: 'lions' })).result;
  await at('2026-05-02T15:00Z');
  await at('2026-05-02T15:00Z');
  await at('2026-05-02T14:00Z');
  const [next, other] = (await listed()) as { _id: string; after: Date }[];
  expect([next?.after, other?.after]).toEqual([new Date('2026-05-02T14:00Z'), new Date('2026-05-02T15:00Z')]);
  await ann.call('deleteManuallyScheduledReport', { teamId: 'lions', jobId: other?._id });
  expect(await listed()).toEqual([next]);
  turnClock('2026-05-02T14:00Z');
  expect((await nextMail()).subject).toBe('Lions - Daily Wellness Team Report (05/01)');
  expect(await listed()).toEqual([]);
});

test('a session’s report is opened and mailed on request, and comes by itself after the team’s minutes', async () => {
  const startedAt = new Date(Date.now() - 40 * 60_000);
  const of = { teamId: 'lions', teamSessionId: 'training' };
  await teams.updateOne({ _id: 'lions' }, { $set: { sessionReportDelayMins: 90 } });
  await teamSessions.insert({
    _id: 'training',
    teamId: 'lions',
    type: 'practice',
    date: startedAt,
    startedAt,
    tags: [],
  });
  await insertPackets(
    Array.from({ length: 30 }, (_, minute) => ({
      clientId: `${minute}`,
      transmitterId: 'tap-leo',
      playerId: 'leo',
      reportTime: new Date(startedAt.getTime() + minute * 60_000),
      storedAt: new Date(),
      load: { traditionalPlayerLoad: 500 },
      distance: { totalDistance: 0.1 },
    })),
  );
  await TeamSession.stopTeamSessionById(of);

  const page = await program.open({ path: '/main/coach/teamsession/list', userId: 'ann' });
  const choose = async (entry: string) => {
    await page.getByRole('button', { name: 'More' }).first().click();
    await page.getByRole('menuitem', { name: entry }).click();
  };
  await choose('Email Report');
  await page.getByText('Email Sent!').waitFor();
  const asked = await nextMail();
  expect(asked).toMatchObject({
    to: 'ann@club.example',
    subject: expect.stringContaining('Lions - Calyxa Report for '),
  });
  expect(asked.pages).toContain('Young');
  await choose('View Report');
  await page.locator('#pdf-content-area[data-whole]').waitFor();

  turnClock(new Date(Date.now() + 89 * 60_000));
  expect(await takeOutbox(settings().dataDir)).toEqual([]);
  turnClock(new Date(Date.now() + 2 * 60_000));
  const { subject, to } = await nextMail();
  expect({ subject, to }).toEqual({ subject: asked.subject, to: asked.to });
});

test('all coaches get today’s answers, by link where their organisation wants no files', async () => {
  await answer(['leo', 'lea'], '2026-04-10');
  turnClock('2026-04-10T15:00Z');
  await orgs.updateOne({ _id: 'zoo' }, { $set: { enforceReportLinksOnly: true } });
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.orgId': 'zoo' } });
  // Nobody knows when this one's day begins, which is nothing to the others.
  const { _id: _, ...grouped } = (await users.get('grouped')) as UserDoc;
  await users.insert({ ...grouped, profile: { lastName: 'Aimless' } });
  const complaints = vi.spyOn(log, 'error').mockImplementation(() => {});
  const ann = await client('ann');
  expect(
    (await ann.call('sendSurveyResultsToAllCoaches', { teamId: 'lions', createdBy: 'ann' })).error,
  ).toBeUndefined();
  const [toAnn, toGrouped] = (await nextMails(2)).sort((a, b) => a.to.localeCompare(b.to));
  expect(toAnn).toMatchObject({ to: 'ann@club.example', subject: 'Lions - Daily Wellness Team Report (04/10)' });
  expect(toAnn?.body).toContain(
    `${program.url()}/main/coach/settings/reports/daily/generated/ann/lions/Lions/2026-04-10`,
  );
  expect(toAnn).not.toHaveProperty('attachments');
  expect(toGrouped).toMatchObject({ to: 'grouped@club.example', attachments: [{ encoding: 'base64' }] });
  expect(complaints).toHaveBeenCalledOnce();
});
