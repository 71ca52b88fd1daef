import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { settings } from '../settings.server';
import { launchChromium } from './chromium.server';

export interface Printing {
  /** A CSS selector of what the page shows once it is complete. */
  until: string;
  /** The browser as the page sees it, such as its `userAgent` or `timezoneId`. */
  as?: BrowserContextOptions;
  paper?: Parameters<Page['pdf']>[0];
  /** In milliseconds. */
  patience?: number;
}

const endAfterIdle = 60_000;

/** The one headless browser of the server. It starts when a page is wanted, and ends when none has been for a while. */
let browser: Promise<Browser> | undefined;
let idle: NodeJS.Timeout | undefined;
let lastTurn: Promise<unknown> = Promise.resolve();

/** A page of this server as a PDF. `path` may be its whole address. Pages wait for each other. */
export function pdfOf(path: string, printing: Printing): Promise<Buffer> {
  const turn = lastTurn.then(() => print(path, printing));
  lastTurn = turn.catch(() => {});
  return turn;
}

/** Lets the pages that are wanted come to their end first. */
export async function stopPrinting(): Promise<void> {
  await lastTurn;
  await closeBrowser();
}

async function closeBrowser(): Promise<void> {
  clearTimeout(idle);
  const closing = browser;
  browser = undefined;
  await closing?.then((open) => open.close()).catch(() => {});
}

async function print(path: string, { until, as, paper, patience = 60_000 }: Printing): Promise<Buffer> {
  clearTimeout(idle);
  const open = await openBrowser();
  const printed = (async () => {
    const context = await open.newContext(as);
    const page = await context.newPage();
    await page.goto(localAddress(path));
    await page.locator(until).first().waitFor({ state: 'attached', timeout: patience });
    const pdf = await page.pdf({ format: 'A4', printBackground: true, ...paper });
    await context.close();
    return pdf;
  })();
  printed.catch(() => {});
  try {
    const pdf = await Promise.race([printed, pause(patience, undefined, { ref: false })]);
    if (!pdf) throw new Error(`The page ${new URL(localAddress(path)).pathname} took too long to print`);
    return pdf;
  } catch (error) {
    // Whatever it hangs on, the next page starts afresh.
    await closeBrowser();
    throw error;
  } finally {
    idle = setTimeout(closeBrowser, endAfterIdle).unref();
  }
}

async function openBrowser(): Promise<Browser> {
  const open = await browser?.catch(() => undefined);
  if (open?.isConnected()) return open;
  browser = launchChromium();
  return browser;
}

const reachable: Readonly<Record<string, string>> = { '0.0.0.0': '127.0.0.1', '::': '[::1]' };

/** The server is asked directly, whatever proxy stands in front of it, and no page of another server is ever opened. */
function localAddress(path: string): string {
  const { host, port, rootUrl } = settings();
  const { pathname, search } = new URL(path, rootUrl);
  return `http://${reachable[host] ?? (host.includes(':') ? `[${host}]` : host)}:${port}${pathname}${search}`;
}
