import { remote } from '../../platform/server.client';
import type { wellnessReportMethods } from './wellness-report.server';
import type { wellnessWeeklyReportMethods } from './wellness-weekly-report.server';

/** The records of the reports, as screens have them built and printed pages read them. */

const daily = remote<typeof wellnessReportMethods>();
const weekly = remote<typeof wellnessWeeklyReportMethods>();

export const ReportsData = {
  createTeamDailyReportData: daily.createTeamDailyReportData,
  getTeamDailyReportData: daily.getTeamDailyReportData,
};

export const ReportsWeeklyData = {
  createTeamWeeklyData: weekly.createTeamWeeklyData,
  getTeamWeeklyData: weekly.getTeamWeeklyData,
};
