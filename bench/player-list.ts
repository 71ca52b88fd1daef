/*
 * Measures scrolling and filtering in a list of 300 players in a real browser. The demonstration
 * team is filled up to that number, the page is opened at full speed and is slowed down only once
 * the list is there. Both timings then run inside that one page, scrolling first, and wait for
 * animation frames to learn when something was drawn.
 */
import type { Page } from 'playwright-core';
import { addDemo } from '../src/app/demo/demo.server';
import { players } from '../src/model/people/records.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { openPage, phone, startProgram } from '../test/program';
import type { Measurement } from './measurement';
import { slowDown } from './page';

/** A list of 300 players on a slow phone: how smoothly it scrolls, and how soon a filter shows its players. */
export async function measurePlayerList(): Promise<Measurement[]> {
  const program = await startProgram();
  const browser = await launchChromium();
  try {
    const { coachId, teamId } = await addDemo({ sensors: false });
    const roster = await players.find({ teams: teamId });
    // Adds just as many as are missing: a roster of 12 gets 288 copies, taken from it in turn.
    // With an empty roster the index is NaN, and the fallback record is used.
    await players.insertMany(
      Array.from({ length: 300 - roster.length }, (_, index) => {
        // Without its _id a copy doesn't claim the identity of the player it was taken from.
        const { _id, ...like } = roster[index % roster.length] ?? { _id: '', coach: coachId, teams: [teamId] };
        return { created: new Date(), ...like, lastName: `Player ${index}` };
      }),
    );
    const page = await openPage(browser, program.url, { path: '/main/players', size: phone, userId: coachId });
    await page.getByRole('button', { name: 'ALL 300' }).waitFor();
    await slowDown(page);
    return [
      { what: 'a list of 300 players scrolls, 95 of 100 frames', ours: await frameTime(page), unit: 'ms', aim: 50 },
      { what: 'a filter shows its players', ours: await filterTime(page), unit: 'ms', aim: 100 },
    ];
  } finally {
    await browser.close();
    await program.stop();
  }
}

/** The time that 95 of 100 frames stay under while a thumb scrolls. */
const frameTime = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const times: number[] = [];
    const list = document.querySelector('.players');
    let before = performance.now();
    for (let frame = 0; frame < 200; frame++) {
      list?.scrollBy(0, 60);
      await new Promise((drawn) => requestAnimationFrame(drawn));
      const now = performance.now();
      times.push(now - before);
      before = now;
    }
    // Of 200 sorted times this takes index 190, so 190 frames were at least as quick as the
    // result.
    return times.sort((a, b) => a - b)[Math.floor(0.95 * times.length)] ?? Number.NaN;
  });

/** From the tap until the list has drawn another first player; the middle of several. */
const filterTime = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const times: number[] = [];
    for (let tap = 0; tap < 9; tap++) {
      const pills = document.querySelectorAll<HTMLButtonElement>('.pill');
      const first = document.querySelector('.player-card__name')?.textContent;
      const started = performance.now();
      // Even taps choose one filter and odd taps another, so each tap changes the list.
      pills[tap % 2 ? 3 : 1]?.click();
      // If both filters begin with the same player, the name never changes; the limit of two
      // seconds then ends the wait, and the tap counts as that long.
      while (document.querySelector('.player-card__name')?.textContent === first && performance.now() - started < 2000)
        await new Promise((drawn) => requestAnimationFrame(drawn));
      times.push(performance.now() - started);
    }
    // The fifth of nine sorted times, so up to four slow taps don't move the result.
    return times.sort((a, b) => a - b)[4] ?? Number.NaN;
  });
