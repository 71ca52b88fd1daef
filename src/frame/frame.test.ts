/*
 * Checks parts of the frame that need no rendered screen: header themes, paths from outside,
 * stored values, event watches and ids made from positions. The clock is faked around each test,
 * so polls happen only when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventUtils } from './events';
import { IdUtils } from './ids';
import { LocalStorageUtils } from './local-storage';
import { MasterController } from './master-controller';
import { pathWithin } from './router';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the header goes back to the theme that it had before the last one', async () => {
  const { header } = new MasterController().plugins;
  await header.selectTheme('dark');
  await header.selectTheme('live');
  // Choosing the current theme again must not overwrite the remembered one, or the way back would
  // lead to 'live' instead of 'dark'.
  await header.selectTheme('live');
  expect(await header.restorePreviousTheme()).toBe('dark');
  // Every plain object inherits `toString`, so this name is refused only because the lookup asks
  // for own properties.
  await expect(header.selectTheme('toString')).rejects.toThrow("Header Theme 'toString' not found.");
  expect(header.themeName).toBe('dark');
});

test.each([
  ['/main/coach/feedback', '/main/coach/feedback'],
  ['/main/players?sort=playerHealth', '/main/players?sort=playerHealth'],
  ['//elsewhere.example/', undefined],
  ['/..//elsewhere.example/', '/elsewhere.example/'],
  ['/\\elsewhere.example/', undefined],
  ['https://elsewhere.example/', undefined],
  ['javascript:alert(1)', undefined],
  [null, undefined],
])('a link from outside to %j opens the path %j', (address, path) => {
  expect(pathWithin(address)).toBe(path);
});

test('values encoded for the browser’s storage decode to the same values', () => {
  // With its JSON quotes the text becomes %22abc%22, reversed 22%cba22%, and that in Base64 is the
  // expected value.
  expect(LocalStorageUtils.encode('abc')).toBe('MjIlY2JhMjIl');
  expect(LocalStorageUtils.encode(0)).toBe('');
  expect(LocalStorageUtils.decode('')).toBe('');
  // The emoji doesn't fit into one byte, and `btoa` would throw on it without the URI encoding
  // before.
  const value = { name: 'José 😄', list: [1, null] };
  expect(LocalStorageUtils.decode(LocalStorageUtils.encode(value))).toEqual(value);
});

test('a watch on an event reports its start and end, though both fall between two polls', () => {
  const seen: string[] = [];
  EventUtils.addWatch({
    eventId: 'stop',
    onStarted: () => seen.push('started'),
    onFinished: () => seen.push('finished'),
    onPoll: () => seen.push('poll'),
  });
  // The poll at 1000 finds no event yet. The one at 2000 reports start and end and clears the
  // timer, so the remaining 4000 milliseconds add nothing.
  vi.advanceTimersByTime(1000);
  EventUtils.startEvent({ eventId: 'stop' });
  EventUtils.stopEvent({ eventId: 'stop' });
  vi.advanceTimersByTime(5000);
  expect(seen).toEqual(['poll', 'started', 'finished', 'poll']);
});

test('the id made from a position in a list is always the same', () => {
  expect([0, 1].map(IdUtils.predictableId)).toEqual(['9e21-db61-83fe-f800-8400', '9e21-d762-83fe-f800-83ff']);
});
