import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { phone, useBrowsers } from '../test/browser';
import { storeClubs } from '../test/clubs';

const program = useBrowsers();
let folder = '';

beforeAll(async () => {
  await storeClubs();
  folder = await mkdtemp(join(tmpdir(), 'phone-'));
  // Set before the build, which runs in this process and sees the same environment.
  process.env.SERVER_URL = program.url();
  const configFile = fileURLToPath(new URL('vite.config.ts', import.meta.url));
  await build({ configFile, logLevel: 'warn', build: { outDir: folder } });
});
afterAll(() => rm(folder, { recursive: true }));

const types: Readonly<Record<string, string>> = {
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
};

/** The files lie in the app, and the phone hands them out as a page of its own. */
const serveApp = async (page: Page) => {
  // Newer browsers ask before a page gets at a server on this machine.
  await page.context().grantPermissions(['local-network-access']);
  await page.route('https://localhost/**', async (route) => {
    const { pathname } = new URL(route.request().url());
    // Only the listed endings count as files. An address such as /main/team-summary has none, so
    // it gets index.html, and the app itself finds the screen.
    const type = types[extname(pathname)];
    const body = await readFile(join(folder, type ? pathname : 'index.html'));
    await route.fulfill({ body, contentType: type ?? 'text/html' });
  });
};

test('the phone app finds its server, and shares addresses that open in a browser', async () => {
  const page = await program.open({
    path: 'https://localhost/main/coach/settings/importplayers',
    size: phone,
    userId: 'ann',
    onOpen: serveApp,
  });
  await page.getByText(`open ${program.url()} in its browser`).waitFor();
  expect(await page.evaluate(() => globalThis.nativeShell?.isPhoneApp)).toBe(true);
  // Loads the app anew at a deeper address, and the team's name shows only if its data arrives.
  await page.goto('https://localhost/main/team-summary');
  await page.getByText('Lions').first().waitFor();
});
