/*
 * Measures the team reports with 2000 sessions, first the question to the data beside a plain SQL
 * query, then the page in a browser. The sessions of the demonstration are copied into the past
 * until there are enough. The steps on the page build on each other: all days have to be loaded
 * before scrolling, sorting and hiding a column mean anything.
 */
import type { Page } from 'playwright-core';
import { addDemo } from '../src/app/demo/demo.server';
import { playerRowTable } from '../src/model/results/player-rows.server';
import { TeamSessionData } from '../src/model/results/team-session-data.server';
import { teamSessions } from '../src/model/sessions/records.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { sum } from '../src/platform/statistics';
import { query } from '../src/platform/store/database.server';
import { dayLength } from '../src/platform/time/spans';
import { openPage, startProgram } from '../test/program';
import { type Measurement, timeOf } from './measurement';

const sessions = 2000;

/** All that a team did in seven years, in one table of the team reports. */
export async function measureTeamReports(): Promise<Measurement[]> {
  const program = await startProgram();
  const browser = await launchChromium();
  try {
    const { coachId, teamId } = await addDemo();
    await storeSeasons(teamId);
    // After the bulk inserts this refreshes the planner's statistics and marks the pages whose
    // rows all can see, so that this work doesn't fall into the measured time.
    await query('vacuum (analyze)');
    const page = await openPage(browser, program.url, {
      path: '/main/coach/teamreports',
      size: { width: 1400, height: 850 },
      userId: coachId,
    });
    await page.locator('tr[data-index]').first().waitFor();
    // The entries are awaited one after the other in the order of the list, and each finds the
    // page as the one before has left it.
    return [
      await measureQuestion(teamId),
      {
        what: `the days of ${sessions} sessions are in the table`,
        ours: await timeUntilChange(page, 'All Time'),
        unit: 'ms',
        aim: 1000,
      },
      { what: 'work for each frame while they scroll', ours: await frameWork(page), unit: 'ms', aim: 10 },
      { what: 'they are sorted', ours: await timeUntilChange(page, 'Load'), unit: 'ms', aim: 50 },
      { what: 'a column is hidden', ours: await hidingTime(page), unit: 'ms', aim: 50 },
    ];
  } finally {
    await browser.close();
    await program.stop();
  }
}

/** Beside the plain sums by day and player. */
async function measureQuestion(teamId: string): Promise<Measurement> {
  const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
  const asked = { teamId, fromDate: new Date(0), toDate: new Date() };
  // The inner query adds up each player's sessions of a day, the outer one averages over the
  // players. If one player has loads of 200 and 300 on a day and another has 300, the day shows
  // (500 + 300) / 2 = 400.
  const plainly = `select day, avg(load), avg(distance), avg(active), avg(internal), avg(fast), avg(seconds) from (
      select doc -> 'date' as day, "playerId", sum("traditionalPlayerLoad") as load, sum("totalDistance") as distance,
        sum("totalActiveTime") as active, sum("internalLoad") as internal, sum("highSpeedDistance") as fast,
        sum((doc -> 'actualTotalDurationSecs')::float8) as seconds
      from "teamSessions" join "${playerRowTable}" on "teamSessionId" = _id where "tagName" is null group by 1, 2) days
    group by 1`;
  // The two take turns, so that a slow moment of the machine doesn't hit just one of them.
  for (let time = 0; time < 5; time++) {
    best.ours = Math.min(best.ours, await timeOf(() => TeamSessionData.getTeamSessionDataByDays(asked)));
    best.raw = Math.min(best.raw, await timeOf(() => query(plainly)));
  }
  return { what: `the days of ${sessions} sessions and 15 players`, ...best, unit: 'ms', aim: 2 * best.raw };
}

/** From a click until the first row is another one. */
const timeUntilChange = (page: Page, text: string): Promise<number> =>
  page.evaluate(async (wanted) => {
    // The text of the first row is the sign of the change, so the click has to bring another row
    // to the top for the wait to end.
    const before = document.querySelector('tr[data-index]')?.textContent;
    const start = performance.now();
    [...document.querySelectorAll<HTMLElement>('.pill, th')].find(({ textContent }) => textContent === wanted)?.click();
    while (document.querySelector('tr[data-index]')?.textContent === before)
      await new Promise((drawn) => requestAnimationFrame(drawn));
    return performance.now() - start;
  }, text);

/** What the page itself does for a frame while somebody scrolls. How long the frame takes also depends on who else works. */
async function frameWork(page: Page): Promise<number> {
  const client = await page.context().newCDPSession(page);
  await client.send('Performance.enable');
  const worked = async () => {
    const { metrics } = await client.send('Performance.getMetrics');
    // These three counters, in seconds, add up since the page began. Only the difference between
    // two readings tells what the scrolling cost.
    return sum(metrics.map(({ name, value }) => (/^(Script|Layout|RecalcStyle)Duration$/.test(name) ? value : 0)));
  };
  const before = await worked();
  // The number goes in as an argument, because the function runs in the page and can't see this
  // module's constants.
  await page.evaluate(async (frames) => {
    for (let frame = 0; frame < frames; frame++) {
      document.querySelector('.table__scroll')?.scrollBy(0, 60);
      await new Promise((drawn) => requestAnimationFrame(drawn));
    }
  }, frames);
  // From seconds for all frames to milliseconds for one: 1.5 seconds over 300 frames are 5 ms.
  return (1000 * ((await worked()) - before)) / frames;
}

const frames = 300;

async function hidingTime(page: Page): Promise<number> {
  // The dialog and the switch come before the clock starts, so only saving and the new drawing of
  // the table count.
  await page.getByRole('button', { name: 'Settings' }).first().click();
  await page.getByRole('switch', { name: 'Notes' }).click();
  return page.evaluate(async () => {
    const { length } = document.querySelectorAll('th');
    const start = performance.now();
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Save Changes')?.click();
    // The column is gone when the number of headings differs from the one before the click.
    while (document.querySelectorAll('th').length === length)
      await new Promise((drawn) => requestAnimationFrame(drawn));
    return performance.now() - start;
  });
}

/** The sessions of the demonstration again and again, each time further back. */
async function storeSeasons(teamId: string): Promise<void> {
  const past = await teamSessions.find({ teamId, completedAt: { $ne: null } });
  // Asks the catalogue for the columns, so that the copy takes whatever the table has. Numbers
  // above zero leave out the system's own columns.
  const columns = await query<{ name: string }>(
    'select attname as name from pg_attribute where attrelid = $1::regclass and attnum > 0 order by attnum',
    [`"${playerRowTable}"`],
  );
  const copied = columns.flatMap(({ name }) => (name === 'teamSessionId' ? [] : `"${name}"`)).join(', ');
  // The sessions already there count as the first share. With 60 of them, rounds 1 to 32 copy all
  // 60, and round 33 copies 2000 - 1980 = 20, which makes 2000 in all.
  for (let round = 1; past.length * round < sessions; round++) {
    // Moves a date back by 56 days for each round, and leaves one that is missing as it is.
    const earlier = (date: Date | null | undefined) => date && new Date(date.getTime() - round * 56 * dayLength);
    const copies = past.slice(0, sessions - past.length * round).map((session) => ({
      ...session,
      _id: `${session._id}-${round}`,
      date: new Date(session.date.getTime() - round * 56 * dayLength),
      startedAt: earlier(session.startedAt),
      completedAt: earlier(session.completedAt),
    }));
    await teamSessions.insertMany(copies);
    // Builds the same ids as the copied sessions have, the old one with a dash and the round
    // behind it, or the rows would join no session. Only sessions copied in this round get rows.
    await query(
      `insert into "${playerRowTable}" ("teamSessionId", ${copied}) select "teamSessionId" || '-' || $1::int, ${copied}
       from "${playerRowTable}" where "teamSessionId" = any($2::text[])`,
      [round, past.slice(0, copies.length).map(({ _id }) => _id)],
    );
  }
}
