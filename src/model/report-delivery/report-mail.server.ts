/*
 * Turns a finished report into a mail and hands it either to a job queue or straight to the mail
 * server. Both ways build the mail through `mailWith`, which looks up the coach's address and then
 * settles on a link, a file or bare text. `mailLater` does this before it opens its transaction,
 * so that slow printing doesn't hold the transaction open.
 */
import { byteOrderMark } from '../../platform/csv';
import { Failure } from '../../platform/failure';
import type { Settle } from '../../platform/jobs/queue.server';
import { type OutgoingMail, sendMail } from '../../platform/outgoing/mail.server';
import { mailJobs } from '../../platform/outgoing/mail-jobs.server';
import { settings } from '../../platform/settings.server';
import { transaction } from '../../platform/store/database.server';
import { mailAddressOf } from '../coaches/coach.server';
import { Org } from '../coaches/org.server';
import type { ReportTextRecord } from '../reports/biometric-report';
import { printReport, type ReportFileRecord, type ReportPage } from './printer.server';

/** What a coach gets: a page, which is printed unless its file is there, or only a file. */
export interface ReportToSend extends ReportTextRecord {
  coachId: string;
  page?: ReportPage | undefined;
  file?: ReportFileRecord;
}

const reportMails = mailJobs('reportMails', { owner: ({ to }) => `mails to ${to}` });

/** Has the report mailed, exactly once however often the job is run that asks for it. */
export async function mailLater(report: ReportToSend, settle: Settle): Promise<void> {
  const mail = await mailWith(report, { isAwaited: false });
  // Were the two steps apart, a crash between them could mail the report twice or lose it.
  await transaction(async () => {
    await reportMails.add(mail);
    await settle();
  });
}

/** Fulfilled when the mail server has the mail. */
export const mailNow = async (report: ReportToSend): Promise<void> =>
  sendMail(await mailWith(report, { isAwaited: true }));

async function mailWith(report: ReportToSend, how: { isAwaited: boolean }): Promise<OutgoingMail> {
  const { coachId, subject, text, page } = report;
  const to = await mailAddressOf(coachId);
  if (!to) throw new Failure('no-address', 'There is no email address to send the report to.');
  const letter = { to, subject, whose: `user ${coachId}` };
  // The link wins even where a file is at hand, and nothing is printed then. A report without a
  // page has nothing to link to and goes on to its file.
  if (page && (await Org.enforceReportLinksOnly(coachId))) {
    const link = settings().rootUrl + page.path;
    return { ...letter, text: `${text.replace('Attached is a copy of', 'Here is a link to')}\n\n${link}` };
  }
  const file = report.file ?? (page && (await printReport(page, coachId, how)));
  if (!file) return { ...letter, text, attachments: [] };
  const { filename, data } = file;
  // Text gets the mark in front, by which spreadsheet programs recognise Unicode; bytes go out
  // unchanged.
  return {
    ...letter,
    text,
    attachments: [{ filename, content: typeof data === 'string' ? byteOrderMark + data : data }],
  };
}
