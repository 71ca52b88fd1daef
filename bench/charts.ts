import { setTimeout } from 'node:timers/promises';
import type { Browser } from 'playwright-core';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { startGallery } from '../test/gallery';
import type { Measurement } from './measurement';

/** How much of one core the whole browser takes for six live charts, each with 600 points and 20 new ones a second. */
export async function measureLiveCharts(): Promise<Measurement[]> {
  const [gallery, browser] = await Promise.all([startGallery(), launchChromium()]);
  try {
    const page = await gallery.open(browser, 'busy-charts');
    await page.locator('#busy5 path').first().waitFor();
    await setTimeout(2000);
    const [started, busy] = [performance.now(), await processorTime(browser)];
    await setTimeout(10_000);
    const ours = (await processorTime(browser)) - busy;
    const share = (1000 * ours) / (performance.now() - started);
    return [{ what: 'six live charts', ours: share, unit: 'cores', aim: 0.5 }];
  } finally {
    await browser.close();
    await gallery.stop();
  }
}

/** Of all the browser's processes, in seconds. */
async function processorTime(browser: Browser): Promise<number> {
  const devtools = await browser.newBrowserCDPSession();
  const { processInfo } = await devtools.send('SystemInfo.getProcessInfo');
  await devtools.detach();
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
}
