/*
 * Stores a team with a running session, opens its live monitor in a browser and feeds it simulated
 * training. Once all players show, it reads the processor time and memory of the page before and
 * after a minute, and takes the differences. Only then does it slow the page down and time taps on
 * tabs and drills. The training runs beside all of this until it is aborted at the end.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, CDPSession, Page } from 'playwright-core';
import { players, teams, users } from '../src/model/people/records.server';
import { teamSessions } from '../src/model/sessions/records.server';
import { newLogin } from '../src/platform/accounts/logins.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { openPage, phone, startProgram } from '../test/program';
import { train } from '../test/training';
import type { Measurement } from './measurement';
import { slow, slowDown } from './page';

/** Five minutes of training pass in one: five times as many packets as there will ever be. */
const pace = 5;
const seconds = 60;

/** The live monitor on a slow phone while 30 players train. */
export async function measureLiveMonitor(): Promise<Measurement[]> {
  const program = await startProgram();
  const browser = await launchChromium();
  const training = new AbortController();
  let trained: Promise<void> | undefined;
  try {
    const teamSessionId = await storeSession();
    const { token } = await newLogin('ann');
    const page = await openPage(browser, program.url, {
      path: `/liveteamstats/session/${teamSessionId}`,
      size: phone,
      userId: 'ann',
    });
    await page.getByText('Avg Active Time').waitFor();
    // Training gains four seconds on the clock with each real one, so a start six minutes back
    // lasts 360 / 4 = 90 s before it catches up. That covers the 15 s of settling and the 60 s of
    // measuring.
    const from = new Date(Date.now() - 6 * 60_000);
    trained = train({ url: program.url, login: { resume: token }, from, pace, until: training.signal });
    // `nth` counts from zero, so this waits for the thirtieth player.
    await page.locator('.wearer').nth(29).waitFor({ timeout: 30_000 });
    // The page loads its other screens meanwhile.
    await pause(15_000);

    const devtools = await page.context().newCDPSession(page);
    const [started, before] = [performance.now(), await stateOf(browser, devtools)];
    await pause(seconds * 1000);
    const after = await stateOf(browser, devtools);
    const passed = (performance.now() - started) / 1000;
    // The minute above ran at full speed, and its share of a core is multiplied by
    // `slow.processor` below. Slowing the page any earlier would count the slowness twice. The
    // taps, in contrast, are timed on the slowed page itself.
    await slowDown(page);
    return [
      {
        what: 'the live monitor of 30 players on a slow phone',
        ours: (slow.processor * (after.busy - before.busy)) / passed,
        unit: 'cores',
        aim: 0.5,
      },
      { what: 'what it has more in memory after five minutes', ours: after.memory - before.memory, unit: 'MB', aim: 1 },
      { what: 'a tap on a tab there', ours: await timeOfTap(page), unit: 'ms', aim: 100 },
      { what: 'a tap on a drill there', ours: await timeOfDrill(page), unit: 'ms', aim: 100 },
    ];
  } finally {
    // The abort must come before the wait, as the training goes on until its signal. If something
    // failed before it began, `trained` is undefined and the wait ends at once. Browser and
    // program close only after the training has ended.
    training.abort();
    await trained;
    await browser.close();
    await program.stop();
  }
}

async function storeSession(): Promise<string> {
  const created = new Date();
  // Earlier than the first packets, which start six minutes back, so that they all fall within the
  // session.
  const startedAt = new Date(Date.now() - 10 * 60_000);
  await users.insert({ _id: 'ann', created });
  await teams.insert({
    _id: 'lions',
    teamName: 'Lions',
    coachId: 'ann',
    playerIds: null,
    metrics: { distance: 'miles', speed: 'mph' },
    created,
  });
  await players.insertMany(
    Array.from({ length: 30 }, (_, index) => ({
      _id: `player-${index}`,
      lastName: `Player ${index}`,
      coach: 'ann',
      teams: ['lions'],
      created,
      transmitterId: `tap-${index}`,
    })),
  );
  const tags = Array.from({ length: 9 }, (_, index) => ({
    _id: `drill-${index}`,
    name: `Drill ${index}`,
    duration: 10,
    defaultLoadPerMinute: 3,
  }));
  return teamSessions.insert({ teamId: 'lions', type: 'practice', date: startedAt, startedAt, isActive: true, tags });
}

/** How long the page's process has worked until now (in seconds), and what the page keeps in memory (MB). */
async function stateOf(browser: Browser, devtools: CDPSession): Promise<{ busy: number; memory: number }> {
  const whole = await browser.newBrowserCDPSession();
  const { processInfo } = await whole.send('SystemInfo.getProcessInfo');
  await whole.detach();
  // Only renderer processes count, which leaves out the browser's own process and the one for
  // graphics. The times are running totals, so only the difference between two readings means
  // something.
  const busy = processInfo.reduce((sum, { type, cpuTime }) => sum + (type === 'renderer' ? cpuTime : 0), 0);
  // Without this, garbage not yet collected would pass for growth. It follows the reading of the
  // processor time, so the collection at the end of the minute isn't charged to the page.
  await devtools.send('HeapProfiler.collectGarbage');
  const { usedSize } = await devtools.send('Runtime.getHeapUsage');
  return { busy, memory: usedSize / 2 ** 20 };
}

/** From the tap until the page has drawn the other panel; the middle of several. */
const timeOfTap = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const times: number[] = [];
    for (let tap = 0; tap < 10; tap++) {
      const tabs = document.querySelectorAll<HTMLButtonElement>('[role="tab"]');
      const started = performance.now();
      // Alternates between the first two tabs, 0, 1, 0, 1, so that each tap after the first asks
      // for the other panel.
      tabs[tap % 2]?.click();
      // A frame's callback runs before that frame is painted. The second one therefore comes after
      // the first frame with the change.
      await new Promise((drawn) => requestAnimationFrame(drawn));
      await new Promise((drawn) => requestAnimationFrame(drawn));
      times.push(performance.now() - started);
      await new Promise((passed) => setTimeout(passed, 333));
    }
    // Of ten sorted times this is the sixth, the upper of the two in the middle. One slow outlier
    // hardly moves it.
    return times.sort((a, b) => a - b)[5] ?? Number.NaN;
  });

/** From the tap that starts or ends a drill until the page has drawn it; the middle of several. */
async function timeOfDrill(page: Page): Promise<number> {
  // The drill buttons are looked for after this tab is opened, which is why `measureLiveMonitor`
  // times the tabs first.
  await page.getByRole('tab', { name: 'Tag Session' }).click();
  return page.evaluate(async () => {
    const times: number[] = [];
    for (let tap = 0; tap < 11; tap++) {
      const button = document.querySelector<HTMLButtonElement>('.pause, .play:enabled');
      // Without a button to tap the times so far are dropped, and the result is NaN.
      if (!button) return Number.NaN;
      const started = performance.now();
      button.click();
      // The page counts as changed when the tapped button has left the document. After two seconds
      // the wait gives up, and the tap enters the list with about 2000 ms instead of hanging.
      while (button.isConnected && performance.now() - started < 2000)
        await new Promise((drawn) => requestAnimationFrame(drawn));
      await new Promise((drawn) => requestAnimationFrame(drawn));
      times.push(performance.now() - started);
      await new Promise((passed) => setTimeout(passed, 500));
    }
    // Eleven taps have a true middle: the sixth, at index 5.
    return times.sort((a, b) => a - b)[5] ?? Number.NaN;
  });
}
