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

/** The same for a notice, which would be gone again if more time passed at once. */
export async function nextNotice(page: Page, text: string, pace = 10_000): Promise<void> {
  await pass(page, pace);
  await page.getByText(text).waitFor();
}

/** Without a network for so long that the moment of its return can't be taken for that of a tap. */
export const longSince = (tapped: number): Promise<void> =>
  expect.poll(() => Date.now() - tapped).toBeGreaterThan(6 * onTheWay);

/** The server reckons back from when it hears of a tap, and that takes a moment to get there. In milliseconds. */
export const onTheWay = 500;
