/*
 * Measures what a player waits for on a slowed phone: the load of the survey page until its first
 * question shows, and then the time until a tap is drawn. Each of three runs has a new survey
 * instance and a page of its own. The quickest load counts, but for taps the value of the last
 * run.
 */
import type { Page } from 'playwright-core';
import { addDemo } from '../src/app/demo/demo.server';
import { players } from '../src/model/people/records.server';
import { Instances } from '../src/model/surveys/instances.server';
import { surveys } from '../src/model/surveys/records.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { openPage, phone, startProgram } from '../test/program';
import type { Measurement } from './measurement';
import { slowDown } from './page';

/** A player on a slow phone: from the link in a text message to the first question, and how soon a tap is marked. */
export async function measureSurveyPage(): Promise<Measurement[]> {
  const program = await startProgram();
  const browser = await launchChromium();
  try {
    const { teamId } = await addDemo({ sensors: false });
    const [survey] = await surveys.find({ teamId, surveyType: 'wellness' });
    const [player] = await players.find({ teams: teamId });
    const times: number[] = [];
    let taps = Number.NaN;
    for (let run = 0; run < 3; run++) {
      const instanceId = await Instances.createSurveyInstanceForUser(survey?._id ?? '', player?._id ?? '');
      // The page opens blank, so that its setup stays outside the measured time.
      const page = await openPage(browser, program.url, { path: 'about:blank', size: phone, onOpen: slowDown });
      const started = performance.now();
      // With commit the call returns as soon as the response starts, and the wait for the
      // question's text decides when the clock stops.
      await page.goto(`${program.url}/player/take-survey/${survey?._id}/${instanceId}`, { waitUntil: 'commit' });
      await page.getByText('Mood', { exact: true }).waitFor();
      times.push((performance.now() - started) / 1000);
      taps = await timeOfTap(page);
      // The context takes its cache and storage with it, so the next run can't load the page's
      // files from there.
      await page.context().close();
    }
    return [
      { what: 'from the link to the first question on a slow phone', ours: Math.min(...times), unit: 's', aim: 2 },
      { what: 'a tap on an answer there', ours: taps, unit: 'ms', aim: 50 },
    ];
  } finally {
    await browser.close();
    await program.stop();
  }
}

/** From the tap until it is drawn; the middle of several. */
const timeOfTap = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const times: number[] = [];
    for (const radio of [...document.querySelectorAll<HTMLInputElement>('input[type=radio]')].slice(0, 15)) {
      const started = performance.now();
      radio.click();
      // This callback runs just before the browser paints. The timeout after it lets that frame be
      // drawn before the clock is read.
      await new Promise((drawn) => requestAnimationFrame(drawn));
      await new Promise((drawn) => setTimeout(drawn));
      times.push(performance.now() - started);
    }
    // Of 15 sorted times, index 7 is the middle one. With fewer than eight radio buttons there is
    // no such entry, and the result is NaN.
    return times.sort((a, b) => a - b)[7] ?? Number.NaN;
  });
