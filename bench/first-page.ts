/*
 * Opens the login page of a freshly started program in a phone-sized window, waits for its first
 * button, and adds up the encoded size of the scripts fetched by then.
 */
import { launchChromium } from '../src/platform/browser/chromium.server';
import { openPage, phone, startProgram } from '../test/program';
import type { Measurement } from './measurement';

/** The compressed script that a phone loads before it shows the first screen. */
export async function measureFirstPage(): Promise<Measurement[]> {
  const [program, browser] = await Promise.all([startProgram(), launchChromium()]);
  try {
    const page = await openPage(browser, program.url, { path: '/coach/login', size: phone });
    await page.getByRole('button').first().waitFor();
    // This runs inside the page, whose own resource timings hold the sizes. Inline scripts have no
    // entry there and so don't count; 250,000 bytes give 250 kB.
    const ours = await page.evaluate(() => {
      const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
      const scripts = loaded.filter(({ name }) => name.endsWith('.js'));
      return scripts.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) / 1000;
    });
    return [{ what: 'script before the first screen', ours, unit: 'kB', aim: 300 }];
  } finally {
    await browser.close();
    await program.stop();
  }
}
