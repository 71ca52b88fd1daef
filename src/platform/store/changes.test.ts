/*
 * Checks who hears of a published change when watchers stand under the keys that `keyOf` takes
 * from their selectors. Watchers are kept for the whole module, so each test stops its own;
 * otherwise they would still stand beside those of the next.
 */
import { expect, test, vi } from 'vitest';
import { publish, watch } from './changes.server';
import { keyOf } from './live.server';

/** How often each of those who look for these documents hears of a change of one. */
function told(selectors: readonly object[]): number[] {
  const watchers = selectors.map((selector) => {
    const changed = vi.fn();
    return { changed, stop: watch({ collection: 'balls', key: keyOf(selector), changed }) };
  });
  const ball = { _id: 'a', owner: 'ann', colors: ['red', 'blue'] };
  // The colors are the same before and after, but watchers are gathered in a set, so one of 'blue'
  // is called once.
  publish([{ collection: 'balls', id: 'a', before: ball, after: { ...ball, owner: 'bob' } as typeof ball }]);
  for (const { stop } of watchers) stop();
  return watchers.map(({ changed }) => changed.mock.calls.length);
}

// A key covers a single field: the selector with `_id` 'a' and owner 'cid' is told although the
// owner doesn't fit.
test.each([
  ['all', {}, 1],
  ['its id', { _id: 'a', owner: 'cid' }, 1],
  ['another id', { _id: 'b', owner: 'ann' }, 0],
  ['its id among others', { _id: { $in: ['b', 'a'] } }, 1],
  ['a hundred other ids', { _id: { $in: Array.from({ length: 100 }, (_, nth) => `${nth}`) } }, 0],
  ['no id', { _id: { $in: [] } }, 0],
  ['who had it', { owner: { $in: ['ann', 'cid'] } }, 1],
  ['who has it now', { owner: 'bob' }, 1],
  ['one of its list', { colors: { $in: ['blue', 'green'] } }, 1],
  ['both of two others', { $and: [{ size: { $gt: 1 } }, { owner: { $in: ['cid', 'dan'] } }] }, 0],
  ['one of two others', { $or: [{ owner: 'cid' }, { owner: 'dan' }] }, 1],
  ['another or none', { owner: { $in: ['cid', null] } }, 1],
])('whoever looks for %s hears of a changed document only if it can matter', (_, selector, times) => {
  expect(told([selector])).toEqual([times]);
  // Others look for the same, before and after.
  expect(told([selector, selector, selector])).toEqual([times, times, times]);
});

test('whoever no longer looks for a document keeps nobody else from hearing of it', () => {
  const [one, two, three] = [vi.fn(), vi.fn(), vi.fn()];
  const stops = [one, two, three].map((changed) => watch({ collection: 'balls', key: keyOf({ _id: 'a' }), changed }));
  const change = () => publish([{ collection: 'balls', id: 'a', after: { _id: 'a' } }]);
  // The first round stops nobody, so the first watcher hears once, the second twice and the third
  // three times; the fourth change reaches none.
  for (const stop of [() => {}, ...stops]) {
    stop();
    change();
  }
  expect([one, two, three].map(({ mock }) => mock.calls.length)).toEqual([1, 2, 3]);
});
