import type { Browser, Locator, Page, Route } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import type { RunningServer } from '../src/app/server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import type { Gallery } from './gallery';
import { openPage, startProgram, type Visit } from './program';

export { desktop, phone } from './program';

/**
 * Gives the tests of a file the whole program and real browsers on it. Each page that `open`
 * returns belongs to a person of its own.
 */
export function useBrowsers(
  environment?: NodeJS.ProcessEnv,
  browserArguments?: string[],
): {
  open: (visit: Visit) => Promise<Page>;
  url: () => string;
} {
  let program: RunningServer;
  let browser: Browser;

  beforeAll(async () => {
    [program, browser] = await Promise.all([startProgram(environment), launchChromium(browserArguments)]);
  });

  afterAll(async () => {
    await browser?.close();
    await program?.stop();
  });

  return {
    url: () => program.url,
    open: (visit) => openPage(browser, program.url, visit),
  };
}

/** Gives them the gallery of widgets instead. */
export function useGallery(): { open: (page: string, visit?: Omit<Visit, 'path'>) => Promise<Page> } {
  let gallery: Gallery;
  let browser: Browser;

  beforeAll(async () => {
    // It brings along what builds the client, which takes most other files longer to load than anything else.
    const { startGallery } = await import('./gallery');
    [gallery, browser] = await Promise.all([startGallery(), launchChromium()]);
  });

  afterAll(async () => {
    await browser?.close();
    await gallery?.stop();
  });

  return { open: (page, visit) => gallery.open(browser, page, visit) };
}

/**
 * Listens to a page that is going to be loaded. The answered function waits until the page has subscribed to a name so often,
 * and has all that it asked for: only then can it do without a network.
 */
export function followReady(page: Page): (name: string, times?: number) => Promise<void> {
  const names = new Map<string, string>();
  const answered = new Set<string>();
  page.on('websocket', (link) => {
    link.on('framesent', ({ payload }) => {
      const { msg, id, name } = JSON.parse(String(payload));
      if (msg === 'sub') names.set(id, name);
    });
    link.on('framereceived', ({ payload }) => {
      const { msg, subs = [], id } = JSON.parse(String(payload));
      if (msg === 'ready') for (const one of subs) answered.add(one);
      if (msg === 'nosub') answered.add(id);
    });
  });
  const isReady = (name: string, times: number) => {
    const asked = [...names].flatMap(([id, one]) => (one === name ? id : []));
    return asked.length >= times && asked.every((id) => answered.has(id));
  };
  return (name, times = 1) => expect.poll(() => isReady(name, times)).toBe(true);
}

/** Takes the network away. What a page sends in the moment before it notices may still arrive. */
export async function goOffline(page: Page): Promise<void> {
  await page.context().setOffline(true);
  await page.getByText('No connection. Trying again…').waitFor();
}

/**
 * Answers the first request for this address by itself, and lets the others through. A route that went after its first request
 * would leave others that are on their way without an answer.
 */
export async function answerOnce(page: Page, url: string, answer: (route: Route) => Promise<void>): Promise<void> {
  let isFirst = true;
  await page.route(url, (route) => {
    const run = isFirst ? answer : () => route.continue();
    isFirst = false;
    return run(route);
  });
}

/** Puts the device into a time zone. For `onOpen` of a visit. */
export async function moveTo(page: Page, timezoneId: string): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setTimezoneOverride', { timezoneId });
}

/** Goes to a path as a tap does, without loading the page anew. */
export const visit = (page: Page, path: string) =>
  page.evaluate((next) => {
    history.pushState(null, '', next);
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);

/**
 * For a button that has just come to the place of the last tap. A test would tap it sooner than anybody can have seen it, and such
 * a tap doesn't count. A key always does.
 */
export const pressKey = (button: Locator) => button.press('Enter');

/** Has all drawn that has changed. People look where they are before they let go of what they drag. */
export const rest = (page: Page) =>
  page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));

/** The server hears of a page's subscriptions of this name only when the answered function is called. */
export async function holdBack(page: Page, publication: string): Promise<() => void> {
  let held: (() => void)[] | undefined = [];
  await page.routeWebSocket('**', (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((text) => {
      const send = () => server.send(text);
      if (held && JSON.parse(String(text)).name === publication) held.push(send);
      else send();
    });
  });
  return () => {
    for (const send of held ?? []) send();
    held = undefined;
  };
}

/**
 * Hands over the server's answers to these methods. Each reaches the page when, and if, the test lets it; `lose` breaks the
 * link before the page has heard it.
 */
export async function interceptAnswers(
  page: Page,
  methods: readonly string[],
  take: (answer: {
    method: string;
    send: () => void;
    fail: (code?: string, reason?: string) => void;
    lose: () => void;
  }) => void,
): Promise<void> {
  await page.routeWebSocket('**', (socket) => {
    const calls = new Map<string, string>();
    const server = socket.connectToServer();
    socket.onMessage((text) => {
      const { method, id } = JSON.parse(String(text));
      if (methods.includes(method)) calls.set(id, method);
      server.send(text);
    });
    server.onMessage((text) => {
      const { msg, id } = JSON.parse(String(text));
      const method = msg === 'result' && calls.get(id);
      const send = () => socket.send(text);
      if (!method) return send();
      const fail = (error: string | number = 500, reason?: string) =>
        socket.send(JSON.stringify({ msg, id, error: { error, reason } }));
      const lose = () => void Promise.all([socket.close(), server.close()]);
      take({ method, send, fail, lose });
    });
  });
}
