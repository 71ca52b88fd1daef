/*
 * Loads the stored wellness reports and hands them to their printed views. Each container gives
 * PrintedReport a function that fetches the record for an address and a child function that draws
 * the answer with parts of the same address. A missing daily record becomes an empty object, so
 * its view still draws, while a missing weekly one stays undefined.
 */
import { GetDailyReportsData, GetWeeklyReportsData } from '../../../model/report-delivery/data-access.client';
import { PrintedReport, type ReportAddress } from '../printed/printed-report';
import { type DailyReport, GeneratedDailyReportsView } from './daily-report';
import { GeneratedWeeklyReportsView } from './weekly-report';

/** The pages of the stored wellness reports. */

/** The newest record of the day, or an empty one: the page then has its frame, and says so. */
async function dayOf({ teamId, userId, reportDate, pdfSig, query }: ReportAddress): Promise<DailyReport> {
  // `get` answers null for an absent parameter, and `??` makes that undefined.
  const ocId = query.get('ocId') ?? undefined;
  return (await GetDailyReportsData({ teamId, userId, reportDate, ocId, pdfSig })) ?? {};
}

/**
 * Any non-empty `groupOnly` in the address switches it on, even "0".
 */
export const GeneratedDailyReportsContainer = () => (
  <PrintedReport ask={dayOf}>
    {(report, { teamName, reportDate, query }) => (
      <GeneratedDailyReportsView
        report={report}
        teamName={teamName}
        reportDate={reportDate}
        groupOnly={Boolean(query.get('groupOnly'))}
      />
    )}
  </PrintedReport>
);

async function weekOf({ teamId, userId: coachId, reportDate, pdfSig }: ReportAddress) {
  const report = await GetWeeklyReportsData({ teamId, coachId, reportDate, pdfSig });
  // A record without a `teamId` counts as none.
  return report?.teamId ? report : undefined;
}

export const GeneratedWeeklyReportsContainer = () => (
  <PrintedReport ask={weekOf}>
    {(report, { teamName, reportDate }) => (
      <GeneratedWeeklyReportsView report={report} teamName={teamName} reportDate={reportDate} />
    )}
  </PrintedReport>
);
