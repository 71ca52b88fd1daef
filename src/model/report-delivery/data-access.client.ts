import { Failure } from '../../platform/failure';
import { remote } from '../../platform/server.client';
import type { teamBiometricsMethods } from '../biometrics/team-biometrics.server';
import { ReactionTimeTests } from '../reaction/reaction-time-tests.client';
import type { biometricReportMethods } from '../reports/biometric-report.server';
import type { biometricWeeklyReportMethods } from '../reports/biometric-weekly-report.server';
import type { wellnessReportMethods } from '../reports/wellness-report.server';
import type { wellnessWeeklyReportMethods } from '../reports/wellness-weekly-report.server';
import type { teamMethods } from '../roster/team.server';
import type { reportSendMethods } from './report-sends.server';
import { ReportSendTimes } from './send-times.client';

/**
 * What the screens of reports and their settings ask of the server. Each call fails with the server's reason, and returns
 * `undefined` when the caller may not make it.
 */
const server = remote<
  typeof biometricReportMethods &
    typeof biometricWeeklyReportMethods &
    typeof reportSendMethods &
    typeof teamBiometricsMethods &
    typeof teamMethods &
    typeof wellnessReportMethods &
    typeof wellnessWeeklyReportMethods
>();

type Asked<Method extends keyof typeof server> = Parameters<(typeof server)[Method]>[0];

export const AddReportSendTime = ReportSendTimes.add;
export const EditReportSendTime = ReportSendTimes.update;
export const EditCSVDumpSendTime = ReportSendTimes.update;
export const GetReportSendTimesForTeam = ReportSendTimes.getReportSendTimesForTeam;
export const GetCSVDumpSendTimesForTeam = ReportSendTimes.getCSVDumpSendTimesForTeam;

/** Returns `undefined` when nobody has completed a survey that day. */
export const CreateDailyReportsData = (asked: Asked<'createTeamDailyReportData'>) =>
  server.createTeamDailyReportData(asked);

/** The newest record of the day, or `null`. */
export async function GetDailyReportsData(asked: Asked<'getTeamDailyReportData'>) {
  const answer = await server.getTeamDailyReportData(asked);
  return answer?.data[0] ?? null;
}

/** Returns `undefined` when nobody has completed a survey in the week. */
export const CreateWeeklyReportsData = (asked: Asked<'createTeamWeeklyData'>) => server.createTeamWeeklyData(asked);

/** An empty record when the week has none: ask for its `teamId`. */
export const GetWeeklyReportsData = async (asked: Asked<'getTeamWeeklyData'>) =>
  (await server.getTeamWeeklyData(asked)) ?? null;

/** Returns `undefined` when there was no sensor data. */
export const CreateBiometricReportsData = (asked: Asked<'createTeamBiometricReportData'>) =>
  server.createTeamBiometricReportData(asked);
export const GetBiometricReportsData = (asked: Asked<'getTeamBiometricReportData'>) =>
  server.getTeamBiometricReportData(asked);

export const CreateBiometricWeeklyReportsData = ({
  userId: coachId,
  ...asked
}: Asked<'createTeamBiometricReportData'>) => server.createTeamBiometricWeeklyData({ ...asked, coachId });
export const GetBiometricWeeklyReportsData = (asked: Asked<'getTeamBiometricWeeklyData'>) =>
  server.getTeamBiometricWeeklyData(asked);

/** Fulfilled when the mail is out. The server sends nothing, and returns `undefined`, when the caller may not have it. */
async function mailed(sending: Promise<boolean | undefined>): Promise<void> {
  if (!(await sending)) throw new Failure('refused');
}

/** Mails it to the coach. */
export const CreateSurveyComplianceReport = (asked: Asked<'createSurveyComplianceReport'>) =>
  mailed(server.createSurveyComplianceReport(asked));

export const GetTeamDailyLoadsByGroup = (asked: Asked<'getTeamDailyTotalsByGroupForRange'>) =>
  server.getTeamDailyTotalsByGroupForRange({ numDaysBack: 7, ...asked });
export const GetPlayersDistInTeam = (asked: Asked<'getPlayersDistributionInTeam'>) =>
  server.getPlayersDistributionInTeam(asked);

export const AddCoachReactionTimeTestData = ReactionTimeTests.add;
export const EditCoachReactionTimeTestData = ReactionTimeTests.update;
export const GetCoachReactionTimeTestData = ReactionTimeTests.getReactionTimeTestForTeam;

/** Has the page printed and mailed to the signed-in coach. Fulfilled when the mail is out. */
export async function GetPDF({
  reportUrl,
  text = '',
  subject = '',
}: {
  reportUrl: string;
  text?: string;
  subject?: string;
}) {
  const file = await server.generatePDF({ reportUrl });
  if (!file) throw new Failure('no-report', 'This report can’t be printed.');
  const { filename, data } = file;
  await sendPDFReport({ filename, data, text, subject, reportUrl });
}

/** Mails a file to the signed-in coach. */
export const sendPDFReport = (mail: Asked<'sendPDFReport'>) => mailed(server.sendPDFReport(mail));

/** The sends of the daily report that a coach has ordered for one moment. */
export const { getManuallyScheduledReportJobs, scheduleManualCoachReportSend, deleteManuallyScheduledReport } = server;

/** Builds the report of a session or of a day, and mails it to the coach. */
export const sendSpecificDateBiometricReport = (asked: Asked<'sendSpecificDateBiometricReport'>) =>
  mailed(server.sendSpecificDateBiometricReport(asked));
