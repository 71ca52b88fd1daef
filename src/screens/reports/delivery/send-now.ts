/*
 * Builds one report on demand and sends it off, with an entry for each kind of report in a single
 * table. The daily, weekly and both biometric entries share a path: ask for the stored record,
 * build it anew when it is absent or was built too early, then order a PDF with its letter. The
 * CSV entry mails an exported file instead, and the compliance entry leaves the work to one server
 * call. Progress goes out through the order's `tell`, while a failure rejects the promise.
 */
import {
  CreateBiometricReportsData,
  CreateBiometricWeeklyReportsData,
  CreateDailyReportsData,
  CreateSurveyComplianceReport,
  CreateWeeklyReportsData,
  GetBiometricReportsData,
  GetBiometricWeeklyReportsData,
  GetDailyReportsData,
  GetPDF,
  GetWeeklyReportsData,
  sendPDFReport,
} from '../../../model/report-delivery/data-access.client';
import { letterFor } from '../../../model/report-delivery/letters';
import type { ReportKind } from '../../../model/report-delivery/send-times';
import { ReportsBiometricData } from '../../../model/reports/biometric-report.client';
import type { StoredReport } from '../../../model/reports/stored-report';
import { pathOf, ROUTES } from '../../../model/routes';
import { SurveyExports } from '../../../model/wellness/survey-exports.client';
import { Failure } from '../../../platform/failure';
import { serverOrigin } from '../../../platform/phone-shell';
import { saidDay } from '../../../platform/time/said-time';
import { addDays, type Day, endOfDay, startOfDay } from '../../../platform/time/zones';
import { type DateRangeRecord, daysAgo } from './report-dates';

/** What a coach orders: which report of which team, and of which days. */
export interface Order {
  teamId: string;
  teamName: string;
  /**
   * The coach. Some calls below take this id as `userId`, others as `coachId`.
   */
  userId: string;
  lastName: string;
  /** By whose calendar the days go: the coach's. */
  zone: string;
  /**
   * The kinds read it differently: daily and both biometric ones take `startDate` as their day,
   * weekly takes `endDate`, and the CSV dump passes on the whole range.
   */
  dateRange: DateRangeRecord;
  /** Tells the coach how far it is. */
  tell: (message: string) => void;
}

/** Each builds and mails one kind of report at once. Fulfilled when the mail is out; a failure says why it isn't. */
export const sendNow: Readonly<Record<ReportKind, (order: Order) => Promise<void>>> = {
  async daily({ teamId, teamName, userId, lastName, zone, dateRange: { startDate: day }, tell }) {
    // Lookup and creation get this same object, so both speak of one instant: the end of the day
    // by the coach's calendar.
    const of = { teamId, userId, reportDate: endOfDay(day, zone) };
    // For March 9 answers may come until the end of March 10: a record built at noon on the 10th
    // is built again, one from the 11th is used as it is.
    if (!isWhole(await GetDailyReportsData(of), lastAnswers(day), zone)) {
      tell('Creating report data now. Please wait...');
      // A falsy result means there was nothing to build from, so it ends here, before a PDF is
      // ordered.
      if (!(await CreateDailyReportsData(of))) {
        const when = day === daysAgo(1) ? 'yesterday' : saidDay(day, 'MMM Do');
        throw new Failure('no-data', `There was no survey response data to report for ${when}.`);
      }
    }
    tell('getting PDF');
    // The page's address carries the calendar day itself, not the instant in `of`.
    const path = pathOf(ROUTES.GENERATED_TEAM_DAILY_WELLNESS_REPORTS, { teamId, userId, teamName, reportDate: day });
    await GetPDF({ ...at(path), ...letterFor('daily', { teamName, lastName, days: [day], indent: [6, 2] }) });
  },

  async weekly({ teamId, teamName, userId, lastName, zone, dateRange: { startDate, endDate: day }, tell }) {
    // The record goes by the last day of the week. The first one is needed only for the letter.
    const of = { teamId, coachId: userId, reportDate: endOfDay(day, zone) };
    if (!isWhole(await GetWeeklyReportsData(of), lastAnswers(day), zone)) {
      tell('Create report data now. Please wait...');
      if (!(await CreateWeeklyReportsData(of))) {
        throw new Failure('no-data', 'There was no weekly data to report for last week.');
      }
    }
    tell('Sending PDF');
    const path = pathOf(ROUTES.GENERATED_TEAM_WEEKLY_REPORTS, { teamId, userId, teamName, reportDate: day });
    await GetPDF({ ...at(path), ...letterFor('weekly', { teamName, lastName, days: [startDate, day] }) });
  },

  async CSVWeeklyDump({ teamId, teamName, lastName, dateRange, tell }) {
    tell('Dumping CSV Data');
    const file = await SurveyExports.exportAllSurveyInstancesByDay({
      teamId,
      ...dateRange,
      includeNames: true,
    });
    // Without a file there is nothing to attach, so no letter goes out.
    if (!file) throw new Failure('refused');
    const letter = letterFor('CSVWeeklyDump', { teamName, lastName, days: [dateRange.endDate], indent: [6, 2] });
    // The letter is spread last: where both have a field of one name, the letter's holds.
    await sendPDFReport({ ...file, ...letter });
  },

  async surveyCompliance({ teamId, userId: coachId, zone, tell }) {
    tell('creating survey compliance report...');
    // The order's date range plays no part here: the report is about yesterday, named by the start
    // of that day in the coach's zone.
    await CreateSurveyComplianceReport({ teamId, coachId, reportDate: startOfDay(daysAgo(1), zone) });
  },

  async biometric({ teamId, teamName, userId, lastName, zone, dateRange: { startDate: day }, tell }) {
    // Biometric records go by the start of their day, survey records by its end.
    const of = { teamId, userId, reportDate: startOfDay(day, zone) };
    // Sensors get three more days: a record for March 9 counts as whole only if it was built after
    // March 12 ended.
    if (!isWhole(await GetBiometricReportsData(of), lastPackets(day), zone)) {
      tell('Creating report data now. Please wait...');
      if (!(await CreateBiometricReportsData(of))) {
        throw new Failure('no-data', `There was no biometric data to report for ${saidDay(day, 'MMM Do')}`);
      }
    }
    tell('Sending PDF Report');
    await mailBiometric({ teamId, teamName, coachId: userId, reportDate: of.reportDate, lastName });
  },

  async biometricWeekly({ teamId, teamName, userId, lastName, zone, dateRange: { startDate: day }, tell }) {
    const reportDate = startOfDay(day, zone);
    const of = { teamId, coachId: userId, reportDate };
    if (!isWhole(await GetBiometricWeeklyReportsData(of), lastPackets(day), zone)) {
      tell('Creating weekly report data now. Please wait...');
      // Creation wants the coach as `userId` where the lookup wants `coachId`, so `of` can't be
      // handed on as above.
      if (!(await CreateBiometricWeeklyReportsData({ teamId, userId, reportDate }))) {
        throw new Failure('no-data', `There was no biometric weekly data to report for ${saidDay(day, 'MMM Do')}`);
      }
    }
    tell('Sending PDF Report');
    await mailBiometric({ teamId, teamName, coachId: userId, reportDate, lastName, isWeekly: true });
  },
};

/** When a day's surveys can be answered for the last time: they are open for a day. */
const lastAnswers = (day: Day): Day => addDays(day, 1);

/** Until when sensors that were out of reach send what they have of a day, and coaches put right who wore them. */
const lastPackets = (day: Day): Day => addDays(day, 3);

/** Whether it is there, and was built when the day was over until which something comes: else more has come since. */
const isWhole = (report: Partial<StoredReport> | null | undefined, day: Day, zone: string): boolean =>
  report?._id !== undefined && (report.builtAt === undefined || report.builtAt > endOfDay(day, zone));

/**
 * Both are called without their object from here on, so they must not rely on `this`.
 */
const { getReportUrl, getReportText } = ReportsBiometricData;

/**
 * One object feeds both the address and the letter, which keeps them on the same team and day.
 */
const mailBiometric = (of: Parameters<typeof getReportUrl>[0] & Parameters<typeof getReportText>[0]) =>
  GetPDF({ reportUrl: getReportUrl(of), ...getReportText(of) });

const at = (path: string) => ({ reportUrl: serverOrigin() + path });
