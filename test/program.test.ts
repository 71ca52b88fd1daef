/*
 * Tries the running program from outside, as a browser or another client meets it: its page, its
 * assets and their headers, the WebSocket, the health address and the printing of pages. All tests
 * share one program, and most of them use plain requests, since a header or a status is what they
 * are about.
 */
import { expect, test } from 'vitest';
import { pdfOf } from '../src/platform/browser/browser.server';
import { phone, useBrowsers } from './browser';
import { WireClient } from './wire';

const program = useBrowsers();

const fetched = async (path: string) => fetch(`${program.url()}${path}`, { headers: { 'accept-encoding': 'br' } });

test('the page opens under every path that is no file, and runs', async () => {
  const faults: Error[] = [];
  const page = await program.open({
    path: '/coach/login',
    size: phone,
    // Listens before the page loads, so that faults of its very first scripts count too.
    onOpen: (opened) => opened.on('pageerror', (error) => faults.push(error)),
  });
  await page.getByRole('button').first().waitFor();
  expect(faults).toEqual([]);
});

test('assets are kept for good and come compressed, the page is asked for again', async () => {
  const page = await fetched('/any/path.with.dots');
  expect(page.headers.get('cache-control')).toBe('no-cache');
  // The names of built files aren't fixed, so one is taken from the page itself. If none is found,
  // the page is fetched instead, and the check for `immutable` fails.
  const script = /\/assets\/[^"]+\.js/.exec(await page.text())?.[0] ?? '';
  const { headers } = await fetched(script);
  expect(headers.get('cache-control')).toContain('immutable');
  expect(headers.get('content-encoding')).toBe('br');
  // Unlike other unknown paths, a missing asset must not be answered with the page.
  expect((await fetched('/assets/gone.js')).status).toBe(404);
});

test('a coach’s page brings the code of the home screen along, a player’s doesn’t', async () => {
  const links = async (path: string) =>
    [...((await fetched(path)).headers.get('link') ?? '').matchAll(/<([^>]+)>/g)].map(([, link = '']) => link);
  const ofHome = await links('/main/team-summary');
  expect(ofHome.filter((link) => link.endsWith('.js'))).toHaveLength(2);
  for (const link of ofHome) expect((await fetched(link)).status, link).toBe(200);
  expect(await links('/player/take-survey/x/y')).toEqual([]);
});

test('a request for a part of a file that can’t be there is answered too', async () => {
  // The first range ends before it begins and is ignored, so the whole file comes with 200. The
  // second is an ordinary part and gives 206. The third asks for the last five bytes, and gets the
  // whole file too.
  for (const [range, status] of Object.entries({ 'bytes=9-2': 200, 'bytes=2-9': 206, 'bytes=-5': 200 })) {
    // Without a limit, a request that is never answered would hang here.
    const signal = AbortSignal.timeout(30_000);
    expect((await fetch(program.url(), { headers: { range }, signal })).status, range).toBe(status);
  }
});

test('only the server’s own pages can open a WebSocket to it', async () => {
  const link = (origin: string) => WireClient.open(`${program.url().replace('http', 'ws')}/websocket`, { origin });
  (await link(program.url())).socket.terminate();
  await expect(link('https://localhost.example')).rejects.toThrow('403');
  // Browsers send this text as the origin of pages that have none of their own, such as sandboxed
  // frames.
  await expect(link('null')).rejects.toThrow('403');
});

test('the server’s address for its health tells whether the database answers', async () => {
  expect(await (await fetched('/health')).json()).toEqual({ database: true });
});

test('the server prints its own pages, several at once and after one that fails', async () => {
  const login = () => pdfOf('/coach/login', { until: 'button' });
  // `allSettled` keeps the results of the other two when the middle one gives up after its 500
  // milliseconds.
  const [first, never, second] = await Promise.allSettled([
    login(),
    pdfOf('/coach/login', { until: 'nothing-like-it', patience: 500 }),
    login(),
  ]);
  for (const printed of [first, second]) {
    expect(printed).toMatchObject({ status: 'fulfilled' });
    expect(printed.status === 'fulfilled' && printed.value.subarray(0, 5).toString()).toBe('%PDF-');
  }
  expect(never.status).toBe('rejected');
});
