/*
 * Checks that the joined pieces parse to the same value as the text `toText` gives in one go, both
 * for values long enough to be cut and for those written whole.
 */
import { expect, test } from 'vitest';
import { toText } from '../values';
import { writtenInPieces } from './long-answers.server';

const row = { date: new Date(5), none: Number.NaN, absent: undefined, text: 'a "word"', inner: { $odd: 1 } };
/**
 * 102 elements, over the 50 that are written together; `undefined` at the end must come out as
 * `null`.
 */
const rows = [...Array.from({ length: 100 }, () => row), null, undefined];

test.each([
  ['a list', rows],
  ['a record of lists', { rows, few: [row], date: row.date, absent: undefined, nothing: null, run: () => 1 }],
  ['a name with a meaning of its own', { $date: rows }],
  ['an empty record', {}],
  // Half of a sign stands on either side of a cut.
  ['a long text', { csv: `x${'\u{1f3c0}"'.repeat(70_000)}` }],
  ['a plain value', 'text'],
])('a long answer reads the same when it is written in pieces: %s', async (_, value) => {
  // Compared after parsing, as a sign cut in two is written as two escapes.
  expect(JSON.parse(String(await writtenInPieces(['[', value, ']'])))).toEqual([JSON.parse(toText(value))]);
});
