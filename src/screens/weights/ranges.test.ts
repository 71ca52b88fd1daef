/*
 * Checks how ranges are named and renewed, and what becomes of weights typed key by key or pasted.
 * The zone is a shared variable behind a mock, and the clock is faked where needed; both are put
 * back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { daysRange, labelOf, presetRange, rangeLabels, upToNow } from './ranges';
import { asTyped, faultOfWeight, weightOf } from './typed-weight';

/**
 * Hoisted because vi.mock is moved above the imports, where an ordinary constant would not exist
 * yet.
 */
const here = vi.hoisted(() => ({ zone: 'UTC' }));
vi.mock(import('../../platform/time/zone-names'), async (original) => ({
  ...(await original()),
  zoneHere: () => here.zone,
}));

afterEach(() => {
  here.zone = 'UTC';
  vi.useRealTimers();
});

test('a range of weights is named by its days, also when the clocks change in it, and chosen anew it ends now', () => {
  // On 8 March the clocks went forward.
  here.zone = 'America/New_York';
  vi.useFakeTimers({ now: new Date('2026-03-20T13:30:00.700Z') });
  // The slice leaves out "Select Date Range...", which has no preset and would fall back to 30
  // days.
  for (const label of rangeLabels.slice(0, 3)) expect(labelOf(presetRange(label))).toBe(label);
  expect(labelOf(undefined)).toBe('Last 30 Days');
  expect(labelOf(daysRange('2026-03-01', '2026-03-20'))).toBe('Select Date Range...');

  const range = presetRange('Last 3 Months');
  expect(range.endDate).toBe('Fri Mar 20 2026 09:30:00 GMT-0400');
  // The end is stored in whole seconds. One second is added first, so 15:00:00.900 gives 15:00:01;
  // without it the end would be 15:00:00, already past.
  vi.setSystemTime(new Date('2026-03-20T15:00:00.900Z'));
  const anew = upToNow(range);
  expect(new Date(anew.endDate).getTime()).toBeGreaterThanOrEqual(Date.now());
  expect(labelOf(anew)).toBe('Last 3 Months');
  // Its last day is not over.
  const untilToday = daysRange('2026-03-01', '2026-03-20');
  expect(upToNow(untilToday)).toBe(untilToday);
});

/** What a field shows in the end, typed key by key. */
const typed = (text: string, precision?: 'wholePounds') =>
  [...text].reduce((shown, key) => asTyped(shown + key, precision), '');

// Typed, "-5" leaves 5, as the minus empties the field and the 5 starts anew.
test.each([
  ['185.2', '185.2', 185.2],
  ['185.26', '185.3', 185.3],
  ['185,5', '185.5', 185.5],
  ['185.35', '185.4', 185.4],
  ['185.04', '185.0', 185],
  ['0', '', null],
  ['-5', '5', 5],
])('the typed weight "%s" becomes "%s"', (text, shown, weight) => {
  expect(typed(text)).toBe(shown);
  expect(weightOf(typed(text))).toBe(weight);
});

test('a pasted text that is no weight empties the field, and whole pounds are never rounded up', () => {
  expect(['0.04', '-5', 'heavy', '1e3'].map((text) => asTyped(text))).toEqual(['', '', '', '']);
  expect(weightOf(typed('185.73', 'wholePounds'))).toBe(185);
  expect(asTyped('0.6', 'wholePounds')).toBe('');
});

// Exactly 1000 is still allowed. The comma in "1,000" is kept so that it can be reported, not read
// as a decimal point.
test('a weight that nobody has is refused, and not taken for another one', () => {
  expect(['185.5', '1000', ''].map((text) => faultOfWeight(typed(text)))).toEqual([undefined, undefined, undefined]);
  expect(faultOfWeight(typed('219822'))).toBe('Nobody weighs more than 1,000 lbs.');
  expect(faultOfWeight(typed('1,000'))).toBe('Please enter this number without a comma.');
});
