/*
 * Holds `toText` and `fromText` to the ejson library: the text must equal the library's own,
 * character for character, and the value read back must equal what the library reads. Two further
 * tests fix expected results of their own, for invalid dates and for the key `__proto__`.
 */
import EJSON from 'ejson';
import { expect, test } from 'vitest';
import { fromText, toText } from './values';

const day = new Date('2026-03-29T01:00:00Z');

test.each([
  ['plain', { text: 'a "b" \u2028 \ud83d\ude00', list: [1, null, true, [-0.5, 1e21]], none: {}, empty: [] }],
  ['absent', { gone: undefined, list: [undefined, 1] }],
  ['dates', { day, deep: [{ day }] }],
  ['numbers that JSON lacks', { values: [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY] }],
  ['bytes', { bytes: new Uint8Array([1, 2, 255]) }],
  ['patterns', { pattern: /^a"\\d/i }],
  [
    'what stands beside a key with a dollar sign',
    { fake: { $date: 1 }, $key: { day }, list: [{ $a: day, b: { day } }] },
  ],
  ['what only looks like a date', { text: '"$date"', fake: { $date: 1 }, other: { $set: { a: 1 } } }],
])('values are written as the protocol wants them, and read back as they were: %s', (_, value) => {
  expect(toText(value)).toBe(EJSON.stringify(value));
  expect(fromText(toText(value))).toStrictEqual(EJSON.parse(EJSON.stringify(value)));
});

test('an invalid date is read back as an invalid date', () => {
  // Such a date is written as `{"$date":null}`; reading must turn the `null` into not-a-number and
  // not into 0.
  expect(fromText(toText({ day: new Date('none') }))).toEqual({ day: new Date(Number.NaN) });
});

test('a key that would change what objects inherit is left out', () => {
  // Parsed from text because only so `__proto__` becomes a key of its own; in an object literal it
  // would set the prototype.
  const value = JSON.parse('{"a": {"__proto__": {"b": 1}, "c": 2}}');
  expect(toText(value)).toBe('{"a":{"c":2}}');
  expect(toText({ day, ...value })).toBe(`{"day":{"$date":${day.getTime()}},"a":{"c":2}}`);
});
