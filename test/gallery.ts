import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { build, preview } from 'vite';
import { freePort, openPage, type Visit } from './program';

export interface Gallery {
  /** Opens one of its pages, such as "live-charts". */
  open: (browser: Browser, page: string, visit?: Omit<Visit, 'path'>) => Promise<Page>;
  stop: () => Promise<void>;
}

/** The gallery of widgets on a free port. It isn't part of the app, so it's built here as the app is. */
export async function startGallery(): Promise<Gallery> {
  const outDir = await mkdtemp(join(tmpdir(), 'gallery-'));
  const quiet = { logLevel: 'warn' } as const;
  await build({ ...quiet, build: { outDir, rolldownOptions: { input: 'gallery.html' } } });
  const port = await freePort();
  const server = await preview({ ...quiet, build: { outDir }, preview: { host: '127.0.0.1', port } });
  return {
    open: (browser, page, visit) =>
      openPage(browser, `http://127.0.0.1:${port}`, {
        ...visit,
        path: `/gallery.html?${page}`,
        onOpen: async (opened) => {
          // Nobody answers here, and nobody needs to.
          await opened.routeWebSocket('**', () => {});
          await visit?.onOpen?.(opened);
        },
      }),
    stop: async () => {
      await server.close();
      await rm(outDir, { recursive: true });
    },
  };
}
