import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import type { Around } from './simulated-shell';

/** Has a page run as in the phone app, with these simulated devices around it. For `onOpen` of a visit. */
export async function asPhoneApp(page: Page, around: Around = {}): Promise<void> {
  bundled ??= bundle();
  await page.addInitScript(`${await bundled}; shell.enterPhoneApp(${JSON.stringify(around)});`);
}

let bundled: Promise<string> | undefined;

async function bundle(): Promise<string> {
  const entry = fileURLToPath(new URL('simulated-shell.ts', import.meta.url));
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry, name: 'shell', formats: ['iife'] } },
  });
  const [output] = [built].flat();
  const [chunk] = output && 'output' in output ? output.output : [];
  if (chunk?.type !== 'chunk') throw new Error('The simulated phone could not be built');
  return chunk.code;
}
