/*
 * Groups the server's report methods by kind of report for the browser, and adds the link and the
 * mail text of biometric reports. The server modules are imported for their types alone, so none
 * of their code is loaded here. `biometricReportPath` and `getReportText` need a timezone to name
 * the day, and this is where the signed-in coach's is filled in.
 */
import { deviceZone } from '../../platform/device.client';
import { account, remote } from '../../platform/server.client';
import { getTimezoneForCoach } from '../roster/zones.client';
import { biometricReportPath, getBiometricFormType, getReportText, type ReportPage } from './biometric-report';
import type { biometricReportMethods } from './biometric-report.server';
import type { biometricWeeklyReportMethods } from './biometric-weekly-report.server';
import type { wellnessReportMethods } from './wellness-report.server';
import type { wellnessWeeklyReportMethods } from './wellness-weekly-report.server';

/** The records of the reports, as screens have them built and printed pages read them. */

const server = remote<
  typeof biometricReportMethods &
    typeof biometricWeeklyReportMethods &
    typeof wellnessReportMethods &
    typeof wellnessWeeklyReportMethods
>();

/** The clock by which the signed-in coach chooses the day of a report. */
const ownZone = (): string => (account.userId && getTimezoneForCoach(account.userId)) || deviceZone();

export const ReportsBiometricData = {
  createTeamBiometricReportData: server.createTeamBiometricReportData,
  getTeamBiometricReportData: server.getTeamBiometricReportData,
  getBiometricFormType,
  // At 02:00 UTC on 10 March 2026 a coach in New York gets a link for 2026-03-09. The path builder
  // throws where the date, the coach, the team or its name is missing.
  getReportUrl: (page: Omit<ReportPage, 'timezone'>): string =>
    window.location.origin + biometricReportPath({ ...page, timezone: ownZone() }),
  // The zone is looked up at each call and put after the spread, so it wins over one that `mail`
  // might carry.
  getReportText: (mail: Omit<Parameters<typeof getReportText>[0], 'timezone'>) =>
    getReportText({ ...mail, timezone: ownZone() }),
};

export const ReportsBiometricWeeklyData = {
  createTeamBiometricWeeklyData: server.createTeamBiometricWeeklyData,
  getTeamBiometricWeeklyData: server.getTeamBiometricWeeklyData,
};

export const ReportsData = {
  createTeamDailyReportData: server.createTeamDailyReportData,
  getTeamDailyReportData: server.getTeamDailyReportData,
};

export const ReportsWeeklyData = {
  createTeamWeeklyData: server.createTeamWeeklyData,
  getTeamWeeklyData: server.getTeamWeeklyData,
};
