import { saidTime } from '../../platform/time/said-time';
import { zoneHere } from '../../platform/time/zone-names';
import { dayOf as dayIn, daysLater, endOfDay, offsetAt, startOfDay } from '../../platform/time/zones';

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
function asText(moment: Date): string {
  const ahead = offsetAt(moment, zoneHere());
  const distance = saidTime(Math.abs(ahead), 'HHmm', 'UTC');
  return `${saidTime(moment, 'ddd MMM DD YYYY HH:mm:ss')} GMT${ahead < 0 ? '-' : '+'}${distance}`;
}

export const rangeOf = (start: Date, end: Date): WeightRange => ({ startDate: asText(start), endDate: asText(end) });

const before = (end: Date, label: string) => daysLater(end, -(presets[label] ?? 30), zoneHere());

/** The same clock time so many days ago until now. */
export const presetRange = (label: string, end = new Date()): WeightRange => rangeOf(before(end, label), end);

/** By the clocks on the wall: when they change, a day is longer or shorter. */
export function labelOf(range: WeightRange | undefined): string {
  if (!range) return lastDays;
  const [start, end] = [new Date(range.startDate), new Date(range.endDate)];
  return Object.keys(presets).find((label) => before(end, label).getTime() === start.getTime()) ?? chosenDates;
}

/** The range chosen anew, so that it holds what is weighed now. */
export function upToNow(range: WeightRange): WeightRange {
  const soon = new Date(Date.now() + 1000);
  if (new Date(range.endDate) >= soon) return range;
  const label = labelOf(range);
  return label === chosenDates ? { ...range, endDate: asText(soon) } : presetRange(label, soon);
}

/** The day of a bound, as a date field has it. */
export function dayOf(text = ''): string | undefined {
  const moment = Date.parse(text);
  return Number.isNaN(moment) ? undefined : dayIn(moment, zoneHere());
}

/** Both days included. */
export const daysRange = (first: string, last: string): WeightRange =>
  rangeOf(startOfDay(first, zoneHere()), endOfDay(last, zoneHere()));
