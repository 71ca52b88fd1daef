/*
 * Checks with a spy on the real launch when a failed start is repeated.
 */
import { chromium } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { launchChromium } from './chromium.server';

test('a browser that crashes as it starts is started again, and one that is not there is not', async () => {
  const launch = vi.spyOn(chromium, 'launch');
  // Only the first launch fails; the second reaches the real browser.
  launch.mockRejectedValueOnce(new Error('<process did exit: exitCode=null, signal=SIGSEGV>'));
  const browser = await launchChromium();
  expect(browser.isConnected()).toBe(true);
  await browser.close();

  // Forgets the launches above, so that the count below covers just this one.
  launch.mockClear();
  vi.stubEnv('CHROMIUM_PATH', '/no/such/browser');
  await expect(launchChromium()).rejects.toThrow('/no/such/browser');
  expect(launch).toHaveBeenCalledOnce();
  vi.unstubAllEnvs();
});
