import { Failure } from './failure';

/** Ten-digit phone numbers: kept as their digits, shown with the usual punctuation. */

export const PhoneNumberErrors = {
  numberNotFound: 'Your phone number was not found in our system.',
  invalidPhoneNumber: 'Please enter your full 10 digit number.',
  longPhoneNumber: 'This number has more than 10 digits.',
} as const;

export const unformat = (text: string): string => text.replace(/\D/g, '');

/** The digits without the country's 1, with which address books and spreadsheets begin. */
export const nationalDigits = (text: string): string => unformat(text).replace(/^1(?=\d{10}$)/, '');

/** A number that loses a digit is somebody else's: it is never cut, but mended by whoever knows it. */
export const isTooLong = (digits: string | null | undefined): boolean => nationalDigits(digits ?? '').length > 10;

export function refuseLongNumber(phone: string | undefined): void {
  if (isTooLong(phone)) throw new Failure('long-number', PhoneNumberErrors.longPhoneNumber);
}

/** Such as "(555) 010-0199", or as much of it as there is. */
export function format(digits: string | null | undefined): string {
  const [area, exchange, line] = [digits?.slice(0, 3), digits?.slice(3, 6), digits?.slice(6)];
  if (!area) return '';
  return `(${area})${exchange && ` ${exchange}`}${line && `-${line}`}`;
}
