import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, BrowserContext, BrowserContextOptions, Page } from 'playwright-core';
import { makeWay } from '../ddp/callers.server';
import { Failure } from '../failure';
import { settings } from '../settings.server';
import { Line, tellOf } from '../shared-places.server';
import { type Call, currentCall } from '../store/calls.server';
import { launchChromium } from './chromium.server';

interface Printing {
  /** A CSS selector of what the page shows once it is complete. */
  until: string;
  /** The same of what it shows when it never will be. */
  unless?: string;
  /** For whom, such as a coach: those with pages in the line take turns. */
  owner?: string;
  /** Somebody waits for it, so it goes before all pages for which nobody does. */
  isAwaited?: boolean;
  /** The browser as the page sees it, such as its `userAgent` or `timezoneId`. */
  as?: BrowserContextOptions;
  paper?: Parameters<Page['pdf']>[0];
  /** In milliseconds, from when its turn has come. */
  patience?: number;
}

const mostAtOnce = 2;
const endAfterIdle = 60_000;

/** The one headless browser of the server. It starts when a page is wanted, and ends when none has been for a while. */
let browser: Promise<Browser> | undefined;
let idle: NodeJS.Timeout | undefined;
let printing = 0;
/** Each lets a page begin that has to wait. */
const waiting = { awaited: new Line<() => void>(), others: new Line<() => void>() };
/** So many in a row, then one of the others: whoever wants many pages keeps nobody's reports from being sent. */
const mostAwaited = 3;
let awaitedInRow = 0;
/** Of one owner, before the log tells of it. */
const manyPages = 20;
const wanted = new Set<Promise<unknown>>();

/**
 * A page of this server as a PDF. `path` may be its whole address. What goes wrong with one page is nothing to the others. One
 * that a client only wanted to have is given up when the client has gone.
 */
export function pdfOf(path: string, how: Printing): Promise<Buffer> {
  makeWay();
  const call = currentCall();
  const printed = inLine(how, () => {
    call?.demand();
    return print(path, how, call);
  });
  wanted.add(printed);
  const ended = () => wanted.delete(printed);
  printed.then(ended, ended);
  return printed;
}

/** Lets the pages that are wanted come to their end first. */
export async function stopPrinting(): Promise<void> {
  while (wanted.size > 0) await Promise.allSettled(wanted);
  await closeBrowser();
}

async function inLine<T>({ isAwaited, owner = '' }: Printing, work: () => Promise<T>): Promise<T> {
  if (printing < mostAtOnce) printing++;
  else {
    await new Promise<void>((begin) => {
      const line = isAwaited ? waiting.awaited : waiting.others;
      if (line.add(owner, begin) > manyPages) tellOf(owner, `has more than ${manyPages} pages to be printed`);
    });
  }
  clearTimeout(idle);
  try {
    return await work();
  } finally {
    const begin = nextInLine();
    if (begin) begin();
    else if (--printing === 0) idle = setTimeout(closeBrowser, endAfterIdle).unref();
  }
}

function nextInLine(): (() => void) | undefined {
  const awaited = awaitedInRow < mostAwaited ? waiting.awaited.next() : undefined;
  awaitedInRow = awaited ? awaitedInRow + 1 : 0;
  const [, begin] = awaited ?? waiting.others.next() ?? waiting.awaited.next() ?? [];
  return begin;
}

async function print(path: string, how: Printing, call: Call | undefined): Promise<Buffer> {
  const address = localAddress(path);
  const open = await openBrowser();
  const context = await open.newContext(how.as);
  try {
    const tooLong = pause(how.patience ?? 60_000, undefined, { ref: false }).then(() => {
      throw new Error('it took too long');
    });
    const printed = Promise.race([printIn(context, address, how), tooLong]);
    return await (call?.whileWanted(printed) ?? printed);
  } catch (error) {
    if (error instanceof Failure) throw error;
    // What follows the question mark can be secret, and what goes wrong is logged.
    const reason = String(error instanceof Error ? error.message : error).replaceAll(address.search || '?', '');
    throw new Error(`The page ${address.pathname} can't be printed: ${reason}`);
  } finally {
    const closed = context
      .close()
      .catch(() => {})
      .then(() => true);
    // A page that hangs can take the browser with it. The next one then starts afresh.
    if (!(await Promise.race([closed, pause(5000, false, { ref: false })]))) await open.close().catch(() => {});
  }
}

async function printIn(context: BrowserContext, address: URL, { until, unless, paper }: Printing): Promise<Buffer> {
  const page = await context.newPage();
  const isThere = () => decodeURI(new URL(page.url()).pathname) === decodeURI(address.pathname);
  const left = new Promise<never>((_, reject) => {
    page.on('framenavigated', (frame) => {
      if (frame === page.mainFrame() && !isThere()) reject(new Error('it leads to another one'));
    });
  });
  const whole = async () => {
    await page.goto(address.href, { timeout: 0 });
    await page.locator([until, unless].filter(Boolean).join(', ')).first().waitFor({ state: 'attached', timeout: 0 });
    if (unless && (await page.locator(unless).count()) > 0) throw new Error('it has nothing to show');
    return page.pdf({ format: 'A4', printBackground: true, ...paper });
  };
  return Promise.race([whole(), left]);
}

function openBrowser(): Promise<Browser> {
  if (browser) return browser;
  const opening = launchChromium();
  const forget = () => {
    if (browser === opening) browser = undefined;
  };
  opening.then((open) => open.on('disconnected', forget), forget);
  browser = opening;
  return opening;
}

async function closeBrowser(): Promise<void> {
  clearTimeout(idle);
  const closing = browser;
  browser = undefined;
  await closing?.then((open) => open.close()).catch(() => {});
}

const reachable: Readonly<Record<string, string>> = { '0.0.0.0': '127.0.0.1', '::': '[::1]' };

/** The server is asked directly, whatever proxy stands in front of it, and no page of another server is ever opened. */
function localAddress(path: string): URL {
  const { host, port, rootUrl } = settings();
  const { pathname, search } = new URL(path, rootUrl);
  const server = reachable[host] ?? (host.includes(':') ? `[${host}]` : host);
  return new URL(`http://${server}:${port}${pathname}${search}`);
}
