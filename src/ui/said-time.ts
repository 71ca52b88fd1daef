import { DateTime } from 'luxon';

const suffixes: Readonly<Record<number, string>> = { 1: 'st', 2: 'nd', 3: 'rd' };

/** A day of the month as one says it: 1st, 2nd, 3rd, 4th … 11th … 21st. */
const ordinalDay = (day: number): string =>
  `${day}${(day < 11 || day > 13) && suffixes[day % 10] ? suffixes[day % 10] : 'th'}`;

/**
 * A moment in English, whatever the device speaks, on its clock or on that of a zone. The form is one of Luxon's with two
 * more signs: `do` is the day as in "3rd", and `aa` is "am" or "pm".
 */
export function saidTime(moment: Date, form: string, zone?: string): string {
  const local = DateTime.fromJSDate(moment, { zone }).setLocale('en-US');
  const ours = (sign: string) => (sign === 'do' ? ordinalDay(local.day) : local.toFormat('a').toLowerCase());
  return local.toFormat(form.replace(/do|aa/g, (sign) => `'${ours(sign)}'`));
}

/** Such as "2 days ago". */
export const timeAgo = (moment: Date): string => DateTime.fromJSDate(moment).toRelative({ locale: 'en' }) ?? '';
