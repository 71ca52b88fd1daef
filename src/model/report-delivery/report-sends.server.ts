import { z } from 'zod';
import { date, id, longText, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { dayOf, startOfDay } from '../../platform/time/zones';
import { Org } from '../coaches/org.server';
import { callingUser, coachOfTeam, signedIn } from '../people/access.server';
import { mayHave, ownReports, type ReportOf } from '../reports/access.server';
import { printReport, type ReportFileRecord, reportPageAt } from './printer.server';
import { mailLater, mailNow } from './report-mail.server';
import {
  biometricReport,
  complianceReport,
  knownOf,
  type Run,
  reportOf,
  reportOfToday,
  reportsOfToday,
} from './report-runs.server';
import { reportPlaces } from './report-schedules.server';

/** Reports that a coach asks for: now, or at a moment of the coach's choice. */

const chosenSends = jobKind<Run>(
  'manualReportSends',
  async (run, settle) => {
    const known = await knownOf(run);
    const report = known && (await reportOf.daily(known));
    if (report) await mailLater(report, settle);
  },
  { attempts: 2, pause: 10 * 60, ...reportPlaces },
);

/** The team's sends that are still to come, the next one first. */
async function getManuallyScheduledReportJobs({ teamId }: { teamId: string }) {
  const sends = await chosenSends.list();
  return sends.filter(({ details }) => details.teamId === teamId).map(({ key, at }) => ({ _id: key, after: at }));
}

interface AskedReport extends ReportOf {
  reportDate: Date;
  teamSessionId?: string | undefined;
}

const toBeKnown = async ({ reportDate: due, ...of }: AskedReport) => {
  const known = await knownOf({ ...of, due });
  if (!known) throw new Failure('no-team', 'There is no such team any more.');
  return known;
};

/** Fulfilled when the mail is out. It says so when there is nothing to report. */
export async function sendSpecificDateBiometricReport({ teamSessionId, ...asked }: AskedReport): Promise<void> {
  const known = await toBeKnown(asked);
  const reportDate = startOfDay(dayOf(asked.reportDate, known.timezone), known.timezone);
  const report = await biometricReport({ ...known, reportDate, teamSessionId });
  if (!report) throw new Failure('no-data', `There is no sensor data of this ${teamSessionId ? 'session' : 'day'}.`);
  await mailNow(report);
}

export async function createSurveyComplianceReport(asked: AskedReport): Promise<void> {
  const known = await toBeKnown(asked);
  await mailNow(await complianceReport({ ...known, day: dayOf(asked.reportDate, known.timezone) }));
}

/** What fails for one coach is nothing to the others. */
export async function sendSurveyResultsToAllCoaches(asked: { teamId: string; createdBy: string }): Promise<void> {
  for (const ordered of await reportsOfToday(asked)) {
    try {
      const report = await reportOfToday(ordered);
      if (report) await mailNow(report);
    } catch (error) {
      log.error(`The coach ${ordered.coachId} didn't get today's report`, error);
    }
  }
}

/** The signed-in coach, for whose eyes the page is printed. */
async function mayPrint({ reportUrl }: { reportUrl: string }): Promise<boolean> {
  const page = reportPageAt(reportUrl);
  return page !== undefined && mayHave(await callingUser(), page.report);
}

/** `linkEnforcement` tells that the coach's organisation wants links in place of files. */
async function generatePDF({ reportUrl }: { reportUrl: string }) {
  const page = reportPageAt(reportUrl);
  const coachId = callerId();
  if (!page || !coachId) return undefined;
  const [file, linkEnforcement] = await Promise.all([
    printReport(page, coachId, { isAwaited: true }),
    Org.enforceReportLinksOnly(coachId),
  ]);
  return { ...file, linkEnforcement };
}

interface ReportMailRecord extends ReportFileRecord {
  subject: string;
  text: string;
  /** Of the printed page, for organisations that want links only. */
  reportUrl?: string | undefined;
}

/** To the caller, whatever else is asked for. */
async function sendPDFReport({ subject, text, reportUrl, ...file }: ReportMailRecord): Promise<void> {
  const coachId = callerId() ?? '';
  const page = reportUrl ? reportPageAt(reportUrl) : undefined;
  await mailNow({ coachId, subject, text, file, page });
}

const bytes = z.custom<Uint8Array>((value) => value instanceof Uint8Array && value.length <= 3_500_000);
/** A refused call returns `undefined`: by this the screens know that a mail is out. */
const sent = () => true;

const ofTeam = { teamId: id };
const dated = { teamId: id, coachId: id, reportDate: date };

export const reportSendMethods = methods({
  generatePDF: { args: { reportUrl: text }, may: mayPrint, run: generatePDF, unblock: true, again: true },
  sendPDFReport: {
    args: {
      filename: text.max(200),
      data: z.union([longText, bytes]),
      subject: text.max(1000),
      text,
      reportUrl: optional(text),
    },
    may: signedIn,
    run: (mail) => sendPDFReport(mail).then(sent),
    unblock: true,
  },
  sendSpecificDateBiometricReport: {
    args: { ...dated, teamSessionId: optional(id) },
    may: ownReports,
    run: (asked) => sendSpecificDateBiometricReport(asked).then(sent),
    unblock: true,
  },
  createSurveyComplianceReport: {
    args: dated,
    may: ownReports,
    run: (asked) => createSurveyComplianceReport(asked).then(sent),
    unblock: true,
  },
  sendSurveyResultsToAllCoaches: {
    args: { teamId: id, createdBy: id },
    may: ({ teamId, createdBy }) => ownReports({ teamId, coachId: createdBy }),
    run: sendSurveyResultsToAllCoaches,
    unblock: true,
  },
  getManuallyScheduledReportJobs: {
    args: ofTeam,
    may: coachOfTeam,
    run: getManuallyScheduledReportJobs,
    unblock: true,
    again: true,
  },
  scheduleManualCoachReportSend: {
    args: { ...ofTeam, date },
    may: coachOfTeam,
    run: ({ teamId, date: at }) => {
      const coachId = callerId() ?? '';
      // A second tap on the button orders no second mail.
      return chosenSends.add({ teamId, coachId, due: at }, { at, key: `${teamId} ${coachId} ${at.getTime()}` });
    },
    unblock: true,
    again: 'unless answered',
  },
  deleteManuallyScheduledReport: {
    args: { ...ofTeam, jobId: id },
    may: coachOfTeam,
    run: async ({ teamId, jobId }) => {
      const known = await getManuallyScheduledReportJobs({ teamId });
      if (known.some(({ _id }) => _id === jobId)) await chosenSends.remove(jobId);
    },
    unblock: true,
    again: true,
  },
});
