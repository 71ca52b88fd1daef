/*
 * Drives the forms of recorded sessions in a browser and compares what gets stored with the
 * packets behind it. One hour of simulated packets from three wearers is stored once and shared by
 * the tests, while sessions are removed before each of them. Other records outlive a test, so one
 * that moves a player or adds packets puts that back at its end. Slow links and failures are
 * played by holding, failing or losing the answers to named methods.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { desktop, interceptAnswers, phone, rest, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { insertPackets, type NewPacket, packetTable } from '../../../model/packets/packet-table.server';
import { SimulatedWearer } from '../../../model/packets/simulated-wearer';
import { players, users } from '../../../model/people/records.server';
import { rebuildFigures } from '../../../model/results/session-cache.server';
import { getTeamSessionById } from '../../../model/results/session-lists.server';
import { teamSessions } from '../../../model/sessions/records.server';
import { TeamSession } from '../../../model/sessions/team-session.server';
import { query } from '../../../platform/store/database.server';
import { addDays, dayOf, instantOf } from '../../../platform/time/zones';

const program = useBrowsers();

/** Far from the browser's own. */
const zone = 'Asia/Tokyo';
/**
 * Yesterday as the zone above has it, not the machine, so the hour from 16:00 to 17:00 is over
 * there whenever the tests run.
 */
const day = addDays(dayOf(new Date(), zone), -1);
/**
 * Taken apart because the addresses below give the month first, with dashes or with slashes.
 */
const [year, month, date] = day.split('-');
/**
 * Takes seconds too, as in '16:00:20'.
 */
const at = (time: string) => instantOf(day, time, zone);
/**
 * The place in this list is also the wearer's seed and sets the effort: 0.5, 0.7 and 0.9. With
 * different loads, a figure that counts the wrong player stands out.
 */
const worn = ['leo', 'lea', 'mia'] as const;
/**
 * Kept in memory as well as in the table, so that `loadOf` can work out what to expect without the
 * code that is tested.
 */
let packets: NewPacket[] = [];

beforeAll(async () => {
  await storeClubs();
  await users.updateOne({ _id: 'ann' }, { $set: { profile: { orgId: 'zoo', timezone: zone } } });
  // Mia has a transmitter and packets. Ida has neither, which leaves her free to be given a device
  // later.
  const more = { coach: 'ann', teams: ['lions'], created: new Date() };
  await players.insertMany([
    { ...more, _id: 'mia', firstName: 'Mia', lastName: 'Novak', transmitterId: 'tap-mia' },
    { ...more, _id: 'ida', firstName: 'Ida', lastName: 'Reyes' },
  ]);
  packets = worn.flatMap((playerId, seed) =>
    new SimulatedWearer(`tap-${playerId}`, seed)
      .packets({ from: at('16:00'), to: at('17:00'), effort: 0.5 + seed / 5 })
      .map((packet) => ({ ...packet, playerId, storedAt: new Date() })),
  );
  await insertPackets(packets);
});
// Several tests count the sessions there are, so none may be left over from the one before.
beforeEach(async () => {
  for (const { _id, teamId } of await teamSessions.find({})) {
    await TeamSession.deleteTeamSession({ teamId, teamSessionId: _id });
  }
});

const theSession = async () => (await teamSessions.find({ teamId: 'lions' }))[0];

/** What a player did on average between the two moments, from the packets themselves. */
function loadOf(transmitters: readonly string[], from: Date | null | undefined, to: Date | null | undefined): number {
  // The start belongs to the stretch and the end doesn't, so a packet on the border of two
  // stretches counts once. If either moment is missing, no packet counts and the load is 0.
  const counted = packets.filter(
    ({ transmitterId = '', reportTime }) =>
      transmitters.includes(transmitterId) && reportTime && from && to && reportTime >= from && reportTime < to,
  );
  const load = counted.reduce((sum, packet) => sum + (packet.load?.traditionalPlayerLoad ?? 0), 0);
  // Divides by the transmitters asked for, also by one without packets. For two players the sum is
  // therefore twice this result.
  return load / 100 / transmitters.length;
}

/** Drags over a part of a graph. */
async function mark(page: Page, graph: Locator, from: number, to: number): Promise<void> {
  // The mouse works with places in the window, so the graph has to be in view before its box is
  // measured.
  await graph.scrollIntoViewIfNeeded();
  const box = await graph.boundingBox();
  if (!box) throw new Error('The graph is not on the page');
  // Parts are counted from 60 pixels inside the left edge. On a graph 1060 pixels wide, 0.16 lies
  // at 60 + 160 = 220.
  const x = (part: number) => box.x + 60 + (box.width - 60) * part;
  const y = box.y + 60;
  await page.mouse.move(x(from), y);
  await page.mouse.down();
  // Goes by way of the middle and in small steps, so that the graph gets a row of moves, as from a
  // hand, and not a single jump.
  await page.mouse.move(x((from + to) / 2), y, { steps: 3 });
  await page.mouse.move(x(to), y, { steps: 3 });
  await rest(page);
  await page.mouse.up();
}

/** The link breaks before the page hears that the session is stored, and the first try to get its figures fails. */
function disturb(page: Page): Promise<void> {
  const undisturbed = new Set(['addTeamSession', 'tagPlayerBiometrics']);
  // Gets a copy of the names, since the set itself shrinks while the page is at work.
  return interceptAnswers(page, [...undisturbed], ({ method, send, fail, lose }) => {
    // `delete` is true only while the name is still in the set. The first answer of each method is
    // disturbed, and those to later tries get through.
    if (!undisturbed.delete(method)) send();
    else if (method === 'addTeamSession') lose();
    else fail();
  });
}

/**
 * The field is looked for in one part, the options on the whole page, so this works also where the
 * list is drawn outside that part.
 */
const choose = async (within: Page | Locator, page: Page, name: string) => {
  await within.getByRole('combobox', { name: 'Choose a Player' }).fill(name);
  await page.getByRole('option', { name }).click();
};

test("a day's load becomes a session with drills and players, and its devices are set right afterwards", async () => {
  const page = await program.open({
    path: `/main/coach/teamanalysis/createsession?dateStr=${month}-${date}-${year}`,
    userId: 'ann',
    size: { ...desktop, height: 1400 },
  });
  const graph = page.locator('#report_bar_graph_playerLoadOverTime');
  // A label on the time axis shows that the graph is drawn; before that there is nothing to drag
  // over.
  await graph.getByText('4:30p').waitFor();
  await page.getByText('Make a selection on the graph').waitFor();
  await mark(page, graph, 0.16, 0.88);
  await page.getByRole('button', { name: 'Tag Session' }).click();
  // Two stretches that don't overlap, each marked on the drill's own graph.
  for (const [index, [from, to]] of [
    [0.1, 0.4],
    [0.5, 0.9],
  ].entries()) {
    await page.getByRole('button', { name: 'Add Session Tag' }).click();
    const drill = page.getByRole('region', { name: `Tag ${index + 1}` });
    await mark(page, drill.locator('svg.chart'), from ?? 0, to ?? 0);
    // The marked bars come back to the fields by way of the form, so the next step waits until the
    // end time is there.
    await expect.poll(() => drill.getByLabel('End Time').inputValue()).not.toBe('');
  }
  await page.getByRole('region', { name: 'Tag 1' }).getByLabel('Name').fill('Rondo');
  await page.getByLabel('Specific Players').check();
  const search = page.getByRole('combobox', { name: 'Choose a Player' });
  // Enter on a typed name picks no option: nobody is counted, and the field is emptied.
  await search.fill('Young');
  await search.press('Enter');
  await page.getByText('0 of 4').waitFor();
  expect(await search.inputValue()).toBe('');
  await choose(page, page, 'Young');
  await choose(page, page, 'Abbot');
  await page.getByText('2 of 4').waitFor();
  // A drag gives no times that are known beforehand, so the fields tell what to expect of the
  // stored session. The drills have fields with the same labels, hence `first()`.
  const startTime = await page.getByLabel('Start Time').first().inputValue();
  const endTime = await page.getByLabel('End Time').first().inputValue();
  // Two clicks in quick succession must still make one session, which the count below checks.
  await page.getByRole('button', { name: 'Create Session' }).dblclick();
  await page.waitForURL((url) => !url.pathname.includes('createsession'));

  expect(await teamSessions.count({})).toBe(1);
  const made = await theSession();
  const { startedAt: from, completedAt: to } = made ?? {};
  expect(made).toMatchObject({ date: at(startTime), startedAt: at(startTime), completedAt: at(endTime) });
  // Mia wore her transmitter in the same hour but was not chosen, so her load may not be in the
  // figures.
  expect(made?.sessionData?.numPlayers).toBe(2);
  expect(made?.sessionData?.avgLoad).toBeCloseTo(loadOf(['tap-leo', 'tap-lea'], from, to), 1);
  expect(made?.tags?.map(({ name }) => name)).toEqual(['Rondo', 'Tag 2']);
  for (const { startedAt, completedAt, sessionData } of made?.tags ?? []) {
    // A drill stores the sum of both players, while `loadOf` gives their average.
    const expected = 2 * loadOf(['tap-leo', 'tap-lea'], startedAt, completedAt);
    // Checked apart from the difference, because two loads of nothing would agree as well.
    expect(sessionData?.traditionalPlayerLoad).toBeGreaterThan(0);
    expect(Math.abs((sessionData?.traditionalPlayerLoad ?? 0) - expected)).toBeLessThan(0.2);
  }

  await page.goto(`/main/coach/teamanalysis/editsession/${made?._id}`);
  const device = (transmitterId: string) => page.getByRole('region', { name: transmitterId });
  await choose(device('tap-lea'), page, 'Ida Reyes');
  await device('tap-lea').getByRole('button', { name: 'Reassign' }).click();
  await device('tap-lea').getByText('Ida Reyes', { exact: true }).waitFor();
  // Sorted, so that the order in which the players are stored doesn't matter. It is polled below
  // because the page stores a change only after the click.
  const wearers = async () => {
    const of = { teamId: 'lions', teamSessionId: made?._id ?? '' };
    return (await getTeamSessionById(of))?.playerData?.map(({ _id }) => _id.playerId).sort();
  };
  await expect.poll(wearers).toEqual(['ida', 'leo']);
  await device('tap-leo').getByLabel('Exclude from session').check();
  await expect.poll(wearers).toEqual(['ida']);
  const avgLoad = async () => (await theSession())?.sessionData?.avgLoad;
  // With Leo excluded, the packets of `tap-lea` alone count, whoever is now said to have worn it.
  await expect.poll(avgLoad).toBeCloseTo(loadOf(['tap-lea'], from, to), 1);

  // Who was left out from the start can come back, and what was ticked here stays so.
  await page.getByRole('button', { name: 'Hide' }).click();
  await page.getByRole('button', { name: 'Show 3' }).click();
  const isExcluded = (transmitterId: string) => device(transmitterId).getByLabel('Exclude from session').isChecked();
  expect(await Promise.all(['tap-lea', 'tap-leo', 'tap-mia'].map(isExcluded))).toEqual([false, true, true]);
  await device('tap-mia').getByText('Mia Novak', { exact: true }).waitFor();
  await device('tap-mia').getByLabel('Exclude from session').uncheck();
  await expect.poll(wearers).toEqual(['ida', 'mia']);

  // The drills go with the session to another day, where nobody has trained.
  const before = addDays(day, -1);
  await page.getByLabel('Date:').fill(before);
  await page.getByText('No data found for').waitFor();
  const update = page.getByRole('button', { name: 'Update Session' });
  // `withDay` has set `hasSelection` to false: the old times are still in their fields but don't
  // count as chosen on the new day.
  expect(await update.isDisabled()).toBe(true);
  // Going into the field and out again is enough to confirm the times. Leaving it calls
  // `pickTimes({})`, with nothing typed.
  await page.getByLabel('End Time').first().focus();
  await page.getByLabel('Session Description').focus();
  expect(await update.isEnabled()).toBe(true);
  await page.getByLabel('End Time').first().fill('23:00');
  await update.click();
  await page.waitForURL((url) => !url.pathname.includes('editsession'));
  const moved = await theSession();
  // The start keeps its clock time on the earlier day, and the end is the one just typed. Nobody
  // has packets there, so there are no figures.
  expect(moved).toMatchObject({
    date: instantOf(before, startTime, zone),
    startedAt: instantOf(before, startTime, zone),
    completedAt: instantOf(before, '23:00', zone),
    sessionData: null,
  });
  expect(moved?.tags?.map(({ startedAt }) => startedAt && dayOf(startedAt, zone))).toEqual([before, before]);
});

test('on a phone a recorded day becomes a session by typed times, and after a failure another try makes no second one', async () => {
  const page = await program.open({
    path: `/main/coach/teamanalysis/createsession?dateStr=${month}/${date}/${year}`,
    userId: 'ann',
    size: phone,
    onOpen: disturb,
  });
  await page.getByText('Select the starting and ending times above.').waitFor();
  // A digit too many makes no other year.
  await page.getByLabel('Date:').pressSequentially(`${month}${date}${year}1`);
  // Leaves the date field, which must then show the day it had before the typing.
  await page.getByLabel('Start Time').focus();
  expect(await page.getByLabel('Date:').inputValue()).toBe(day);
  const create = page.getByRole('button', { name: 'Create Session' });
  await page.getByLabel('Start Time').fill('16:30');
  await page.getByLabel('End Time').fill('16:10');
  await page.getByText('The session ends before it starts.').waitFor();
  // The lock is lifted by a right end: 16:50 comes after 16:30, as 16:10 did not.
  expect(await create.isDisabled()).toBe(true);
  await page.getByLabel('End Time').fill('16:50');
  await page.getByLabel('Game').check();
  await page.getByPlaceholder('Game or practice details').fill('Against the Kites');

  // The server stores the session on this click although its answer gets lost. The message shows
  // that the page has found this out and lacks only the figures.
  await create.click();
  await page.getByText('The session is saved, but its figures are not there yet.').waitFor();
  await create.click();
  await page.waitForURL((url) => !url.pathname.includes('createsession'));
  // The second click has finished the same session instead of storing another.
  expect(await teamSessions.count({})).toBe(1);
  const made = await theSession();
  expect(made).toMatchObject({ type: 'game', notes: 'Against the Kites', startedAt: at('16:30') });
  // Nobody was chosen by name, so each of the three wearers counts.
  expect(made?.sessionData?.numPlayers).toBe(3);
  expect(made?.sessionData?.avgLoad).toBeCloseTo(
    loadOf(
      worn.map((playerId) => `tap-${playerId}`),
      at('16:30'),
      at('16:50'),
    ),
    1,
  );
});

test('another try to create a session leaves the one that the coach has made meanwhile on another device', async () => {
  let tries = 0;
  const page = await program.open({
    path: `/main/coach/teamanalysis/createsession?dateStr=${month}-${date}-${year}`,
    userId: 'ann',
    // Only the answer is replaced. The server has stored the session by then, but the page is told
    // of a failure.
    onOpen: (opened) =>
      interceptAnswers(opened, ['addTeamSession'], ({ send, fail }) => (++tries === 1 ? fail() : send())),
  });
  await page.getByLabel('Start Time').fill('16:00');
  await page.getByLabel('End Time').fill('16:40');
  const create = page.getByRole('button', { name: 'Create Session' });
  await create.click();
  await page.getByText('The session could not be created. Please try again.').waitFor();
  // Whichever of the coach's devices has stored it: the page knows nothing of it.
  const made = await theSession();
  await create.click();
  const question = page.getByRole('alertdialog');
  await question.getByText('There is already a session at this time').waitFor();
  await question.getByRole('button', { name: 'Open It' }).click();
  await page.waitForURL(`**/editsession/${made?._id}`);
  // `toMatchObject` compares the length of a list too, so this also says that there is no second
  // session.
  expect(await teamSessions.find({})).toMatchObject([{ _id: made?._id }]);
});

test('of two coaches who make a session of the same hours the second is led to that of the first', async () => {
  // Without the same zone, the same typed hours would be other moments for this coach.
  await users.updateOne({ _id: 'all' }, { $set: { profile: { timezone: zone } } });
  // Fills the form with the same forty minutes for either coach and stops short of the button, so
  // that the test decides who is first.
  const fill = async (userId: string, onOpen?: (page: Page) => unknown) => {
    const path = `/main/coach/teamanalysis/createsession?dateStr=${month}-${date}-${year}`;
    const page = await program.open({ path, userId, size: phone, ...(onOpen && { onOpen }) });
    await page.getByLabel('Start Time').fill('16:00');
    await page.getByLabel('End Time').fill('16:40');
    await page.getByLabel('Session Description').fill(`Seen by ${userId}`);
    return page;
  };
  // The second coach's link is so slow that the page doesn't know yet when the button is tapped.
  const late: (() => void)[] = [];
  // The answers are put into `late` and not sent on, so this page can't tell of the other session
  // before its button is pressed.
  const slow = await fill('all', (page) =>
    interceptAnswers(page, ['getTeamSessionsForTeam'], ({ send }) => void late.push(send)),
  );
  const [first, third] = [await fill('ann'), await fill('all')];
  const create = (page: Page) => page.getByRole('button', { name: 'Create Session' }).click();
  await create(first);
  await first.waitForURL((url) => !url.pathname.includes('createsession'));
  // This page was filled before the first session was stored, and tells of it without being opened
  // again.
  await third.getByText('The practice “Seen by ann” was from').waitFor();
  await third.getByRole('button', { name: 'Open It' }).click();
  // Opening the other session would lose what was typed, so the page asks; after a Cancel the text
  // has to be there still.
  await third.getByRole('alertdialog', { name: 'Discard what you typed?' }).getByText('Cancel').click();
  expect(await third.getByLabel('Session Description').inputValue()).toBe('Seen by all');

  // Here the question can come only from the try to store, since the page has no list of sessions
  // to look into.
  await create(slow);
  const question = slow.getByRole('alertdialog');
  await question.getByText('The practice “Seen by ann” was from').waitFor();
  expect(await teamSessions.count({})).toBe(1);
  await question.getByRole('button', { name: 'Open It' }).click();
  await slow.waitForURL(`**/editsession/${(await theSession())?._id}`);

  // Half a team may have trained apart.
  await create(third);
  await third.getByRole('button', { name: 'Create Anyway' }).click();
  await third.waitForURL((url) => !url.pathname.includes('createsession'));
  expect(await teamSessions.count({})).toBe(2);
});

test('what is typed in the moment in which figures arrive stays in its field', async () => {
  const held: (() => void)[] = [];
  const page = await program.open({
    path: `/main/coach/teamanalysis/createsession?dateStr=${month}-${date}-${year}`,
    userId: 'ann',
    onOpen: async (opened) => {
      // So long the page takes to get to what it wants to draw.
      await opened.addInitScript(() => {
        // React goes on with its drawing by messages that it posts through a `MessagePort`.
        // Delaying these holds a drawing back while keys still reach the page.
        const { postMessage } = MessagePort.prototype;
        // An ordinary function and not an arrow, because `this` has to be the port on which the
        // message was posted.
        MessagePort.prototype.postMessage = function (...args: unknown[]) {
          const go = () => Reflect.apply(postMessage, this, args);
          const { busy } = document.documentElement.dataset;
          // Until the test sets the mark, messages pass at once and the page opens at its usual
          // speed.
          if (!busy) return go();
          // Tells the test that a drawing is now waiting. The mark stays set, so later messages
          // are delayed by two seconds as well.
          document.documentElement.dataset.busy = 'with figures';
          setTimeout(go, 2000);
        };
      });
      await interceptAnswers(opened, ['getRpeLoadForTeamByInterval'], ({ send }) => void held.push(send));
    },
  });
  const description = page.getByLabel('Session Description');
  await description.click();
  // The page must have asked for the figures before there are answers to release.
  await expect.poll(() => held.length).toBeGreaterThan(0);
  // Set just before the answers are released, so that the delay falls on the drawing that they
  // bring about.
  await page.evaluate(() => {
    document.documentElement.dataset.busy = 'yes';
  });
  for (const send of held) send();
  // From here until the delayed message goes through, the keys are typed into a page whose new
  // drawing is still to come.
  await page.locator('html[data-busy="with figures"]').waitFor({ state: 'attached' });
  await page.keyboard.type('Wet');
  // The help shows once the figures are drawn. Checking the field earlier would not tell whether
  // that drawing had overwritten it.
  await page.getByText('Make a selection on the graph above').waitFor();
  expect(await description.inputValue()).toBe('Wet');
});

test('the form of a recorded session that another coach has deleted says so, and asks nothing before the team is known', async () => {
  // Gathers the errors in all frames that the page receives, whichever call they answer.
  const refused: unknown[] = [];
  const page = await program.open({
    path: '/main/coach/teamanalysis/editsession/gone',
    userId: 'ann',
    onOpen: (opened) =>
      opened.on('websocket', (link) =>
        link.on('framereceived', ({ payload }) => {
          const { error } = JSON.parse(String(payload));
          if (error) refused.push(error);
        }),
      ),
  });
  await page.getByText("This session doesn't exist any more.").waitFor();
  // Comes after the text has shown, when the session has been asked for. A question put too early
  // would be in this list as a refused one.
  expect(refused).toEqual([]);
});

test('a session that another coach has moved stays there, to the second, until its times are corrected', async () => {
  // The odd seconds make a rounding to whole minutes visible, and the date differs from the start
  // by 20 of them.
  const recorded = {
    date: at('16:00:00'),
    startedAt: at('16:00:20'),
    completedAt: at('16:40:45'),
    tags: [{ _id: 'rondo', name: 'Rondo', startedAt: at('16:10:05'), completedAt: at('16:40:45') }],
  };
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', type: 'practice', ...recorded });
  const earlier = (time: string) => instantOf(addDays(day, -2), time, zone);
  // Moves the session two days back, by -172,800,000 milliseconds. Tokyo doesn't change its
  // clocks, so the clock times stay the same.
  const move = () =>
    TeamSession.changeTeamSessionDate({
      teamSessionId,
      shownStart: at('16:00:20'),
      deltaTime: earlier('16:00').getTime() - at('16:00').getTime(),
      move: true,
    });
  // The order matters: the form is opened and filled, then the other coach's change is stored, and
  // only then is the button pressed. So the form is saved from a session that is out of date.
  const correct = async (label: string, value: string, meanwhile: () => Promise<unknown> = move) => {
    const path = `/main/coach/teamanalysis/editsession/${teamSessionId}`;
    const page = await program.open({ path, userId: 'ann', size: phone });
    await page.getByLabel(label).first().fill(value);
    await meanwhile();
    await page.getByRole('button', { name: 'Update Session' }).click();
    await page.waitForURL((url) => !url.pathname.includes('editsession'));
    await page.close();
  };

  await correct('Session Description', 'Finishing');
  const drill = { startedAt: earlier('16:10:05'), completedAt: earlier('16:40:45') };
  // Nothing but words was changed in the form, so the session and its drill keep the moved times
  // with their seconds.
  const moved = { startedAt: earlier('16:00:20'), completedAt: earlier('16:40:45'), tags: [drill] };
  expect(await theSession()).toMatchObject({ ...moved, notes: 'Finishing' });

  // Words about a drill are no new times either.
  await teamSessions.updateOne({ _id: teamSessionId }, { $set: recorded });
  await correct('Notes', 'Two touches');
  expect(await theSession()).toMatchObject({ ...moved, tags: [{ ...drill, notes: 'Two touches' }] });

  await teamSessions.updateOne({ _id: teamSessionId }, { $set: recorded });
  // By the clock 00:00 comes before the start, so it is an end on the next day. Because a time was
  // corrected here, the times of the form win over the move, and the drill is back on its first
  // day too.
  await correct('End Time', '00:00');
  const midnight = instantOf(addDays(day, 1), '00:00', zone);
  expect(await theSession()).toMatchObject({ ...recorded, date: at('16:00:20'), completedAt: midnight });

  // A corrected start is no move: the drills were where they were.
  const startLater = { partialUpdate: true, startedAt: at('16:05') };
  await correct('End Time', '17:00', () =>
    TeamSession.updateTeamSessionById({ teamId: 'lions', teamSessionId }, startLater),
  );
  expect(await theSession()).toMatchObject({ completedAt: at('17:00'), tags: recorded.tags });
});

test('a recorded session that is called otherwise keeps who has left the team since, and takes a sensor that was read late', async () => {
  const [startedAt, completedAt] = [at('16:00'), at('16:40')];
  // From 16:00 to 16:40 is 40 minutes, or 2400 seconds.
  const times = { date: startedAt, startedAt, completedAt, actualTotalDurationSecs: 2400 };
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', type: 'practice', notes: 'Wett', ...times });
  // Has to run while Mia is still in the team, so that the session holds her figures when she
  // leaves.
  await rebuildFigures({ teamId: 'lions', teamSessionId, retag: true });
  expect((await theSession())?.sessionData?.numPlayers).toBe(3);
  await players.updateOne({ _id: 'mia' }, { $set: { teams: ['kites'] } });
  // One minute of packets that arrive after the figures were made. They show in the session only
  // if saving works the figures out anew.
  const late = new SimulatedWearer('tap-ida', 4).packets({ from: at('16:00'), to: at('16:01'), effort: 0.5 });
  await insertPackets(late.map((packet) => ({ ...packet, playerId: 'ida', storedAt: new Date() })));
  const page = await program.open({ path: `/main/coach/teamanalysis/editsession/${teamSessionId}`, userId: 'ann' });
  await page.getByLabel('Session Description').fill('Wet');
  await page.getByLabel('Game').check();
  await page.getByRole('button', { name: 'Update Session' }).click();
  await page.waitForURL((url) => !url.pathname.includes('editsession'));
  // Four are the three wearers, Mia among them though she is in another team now, and Ida with her
  // late sensor.
  expect(await theSession()).toMatchObject({ notes: 'Wet', type: 'game', sessionData: { numPlayers: 4 } });
  // The packets and the team are shared with the other tests, which count on three wearers and on
  // Mia as a player of the lions.
  await query(`delete from ${packetTable} where "playerId" = 'ida'`);
  await players.updateOne({ _id: 'mia' }, { $set: { teams: ['lions'] } });
});

test('what two coaches change in a recorded session and the same drill of it is both kept', async () => {
  await users.updateOne({ _id: 'all' }, { $set: { profile: { timezone: zone } } });
  const times = { startedAt: at('16:10'), completedAt: at('16:20') };
  const teamSessionId = await teamSessions.insert({
    teamId: 'lions',
    type: 'practice',
    date: at('16:00'),
    startedAt: at('16:00'),
    completedAt: at('16:40'),
    tags: [{ _id: 'rondo', name: 'Rondo', ...times }],
  });
  const path = `/main/coach/teamanalysis/editsession/${teamSessionId}`;
  // Both forms are opened before either coach saves, so each starts from the same stored drill.
  const [ann, all] = [await program.open({ path, userId: 'ann' }), await program.open({ path, userId: 'all' })];
  const drill = (page: Page) => page.getByRole('region', { name: 'Rondo' });
  await drill(all).getByLabel('Name').waitFor();
  await drill(ann).getByLabel('Notes').fill('Two touches');
  await drill(ann).getByLabel('End Time').fill('16:30');
  await drill(all).getByLabel('Name').fill('Circle');
  await all.getByLabel('End Time').first().fill('16:45');
  // `ann` saves last, from a page that still has the old name of the drill and the old end of the
  // session. If she sent whole records, both changes of `all` would be lost.
  for (const page of [all, ann]) {
    await page.getByRole('button', { name: 'Update Session' }).click();
    await page.waitForURL((url) => !url.pathname.includes('editsession'));
  }
  // The typed 16:30 is matched to a bar of the graph, and the drill ends with that bar, hence the
  // 59 seconds. The end of the session is stored as it was typed.
  const changed = { name: 'Circle', notes: 'Two touches', startedAt: at('16:10'), completedAt: at('16:30:59') };
  expect(await theSession()).toMatchObject({ completedAt: at('16:45'), tags: [changed] });
});
