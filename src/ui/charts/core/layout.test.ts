/*
 * Runs layoutOf on a stubbed document and checks how crowded names give way: in two lines, as a
 * bare date, then turned, with the plot moving right for them.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { layoutOf } from './layout';

// Without a canvas all letters are taken to be equally wide.
beforeAll(() => void vi.stubGlobal('document', { createElement: () => ({ getContext: () => null }) }));
afterAll(() => void vi.unstubAllGlobals());

// At 0.6 em a letter the full name takes 122 px; 420 px leave each place about 67, enough for
// "practice" at 58.
test.each([
  { width: 900, first: '12/16/26 practice', turn: 0 },
  { width: 420, first: '12/16\npractice', turn: 0 },
  { width: 300, first: '12/16', turn: 0 },
  { width: 200, first: '12/16/26 practice', turn: -50 },
])('on $width px the names of six sessions are written as "$first", turned by $turn degrees', (expected) => {
  const places = [0, 1, 2, 3, 4, 5];
  const { names, turn } = layoutOf({
    room: { width: expected.width, height: 200, em: 12 },
    positions: { places, labels: places.map((at) => ({ at, text: `12/${16 + at}/26 practice` })), turn: -50 },
    values: { range: [0, 10], ticks: [] },
  });
  expect(turn).toBe(expected.turn);
  expect(names.labels).toHaveLength(places.length);
  // Turned names may be cut to the room at their left, so only flat ones are compared.
  if (turn === 0) expect(names.labels[0]?.text).toBe(expected.first);
});

test('a turned name at the left edge is whole where the plot can make room for it', () => {
  const labels = [
    { at: 0, text: 'Warm-up (04:30)' },
    { at: 8, text: 'Shooting (05:10)' },
  ];
  // The first name reaches 89 px left of its place at 27, so the plot moves right by 63.
  const { names, turn } = layoutOf({
    room: { width: 1200, height: 300, em: 12 },
    positions: { places: Array.from({ length: 200 }, (_, at) => at), labels, turn: -20 },
    values: { range: [0, 10], ticks: [0, 5, 10] },
  });
  expect(turn).toBe(-20);
  expect(names.labels.map(({ text }) => text)).toEqual(labels.map(({ text }) => text));
});
