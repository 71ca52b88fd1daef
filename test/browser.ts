import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll } from 'vitest';
import type { RunningServer } from '../src/app/server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { openPage, startProgram, type Visit } from './program';

export { desktop, phone } from './program';

/**
 * Gives the tests of a file the whole program and real browsers on it. Each page that `open`
 * answers belongs to a person of its own.
 */
export function useBrowsers(environment?: NodeJS.ProcessEnv): {
  open: (visit: Visit) => Promise<Page>;
  url: () => string;
} {
  let program: RunningServer;
  let browser: Browser;

  beforeAll(async () => {
    [program, browser] = await Promise.all([startProgram(environment), launchChromium()]);
  }, 120_000);

  afterAll(async () => {
    await browser?.close();
    await program?.stop();
  });

  return {
    url: () => program.url,
    open: (visit) => openPage(browser, program.url, visit),
  };
}
