import { faultOfNumber, typedNumber } from '../../platform/typed-number';

/** Weights as one types them. The field is emptied by whatever is no weight. */

const precisions = {
  tenths: { onItsWay: /^\d+(\.\d?)?$/, cut: (value: number) => tenths(value).toFixed(1) },
  /** The point stays, so that the next digit doesn't make ten times the weight. */
  wholePounds: { onItsWay: /^\d+\.?$/, cut: (value: number) => `${Math.trunc(value)}.` },
} as const;

/** 185.35 lies a little below itself in the computer, and is 185.4 all the same. */
const tenths = (value: number) => Number(`${Math.round(Number(`${value}e1`))}e-1`);

/** What the field shows after a key: 185.26 becomes 185.3, and "185." stays on its way to 185.2. */
export function asTyped(text: string, precision: keyof typeof precisions = 'tenths'): string {
  // Nobody weighs so little: a thousand is on its way.
  if (/^\d,\d*$/.test(text)) return text;
  const { onItsWay, cut } = precisions[precision];
  const typed = text.trim().replace(',', '.');
  if (!/^\d*\.?\d*$/.test(typed)) return '';
  const kept = onItsWay.test(typed) ? typed : cut(Number(typed));
  return Number(kept) > 0 ? kept : '';
}

/** In pounds; nothing for an empty field. */
export const weightOf = (text: string): number | null => typedNumber(text) || null;

/** What the field shows when it is left, and for a stored weight. */
export const asText = (weight: number | null): string => (weight ? String(weight) : '');

const heaviest = 1000;

/** What is wrong with a typed weight that must not be stored. */
export const faultOfWeight = (text: string): string | undefined =>
  faultOfNumber(text) ?? ((weightOf(text) ?? 0) > heaviest ? 'Nobody weighs more than 1,000 lbs.' : undefined);
