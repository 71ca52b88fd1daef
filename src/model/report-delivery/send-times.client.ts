/*
 * Gives the screens the server's send-time methods under shorter names. Only their type is
 * imported, so no server code comes along with it.
 */
import { remote } from '../../platform/server.client';
import type { reportSendTimeMethods } from './send-times.server';

const server = remote<typeof reportSendTimeMethods>();

export const ReportSendTimes = {
  add: server.addReportSendTime,
  update: server.updateReportSendTime,
  remove: server.removeReportSendTime,
  getReportSendTimesForTeam: server.getReportSendTimesForTeam,
  getCSVDumpSendTimesForTeam: server.getCSVDumpSendTimesForTeam,
  getSurveyComplianceSendTime: server.getSurveyComplianceSendTime,
};
