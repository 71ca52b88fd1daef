import { dayLength } from './spans';
import { zoneHere } from './zone-names';
import { type Day, offsetAt } from './zones';

/** How a moment is written, in English whatever the device speaks. Exports call it for millions of rows. */

const months = 'January February March April May June July August September October November December'.split(' ');
const weekdays = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ');
const suffixes: Readonly<Record<number, string>> = { 1: 'st', 2: 'nd', 3: 'rd' };

/** A day of the month as one says it: 1st, 2nd, 3rd, 4th … 11th … 21st. */
const ordinal = (day: number): string => `${day}${((day < 11 || day > 13) && suffixes[day % 10]) || 'th'}`;

const padded = (value: number, length = 2): string => `${value}`.padStart(length, '0');
const onDial = (at: Date): number => at.getUTCHours() % 12 || 12;
const half = (at: Date): string => (at.getUTCHours() < 12 ? 'AM' : 'PM');

type Sign = (at: Date) => string | number | undefined;

/** What a form is made of. Of signs that begin alike the longest comes first. All else in a form stands for itself. */
const signs: Readonly<Record<string, Sign>> = {
  YYYY: (at) => padded(at.getUTCFullYear(), 4),
  YY: (at) => padded(at.getUTCFullYear() % 100),
  MMMM: (at) => months[at.getUTCMonth()],
  MMM: (at) => months[at.getUTCMonth()]?.slice(0, 3),
  MM: (at) => padded(at.getUTCMonth() + 1),
  M: (at) => at.getUTCMonth() + 1,
  DD: (at) => padded(at.getUTCDate()),
  Do: (at) => ordinal(at.getUTCDate()),
  D: (at) => at.getUTCDate(),
  dddd: (at) => weekdays[at.getUTCDay()],
  ddd: (at) => weekdays[at.getUTCDay()]?.slice(0, 3),
  HH: (at) => padded(at.getUTCHours()),
  hh: (at) => padded(onDial(at)),
  h: onDial,
  mm: (at) => padded(at.getUTCMinutes()),
  ss: (at) => padded(at.getUTCSeconds()),
  SSS: (at) => padded(at.getUTCMilliseconds(), 3),
  A: half,
  a: (at) => half(at).toLowerCase(),
};
const anySign = new RegExp(`(${Object.keys(signs).join('|')})`);

const forms = new Map<string, readonly (string | Sign)[]>();

function partsOf(form: string) {
  const parts = forms.get(form) ?? form.split(anySign).map((part) => signs[part] ?? part);
  forms.set(form, parts);
  return parts;
}

/**
 * What the zone's clocks and calendars show at the moment, in a form such as "MM/DD/YYYY hh:mm A" or "ddd, MMM Do". Without a
 * zone it is what this side's own show.
 */
export function saidTime(moment: Date | number, form: string, zone?: string | null): string {
  const shown = new Date(Number(moment) + offsetAt(moment, zone ?? zoneHere()));
  let text = '';
  for (const part of partsOf(form)) text += typeof part === 'string' ? part : part(shown);
  return text;
}

export const saidDay = (day: Day, form: string): string => saidTime(Date.parse(day), form, 'UTC');

/** Such as "2 days ago", in the largest unit of which there is a whole one, by this side's calendar. */
export function timeAgo(moment: Date, now = new Date()): string {
  const [since, until] = [moment, now].map((at) => new Date(at.getTime() + offsetAt(at, zoneHere())));
  if (!since || !until) return '';
  const days = Math.trunc((until.getTime() - since.getTime()) / dayLength);
  const months = monthsBetween(since, until);
  const seconds = Math.trunc((now.getTime() - moment.getTime()) / 1000);
  const counts: [Intl.RelativeTimeFormatUnit, number][] = [
    ['year', months / 12],
    ['month', months],
    ['day', days],
    ['hour', seconds / 3600],
    ['minute', seconds / 60],
  ];
  const [unit, count] = counts.find(([, count]) => Math.abs(count) >= 1) ?? ['second', seconds];
  return ago.format(-Math.trunc(count), unit);
}

const ago = new Intl.RelativeTimeFormat('en');

/** Whole ones, below 0 when the first comes later. */
function monthsBetween(first: Date, last: Date): number {
  if (first > last) return -monthsBetween(last, first);
  const months = 12 * (last.getUTCFullYear() - first.getUTCFullYear()) + last.getUTCMonth() - first.getUTCMonth();
  const sinceMonth = (at: Date) => at.getTime() - Date.UTC(at.getUTCFullYear(), at.getUTCMonth());
  return sinceMonth(last) < sinceMonth(first) ? months - 1 : months;
}
