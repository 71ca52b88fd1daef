/** Numbers as people type them anywhere. In "2,5" the comma is the decimal point; in "1,000" it may be, or may not. */

export const isUnclear = (text: string): boolean => /,\d{3}(?!\d)/.test(text);

/** Nothing for a text that is no number, or may be two. */
export function typedNumber(text: string): number | undefined {
  const number = Number(text.replace(',', '.'));
  return text.trim() && Number.isFinite(number) && !isUnclear(text) ? number : undefined;
}

/** What is wrong with a text that should be a number. An empty one may be right. */
export function faultOfNumber(text: string): string | undefined {
  if (isUnclear(text)) return 'Please enter this number without a comma.';
  return text.trim() && typedNumber(text) === undefined ? 'Please enter a number.' : undefined;
}
