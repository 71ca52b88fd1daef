import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

/** Has a test turn the page's clock, in place of waiting: for the `onOpen` of a visit. */
export const withClock = (page: Page): Promise<void> => page.clock.install();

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
