import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { saidDay, saidTime } from '../../../platform/time/said-time';
import type { Day } from '../../../platform/time/zones';
import { Logo } from '../../../ui/logo';
import { ReportStatus } from './report-status';
import './report-header.css';

interface ReportedDates {
  /** An instant, or a day of the calendar. */
  reportDate?: Date | Day;
  /** Whose calendar tells the day of the instant. */
  timezone?: string | null | undefined;
  /** A range takes the place of the one day. */
  startDate?: Day;
  endDate?: Day;
}

interface HeaderInputs extends ReportedDates {
  reportTitle?: string;
  teamName?: string;
  teamStatusColor?: string | undefined;
  teamSessionDoc?: Pick<TeamSessionDoc, 'notes'> | undefined;
}

/** Tops the first sheet of every report: what it is, of which day and team, and how the team is. */
export function ReportHeader({ reportTitle, teamName, teamStatusColor, teamSessionDoc, ...dates }: HeaderInputs) {
  const notes = teamSessionDoc?.notes?.slice(0, 40) ?? '';
  return (
    <header className="report-header">
      <Logo width={150} />
      <div>
        <h1>{reportTitle}</h1>
        <p>
          {reportedDates(dates)} - {notes}
        </p>
      </div>
      <div>
        <h2>{teamName}</h2>
        <p>
          Team Overview: <ReportStatus color={teamStatusColor} isNamed />
        </p>
      </div>
    </header>
  );
}

/** Such as "Mar 9, 2026", or "Mar 2 - Mar 9". */
export function reportedDates({ reportDate = new Date(), timezone, startDate, endDate }: ReportedDates): string {
  if (startDate && endDate) return `${dayText(startDate, 'MMM D')} - ${dayText(endDate, 'MMM D')}`;
  if (typeof reportDate === 'string') return dayText(reportDate, 'MMM D, YYYY');
  return saidTime(reportDate, 'MMM D, YYYY', timezone);
}

/** What an address calls a day may be none. */
const dayText = (day: Day, form: string): string => (Number.isNaN(Date.parse(day)) ? day : saidDay(day, form));
