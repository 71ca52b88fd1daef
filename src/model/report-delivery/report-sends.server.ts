/*
 * Offers the remote methods by which a coach prints a report, has one mailed at once or orders one
 * for later. Those that send or order go through `withinLimit`. Sending at once gathers the facts
 * with `knownOf`, builds the report and waits for `mailNow`, while an order becomes a stored job
 * that ends in `mailLater`. `generatePDF` notes each file it makes, and `sendPDFReport` sends only
 * a file with such a note, so the printing has to come first.
 */
import { z } from 'zod';
import { counted } from '../../platform/accounts/counted.server';
import { countReport } from '../../platform/accounts/guesses.server';
import { date, id, longText, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { inTurn } from '../../platform/in-turn';
import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { tellOf } from '../../platform/shared-places.server';
import { dayOf, startOfDay } from '../../platform/time/zones';
import { Org } from '../coaches/org.server';
import { callingUser, coachOfTeam, signedIn } from '../people/access.server';
import { mayHave, ownReports, type ReportOf } from '../reports/access.server';
import { madeFor, noteMade } from './made-files.server';
import { printReport, type ReportFileRecord, reportPageAt } from './printer.server';
import { mailLater, mailNow } from './report-mail.server';
import {
  biometricReport,
  complianceReport,
  knownOf,
  letterOf,
  type Run,
  reportOf,
  reportOfToday,
  reportsOfToday,
} from './report-runs.server';
import { ownerOf, reportPlaces } from './report-schedules.server';

/** Reports that a coach asks for: now, or at a moment of the coach's choice. */

const chosenSends = jobKind<Run>(
  'manualReportSends',
  async (run, settle) => {
    // The facts are looked up when the job runs, not when it is ordered: a coach who has lost the
    // team in the meantime gets nothing.
    const known = await knownOf(run);
    const report = known && (await reportOf.daily(known));
    if (report) await mailLater(report, settle);
  },
  { attempts: 2, pause: 10 * 60, owner: ({ coachId }) => ownerOf(coachId), ...reportPlaces },
);

/** Does what has a report mailed, unless that was too often: anybody can sign up with somebody else's address. */
async function withinLimit<T>(sending: () => Promise<T>): Promise<T> {
  const coachId = callerId() ?? '';
  try {
    return await counted(countReport(coachId), sending);
  } catch (error) {
    // A `Failure` of the sending itself, such as a missing address, is told of here as well as one
    // from the count. Whatever the error is, the caller gets it too.
    if (error instanceof Failure) tellOf(`user ${coachId}`, `gets no report mailed: ${error.message}`);
    throw error;
  }
}

/** Of one coach for one team. */
const mostOrdered = 10;

/**
 * One coach's orders are taken one after another, because counting and adding are two steps. Two
 * orders at the same time could both find nine others and leave eleven.
 */
const order = (run: Run): Promise<string> =>
  inTurn(`orders of ${run.coachId}`, async () => {
    const { teamId, coachId, due } = run;
    // A second tap on the button orders no second mail.
    const key = `${teamId} ${coachId} ${due.getTime()}`;
    // The same order isn't counted against itself. With ten stored, a repeated tap for one of them
    // finds nine others and gets through, where a new moment would be refused.
    const others = (await chosenSends.list()).filter(
      ({ details, key: other }) => details.coachId === coachId && details.teamId === teamId && other !== key,
    );
    if (others.length < mostOrdered) return chosenSends.add(run, { at: due, key });
    throw new Failure(
      'too-many-orders',
      `${mostOrdered} reports of this team are scheduled already. Delete one first.`,
    );
  });

/** The team's sends that are still to come, the next one first. */
async function getManuallyScheduledReportJobs({ teamId }: { teamId: string }) {
  const sends = await chosenSends.list();
  // The key serves as `_id`, and `deleteManuallyScheduledReport` takes it back as `jobId`. The
  // list has the orders of all coaches of the team, not only the caller's.
  return sends.filter(({ details }) => details.teamId === teamId).map(({ key, at }) => ({ _id: key, after: at }));
}

interface AskedReport extends ReportOf {
  reportDate: Date;
  teamSessionId?: string | undefined;
}

/**
 * The date asked for serves as `due`, so `known.yesterday` is the day before the one wanted.
 * Callers therefore work out their day from `reportDate` themselves.
 */
const toBeKnown = async ({ reportDate: due, ...of }: AskedReport) => {
  const known = await knownOf({ ...of, due });
  if (!known) throw new Failure('no-team', "This team doesn't exist any more.");
  return known;
};

/** Fulfilled when the mail is out. It says so when there is nothing to report. */
export async function sendSpecificDateBiometricReport({ teamSessionId, ...asked }: AskedReport): Promise<void> {
  const known = await toBeKnown(asked);
  // Brings any moment to the start of its day in the coach's zone. For Sydney, 2026-06-11T21:00Z
  // is on 12 June, and that day begins at 2026-06-11T14:00Z.
  const reportDate = startOfDay(dayOf(asked.reportDate, known.timezone), known.timezone);
  const report = await biometricReport({ ...known, reportDate, teamSessionId });
  if (!report) throw new Failure('no-data', `There is no device data for this ${teamSessionId ? 'session' : 'day'}.`);
  await mailNow(report);
}

/**
 * Unlike the biometric report this one can't come out empty, so only a missing team or a failing
 * step keeps the mail from going out.
 */
export async function createSurveyComplianceReport(asked: AskedReport): Promise<void> {
  const known = await toBeKnown(asked);
  await mailNow(await complianceReport({ ...known, day: dayOf(asked.reportDate, known.timezone) }));
}

/** What fails for one coach is nothing to the others. */
export async function sendSurveyResultsToAllCoaches(asked: { teamId: string; createdBy: string }): Promise<void> {
  for (const ordered of await reportsOfToday(asked)) {
    try {
      const report = await reportOfToday(ordered);
      // `undefined` means that the coach has lost the team or that there is no data, and the round
      // goes on without a mail.
      if (report) await mailNow(report);
    } catch (error) {
      log.error(`The coach ${ordered.coachId} didn't get today's report`, error);
    }
  }
}

/** The signed-in coach, for whose eyes the page is printed. */
async function mayPrint({ reportUrl }: { reportUrl: string }): Promise<boolean> {
  // The right is judged by the report that the address itself names. An address that belongs to no
  // report is refused.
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
  // The note is kept under the coach and the file's data, so that `sendPDFReport` can find name,
  // team, day and page again from the data alone.
  noteMade(coachId, file.data, { ...page, teamId: page.report.teamId, page });
  return { ...file, linkEnforcement };
}

/** To the caller, whatever else is asked for, and with the file's own letter. */
async function sendPDFReport({ data }: Pick<ReportFileRecord, 'data'>): Promise<void> {
  const coachId = callerId() ?? '';
  // Only the data is taken from the call; filename, letter and page come from the note. `knownOf`
  // then checks that the coach still has the team.
  const made = madeFor(coachId, data);
  const known = made && (await knownOf({ teamId: made.teamId, coachId, due: new Date() }));
  if (!known) throw new Failure('no-report', 'Only a report that was just made can be sent. Make it again.');
  // The page goes along beside the file, so that `mailWith` can send a link instead where the
  // coach's organisation wants links.
  await mailNow({ coachId, ...letterOf(known, made), file: { filename: made.filename, data }, page: made.page });
}

const bytes = z.custom<Uint8Array>((value) => value instanceof Uint8Array && value.length <= 3_500_000);
/** A refused call returns `undefined`: by this the screens know that a mail is out. */
const sent = () => true;

const ofTeam = { teamId: id };
const dated = { teamId: id, coachId: id, reportDate: date };

export const reportSendMethods = methods({
  generatePDF: {
    args: { reportUrl: text },
    may: mayPrint,
    run: generatePDF,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  sendPDFReport: {
    args: {
      // Apps write a letter too. It decides nothing.
      filename: text,
      subject: text,
      text,
      data: z.union([longText, bytes]),
      reportUrl: optional(text),
    },
    may: signedIn,
    run: (mail) => withinLimit(() => sendPDFReport(mail)).then(sent),
    unblock: true,
  },
  sendSpecificDateBiometricReport: {
    args: { ...dated, teamSessionId: optional(id) },
    may: ownReports,
    run: (asked) => withinLimit(() => sendSpecificDateBiometricReport(asked)).then(sent),
    unblock: true,
  },
  createSurveyComplianceReport: {
    args: dated,
    may: ownReports,
    run: (asked) => withinLimit(() => createSurveyComplianceReport(asked)).then(sent),
    unblock: true,
  },
  sendSurveyResultsToAllCoaches: {
    args: { teamId: id, createdBy: id },
    // `createdBy` takes the place of the coach in this check, as the round of reports starts out
    // from that coach.
    may: ({ teamId, createdBy }) => ownReports({ teamId, coachId: createdBy }),
    run: (asked) => withinLimit(() => sendSurveyResultsToAllCoaches(asked)),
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
    // The coach is always the caller and can't be chosen by an argument. The limit is applied to
    // the ordering; the job that mails later doesn't go through it again.
    run: ({ teamId, date: due }) => withinLimit(() => order({ teamId, coachId: callerId() ?? '', due })),
    unblock: true,
    again: 'unless answered',
  },
  deleteManuallyScheduledReport: {
    args: { ...ofTeam, jobId: id },
    may: coachOfTeam,
    run: async ({ teamId, jobId }) => {
      const known = await getManuallyScheduledReportJobs({ teamId });
      // `may` has only checked the team, so the job must be found among that team's sends before
      // it is removed. An id of another team, or of an order already gone, is passed over without
      // an error.
      if (known.some(({ _id }) => _id === jobId)) await chosenSends.remove(jobId);
    },
    unblock: true,
    again: true,
  },
});
