import { DateTime } from 'luxon';

/** When something was or will be, as one says it: by the day if that is near. */

/** Nothing for a day that is a week or more away. */
function dayInWords(local: DateTime, now: DateTime): string | undefined {
  const daysAgo = Math.round(now.startOf('day').diff(local.startOf('day'), 'days').days);
  if (daysAgo === 0) return 'Today';
  if (daysAgo === 1) return 'Yesterday';
  if (daysAgo === -1) return 'Tomorrow';
  if (daysAgo > 1 && daysAgo < 7) return `Last ${local.toFormat('cccc')}`;
  return daysAgo < -1 && daysAgo > -7 ? local.toFormat('cccc') : undefined;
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
  (date: Date, now: DateTime = DateTime.now()): string => {
    const local = DateTime.fromJSDate(date, { zone: now.zone }).setLocale('en-US');
    const time = local.toFormat('hh:mm a').toLowerCase();
    const day = dayInWords(local, now);
    if (day === 'Today' && timeOfToday) return `Today at ${time}`;
    return day ?? `${local.toFormat(far)}${at}${time}`;
  };

/** Of a comment. */
export const calendarForm = saidAs({ far: 'MM/dd/yy' });

/** Of an announcement in a list. */
export const loadSentTime = saidAs({ far: 'ccc, MMM dd' });

/** Of the one announcement that a screen is about. */
export const sentTimeOfStatus = saidAs({ far: 'ccc, MMM dd', at: ' ', timeOfToday: false });
