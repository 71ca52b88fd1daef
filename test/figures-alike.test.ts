/*
 * Simulated packets go both into the database and into a list in memory, and each figure that a
 * page, file, mail or chart shows is compared with a sum over that list. The setup stores the
 * clubs, then three trainings with their sessions and drills, and has the figures built before a
 * test opens a page. Expected values are rounded as the place that shows them does it, so the
 * rounding is part of what is checked. The list is shared and only grows: the sessions with
 * stories add to it, so they have to run after the test of the week, which adds up nearly all of
 * it.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { StoragePacket } from '../src/model/packets/packet';
import { insertPackets } from '../src/model/packets/packet-table.server';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import { players, teams, users } from '../src/model/people/records.server';
import { ReportsBiometricWeeklyData } from '../src/model/reports/biometric-weekly-report.server';
import { rebuildFigures } from '../src/model/results/session-cache.server';
import { pathOf, ROUTES } from '../src/model/routes';
import { teamSessions } from '../src/model/sessions/records.server';
import { TeamSession } from '../src/model/sessions/team-session.server';
import { recordsOfCsv } from '../src/platform/csv';
import { mergedRunsEnded } from '../src/platform/jobs/merged-runs.server';
import { settings } from '../src/platform/settings.server';
import { addDays, dayOf, instantOf } from '../src/platform/time/zones';
import { interceptAnswers, useBrowsers } from './browser';
import { storeClubs } from './clubs';
import { takeOutbox } from './outbox';
import { readPdf } from './pdf';

/**
 * A day and a week of a team with uneven data, told alike wherever they are told: all figures are worked out a second time,
 * plainly, from what the transmitters sent.
 */
const program = useBrowsers({ SEND_EXTERNAL_EMAIL: 'true' });

/**
 * Ann's profile gets the same zone in the setup, so expected days and shown days are cut at the
 * same midnight.
 */
const zone = 'America/New_York';
/**
 * Taken once, so all the days stay put if midnight passes during the run.
 */
const today = dayOf(new Date(), zone);
/**
 * Days are taken off the calendar date before the clock is read in the zone, so 16:00 isn't
 * shifted by an hour when the clocks change in between.
 */
const at = (daysAgo: number, clock: string, minutes = 0) =>
  new Date(instantOf(addDays(today, -daysAgo), clock, zone).getTime() + minutes * 60_000);

/**
 * Minutes count from the start of the training. The first one belongs to the drill and the last
 * one doesn't, as `inRun` reads them.
 */
interface Drill {
  name: string;
  from: number;
  to: number;
}

/** Who wore a sensor for how many minutes, and the drills by their minutes. */
const trainings = {
  // Sprints ran twice, and Lea left during the second time.
  day: { start: at(3, '16:00'), minutes: 14, worn: { leo: 14, lea: 9 }, effort: 0.8 },
  // The next one goes on after midnight.
  night: { start: at(2, '23:53'), minutes: 15, worn: { leo: 15, lea: 15 }, effort: 1 },
  // A week ago there was next to nothing: that day isn't one of the last seven.
  light: { start: at(7, '10:00'), minutes: 4, worn: { leo: 4 }, effort: 0.2 },
} as const;
type Training = keyof typeof trainings;

/**
 * Minute 6 to 7 of the day lies between two drills: its packets count for the session but for none
 * of its tags.
 */
const drills: Record<Training, Drill[]> = {
  day: [
    { name: 'Sprints', from: 0, to: 4 },
    { name: 'Jumps', from: 4, to: 6 },
    { name: 'Sprints', from: 7, to: 14 },
  ],
  night: [{ name: 'Game', from: 0, to: 15 }],
  light: [{ name: 'Walk', from: 0, to: 4 }],
};

/**
 * One packet with its wearer and occasion. The training is a key of `trainings`, the name of a
 * story, or "elsewhere" for packets that no expected figure of a story may contain.
 */
interface Sent {
  playerId: string;
  training: string;
  /** Since its start. */
  minute: number;
  packet: StoragePacket;
}
/**
 * Filled by `train` alone and read through `comesTo`. Nothing is ever taken out, so a sum without
 * a filter on the training also holds what earlier tests have added.
 */
const sent: Sent[] = [];
const ids = {} as Record<Training, string>;

/**
 * `worn` gives the minutes from the start by player id, so players begin together and may leave at
 * different times.
 */
interface Worn {
  start: Date;
  worn: Readonly<Record<string, number>>;
  effort: number;
}

/** Has players train, each for so many minutes. */
async function train(training: string, { start, worn, effort }: Worn): Promise<void> {
  // The place in the list gives each player another seed: 3 for the first, 4 for the second.
  // Changing the order of the players changes who gets which.
  for (const [seed, [playerId, wornFor]] of Object.entries(worn).entries()) {
    const to = new Date(start.getTime() + wornFor * 60_000);
    const packets = new SimulatedWearer(`tap-${playerId}`, seed + 3).packets({ from: start, to, effort, jumps: 2 });
    // Each packet counts as stored at the moment it reports, as if none had come late.
    await insertPackets(packets.map((packet) => ({ ...packet, playerId, storedAt: packet.reportTime })));
    for (const packet of packets) {
      // A fraction, not a whole minute: a packet 90 seconds after the start has 1.5.
      const minute = (packet.reportTime.getTime() - start.getTime()) / 60_000;
      sent.push({ playerId, training, minute, packet });
    }
  }
}

// The order matters: Ann and the lions must exist before they are changed, and packets and tags
// must be stored before the figures are built from them.
beforeAll(async () => {
  await storeClubs();
  const profile = { timezone: zone, lastName: 'Up' };
  await users.updateOne(
    { _id: 'ann' },
    { $set: { profile, emails: [{ address: 'ann@club.example', verified: true }] } },
  );
  // The expected distances are worked out in yards, so the team has to be shown yards too.
  await teams.updateOne({ _id: 'lions' }, { $set: { metrics: { distance: 'yards', speed: 'mph' } } });
  // What is left beside the minutes is just what `train` takes. The minutes are the length of the
  // session, which may be more than a player wore the sensor: 14 for the day, of which Lea has 9.
  for (const [training, { minutes, ...worn }] of Object.entries(trainings)) {
    const { start } = worn;
    await train(training, worn);
    const moment = (minute: number) => new Date(start.getTime() + minute * 60_000);
    const teamSessionId = await TeamSession.addTeamSession({
      ...{
        teamId: 'lions',
        type: 'practice',
        notes: training,
        date: start,
        startedAt: start,
        completedAt: moment(minutes),
      },
      actualTotalDurationSecs: minutes * 60,
      tags: drills[training as Training].map(({ name, from, to }, sequence) => ({
        ...{ _id: `${training} ${sequence}`, name, sequence, startedAt: moment(from), completedAt: moment(to) },
        actualDurationSecs: (to - from) * 60,
      })),
    });
    // Kept for the test that has the day's figures built once more.
    ids[training as Training] = teamSessionId;
    await rebuildFigures({ teamId: 'lions', teamSessionId, retag: true });
  }
});

/**
 * An empty list gives 0. With no packets there are also 0 players, so a figure per player becomes
 * NaN and matches nothing shown, instead of passing as a zero.
 */
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/** What all of these packets come to, and how many players sent them. */
function comesTo(of: (one: Sent) => boolean) {
  // Nothing is rounded here, since each place rounds in its own way. Loads are sent as hundredths,
  // so packets of 250 and 500 come to 7.5, and a distance of 0.5 miles comes to 880 yards. Active
  // minutes are the whole time of those packets whose load is at least 3 as sent, before the
  // division by 100.
  const packets = sent.filter(of);
  return {
    players: new Set(packets.map(({ playerId }) => playerId)).size,
    load: sum(packets.map(({ packet }) => packet.load.traditionalPlayerLoad)) / 100,
    yards: sum(packets.map(({ packet }) => packet.distance.totalDistance)) * 1760,
    active: sum(packets.map(({ packet }) => (packet.load.traditionalPlayerLoad >= 3 ? packet.totalTime : 0))) / 60_000,
  };
}
const inTraining = (training: string) => comesTo((one) => one.training === training);
/**
 * A packet at exactly minute 4 belongs to the jumps and not to the sprints before them, so drills
 * that touch never count it twice. Without a player id all wearers count.
 */
const inRun = (training: Training, { from, to }: Drill, playerId?: string) =>
  comesTo(
    (one) =>
      one.training === training && one.minute >= from && one.minute < to && (!playerId || one.playerId === playerId),
  );
/**
 * Sprints gives two runs, 0 to 4 and 7 to 14. `perPlayer` divides each run by the players of that
 * run before it adds them up, so a player missing from one run would only change that run's part.
 */
const runsOf = (name: string) => drills.day.filter((drill) => drill.name === name);
/** A player's part of each run, added up. */
const perPlayer = (name: string, figure: 'load' | 'yards' | 'active') =>
  sum(runsOf(name).map((run) => inRun('day', run)[figure] / inRun('day', run).players));

const open = (path: string, onOpen?: (page: Page) => Promise<void>) =>
  program.open({
    path: `/main/coach${path}`,
    userId: 'ann',
    onOpen: async (page) => {
      // An init script runs before the page's own scripts and again after each navigation, so the
      // team is already chosen when the app starts, also after a later `goto`.
      await page.addInitScript(() => localStorage.setItem('currentTeamId', 'lions'));
      await onOpen?.(page);
    },
  });

async function download(page: Page, tap: () => Promise<void>) {
  // The wait begins before the tap: a download that starts at once would otherwise be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), tap()]);
  return recordsOfCsv(await readFile(await file.path(), 'utf8'));
}

test('the figures of a day are the same on the session’s card, in tables, files, the report and its mail', async () => {
  const { load, yards, players } = inTraining('day');
  // The load stays exact because the card shows it whole and the report with two places. The
  // distance is whole in all the places compared here.
  const [each, way] = [load / players, Math.round(yards / players)];

  const page = await open('/teamsession/list');
  const card = page.getByRole('article').filter({ hasText: 'day' }).first();
  // These waits are checks as well: a figure that never appears lets them time out and fails the
  // test.
  await card.getByText(`${Math.round(each)} (`).waitFor();
  // In the team's unit, which may come later.
  await card.getByText(`${way} (`).waitFor();
  // Both runs of the sprints count, so there are three tags with only two names.
  await card.getByRole('button', { name: '3 Tags' }).click();
  await card.getByText('Sprints 4:00').waitFor();
  // From a row such as "L 12 D 345.6" the two numbers are taken and rounded to 12 and 346.
  const rows = await card.locator('.session-card__breakdown .metric-row').allInnerTexts();
  expect(
    rows.map((row) =>
      row
        .match(/L\s*(\d+)\s*D\s*([\d.]+)/)
        ?.slice(1)
        .map(Number)
        .map(Math.round),
    ),
  ).toEqual(
    drills.day.map((run) => {
      const all = inRun('day', run);
      // The team's distance is rounded before it is divided, and then once more. 100.5 yards of
      // two players thus give 101 / 2 and so 51, where a single rounding would give 50.
      return [Math.round(all.load / all.players), Math.round(Math.round(all.yards) / all.players)];
    }),
  );
  const lines = await download(page, async () => {
    await card.getByRole('button', { name: 'More' }).click();
    await page.getByRole('menuitem', { name: 'Export Summary w/ Tags' }).click();
  });
  for (const playerId of ['leo', 'lea']) {
    // Lines without a tag are left out. The others must come in the order of the drills, with the
    // drill's full length even for Lea, who wore her sensor for only two of the last seven
    // minutes.
    const own = lines.filter((line) => line.playerId === playerId && line.tagName !== 'N/A');
    expect(own.map((line) => [line.tagDuration, Number(line.traditionalPlayerLoad).toFixed(2)])).toEqual(
      drills.day.map((run) => [`${run.to - run.from}`, inRun('day', run, playerId).load.toFixed(2)]),
    );
  }

  await card.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Email Report' }).click();
  await page.getByText('Email Sent!').waitFor({ timeout: 60_000 });
  // Read only after the page has said that the mail is sent; before that the outbox might still be
  // empty.
  const [mail] = await takeOutbox(settings().dataDir);
  expect(mail?.subject).toContain(addDays(today, -3));
  const [attachment] = (mail?.attachments ?? []) as { content: string }[];
  const { pages } = await readPdf(Buffer.from(attachment?.content ?? '', 'base64'));
  // Line breaks in the PDF could fall inside a text that is looked for, so every run of white
  // space becomes one space.
  const printed = pages.join('\n').replace(/\s+/g, ' ');
  for (const text of [`Load: ${each.toFixed(2)}`, `Distance: ${way} yds`]) expect(printed).toContain(text);
  for (const run of drills.day) {
    const all = inRun('day', run);
    // Between the length and the load stands one word that isn't checked here. The space at the
    // end keeps 12.3 from matching the beginning of 12.34.
    expect(printed).toMatch(
      new RegExp(`${run.name} ${run.to - run.from}:00 \\S+ ${(all.load / all.players).toFixed(1)} `),
    );
  }

  const reports = await open('/teamreports');
  const [year = '', month, day] = addDays(today, -3).split('-');
  const ofDay = reports.locator('tr[data-index]', { hasText: `${month}/${day}` });
  await ofDay.waitFor();
  // Split into words, so that a figure must stand alone: 12 isn't found in 123.
  expect((await ofDay.innerText()).split(/\s+/)).toEqual(expect.arrayContaining([`${Math.round(each)}`, `${way}`]));
  await reports.getByRole('button', { name: 'Drills', exact: true }).click();
  await reports.locator('tr[data-index]', { hasText: 'Sprints' }).waitFor();
  const file = await download(reports, () => reports.getByRole('button', { name: 'Export' }).click());
  // Both runs share one line, so the time is 4 + 7 = 11 minutes. Going through `Number` drops
  // zeros at the end: 1.50 is expected as 1.5.
  expect(file.find(({ Name }) => Name === 'Sprints')).toMatchObject({
    Time: '11',
    'Active Time': `${Math.round(perPlayer('Sprints', 'active'))}`,
    Load: `${Math.round(perPlayer('Sprints', 'load'))}`,
    'Load / Min': `${Number((perPlayer('Sprints', 'load') / 11).toFixed(2))}`,
    Distance: `${Math.round(perPlayer('Sprints', 'yards'))}`,
  });

  const season = await open('/teamanalysis/dynamicview');
  const distances = season.locator('#report_bar_graph_distance-output-graph');
  await distances.waitFor();
  // A comma is put after the whole label so that its last entry ends like the others. The comma in
  // the expected text then keeps 345 from being found in 3456.
  expect(`${await distances.getAttribute('aria-label')},`).toContain(
    `${month}/${day}/${year.slice(2)} practice: ${way},`,
  );
});

test('the figures of a week are the same in its report and in the list of weeks', async () => {
  await ReportsBiometricWeeklyData.createTeamBiometricWeeklyData({
    teamId: 'lions',
    coachId: 'ann',
    // The day of all the others, also when midnight has passed since.
    reportDate: at(0, '12:00'),
  });
  const page = await open(`/settings/reports/biometric/generated/weekly/Calyxa/${today}/ann/lions/Lions`);
  await page.getByText('Player Weekly Totals - Last 7 Days').waitFor();
  // Takes in whatever else has been sent so far, so no test that trains players may come before
  // this one.
  const week = comesTo(({ training }) => training !== 'light');
  const text = (await page.locator('.report').innerText()).replace(/\s+/g, ' ');
  expect(text).toContain(`Total Distance ${Math.round(week.yards)} yds`);
  expect(text).toContain(`Player Load ${Number(week.load.toFixed(2))}`);
  for (const [playerId, name] of [['leo', 'Young'] as const, ['lea', 'Abbot'] as const]) {
    // A player's own total over the week, not divided by anything.
    const own = comesTo((one) => one.playerId === playerId && one.training !== 'light');
    expect(text).toMatch(new RegExp(`${name} ${Math.round(own.yards)} `));
  }
  // The night counts on both sides of midnight.
  const charts = await page.locator('svg.chart').evaluateAll((all) => all.map((one) => one.getAttribute('aria-label')));
  // Packets are sorted by their own day and not by their training: of the night's 15 minutes, 7
  // fall on the day it began and 8 on the next.
  const loads = [3, 2, 1].map((daysAgo) => {
    // As numbers the month and the day lose their leading zeros, which this chart leaves out and
    // the other pages keep.
    const [year = '', month, day] = addDays(today, -daysAgo).split('-').map(Number);
    const { load } = comesTo(({ packet }) => dayOf(packet.reportTime, zone) === addDays(today, -daysAgo));
    return `${month}/${day}/${String(year).slice(2)}: ${Math.round(load)}`;
  });
  expect(charts).toContain(`Load-by-team: ${loads.join(', ')}`);

  const list = await open('/teamsession/list');
  await list.getByRole('button', { name: 'Weekly', exact: true }).click();
  const chart = list.locator('#report_bar_graph_weekly_distance');
  await chart.waitFor();
  // A date without a time is read as midnight UTC, so the weekday is asked for in UTC too; the
  // machine's own zone would move it. Sunday is 0 and stays, Wednesday is 3 and goes back three
  // days.
  const sundayOf = (training: Training) => {
    const day = dayOf(trainings[training].start, zone);
    return addDays(day, -new Date(day).getUTCDay());
  };
  // From the oldest to the latest, so that the weeks come out in order. Depending on today's
  // weekday they are one week or two, and the set joins equal ones.
  const trained = ['light', 'day', 'night'] as const;
  const weeks = [...new Set(trained.map(sundayOf))].map((sunday) => {
    // A week shows the mean of its sessions' distances per player: 1000 and 500 yards give 750,
    // however many players each session had. The night counts as a whole for the day it began.
    const ways = trained
      .filter((one) => sundayOf(one) === sunday)
      .map((one) => inTraining(one).yards / inTraining(one).players);
    return `${sunday.slice(5).replace('-', '/')}: ${Math.round(sum(ways) / ways.length)}`;
  });
  expect(await chart.getAttribute('aria-label')).toContain(weeks.join(', '));
  expect(await chart.locator('rect[fill="#F34833"]').count()).toBe(0);
});

test('the drills of a session stay on its card while newer figures of them are on their way', async () => {
  let [isSlow, isAsked] = [false, false];
  const page = await open('/teamsession/list', (opened) =>
    interceptAnswers(opened, ['getTeamSessionById'], ({ send }) => {
      // Answers pass until the test turns this on. From then on the page's question is only noted
      // and stays without an answer.
      if (!isSlow) return send();
      isAsked = true;
    }),
  );
  const card = page.getByRole('article').filter({ hasText: 'day' }).first();
  await card.getByRole('button', { name: '3 Tags' }).click();
  const drill = card.getByText('Sprints 4:00');
  await drill.waitFor();
  // Only now, with the drills on the card: held back earlier, they would never have appeared.
  isSlow = true;
  await rebuildFigures({ teamId: 'lions', teamSessionId: ids.day, retag: false });
  // Until the page has asked again there is nothing to check, as the old drills would be there
  // anyway. `isVisible` looks just once and doesn't wait.
  await expect.poll(() => isAsked).toBe(true);
  expect(await drill.isVisible()).toBe(true);
});

/** Sessions whose stories have made a difference, each on a day of its own. */
const stories: Record<string, () => Promise<Date>> = {
  // Trained from 15 to 5 minutes ago, but planned for 23:59 of that day. The pages must go by the
  // real start, which is also what the story returns.
  async 'began early'() {
    const start = new Date(Math.floor(Date.now() / 1000) * 1000 - 15 * 60_000);
    await train('began early', { start, worn: { leo: 10, lea: 6 }, effort: 0.7 });
    const tonight = instantOf(dayOf(start, zone), '23:59', zone);
    const planned = { teamId: 'lions', type: 'practice', notes: 'began early', date: tonight };
    const teamSessionId = await TeamSession.addTeamSession(planned);
    const of = { teamId: 'lions', teamSessionId };
    await TeamSession.startTeamSessioinById({ ...of, startDate: start });
    await TeamSession.stopTeamSessionById({ ...of, endDate: new Date(start.getTime() + 10 * 60_000) });
    return start;
  },
  async 'has lost a player'() {
    const start = at(5, '10:00');
    // Kit has to be in the team while the figures are built, and leaves it afterwards. Three
    // players are still expected for the session.
    await players.updateOne({ _id: 'kit' }, { $set: { teams: ['lions'] } });
    await train('has lost a player', { start, worn: { leo: 10, lea: 6, kit: 8 }, effort: 0.6 });
    const teamSessionId = await teamSessions.insert(overFrom(start, 'has lost a player'));
    await rebuildFigures({ teamId: 'lions', teamSessionId, retag: true });
    // Open lists have asked for the figures too.
    await mergedRunsEnded();
    // Not before the waiting runs have ended: one that came later would find the team without Kit.
    await players.updateOne({ _id: 'kit' }, { $set: { teams: ['kites'] } });
    return start;
  },
  async 'was moved'() {
    const [before, start] = [at(6, '10:00'), at(4, '10:00')];
    await train('elsewhere', { start: before, worn: { leo: 10 }, effort: 0.2 });
    await train('was moved', { start, worn: { leo: 10, lea: 6 }, effort: 0.8 });
    // The session first lies over the packets from "elsewhere", which only Leo sent. After the
    // move its figures must come from the other day's packets, with two players.
    const teamSessionId = await teamSessions.insert(overFrom(before, 'was moved'));
    await rebuildFigures({ teamId: 'lions', teamSessionId, retag: true });
    await TeamSession.changeTeamSessionDate({ teamSessionId, deltaTime: Number(start) - Number(before), move: true });
    return start;
  },
};

/**
 * Ten minutes, both as 600 seconds and as the end. That is also the longest that anyone in these
 * stories wears a sensor.
 */
const overFrom = (start: Date, notes: string) => ({
  ...{ teamId: 'lions', type: 'practice', notes, date: start, startedAt: start, actualTotalDurationSecs: 600 },
  completedAt: new Date(start.getTime() + 10 * 60_000),
});

test.each(Object.keys(stories))('a session that %s says the same everywhere', async (story) => {
  // The story comes first because it sends the packets that the sums below are made of.
  const start = (await stories[story]?.()) ?? new Date();
  const { load, yards, players: count } = inTraining(story);
  const [each, way] = [load / count, Math.round(yards / count)];
  const [year = '', month, day] = dayOf(start, zone).split('-');
  const loads = [...new Set(sent.flatMap((one) => (one.training === story ? one.playerId : [])))].map(
    (playerId): [string, number] => [
      playerId,
      comesTo((one) => one.training === story && one.playerId === playerId).load,
    ],
  );

  const page = await open('/teamsession/list');
  const card = page.getByRole('article').filter({ hasText: story });
  await card.getByText(`${Math.round(each)} (`).waitFor();
  await card.getByText(`${way} (`).waitFor();
  await card.getByRole('button', { name: `${count} Players` }).waitFor();
  const lines = await download(page, async () => {
    await card.getByRole('button', { name: 'More' }).click();
    await page.getByRole('menuitem', { name: 'Export Summary', exact: true }).click();
  });
  // Compared by player id, so the order of the lines doesn't matter. Two places mean that a load
  // may be off by less than 0.005.
  expect(Object.fromEntries(lines.map((line) => [line.playerId, Number(line.traditionalPlayerLoad)]))).toEqual(
    Object.fromEntries(loads.map(([playerId, own]) => [playerId, expect.closeTo(own, 2)])),
  );

  await card.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'View Report' }).click();
  await page.locator('#pdf-content-area[data-whole]').waitFor();
  const printed = (await page.locator('#pdf-content-area').innerText()).replace(/\s+/g, ' ');
  for (const text of [`Load: ${each.toFixed(2)}`, `Distance: ${way} yds`]) expect(printed).toContain(text);

  for (const [playerId, own] of loads) {
    await page.goto(pathOf(ROUTES.PLAYER_LEVEL_ONE, { playerId }));
    await page.getByText(story).click();
    const figure = page.locator('dt:has-text("External Load") + dd');
    // Asked again until it fits, since the figure may come after the page; text that isn't a
    // number gives NaN and the asking goes on.
    await expect.poll(async () => Number(await figure.innerText())).toBeCloseTo(own, 2);
  }

  const reports = await open('/teamreports');
  const ofDay = reports.locator('tr[data-index]', { hasText: `${month}/${day}` });
  await ofDay.waitFor();
  expect((await ofDay.innerText()).split(/\s+/)).toEqual(expect.arrayContaining([`${Math.round(each)}`, `${way}`]));
  await ofDay.click();
  await reports.getByRole('button', { name: 'View Details' }).click();
  const bars = await reports.getByRole('img', { name: 'Ext. Load Per Player' }).getAttribute('aria-label');
  // Without the comparison, `sort` would order numbers as text and put 10 before 9.
  const inOrder = (values: number[]) => values.sort((a, b) => a - b);
  // Only numbers before a comma or at the end of the label are taken. Both sides are sorted, so
  // the bars may stand in any order, and one decimal place is enough.
  expect(inOrder((bars?.match(/[\d.]+(?=,|$)/g) ?? []).map(Number))).toEqual(
    inOrder(loads.map(([, own]) => own)).map((own) => expect.closeTo(own, 1)),
  );

  const season = await open('/teamanalysis/dynamicview');
  const distances = season.locator('#report_bar_graph_distance-output-graph');
  await distances.waitFor();
  expect(`${await distances.getAttribute('aria-label')},`).toContain(
    `${month}/${day}/${year.slice(2)} practice: ${way},`,
  );
});
