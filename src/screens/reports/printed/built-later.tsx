import type { StoredReport } from '../../../model/reports/stored-report';
import { saidDay } from '../../../platform/time/said-time';
import { addDays, type Day, dayOf } from '../../../platform/time/zones';

interface LaterInputs {
  report: Pick<StoredReport, 'builtAt'> & { timezone?: string | null };
  /** The last one that the report is about. */
  day: Day;
}

/** The records of players tell how they are, not how they were: a report that was built long after its day says of when that is. */
export function BuiltLater({ report, day }: LaterInputs) {
  const builtOn = report.builtAt && dayOf(report.builtAt, report.timezone ?? 'UTC');
  if (!builtOn || builtOn <= addDays(day, 1)) return null;
  return <p className="report-later">The players’ status is that of {saidDay(builtOn, 'MMM D, YYYY')}.</p>;
}
