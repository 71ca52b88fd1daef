import { DateTime } from 'luxon';

/** The spans of time that a weight log shows. A route holds both ends as texts. */

export interface WeightRange {
  startDate: string;
  endDate: string;
}

const lastDays = 'Last 30 Days';
export const chosenDates = 'Select Date Range...';

const presets: Readonly<Record<string, number>> = { [lastDays]: 30, 'Last 3 Months': 90, 'Last 6 Months': 180 };

export const rangeLabels: readonly string[] = [...Object.keys(presets), chosenDates];

/** To the whole second, as in "Tue Mar 05 2019 16:30:00 GMT-0500". */
const asText = (instant: DateTime) => instant.setLocale('en-US').toFormat("ccc MMM dd yyyy HH:mm:ss 'GMT'ZZZ");
const instantOf = (text: string) => DateTime.fromJSDate(new Date(text));

export const rangeOf = (start: DateTime, end: DateTime): WeightRange => ({
  startDate: asText(start),
  endDate: asText(end),
});

/** The same clock time so many days ago until now. */
export const presetRange = (label: string, end = DateTime.now()): WeightRange =>
  rangeOf(end.minus({ days: presets[label] ?? 30 }), end);

/** By the clocks on the wall: when they change, a day is longer or shorter. */
export function labelOf(range: WeightRange | undefined): string {
  if (!range) return lastDays;
  const [start, end] = [instantOf(range.startDate), instantOf(range.endDate)];
  const isOf = (days: number) => end.minus({ days }).toMillis() === start.toMillis();
  return Object.keys(presets).find((label) => isOf(presets[label] ?? 0)) ?? chosenDates;
}

/** The range chosen anew, so that it holds what is weighed now. */
export function upToNow(range: WeightRange): WeightRange {
  const soon = DateTime.now().plus({ seconds: 1 });
  if (instantOf(range.endDate) >= soon) return range;
  const label = labelOf(range);
  return label === chosenDates ? { ...range, endDate: asText(soon) } : presetRange(label, soon);
}

/** The day of a bound, as a date field has it. */
export const dayOf = (text: string | undefined): string | undefined =>
  text ? (instantOf(text).toISODate() ?? undefined) : undefined;

/** Both days included. */
export const daysRange = (first: string, last: string): WeightRange =>
  rangeOf(DateTime.fromISO(first).startOf('day'), DateTime.fromISO(last).endOf('day'));
