import { remote } from '../../platform/server.client';
import type { ReportSendTime } from './send-times';
import type { reportSendTimeMethods } from './send-times.server';

const server = remote<typeof reportSendTimeMethods>();

export const ReportSendTimes = {
  add: server.addReportSendTime,
  update: server.updateReportSendTime,
  remove: server.removeReportSendTime,
  getReportSendTimesForTeam: server.getReportSendTimesForTeam,
  getCSVDumpSendTimesForTeam: server.getCSVDumpSendTimesForTeam,
  getSurveyComplianceSendTime: server.getSurveyComplianceSendTime,

  /** One record for each coach, team and kind: a second one would send the report twice. Answers its id. */
  async save(record: ReportSendTime): Promise<string | undefined> {
    const stored = await server.getReportSendTimesForTeam(record);
    if (!stored?._id) return server.addReportSendTime(record);
    return (await server.updateReportSendTime(stored._id, record)) ? stored._id : undefined;
  },
};
