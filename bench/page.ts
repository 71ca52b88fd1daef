import type { Page } from 'playwright-core';
import { addDemo } from '../src/app/demo/demo.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { crowd } from '../test/crowd';
import { openPage, phone, startProgram } from '../test/program';
import type { Measurement } from './measurement';

/** A phone of some years ago in a weak network. */
export const slow = { processor: 4, bytesPerSecond: (1.6 * 1024 * 1024) / 8, latency: 150 };

/**
 * The first screen of a signed-in coach on a slow phone, beside a page that loads the same libraries and shows one line;
 * and how soon a tap on a tab draws.
 */
export async function measurePage(): Promise<Measurement[]> {
  const program = await startProgram();
  const browser = await launchChromium();
  try {
    const { coachId, teamId } = await addDemo();
    const timeUntil = async (path: string, text: string) => {
      const times: number[] = [];
      for (let run = 0; run < 3; run++) {
        let started = 0;
        const page = await openPage(browser, program.url, {
          path: 'about:blank',
          size: phone,
          userId: coachId,
          onOpen: slowDown,
        });
        started = performance.now();
        await page.goto(program.url + path, { waitUntil: 'commit' });
        await page.getByText(text, { exact: true }).first().waitFor();
        times.push((performance.now() - started) / 1000);
        await page.context().close();
      }
      return Math.min(...times);
    };
    const ours = await timeUntil('/main/team-summary', 'Team Summary');
    const raw = await timeUntil('/no/such/page', "This page doesn't exist.");
    const page = await openPage(browser, program.url, { path: '/main/team-summary', size: phone, userId: coachId });
    await page.getByText('Team Summary', { exact: true }).waitFor();
    await slowDown(page);
    await crowd(teamId, coachId);
    const large = await openPage(browser, program.url, { path: 'about:blank', size: phone, userId: coachId });
    const beforeFigures = new Promise<number>((resolve) => {
      let received = 0;
      large.on('websocket', (link) =>
        link.on('framereceived', ({ payload }) => {
          received += payload.length;
          if (String(payload).includes('"surveyCompletion"')) resolve(received / 1000);
        }),
      );
    });
    await slowDown(large);
    await large.goto(`${program.url}/main/team-summary`);
    return [
      { what: 'first screen of a coach on a slow phone', ours, raw, unit: 's', aim: 3 },
      { what: 'a tap on a tab there', ours: await timeOfTap(page), unit: 'ms', aim: 100 },
      {
        what: 'data until the home screen has its figures, with 60 players',
        ours: await beforeFigures,
        unit: 'kB',
        aim: 50,
      },
    ];
  } finally {
    await browser.close();
    await program.stop();
  }
}

export async function slowDown(page: Page): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  const { processor: rate, bytesPerSecond, latency } = slow;
  await devtools.send('Emulation.setCPUThrottlingRate', { rate });
  await devtools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency,
    downloadThroughput: bytesPerSecond,
    uploadThroughput: bytesPerSecond,
  });
}

/** From the tap until the page has drawn the other title; the middle of several. */
function timeOfTap(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const times: number[] = [];
    // No function inside has a name: the loader that runs this file marks those in a way that the page doesn't know.
    for (let tap = 0; tap < 9; tap++) {
      const tabs = document.querySelectorAll<HTMLButtonElement>('nav button');
      const before = document.querySelector('.app__header')?.textContent;
      const started = performance.now();
      tabs[tap % 2 ? 0 : 3]?.click();
      while (document.querySelector('.app__header')?.textContent === before)
        await new Promise((drawn) => requestAnimationFrame(drawn));
      await new Promise((drawn) => requestAnimationFrame(drawn));
      times.push(performance.now() - started);
    }
    return times.sort((a, b) => a - b)[4] ?? Number.NaN;
  });
}
