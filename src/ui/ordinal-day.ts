const suffixes: Readonly<Record<number, string>> = { 1: 'st', 2: 'nd', 3: 'rd' };

/** A day of the month as one says it: 1st, 2nd, 3rd, 4th … 11th … 21st. */
export const ordinalDay = (day: number): string =>
  `${day}${(day < 11 || day > 13) && suffixes[day % 10] ? suffixes[day % 10] : 'th'}`;
