/*
 * Checks both functions on the same texts: a comma is a decimal point unless exactly three digits
 * follow it.
 */
import { expect, test } from 'vitest';
import { faultOfNumber, typedNumber } from './typed-number';

test.each([
  ['2.5', 2.5],
  ['2,5', 2.5],
  ['2,25', 2.25],
  ['1,0005', 1.0005],
  ['', undefined],
])('the typed text %j is the number %s', (text, number) => {
  expect(typedNumber(text)).toBe(number);
  expect(faultOfNumber(text)).toBeUndefined();
});

// The last two have no comma and fail as numbers instead.
test.each(['1,000', '1,000.5', '2,500,000', '1.2.3', 'ten'])(
  'the typed text %j is refused in place of a guess',
  (text) => {
    expect(typedNumber(text)).toBeUndefined();
    expect(faultOfNumber(text)).toMatch(/^Please enter/);
  },
);
