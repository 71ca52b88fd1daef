import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventUtils } from './events';
import { IdUtils } from './ids';
import { Later, runLater } from './later';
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

test('queued work runs once, in its order, and a failing job stops none of the others', async () => {
  const ran: string[] = [];
  Later.q('list')
    .run(() => {
      throw new Error('no');
    })
    .run(async () => ran.push('first'))
    .run(() => ran.push('second'));
  await expect(Later.fetch('list')?.()).rejects.toThrow('The queued function failed.');
  expect(ran).toEqual(['first', 'second']);
  expect(Later.fetch('list')).toBeUndefined();
  expect(await runLater('list')).toBe(false);
});

test('a job that comes while the queue runs waits for the next time', async () => {
  const ran: string[] = [];
  Later.q('list').run(async () => Later.q('list').run(() => ran.push('later')));
  await runLater('list');
  expect(ran).toEqual([]);
  await runLater('list');
  expect(ran).toEqual(['later']);
});

test('only work can be queued', () => {
  expect(() => Later.q('list').run('text' as never)).toThrow('later.run(func) - expected function. got string');
});

test('the header gives back the theme that another replaced', async () => {
  const { header } = new MasterController().plugins;
  await header.selectTheme('dark');
  await header.selectTheme('live');
  await header.selectTheme('live');
  expect(await header.restorePreviousTheme()).toBe('dark');
  await expect(header.selectTheme('toString')).rejects.toThrow("Header Theme 'toString' not found.");
  expect(header.themeName).toBe('dark');
});

test('what a list has kept counts only for its user and team', () => {
  const controller = new MasterController();
  controller.set({ userId: 'ann', teamId: 'lions' });
  controller.playerListDataCache = ['leo'];
  expect(controller.playerListDataCache).toEqual(['leo']);
  controller.set({ teamId: 'dogs' });
  expect(controller.playerListDataCache).toBeUndefined();
});

test('what is asked of the frame before it stands is done once it does', async () => {
  const controller = new MasterController();
  const done: string[] = [];
  controller.setState({ headerTitle: 'Players' }, () => done.push('title'));
  void controller.promiseRender().then(() => done.push('drawn'));
  expect(controller.plugins.header.title).toBe('Players');
  expect(done).toEqual([]);
  controller.dataContainer = { numTeamsForCoach: 0, setState: () => {}, forceUpdate: (drawn) => drawn?.() };
  expect(await runLater('mdc-mounted')).toBe(true);
  expect(done).toEqual(['title', 'drawn']);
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
])('an address from outside, %j, leads to %j', (address, path) => {
  expect(pathWithin(address)).toBe(path);
});

test('values survive the way into the device and back', () => {
  expect(LocalStorageUtils.encode('abc')).toBe('MjIlY2JhMjIl');
  expect(LocalStorageUtils.encode(0)).toBe('');
  expect(LocalStorageUtils.decode('')).toBe('');
  const value = { name: 'José 😄', list: [1, null] };
  expect(LocalStorageUtils.decode(LocalStorageUtils.encode(value))).toEqual(value);
});

test('a watch sees an event that began and ended between two looks', () => {
  const seen: string[] = [];
  EventUtils.addWatch({
    eventId: 'stop',
    onStarted: () => seen.push('started'),
    onFinished: () => seen.push('finished'),
    onPoll: () => seen.push('poll'),
  });
  vi.advanceTimersByTime(1000);
  EventUtils.startEvent({ eventId: 'stop' });
  EventUtils.stopEvent({ eventId: 'stop' });
  vi.advanceTimersByTime(5000);
  expect(seen).toEqual(['poll', 'started', 'finished', 'poll']);
});

test('a position always has the same id', () => {
  expect([0, 1].map(IdUtils.predictableId)).toEqual(['9e21-db61-83fe-f800-8400', '9e21-d762-83fe-f800-83ff']);
});
