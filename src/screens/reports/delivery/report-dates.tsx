import { useState } from 'react';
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
  /** The two are a week: each takes the other one along. */
  isOneWeek?: boolean;
}

/** Picks the day or the days of a report. A day that passes the other one takes it along. */
export function ReportsCalendar({ dateRange, setDateRange, isDateRange, isOneWeek }: CalendarInputs) {
  // A month comes before its day; each counts from where the days were when somebody began to type.
  const [before, setBefore] = useState<DateRangeRecord>();
  const picker = (label: string, value: Day, rangeFor: (day: Day, from: DateRangeRecord) => DateRangeRecord) => {
    const change = (day: Day) => {
      const from = before ?? dateRange;
      setBefore(from);
      setDateRange(rangeFor(day, from));
    };
    return <DateField label={label} value={value} change={change} onBlur={() => setBefore(undefined)} />;
  };
  if (!isDateRange) return picker('Choose Date', dateRange.startDate, (day) => ({ startDate: day, endDate: day }));
  return (
    <>
      {picker('Start Date', dateRange.startDate, (day, { endDate }) => ({
        startDate: day,
        endDate: isOneWeek ? addDays(day, 7) : later(day, endDate),
      }))}
      {picker('End Date', dateRange.endDate, (day, { startDate }) => ({
        startDate: isOneWeek ? addDays(day, -7) : earlier(day, startDate),
        endDate: day,
      }))}
    </>
  );
}

const later = (one: Day, other: Day): Day => (one > other ? one : other);
const earlier = (one: Day, other: Day): Day => (one < other ? one : other);
