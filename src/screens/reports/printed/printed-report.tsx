import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import { WaitingAlone } from '../../../frame/connection-notice';
import { router } from '../../../frame/navigation';
import type { Place } from '../../../frame/router';
import { useLoaded } from '../../../ui/kit/loaded';
import { Empty, Failed } from '../../../ui/kit/states';
import { NoReport } from './sheets';

/** What a report's address says. */
export interface ReportAddress {
  userId: string;
  teamId: string;
  teamName: string;
  /** A day such as "2026-03-09", by the coach's calendar. */
  reportDate: string;
  reportType: string;
  teamSessionId: string | undefined;
  /** The signature with which the server's printer comes in place of a user. */
  pdfSig: string | undefined;
  query: URLSearchParams;
}

interface PrintedInputs<Report> {
  /** Asks the server for the stored record. */
  ask: (address: ReportAddress) => Promise<Report | null | undefined>;
  /** Stands there when there is no record, or when it isn't for who asks. */
  missing?: (address: ReportAddress) => ReactNode;
  children: (report: Report, address: ReportAddress) => ReactNode;
}

/** The page of a stored report, which a coach opens and the server prints. */
export const PrintedReport = observer(function PrintedReport<Report>(inputs: PrintedInputs<Report>) {
  const { place } = router;
  return <ReportAt key={place.url} address={addressOf(place)} {...inputs} />;
});

function ReportAt<Report>({
  address,
  ask,
  missing = noneFound,
  children,
}: PrintedInputs<Report> & { address: ReportAddress }) {
  /** A report stays what it was when it came, like one on paper. */
  const found = useRef<Report>(undefined);
  const { answer, failed, loading, reload } = useLoaded(address.teamId, async () => {
    found.current ??= (await ask(address)) ?? undefined;
    return found.current ?? null;
  });
  if (answer) return children(answer, address);
  if (answer === null) return <NoReport>{missing(address)}</NoReport>;
  if (loading || !failed) return <WaitingAlone />;
  return (
    <NoReport>
      <Failed retry={reload}>The report could not be loaded.</Failed>
    </NoReport>
  );
}

const noneFound = () => <Empty>No Report Found</Empty>;

function addressOf({ parameters, query }: Place): ReportAddress {
  const { userId = '', teamId = '', teamName = '', reportDate = '', reportType = '', teamSessionId } = parameters;
  const pdfSig = query.get('pdfSig') ?? undefined;
  return { userId, teamId, teamName, reportDate, reportType, teamSessionId, pdfSig, query };
}
