import { saidTime } from '../../platform/time/said-time';
import { dayLength } from '../../platform/time/spans';
import { zoneHere } from '../../platform/time/zone-names';
import { dayOf } from '../../platform/time/zones';

/** When something was or will be, as one says it: by the day if that is near. */

/** Nothing for a day that is a week or more away. */
function dayInWords(date: Date, now: Date, zone: string): string | undefined {
  const daysAgo = (Date.parse(dayOf(now, zone)) - Date.parse(dayOf(date, zone))) / dayLength;
  if (daysAgo === 0) return 'Today';
  if (daysAgo === 1) return 'Yesterday';
  if (daysAgo === -1) return 'Tomorrow';
  if (Math.abs(daysAgo) >= 7) return undefined;
  const weekday = saidTime(date, 'dddd', zone);
  return daysAgo > 0 ? `Last ${weekday}` : weekday;
}

interface Form {
  /** Of a day that is further away. */
  far: string;
  /** Between that day and the time. */
  at?: ' at ' | ' ';
  /** Whether the time of today is told too. */
  timeOfToday?: boolean;
}

const saidAs =
  ({ far, at = ' at ', timeOfToday = true }: Form) =>
  (date: Date, zone = zoneHere(), now = new Date()): string => {
    const time = saidTime(date, 'hh:mm a', zone);
    const day = dayInWords(date, now, zone);
    if (day === 'Today' && timeOfToday) return `Today at ${time}`;
    return day ?? `${saidTime(date, far, zone)}${at}${time}`;
  };

/** Of a comment. */
export const calendarForm = saidAs({ far: 'MM/DD/YY' });

/** Of an announcement in a list. */
export const loadSentTime = saidAs({ far: 'ddd, MMM DD' });

/** Of the one announcement that a screen is about. */
export const sentTimeOfStatus = saidAs({ far: 'ddd, MMM DD', at: ' ', timeOfToday: false });
