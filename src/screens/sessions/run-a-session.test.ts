/*
 * Runs team sessions in real browser pages against the real store: planning, starting and ending
 * drills, losing the network, and two coaches changing the same session. Most tests put a session
 * into the store, open it on a phone, act on the page or behind its back, and then poll the store
 * until it has what is expected. The page's clock is set apart from the machine's, so that minutes
 * or hours pass at once. The tests share one database and run in order; those that need a clean
 * start remove the sessions first.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { goOffline, interceptAnswers, phone, pressKey, useBrowsers, visit } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { longSince, nextLooks, nextNotice, onTheWay, pass, withClock } from '../../../test/page-clock';
import { insertPackets, packetTable } from '../../model/packets/packet-table.server';
import { SimulatedWearer } from '../../model/packets/simulated-wearer';
import { endForgottenSessions } from '../../model/sessions/forgotten-sessions.server';
import { teamSessions, teamSessionTags } from '../../model/sessions/records.server';
import type { SessionTagRecord } from '../../model/sessions/sessions';
import { query } from '../../platform/store/database.server';
import { daysAfter, hoursAgo, minutesAfter } from '../../platform/time/spans';

const program = useBrowsers();
// Stored once for the whole run, so what a test adds to the catalogue is still there for later
// ones.
beforeAll(storeClubs);

/**
 * Exact, so that a name such as "Start" doesn't also find "Start Warm-up".
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Takes the first session of the team, which is the one meant only while there is no other.
 */
const onlySession = async () => (await teamSessions.find({ teamId: 'lions' }))[0];
/**
 * An empty list when there is no session, so that a poll goes on instead of throwing.
 */
const drills = async () => (await onlySession())?.tags ?? [];
/**
 * A region's name holds its position, as in "2. Shuttles", so finding a drill also proves its
 * place in the list.
 */
const drill = (page: Page, name: string) => page.getByRole('region', { name, exact: true });

/** Has the page see the last half minute of a drill's ring, and its end. */
async function runOut(page: Page, name: string): Promise<void> {
  const session = await onlySession();
  // Moves the start of the running drill back by its whole duration: one of 10 minutes now began
  // 10 minutes ago and is just over. A drill of the same name that has ended or not begun stays as
  // it is, which matters because Warm-up is planned twice.
  const tags = (session?.tags ?? []).map((tag): SessionTagRecord => {
    const startedAt = new Date(Date.now() - (tag.duration ?? 0) * 60_000);
    return tag.name === name && tag.startedAt && !tag.completedAt ? { ...tag, startedAt } : tag;
  });
  await teamSessions.updateOne({ _id: session?._id }, { $set: { tags } });
  // The page's clock is put 30 seconds behind, so for the page the drill has half a minute left.
  await page.clock.setSystemTime(Date.now() - 30_000);
  await tap(page, 'Edit Tags');
  await tap(page, 'Cancel');
  // Less than a minute on the timer shows that the page has the new start. Time must not move on
  // before that.
  await page.getByRole('timer', { name: 'Time left' }).getByText(/^0:/).waitFor();
  await pass(page, 30_000);
}

test('a session is planned from the catalogue, run drill by drill on two phones, and ends by itself', async () => {
  const page = await program.open({ path: '/main/coach/tags/add', userId: 'ann', size: phone, onOpen: withClock });
  // The name is typed with spaces around it and the sequence as 2.7; the catalogue is expected to
  // hold "Warm-up" and 2.
  await page.getByLabel('Tag Name').fill(' Warm-up ');
  await page.getByLabel('Sequence (optional)').fill('2.7');
  await tap(page, 'Add New Tag');
  await page.waitForURL((url) => !url.pathname.endsWith('/tags/add'));
  await expect
    .poll(() => teamSessionTags.find({ teamId: 'lions' }))
    .toMatchObject([
      { name: 'Warm-up', sequence: 2, defaultLoadPerMinute: 3, defaultDuration: 10, isActive: true, sessionType: null },
    ]);

  await page.goto('/main/coach/teamsession/add');
  // Two taps plan the same catalogue entry twice. The drills share a name, and further down their
  // ids have to differ.
  await tap(page, 'Warm-up');
  await tap(page, 'Warm-up');
  await tap(page, 'Add a new tag');
  await page.getByLabel('Tag/Drill Name').fill('Shuttles');
  // A double click must add one drill, which the list of exactly three names below confirms.
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).dblclick();
  // The totals that follow come from two Warm-ups of 10 minutes and Shuttles of 10 + 5, which is
  // 35. At 3 a minute the Warm-ups make 2 × 30 = 60, so Shuttles adds no load.
  await tap(page, '+5 min, Shuttles');
  await tap(page, 'Move up, Shuttles');
  await page.getByText('Total Duration: 35 mins').waitFor();
  await page.getByText('Total Planned Load: 60').waitFor();
  await page.getByLabel('Session Notes').fill('Final third');
  // Saved with a double click as well, and the count below has to be 1.
  await page.getByRole('button', { name: 'Save', exact: true }).dblclick();
  await page.waitForURL((url) => !url.pathname.endsWith('/teamsession/add'));
  expect(await teamSessions.count({})).toBe(1);
  const session = await onlySession();
  expect(session).toMatchObject({ notes: 'Final third', plannedDuration: 35, plannedLoad: 60 });
  expect(session?.tags?.map(({ name }) => name)).toEqual(['Warm-up', 'Shuttles', 'Warm-up']);
  expect(new Set(session?.tags?.map(({ _id }) => _id)).size).toBe(3);

  const path = `/main/coach/teamsession/active/${session?._id}`;
  // Within the app, so that the notice of the end outlives the way back.
  await visit(page, path);
  const other = await program.open({ path, userId: 'all', size: phone, onOpen: withClock });
  // Both Warm-ups offer a start; the first is the one at the head of the list.
  await page.getByRole('button', { name: 'Start Warm-up' }).first().click();
  await drill(page, '1. Warm-up').getByRole('timer', { name: 'Time left' }).waitFor();
  await expect.poll(async () => (await drills())[0]?.startedAt).toBeInstanceOf(Date);
  await expect.poll(() => page.getByRole('timer', { name: 'Session time' }).textContent()).not.toBe('0:00');
  const [leo, lea] = [new SimulatedWearer('tap-leo', 1), new SimulatedWearer('tap-lea', 2)];
  // They are on the move already, and go on for as long as a busy machine needs.
  const seconds = { from: new Date(Date.now() - 60_000), to: new Date(Date.now() + 120_000), effort: 1 };
  // Written straight into the table, so no device is needed. The packets reach from a minute ago
  // to two minutes ahead.
  await insertPackets([
    ...leo.packets(seconds).map((packet) => ({ ...packet, playerId: 'leo', storedAt: new Date() })),
    ...lea.packets(seconds).map((packet) => ({ ...packet, playerId: 'lea', storedAt: new Date() })),
  ]);

  // The other phone follows, and takes over.
  await nextLooks(other, other.getByRole('button', { name: 'Young' }));
  await other.getByRole('button', { name: 'Break' }).waitFor();
  // Warm-up is still running at this point. Starting the next drill has to end it, which the first
  // phone shows by offering Resume on it.
  await other.getByRole('button', { name: 'Start Shuttles' }).click();
  await nextLooks(page, drill(page, '2. Shuttles').getByRole('button', { name: 'Break' }));
  await drill(page, '1. Warm-up').getByRole('button', { name: 'Resume' }).waitFor();
  // Finds the figure through its label: from the dt that begins with "load:" up to its parent and
  // down to the dd.
  const load = drill(page, '2. Shuttles')
    .locator('dt', { hasText: /^load:/ })
    .locator('xpath=../dd');
  // Any digit but 0 will do, so a load that is still zero keeps the test waiting.
  await nextLooks(page, load.getByText(/[1-9]/));

  // Without a network a tap counts at its moment all the same.
  await goOffline(page);
  await page.getByRole('button', { name: 'Break' }).dblclick();
  await page.getByRole('button', { name: 'Break' }).waitFor({ state: 'detached' });
  // Taken after the button has gone, so the tap was no later than this.
  const tapped = Date.now();
  // The page already shows the break, but the store can't know of it yet.
  expect((await drills())[1]?.completedAt).toBeUndefined();
  // Who leaves the screen meanwhile finds the drills again as they were.
  await visit(page, '/main/coach/feedback');
  await drill(page, '2. Shuttles').waitFor({ state: 'detached' });
  await visit(page, path);
  await drill(page, '2. Shuttles').getByRole('button', { name: 'Resume' }).waitFor();
  // Time has to pass before the network returns. Only then does the bound below tell the moment of
  // the tap from the moment at which it arrived.
  await longSince(tapped);
  await page.context().setOffline(false);
  await expect.poll(async () => (await drills())[1]?.completedAt?.getTime()).toBeLessThan(tapped + onTheWay);

  // A drill once more comes behind the one whose turn it is. Right after its break it would be a double tap.
  await page.clock.fastForward(1000);
  // A double click again, for one copy of the drill: the list has to be Warm-up, Shuttles,
  // Warm-up, Shuttles, with a length of 4.
  await drill(page, '2. Shuttles').getByRole('button', { name: 'Resume' }).dblclick();
  await drill(page, '4. Shuttles').waitFor();
  await page.getByRole('button', { name: 'Start Warm-up' }).click();
  await expect.poll(async () => (await drills())[2]?.startedAt).toBeInstanceOf(Date);
  expect(await drills()).toHaveLength(4);
  await other.close();
  // Has to be on before the drill runs out, or the fourth one would not start without a tap.
  await page.getByLabel('Auto-Start Next Tag').check();
  await runOut(page, 'Warm-up');
  await expect.poll(async () => (await drills())[3]?.startedAt).toBeInstanceOf(Date);
  // No drill is left after this one, so its end is also the end of the session.
  await runOut(page, 'Shuttles');
  await page.getByText('Session has completed').waitFor();
  await expect
    .poll(onlySession)
    .toMatchObject({ completedAt: expect.any(Date), actualTotalDurationSecs: expect.any(Number) });
  expect((await drills()).every(({ completedAt }) => completedAt)).toBe(true);
});

test('who saves a planned session that another coach has deleted reads so', async () => {
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', type: 'practice', date: new Date() });
  const page = await program.open({ path: `/main/coach/teamsession/edit/${teamSessionId}`, userId: 'ann' });
  await page.getByLabel('Session Notes').fill('Without keepers');
  // Deleted after the form has opened, so the page finds out only when it saves.
  await teamSessions.remove({ _id: teamSessionId });
  await tap(page, 'Save');
  await page.getByText("This session doesn't exist any more.").waitFor();
});

test('what one coach edits in a running session takes nothing from the other', async () => {
  // onlySession takes the first one it finds, so sessions of earlier tests have to go.
  await teamSessions.remove({});
  const at = new Date(Date.now() - 60_000);
  // The id doubles as the name, and whatever is in more is added or put in its place.
  const tag = (_id: string, more = {}) => ({ _id, name: _id, duration: 10, defaultLoadPerMinute: 3, ...more });
  const teamSessionId = await teamSessions.insert({
    teamId: 'lions',
    type: 'practice',
    date: at,
    startedAt: at,
    tags: [tag('Rondo', { startedAt: at }), tag('Finishing'), tag('Gone')],
  });
  const page = await program.open({
    path: `/main/coach/teamsession/active/${teamSessionId}`,
    userId: 'ann',
    size: phone,
  });
  await tap(page, 'Edit Tags');
  // One edit of each kind, none of them saved yet: minutes emptied, a note written and a tag added
  // without a name.
  await page.getByLabel('Minutes, Rondo').fill('');
  await page.getByLabel('Notes, Finishing').fill('From the left');
  await tap(page, 'Add Tag');
  const added = { ...tag('Game'), startedAt: new Date() };
  // What the other coach does meanwhile: Rondo gets a note, Gone is dropped, and Game is added and
  // already running.
  const others = [tag('Rondo', { startedAt: at, notes: 'Two touches' }), tag('Finishing'), added];
  await teamSessions.updateOne({ _id: teamSessionId }, { $set: { tags: others } });
  await tap(page, 'Save Changes');
  // On a phone it lies over what is tapped next.
  await page.getByRole('alert').filter({ hasText: 'Tag name is required.' }).getByRole('button').click();
  // Both sides have to survive. The emptied minutes leave Rondo at 10, both notes stand, and Game
  // keeps its start. The list must have exactly these three, so neither Gone nor the nameless tag
  // may come back with the form.
  await expect.poll(drills).toMatchObject([
    { name: 'Rondo', duration: 10, startedAt: at, notes: 'Two touches' },
    { name: 'Finishing', notes: 'From the left' },
    { name: 'Game', startedAt: added.startedAt },
  ]);

  // The drill becomes another one of the catalogue, and keeps running.
  await tap(page, 'Edit Tags');
  // Warm-up is in the catalogue because the first test added it, so this test can't run on its
  // own.
  await page.getByPlaceholder('Choose a Tag').first().fill('warm');
  await page.getByRole('option', { name: 'Warm-up' }).click();
  await tap(page, 'Delete Finishing');
  await tap(page, 'Delete It');
  // Finishing is gone from the store before the form is saved, since deleting doesn't wait for
  // Save Changes.
  await expect.poll(async () => (await drills()).map(({ name }) => name)).toEqual(['Rondo', 'Game']);
  await tap(page, 'Save Changes');
  await expect.poll(drills).toMatchObject([
    { name: 'Warm-up', startedAt: at, teamSessionTagId: expect.any(String) },
    { name: 'Game', startedAt: added.startedAt },
  ]);

  // The form lies in a pocket while somebody else adds a drill.
  let isHeard = false;
  // Listens before the page is opened anew, so that the socket of the new page is heard from its
  // beginning.
  page.on('websocket', (link) =>
    link.on('framereceived', ({ payload }) => {
      if (String(payload).includes('"Sprints"')) isHeard = true;
    }),
  );
  // The button is back once the form has closed; leaving earlier could cut off the save.
  await page.getByRole('button', { name: 'Edit Tags' }).waitFor();
  await page.goto(`/main/coach/teamsession/edit/${teamSessionId}`);
  await page.getByLabel('Session Notes').fill('Windy');
  // Sprints comes after the form was opened and typed in, so the form began without it.
  await teamSessions.updateOne({ _id: teamSessionId }, { $set: { tags: [...(await drills()), tag('Sprints')] } });
  // Ten minutes pass for the page, and the event makes it look up as a phone does when taken out
  // of a pocket.
  await page.clock.setFixedTime(Date.now() + 600_000);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  // Saving waits until the page has received the new drill. The save must then change the notes
  // and keep all three drills.
  await expect.poll(() => isHeard).toBe(true);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect
    .poll(onlySession)
    .toMatchObject({ notes: 'Windy', startedAt: at, tags: [{ startedAt: at }, {}, { name: 'Sprints' }] });
});

test('a phone that wakes up has the drills follow at their planned times, and ends nothing that others go on with', async () => {
  await teamSessions.remove({});
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000);
  const startedAt = minutesAgo(10);
  // Minutes of the session, counted from its start; later(5) is five minutes ago.
  const later = (minutes: number) => new Date(startedAt.getTime() + minutes * 60_000);
  const tag = (name: string, duration: number, more = {}) => ({ _id: name, name, duration, ...more });
  const tags = [tag('Rondo', 2, { startedAt }), tag('Finishing', 3), tag('Game', 20)];
  const session = { teamId: 'lions', type: 'practice', date: startedAt, startedAt, tags };
  const path = `/main/coach/teamsession/active/${await teamSessions.insert(session)}`;
  // The page begins in minute 1 of the session, while Rondo is running.
  const onOpen = (opened: Page) => opened.clock.install({ time: minutesAgo(9) });
  const page = await program.open({ path, userId: 'ann', size: phone, onOpen });
  await page.getByLabel('Auto-Start Next Tag').check();
  // Jumps from minute 1 to minute 10. Rondo lasts 2 minutes and Finishing 3, so they have to end
  // at 2 and 5, and Game starts at 5. The stored times are the planned ones, not the moment at
  // which the phone woke up.
  await page.clock.fastForward('09:00');
  await expect.poll(drills).toMatchObject([
    { name: 'Rondo', startedAt, completedAt: later(2) },
    { name: 'Finishing', startedAt: later(2), completedAt: later(5) },
    { name: 'Game', startedAt: later(5) },
  ]);

  await drill(page, '3. Game').getByRole('timer', { name: 'Time left' }).waitFor();
  const [rondo, finishing, game] = await drills();
  // Other coaches end Game early and go on with a drill of 60 minutes, which the sleeping page has
  // not seen.
  const others = [{ ...game, completedAt: new Date() }, tag('Stretching', 60, { startedAt: new Date() })];
  await teamSessions.updateOne(
    { teamId: 'lions' },
    { $set: { tags: [rondo, finishing, ...others] as SessionTagRecord[] } },
  );
  // Now it is minute 40 for the page. By its own plan Game ended at 5 + 20 = 25, and after it
  // nothing was left.
  await page.clock.fastForward('30:00');
  // Taps reach the server in their order: what the page did by itself is there too.
  await drill(page, '4. Stretching').getByRole('button', { name: 'Break' }).click();
  await expect.poll(async () => (await drills())[3]?.completedAt).toBeInstanceOf(Date);
  // Stretching was still to run, so the page must not have ended the session.
  expect((await onlySession())?.completedAt).toBeUndefined();
});

test('a phone doesn’t end a session to which a drill was added while a tap was being answered', async () => {
  await teamSessions.remove({});
  const startedAt = new Date(Date.now() - 600_000);
  const tags = [
    { _id: 'rondo', name: 'Rondo', duration: 2, startedAt },
    { _id: 'game', name: 'Game', duration: 3 },
  ];
  const session = { teamId: 'lions', type: 'practice', date: startedAt, startedAt, tags };
  const path = `/main/coach/teamsession/active/${await teamSessions.insert(session)}`;
  // Sends the answer that is held back; undefined until there is one.
  let answerTap: (() => void) | undefined;
  const onOpen = async (opened: Page) => {
    await opened.clock.install({ time: startedAt });
    await interceptAnswers(opened, ['startTeamSessionTag', 'getTeamSessionWithTags'], ({ method, send }) => {
      // Only the first answer to a start is held. The server has carried out the tap, but the page
      // doesn't know it yet.
      if (method === 'startTeamSessionTag' && !answerTap) {
        answerTap = send;
        return;
      }
      // The next answer lets the held one go first, so the page gets them in their order.
      answerTap?.();
      // A function that does nothing takes its place. The answer goes out once, and the variable
      // stays set, so no later start is held back.
      answerTap &&= () => {};
      send();
    });
  };
  const page = await program.open({ path, userId: 'ann', size: phone, onOpen });
  await page.getByLabel('Auto-Start Next Tag').check();
  await drill(page, '2. Game').getByRole('button', { name: 'Start' }).click();
  await expect.poll(() => answerTap).toBeDefined();
  // Added after the server answered the tap, so the held answer knows nothing of Sprints.
  await teamSessions.updateOne({}, { $push: { tags: { _id: 'sprints', name: 'Sprints', duration: 60 } } });
  // Game lasts 3 minutes, so 9 minutes carry the page well past its end. It has to go on with
  // Sprints rather than end the session.
  await page.clock.fastForward('09:00');
  await expect.poll(async () => (await drills())[2]?.startedAt).toBeInstanceOf(Date);
  expect((await onlySession())?.completedAt).toBeUndefined();
});

test('a session that is stopped without a network ends at that moment, and the page stays', async () => {
  await teamSessions.remove({});
  const at = new Date(Date.now() - 60_000);
  const tags = [{ _id: 'press', name: 'Press', duration: 10 }];
  const session = { teamId: 'lions', type: 'practice', date: at, startedAt: at, tags };
  const path = `/main/coach/teamsession/active/${await teamSessions.insert(session)}`;
  // One coach has the session itself open, and the other only sees that it runs from another
  // screen.
  const [other, page] = await Promise.all([
    program.open({ path, userId: 'all', size: phone, onOpen: withClock }),
    program.open({ path: '/main/team-summary', userId: 'ann', size: phone, onOpen: withClock }),
  ]);
  await page.getByRole('button', { name: 'Stop' }).waitFor();
  await goOffline(page);
  await tap(page, 'Stop');
  await tap(page, 'Stop');
  // The latest moment at which the second tap can have happened, which bounds the stored end
  // below.
  const tapped = Date.now();
  await page.getByText('Stopping Session').waitFor();
  await pass(page, 10_000);
  // After ten seconds without an answer the page admits that the session still runs, and keeps the
  // tap for later.
  await page.getByText('The session is still running. It will be stopped').waitFor();
  await page.getByRole('button', { name: 'Stop' }).waitFor();
  // As in the first test, the wait makes an end stamped on arrival fall outside the bound.
  await longSince(tapped);
  await page.context().setOffline(false);
  await page.getByRole('button', { name: 'Stop' }).waitFor({ state: 'detached' });
  expect((await onlySession())?.completedAt?.getTime()).toBeLessThan(tapped + onTheWay);
  await nextNotice(other, 'Session has completed');
  // Nobody can go on with it.
  await tap(other, 'Start Press');
  expect(await other.getByRole('button', { name: 'Start Press' }).isVisible()).toBe(true);
  expect((await onlySession())?.tags?.[0]?.startedAt).toBeUndefined();
});

test('what was tapped in a match counts when the phone has a network again, a day after', async () => {
  await teamSessions.remove({});
  const start = hoursAgo(30);
  // Minutes of the match, counted from a start 30 hours ago.
  const at = (minutes: number) => minutesAfter(start, minutes);
  const tags = [
    { _id: 'first', name: 'First half', startedAt: start },
    { _id: 'second', name: 'Second half' },
  ];
  const session = { teamId: 'lions', type: 'game', date: start, startedAt: start, tags };
  const path = `/main/coach/teamsession/active/${await teamSessions.insert(session)}`;
  const onOpen = (opened: Page) => opened.clock.install({ time: at(1) });
  const page = await program.open({ path, userId: 'ann', size: phone, onOpen });
  await page.getByRole('button', { name: 'Start Second half' }).waitFor();
  const packet = { playerId: 'leo', transmitterId: 'tap-leo', storedAt: new Date() };
  // The last sign of movement that the server has is from minute 30.
  await insertPackets([{ ...packet, clientId: 'first half', reportTime: at(30) }]);
  await goOffline(page);
  // The taps are made offline at minutes 60 and 105 of the match, with the page's clock held at
  // each.
  await page.clock.setFixedTime(at(60));
  await tap(page, 'Start Second half');
  await page.clock.setFixedTime(at(105));
  await tap(page, 'Break');
  await drill(page, '2. Second half').getByRole('button', { name: 'Resume' }).waitFor();
  await endForgottenSessions();
  // The server knows of no tap, so it ends the session one second after the last packet: 1/60 of a
  // minute past minute 30.
  expect((await onlySession())?.completedAt).toEqual(at(30 + 1 / 60));

  await page.clock.setFixedTime(new Date());
  await page.context().setOffline(false);
  // The late taps correct that end. It moves from minute 30 to one second after the break at 105,
  // the first half closes at 60 where the second begins, and the second ends at 105.
  await expect.poll(onlySession).toMatchObject({
    completedAt: at(105 + 1 / 60),
    tags: [{ completedAt: at(60) }, { startedAt: at(60), completedAt: at(105) }],
  });
});

test('a coach whose session somebody else deletes reads it, instead of tapping on drills that nobody keeps', async () => {
  await teamSessions.remove({ teamId: 'lions' });
  // Those of an earlier test go on for two minutes.
  await query(`delete from ${packetTable}`);
  const startedAt = new Date();
  const tags = [{ _id: 'press', name: 'Press', startedAt }];
  await teamSessions.insert({ _id: 'gone', teamId: 'lions', date: startedAt, startedAt, isActive: true, tags });
  const path = '/main/coach/teamsession/active/gone';
  const page = await program.open({ path, userId: 'ann', size: phone, onOpen: withClock });
  await page.getByText('Press').first().waitFor();
  // Nobody has moved yet.
  await page.getByText('0.00 mi').waitFor();
  await teamSessions.remove({ _id: 'gone' });
  await nextNotice(page, "This session doesn't exist any more.");
});

test('what a coach types while the server deletes a drill stays on the list', async () => {
  await teamSessions.remove({});
  const tags = ['Rondo', 'Game'].map((name) => ({ _id: name, name, duration: 10 }));
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', type: 'practice', date: new Date(), tags });
  let answer: (() => void) | undefined;
  const page = await program.open({
    path: `/main/coach/teamsession/active/${teamSessionId}`,
    userId: 'ann',
    size: phone,
    onOpen: (opened) =>
      interceptAnswers(opened, ['deleteTeamSessionTag'], ({ send }) => {
        // The server deletes the drill, and its answer waits here until the test lets it go.
        answer = send;
      }),
  });
  await tap(page, 'Edit Tags');
  for (const name of ['Delete Rondo', 'Delete It']) await pressKey(page.getByRole('button', { name }));
  // From here on the drill is deleted in the store but still on the page.
  await expect.poll(() => answer).toBeDefined();
  await page.getByLabel('Notes, Game').fill('Two goals');
  answer?.();
  // The row disappears with the answer. The note typed in between has to be there still when the
  // form is saved.
  await page.getByLabel('Notes, Rondo').waitFor({ state: 'detached' });
  await tap(page, 'Save Changes');
  await expect.poll(drills).toMatchObject([{ name: 'Game', notes: 'Two goals' }]);
});

test('a double tap on the start of a drill doesn’t hit what comes to its place', async () => {
  await teamSessions.remove({});
  const tags = ['Rondo', 'Game'].map((name) => ({ _id: name, name, duration: 10 }));
  const _id = await teamSessions.insert({ teamId: 'lions', type: 'practice', date: new Date(), tags });
  const path = `/main/coach/teamsession/active/${_id}`;
  const page = await program.open({ path, userId: 'ann', size: phone, onOpen: withClock });
  await tap(page, 'Start Rondo');
  await drill(page, '1. Rondo').getByRole('button', { name: 'Break' }).waitFor();
  // Measured before the tap, because starting the drill moves the page and puts something else in
  // this place.
  const place = await page.getByRole('button', { name: 'Start Game' }).boundingBox();
  if (!place) throw new Error('The drill is not on the page');
  // With the clock standing still, no time passes for the page between the two taps, however slow
  // the machine is.
  await page.clock.pauseAt(Date.now() + 60_000);
  const tapThere = () => page.mouse.click(place.x + place.width / 2, place.y + place.height / 2);
  await tapThere();
  // The page has changed by now, so the second tap lands on whatever has come to the place of the
  // button.
  await drill(page, '2. Game').getByRole('button', { name: 'Break' }).waitFor();
  await tapThere();
  await expect.poll(async () => (await drills())[1]?.startedAt).toBeInstanceOf(Date);
  // Save Changes belongs to the form behind Edit Tags; its absence shows that the second tap
  // didn't open it.
  expect(await page.getByRole('button', { name: 'Save Changes' }).count()).toBe(0);
});

test('the form of a session stores the load that it shows, and offers no start for one that runs', async () => {
  const teamSessionTagId = await teamSessionTags.insert({
    teamId: 'lions',
    name: 'Sprints',
    sessionType: null,
    defaultLoadPerMinute: 6,
    isActive: true,
  });
  // The drill carries a load of 3 a minute, while its catalogue entry has 6.
  const tag = { _id: 'sprints', name: 'Sprints', duration: 20, teamSessionTagId, defaultLoadPerMinute: 3 };
  const session = { teamId: 'lions', type: 'practice', date: new Date(), tags: [tag] };
  const teamSessionId = await teamSessions.insert({ ...session, plannedDuration: 20, plannedLoad: 60 });
  const path = `/main/coach/teamsession/edit/${teamSessionId}`;
  const page = await program.open({ path, userId: 'ann', size: phone });
  // Stored as 20 × 3 = 60, but the form counts with the catalogue's 6 and shows 120. Saving has to
  // store that figure, and the 6 on the drill with it.
  await page.getByText('Total Planned Load: 120').waitFor();
  // A date field takes the first ten characters of the ISO text, the year, month and day.
  await page.getByLabel('Team Session Date').fill(daysAfter(new Date(), 14).toISOString().slice(0, 10));
  await tap(page, 'Save');
  await page.getByText('will be under “Upcoming Sessions” from').waitFor();
  expect(await teamSessions.get(teamSessionId)).toMatchObject({
    plannedLoad: 120,
    tags: [{ defaultLoadPerMinute: 6, duration: 20 }],
  });

  await teamSessions.updateOne({ _id: teamSessionId }, { $set: { startedAt: new Date() } });
  // The drill keeps its load although its catalogue entry is no longer active, so the form still
  // has to show 120.
  await teamSessionTags.updateOne({ _id: teamSessionTagId }, { $set: { isActive: false } });
  await page.goto(path);
  await page.getByText('Total Planned Load: 120').waitFor();
  // The session has a start by now, so the form has no field for one.
  expect(await page.getByLabel('Start Time').count()).toBe(0);
});
