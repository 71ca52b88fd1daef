/*
 * Prints pages of a small local HTTP server through the real browser and checks which are asked
 * for, and in what order. A page without a fixed answer stays unanswered until the test shows it,
 * and so holds one of the two printing places for as long as the test needs. The queue and the
 * browser are shared by the tests, so a test finishes its pages and empties the list of paths
 * before the next one counts on both.
 */
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { readSettings, useSettings } from '../settings.server';
import { asCall, Call } from '../store/calls.server';
import { pdfOf, stopPrinting } from './browser.server';

/** What the pages of this test's server do. Those that aren't here wait for `show`. */
const pages: Record<string, string> = {
  '/whole': '<p data-whole>Whole</p>',
  '/failed': '<p data-failed>Nothing</p>',
  '/away': '<script>location.replace("/whole")</script>',
  '/never': '<p>Loading</p>',
  '/busy': '<script>for (;;);</script>',
  '/link': '<script>new WebSocket("ws://" + location.host).onopen = () => document.body.dataset.whole = ""</script>',
};

const asked: string[] = [];
const open = new Map<string, ServerResponse>();
const agents: (string | undefined)[] = [];
const server = createServer((request, response) => {
  const { pathname } = new URL(request.url ?? '', 'http://localhost');
  // A browser may ask for an icon by itself, which would upset the expected paths.
  if (pathname === '/favicon.ico') return response.end();
  asked.push(pathname);
  response.setHeader('content-type', 'text/html');
  const page = pages[pathname];
  if (page) response.end(`<body>${page}`);
  else open.set(pathname, response);
});
new WebSocketServer({ server }).on('connection', (_, request) => agents.push(request.headers['user-agent']));

beforeAll(async () => {
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  // Port 0 lets the system choose, so the settings can name the port only once the server listens.
  useSettings(readSettings({ PORT: String((server.address() as AddressInfo).port) }));
});
afterAll(async () => {
  // Waits for the pages still wanted, which need the server, so it comes before the server closes.
  await stopPrinting();
  server.close();
});

const printed = (path: string, more: { isAwaited?: boolean; patience?: number; owner?: string } = {}) =>
  pdfOf(path, { until: '[data-whole]', unless: '[data-failed]', ...more }).then((pdf) => pdf.toString('latin1', 0, 5));
/**
 * Each look takes the paths out of the list. Two that arrive apart would never be seen together,
 * so tests that start two pages compare a sorted copy and clear the list afterwards.
 */
const isAsked = (...paths: string[]) => expect.poll(() => asked.splice(0)).toEqual(paths);
const show = (path: string) => open.get(path)?.end('<p data-whole>');

test('a page that can’t be printed says why at once, without secrets of its address, and disturbs no other', async () => {
  const begin = Date.now();
  const other = printed('/whole');
  for (const [path, reason] of Object.entries({ '/failed': 'nothing to show', '/away': 'another one' })) {
    // The reason follows the path directly, which shows that the query is gone from the message.
    await expect(printed(`${path}?pdfSig=secret`)).rejects.toThrow(`The page ${path} can't be printed: it`);
    await expect(printed(`${path}?pdfSig=secret`)).rejects.toThrow(reason);
  }
  // Less than the default patience of 60 seconds, so neither failure was merely a page that ran
  // out of time.
  expect(Date.now() - begin).toBeLessThan(50_000);
  const slow = printed('/slow');
  for (const path of ['/never', '/busy']) {
    await expect(printed(path, { patience: 1000 })).rejects.toThrow('too long');
  }
  // Showing a page that has not been asked for yet does nothing, and it would then hang.
  await expect.poll(() => open.has('/slow')).toBe(true);
  show('/slow');
  expect(await Promise.all([other, slow, printed('/whole')])).toEqual(['%PDF-', '%PDF-', '%PDF-']);
  asked.length = 0;
});

test('two pages are printed at once, and first those that somebody waits for', async () => {
  const all = [printed('/a'), printed('/b'), printed('/c'), printed('/d'), printed('/e', { isAwaited: true })];
  await expect.poll(() => asked.toSorted()).toEqual(['/a', '/b']);
  asked.length = 0;
  // When /a ends, the awaited /e passes /c and /d, which came earlier. After that the others
  // follow in their own order.
  for (const [shown, next] of [
    ['/a', '/e'],
    ['/e', '/c'],
    ['/b', '/d'],
  ] as const) {
    show(shown);
    await isAsked(next);
  }
  show('/c');
  show('/d');
  await Promise.all(all);
});

test('however many pages somebody waits for, those for which nobody does come too', async () => {
  const all = ['/k', '/l', '/m', '/n', '/o', '/p', '/q'].map((path) => printed(path, { isAwaited: true }));
  const report = printed('/report');
  await expect.poll(() => asked.toSorted()).toEqual(['/k', '/l']);
  asked.length = 0;
  // /k and /l start at once and don't count. /m, /n and /o are three awaited pages in a row, so
  // /report comes next, and the count begins again with /p.
  for (const [shown, next] of [
    ['/k', '/m'],
    ['/l', '/n'],
    ['/m', '/o'],
    ['/n', '/report'],
    ['/o', '/p'],
    ['/report', '/q'],
  ] as const) {
    show(shown);
    await isAsked(next);
  }
  show('/p');
  show('/q');
  await Promise.all([...all, report]);
});

test('a page of another user is printed before the third of one who wants many, and none for a caller who has gone', async () => {
  const gone = new Call();
  const dropped = ['/f', '/g', '/h'].map((path) => asCall(gone, () => printed(path, { owner: 'eve' })));
  const own = printed('/i', { owner: 'eve' });
  const other = printed('/j', { owner: 'ann' });
  await expect.poll(() => asked.toSorted()).toEqual(['/f', '/g']);
  asked.length = 0;
  // /f and /g are given up while they load. /h still gets its turn, but fails before a page is
  // opened, so the server hears only of /i and /j.
  gone.drop();
  await Promise.all(dropped.map((page) => expect(page).rejects.toThrow('Nobody waits')));
  await expect.poll(() => asked.toSorted()).toEqual(['/i', '/j']);
  asked.length = 0;
  show('/i');
  show('/j');
  await Promise.all([own, other]);
});

test('a WebSocket that a printed page opens names the page’s own user agent', async () => {
  await pdfOf('/link', { until: '[data-whole]', as: { userAgent: 'For/ann' } });
  expect(agents).toEqual(['For/ann']);
});
