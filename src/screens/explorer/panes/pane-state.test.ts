/*
 * Checks how the arrangement of a pane's blocks is changed, saved and read back. The first test
 * takes one arrangement from the settings to the device and back, and the second puts unusable
 * layouts in storage and expects each to be turned down with its own reason.
 */
import { expect, test, vi } from 'vitest';
import { keptOnDevice } from '../../../../test/kept-on-device';
import { LocalStorageUtils } from '../../../frame/local-storage';
import type { LayoutPlace } from '../saved-layout';
import {
  changeContentOrder,
  changeContentVisibility,
  copySettingsToContent,
  loadSettingsFromLocalStorage,
  saveSettingsToLocalStorage,
} from './pane-state';

const entries = ['a', 'b', 'c'].map((id, order) => ({ id, title: id.toUpperCase(), visible: true, order }));
const place: LayoutPlace = { saveId: 'pane', userId: 'ann', teamId: 'lions', ending: 'cp.cfg' };
/**
 * The four parts of the place, joined without a separator.
 */
const key = 'paneannlionscp.cfg';
const kept = keptOnDevice();

test('blocks that are moved or hidden in the settings are so on the screen', () => {
  // Moving a down by one gives b, a, c, and the places are numbered anew from 0. Then c is hidden.
  const moved = changeContentVisibility(changeContentOrder(entries, 0, 1), 'c', false);
  expect(moved.map(({ id }) => id)).toEqual(['b', 'a', 'c']);
  const arranged = copySettingsToContent(entries, moved);
  // The list itself stays in its old sequence. Only `order` tells that b now comes first.
  expect(arranged).toMatchObject([
    { id: 'a', order: 1, visible: true },
    { id: 'b', order: 0 },
    { id: 'c', order: 2, visible: false },
  ]);
  // Neither the first block moved up nor the last moved down has a neighbour, so the entries stay
  // as they were.
  expect([changeContentOrder(entries, 0, -1), changeContentOrder(entries, 2, 1)]).toEqual([entries, entries]);

  saveSettingsToLocalStorage(arranged, place);
  expect(LocalStorageUtils.decode(kept.get(key))).toEqual({
    settings: arranged,
    userId: 'ann',
    teamId: 'lions',
  });
  expect(loadSettingsFromLocalStorage(place)).toEqual(arranged);
});

// Each layout breaks one rule. A single key too many is enough, as `more` shows, and so is an
// order that is text instead of a number.
test.each([
  ['nothing decoded', 'no encoding'],
  ['bad save state composition', { settings: entries, userId: 'ann', teamId: 'lions', more: 1 }],
  ['wrong user or team', { settings: entries, userId: 'ann', teamId: 'kites' }],
  ['is not an array', { settings: {}, userId: 'ann', teamId: 'lions' }],
  ['fields have the wrong type', { settings: [{ ...entries[0], order: '0' }], userId: 'ann', teamId: 'lions' }],
  ['bad save state', { settings: [{ id: 'a', title: 'A' }], userId: 'ann', teamId: 'lions' }],
])('a saved layout of blocks that can’t be used counts as none: %s', (reason, saved) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  kept.set(key, typeof saved === 'string' ? saved : LocalStorageUtils.encode(saved));
  expect(loadSettingsFromLocalStorage(place)).toBeUndefined();
  // The error is the second argument of the warning, after the text that names the layout.
  expect(warn.mock.lastCall?.[1]).toMatchObject({ message: reason });
});
