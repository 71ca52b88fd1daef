import type { Page } from 'playwright-core';
import { scriptOf } from './page-script';
import type { Around } from './simulated-shell';

/** Has a page run as in the phone app, with these simulated devices around it. For `onOpen` of a visit. */
export async function asPhoneApp(page: Page, around: Around = {}): Promise<void> {
  bundled ??= scriptOf('test/simulated-shell.ts', 'shell');
  await page.addInitScript(`${await bundled}; shell.enterPhoneApp(${JSON.stringify(around)});`);
}

let bundled: Promise<string> | undefined;
