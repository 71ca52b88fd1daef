/*
 * Checks how a form's list of drills is merged with a stored list that may have changed since the
 * form was opened. Each case gives what is sent, what is stored and the expected result, while the
 * list first shown is the same for all of them.
 */
import { expect, test } from 'vitest';
import { type SentDrill, withEdits } from './drill-edits';
import type { SessionTagRecord } from './sessions';

/**
 * Name and duration follow from the `_id`, so whatever a case passes in `more` is a change by the
 * form or by others.
 */
const drill = (_id: string, more: Partial<SentDrill> = {}): SentDrill => ({ _id, name: _id, duration: 10, ...more });
const startedAt = new Date();
const shown = ['A', 'B', 'C'].map((name) => drill(name));

/** What a form sends that was opened with A, B and C, what others have stored since, and what comes of both. */
const cases: [what: string, sent: SentDrill[], stored: SentDrill[], merged: (Partial<SessionTagRecord> | string)[]][] =
  [
    [
      'keeps what others have written',
      [drill('A', { notes: 'Hard' }), drill('B'), drill('C')],
      [drill('A', { duration: 20 }), drill('B', { name: 'Rondo' }), drill('C')],
      [{ notes: 'Hard', duration: 20 }, { name: 'Rondo' }, 'C'],
    ],
    [
      'brings back nothing that others have deleted',
      [drill('A'), drill('B', { notes: 'Hard' }), drill('C')],
      [drill('A'), drill('C')],
      ['A', 'C'],
    ],
    [
      'deletes what was deleted in it, but nothing that runs by now',
      [drill('A')],
      [drill('A'), drill('B', { startedAt }), drill('C')],
      ['A', 'B'],
    ],
    [
      'puts each new drill behind the one that it stands behind',
      [drill('A'), drill('X'), drill('B'), drill('C')],
      [drill('C'), drill('A'), drill('Y'), drill('B')],
      ['C', 'A', 'X', 'Y', 'B'],
    ],
    [
      'has its own order where it was changed in it',
      [drill('C'), drill('A'), drill('B')],
      [drill('A'), drill('Y'), drill('B'), drill('C')],
      ['C', 'A', 'Y', 'B'],
    ],
    [
      'leaves a drill running that becomes another one',
      [drill('A'), drill('X', { storedId: 'B' }), drill('C')],
      [drill('A'), drill('B', { startedAt }), drill('C')],
      ['A', { _id: 'X', name: 'X', startedAt }, 'C'],
    ],
  ];

// For a new drill, A, X, B, C is sent and C, A, Y, B is stored. The form hasn't moved A, B and C,
// so the stored order holds and X goes right behind A: C, A, X, Y, B.
test.each(cases)('a form of planned drills %s', (_, sent, stored, merged) => {
  const names = merged.map((one) => (typeof one === 'string' ? { name: one } : one));
  // Only the fields named in a case are compared, but the number of drills must match, and each
  // `sequence` must be its new place.
  expect(withEdits(stored, { tags: sent, shownTags: shown })).toMatchObject(
    names.map((one, sequence) => ({ ...one, sequence })),
  );
});

test('a drill that is planned twice gets an id of its own, also where others have added some', () => {
  // The second A is counted as a new drill, since neither the stored nor the shown list has two.
  const tags = withEdits([drill('A'), drill('Y')], { tags: [drill('A'), drill('A')], shownTags: [drill('A')] });
  expect(tags).toMatchObject([{ name: 'A' }, { name: 'A', teamSessionTagId: 'A' }, { name: 'Y' }]);
  // The new id is made at random, so only its being different can be checked.
  expect(new Set(tags.map(({ _id }) => _id)).size).toBe(3);
});
