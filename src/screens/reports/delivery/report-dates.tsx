import { addDays, type Day, dayOf } from '../../../platform/time/zones';
import { DateField } from '../../../ui/kit/moment-fields';
import { viewerZone } from '../../../ui/zones';

/** The days of the signed-in coach's own calendar that a report is about. One day stands alone. */
export interface DateRangeRecord {
  startDate: Day;
  endDate: Day;
}

/** So many days ago on the coach's calendar. */
export const daysAgo = (days: number): Day => addDays(dayOf(new Date(), viewerZone()), -days);

interface CalendarInputs {
  dateRange: DateRangeRecord;
  setDateRange: (range: DateRangeRecord) => void;
  /** Two days in place of one. */
  isDateRange?: boolean;
}

/** Picks the day or the days of a report. A day that passes the other one takes it along. */
export function ReportsCalendar({ dateRange: { startDate, endDate }, setDateRange, isDateRange }: CalendarInputs) {
  if (!isDateRange) {
    const change = (day: Day | undefined) => day && setDateRange({ startDate: day, endDate: day });
    return <DateField label="Choose Date" value={startDate} change={change} />;
  }
  return (
    <>
      <DateField
        label="Start Date"
        value={startDate}
        change={(day) => day && setDateRange({ startDate: day, endDate: day > endDate ? day : endDate })}
      />
      <DateField
        label="End Date"
        value={endDate}
        min={startDate}
        change={(day) => day && setDateRange({ startDate: day < startDate ? day : startDate, endDate: day })}
      />
    </>
  );
}
