import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

declare global {
  /** All that has come onto the page, however soon it went. */
  var shownTexts: string[];
}

/** Has a test turn the page's clock, in place of waiting: for the `onOpen` of a visit. */
export async function withClock(page: Page): Promise<void> {
  await page.clock.install();
  await page.addInitScript(() => {
    globalThis.shownTexts = [];
    const note = (changes: MutationRecord[]) => {
      for (const { addedNodes } of changes) for (const node of addedNodes) shownTexts.push(node.textContent ?? '');
    };
    new MutationObserver(note).observe(document, { childList: true, subtree: true });
  });
}

/** For the page so many milliseconds pass at once. Its time is right again afterwards, as the server goes by it. */
export async function pass(page: Page, milliseconds: number): Promise<void> {
  await page.clock.fastForward(milliseconds);
  await page.clock.setSystemTime(Date.now());
}

/** Waits for what a page shows after one of its next looks around, between which so many milliseconds pass. */
export async function nextLooks(page: Page, shown: Locator, pace = 10_000): Promise<void> {
  const isShown = async () => {
    await pass(page, pace);
    return shown.waitFor({ timeout: 1000 }).then(
      () => true,
      () => false,
    );
  };
  await expect.poll(isShown).toBe(true);
}

/** The same for a notice. It may have come by itself just before, and the time that passes closes it. */
export async function nextNotice(page: Page, text: string, pace = 10_000): Promise<void> {
  await pass(page, pace);
  await expect.poll(() => page.evaluate((wanted) => shownTexts.some((one) => one.includes(wanted)), text)).toBe(true);
}

/** Without a network for so long that the moment of its return can't be taken for that of a tap. */
export const longSince = (tapped: number): Promise<void> =>
  expect.poll(() => Date.now() - tapped).toBeGreaterThan(2 * onTheWay);

/** The server reckons back from when it hears of a tap, and that takes a moment to get there. In milliseconds. */
export const onTheWay = 1500;
