/*
 * Measures two views of training over time: how soon a full calendar month appears in the browser,
 * and how fast the load of a long day is summed beside plain SQL. Both use the same demonstration
 * team, one after the other. The browser is closed before the second part, so it takes no time
 * from the sums.
 */
import { addDemo } from '../src/app/demo/demo.server';
import { getRpeLoadForTeamByInterval } from '../src/model/biometrics/mean-loads.server';
import { insertPackets, packetTable } from '../src/model/packets/packet-table.server';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import { players } from '../src/model/people/records.server';
import { teamSessions } from '../src/model/sessions/records.server';
import { launchChromium } from '../src/platform/browser/chromium.server';
import { query } from '../src/platform/store/database.server';
import { dayLength } from '../src/platform/time/spans';
import { openPage, startProgram } from '../test/program';
import { type Measurement, timeOf } from './measurement';

/** A year's sessions on the calendar, and the graph of a day that 30 players trained through. */
export async function measureSessionCalendar(): Promise<Measurement[]> {
  const program = await startProgram();
  try {
    const { coachId, teamId } = await addDemo();
    return [await measureOpening(program.url, coachId, teamId), await measureDay(teamId)];
  } finally {
    await program.stop();
  }
}

async function measureOpening(url: string, userId: string, teamId: string): Promise<Measurement> {
  // The latest completed session serves as the pattern for all the copies.
  const [latest] = await teamSessions.find({ teamId, completedAt: { $ne: null } }, { sort: { date: -1 }, limit: 1 });
  if (!latest) throw new Error('The demonstration has no sessions');
  const { _id, ...like } = latest;
  await teamSessions.insertMany(
    Array.from({ length: 200 }, (_, index) => {
      // Spreads 200 sessions over 28 days, seven or eight a day: index 30 lands two days before
      // the latest one. Each lasts 5,400,000 ms, an hour and a half.
      const startedAt = new Date(like.date.getTime() - (index % 28) * dayLength);
      return { ...like, date: startedAt, startedAt, completedAt: new Date(startedAt.getTime() + 5_400_000) };
    }),
  );
  const browser = await launchChromium();
  const path = '/main/coach/teamsession/calendar';
  const page = await openPage(browser, url, { path, userId });
  await page.getByText('Month', { exact: true }).click();
  // Leaves the calendar and waits for the home screen, so that the timing starts from a page that
  // has already loaded the program.
  await page.goto('/main/team-summary');
  await page.getByText('Upcoming Sessions').waitFor();
  const ours = await page.evaluate(async (calendar) => {
    const start = performance.now();
    history.pushState(null, '', calendar);
    // pushState changes the address without telling anyone, so the event is sent by hand for the
    // program to notice. This opens the calendar without loading the page again.
    dispatchEvent(new PopStateEvent('popstate'));
    // Looks once a frame, and ends at the first session in the month, not when all are drawn.
    while (!document.querySelector('.schedule__event')) await new Promise((drawn) => requestAnimationFrame(drawn));
    return performance.now() - start;
  }, path);
  await browser.close();
  return { what: 'the month of a team with 200 sessions opens', ours, unit: 'ms', aim: 1000 };
}

async function measureDay(teamId: string): Promise<Measurement> {
  // The day lies a hundred days back, away from the present.
  const from = new Date(Date.now() - 100 * dayLength);
  const to = new Date(from.getTime() + 8 * 3_600_000);
  const like = { coach: '', teams: [teamId], created: from };
  const added = await players.insertMany(Array.from({ length: 30 }, () => like));
  // Eight hours at a packet a second are 28,800 packets a player, 864,000 for all 30. The index as
  // seed gives each player a different one.
  for (const [seed, playerId] of added.entries()) {
    const packets = new SimulatedWearer(playerId, seed).packets({ from, to, effort: 0.4 });
    await insertPackets(packets.map((packet) => ({ ...packet, playerId, storedAt: from })));
  }
  await query(`vacuum (analyze) ${packetTable}`);
  // Dividing the seconds by 300 and rounding down groups by five minutes: 12:07:30 falls in the
  // group that begins at 12:05.
  const plainly = `select floor(extract(epoch from "reportTime") / 300), sum("traditionalPlayerLoad"),
    count(distinct "playerId"), min("reportTime"), max("reportTime"), count("teamSessionId")
    from ${packetTable} where "playerId" = any($1::text[]) and "reportTime" between $2 and $3 group by 1`;
  const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
  for (let time = 0; time < 5; time++) {
    best.ours = Math.min(
      best.ours,
      await timeOf(() => getRpeLoadForTeamByInterval({ teamId, startDate: from, endDate: to })),
    );
    best.raw = Math.min(best.raw, await timeOf(() => query(plainly, [added, from, to])));
  }
  // The aim is the plain time itself, without any allowance on top.
  return { what: "a day's load of 30 players and eight hours", ...best, unit: 'ms', aim: best.raw };
}
