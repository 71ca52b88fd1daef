/*
 * Runs the program in real browser pages against stored records, to see what happens when two
 * coaches, or a coach and a change made behind the page, touch the same session, tag or logged
 * duration. Most tests open a page, change the records directly or through a second page, and then
 * act on what the first page still shows. Answers of the server are held back where the order of
 * events matters. Results are read both from the page and from the store, with polling where a
 * write may still be on its way.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { interceptAnswers, phone, pressKey, useBrowsers, visit } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { withClock } from '../../../test/page-clock';
import { teamSessions, teamSessionTags } from '../../model/sessions/records.server';
import { sessions } from '../../model/wellness/records.server';
import { daysAfter, hoursAgo } from '../../platform/time/spans';

const program = useBrowsers();
beforeAll(storeClubs);
// The tests count sessions and pick buttons by position, so none may be left over from the test
// before.
beforeEach(() => teamSessions.remove({}));

/**
 * `more` is spread last and can replace any default, such as the date. Without a `startedAt` in it
 * the session counts as not started. Gives the id of the new record.
 */
const planned = (notes: string, more = {}) =>
  teamSessions.insert({ teamId: 'lions', type: 'practice', notes, date: new Date(), ...more });

test('whoever starts a session while another one runs is asked first, and may stop that one', async () => {
  const first = await planned('Set pieces');
  // Minus one hour ago is an hour from now, which puts this one after "Set pieces" in the list.
  const second = await planned('Sprints', { date: hoursAgo(-1) });
  // Started 25 hours ago and never completed. Ann's start must go through in spite of it, and the
  // question has to name "Set pieces" instead.
  await planned('Forgotten', { startedAt: hoursAgo(25), date: hoursAgo(25) });
  const [ann, all] = await Promise.all([
    program.open({ path: '/main/team-summary', userId: 'ann' }),
    program.open({ path: '/main/team-summary', userId: 'all', size: phone }),
  ]);
  const start = (page: typeof ann, nth: number) => page.getByRole('button', { name: 'Start', exact: true }).nth(nth);
  // The second "Start" shows that both planned sessions are listed here before Ann starts one.
  await start(all, 1).waitFor();
  await start(ann, 0).click();
  await ann.waitForURL(`**/liveteamstats/session/${first}`);
  // "Stop" shows that this page has heard of Ann's start.
  await all.getByRole('button', { name: 'Stop' }).waitFor();

  // "Set pieces" offers "Stop" by now, so the first "Start" left belongs to "Sprints".
  await start(all, 0).click();
  const question = all.getByRole('alertdialog');
  await question.getByText('The practice “Set pieces” has been running since').waitFor();
  // The question comes before the start, so nothing may be stored while it is open.
  expect(await teamSessions.get(second)).not.toHaveProperty('startedAt');
  await question.getByRole('button', { name: 'Go There' }).click();
  await all.waitForURL(`**/liveteamstats/session/${first}`);

  await all.goto('/main/coach/teamsession/addnow');
  await all.getByRole('button', { name: 'Save & Run Session' }).click();
  await question.getByRole('button', { name: 'Cancel' }).click();
  // The two planned sessions and the forgotten one: cancelling must not leave a new session
  // behind.
  expect(await teamSessions.count({})).toBe(3);

  // The first drill starts the session too.
  await teamSessions.updateOne({ _id: second }, { $set: { tags: [{ _id: 'run', name: 'Run' }] } });
  await all.goto(`/main/coach/teamsession/active/${second}`);
  await all.getByRole('button', { name: 'Start Run' }).click();
  await question.getByRole('button', { name: 'Stop It and Start This One' }).click();
  await expect.poll(() => teamSessions.get(first)).toMatchObject({ completedAt: expect.any(Date) });
  await expect.poll(() => teamSessions.get(second)).toMatchObject({ startedAt: expect.any(Date) });
  // The empty defaults satisfy the types if a record is missing. The comparison would then fail,
  // as `Number(undefined)` is NaN.
  const [{ completedAt } = {}, { startedAt } = {}] = [await teamSessions.get(first), await teamSessions.get(second)];
  // The old session may end at the very moment the new one starts, but not after it, or the two
  // would overlap.
  expect(Number(completedAt)).toBeLessThanOrEqual(Number(startedAt));
});

test('a long step back from the question about another session leaves nothing that waits to be sent', async () => {
  // Already running, so that saving the new session leads to the question.
  await planned('Set pieces', { startedAt: new Date() });
  const page = await program.open({ path: '/main/team-summary', userId: 'ann', size: phone });
  await page.getByRole('button', { name: 'New Session' }).click();
  await page.getByRole('button', { name: 'Happening Now' }).click();
  await page.getByRole('button', { name: 'Save & Run Session' }).click();
  await page.getByRole('alertdialog').waitFor();
  // The question has its own entry in the history.
  await page.waitForFunction(() => history.state?.layers === 1);
  // One step closes the question and the other leaves the form beneath it, all in a single move,
  // without a tap on any of its buttons.
  await page.evaluate(() => history.go(-2));
  await page.getByRole('button', { name: 'New Session' }).waitFor();
  await page.context().setOffline(true);
  // The page has to know that it is offline first. Otherwise the count of 0 below would prove
  // nothing, since the notice about waiting requests might still be to come.
  await page.getByText('No connection.').waitFor();
  expect(await page.getByText('This is sent as soon as there is a connection.').count()).toBe(0);
});

// Each row gives the word for the title, the server method whose answer is held back, the page,
// the buttons to tap in turn, and a part of the expected message.
test.each([
  ['start', 'startTeamSessioinById', '/main/team-summary', ['Start'], 'The session was not started.'],
  ['run', 'addTeamSession', '/main/coach/teamsession/addnow', ['Save & Run Session'], 'The session was not started.'],
  ['delete', 'deleteTeamSession', '/main/coach/teamsession/edit/next', ['Delete Session', 'Delete'], 'not deleted.'],
])('whoever leaves before the question about a session to %s hears that it was not done', async (...of) => {
  const [, method, path, taps, message] = of;
  const answers: (() => void)[] = [];
  // A fixed id, because the path in the row about deleting contains it.
  await planned('Sprints', { _id: 'next' });
  const page = await program.open({
    path,
    userId: 'ann',
    size: phone,
    // The answers are gathered instead of sent, so that the test can decide when the page hears
    // them.
    onOpen: (opened) => interceptAnswers(opened, [method], ({ send }) => answers.push(send)),
  });
  await page.getByRole('button', { name: taps[0] ?? '', exact: true }).waitFor();
  // Stored after the page has shown its button, so that another session is running when the
  // request reaches the server.
  await teamSessions.insert({ teamId: 'lions', type: 'game', startedAt: new Date(), date: new Date() });
  if (method === 'deleteTeamSession') {
    // The icon is there before the page knows the team.
    await page.getByLabel('Session Notes').waitFor();
    // For deleting, it is the start of the session itself that calls for a question.
    await teamSessions.updateOne({ _id: 'next' }, { $set: { startedAt: new Date() } });
  }
  for (const name of taps) await page.getByRole('button', { name, exact: true }).click();
  // The server has answered and the page doesn't know it yet. Leaving any earlier would test a
  // different order.
  await expect.poll(() => answers.length).toBe(1);
  // A screen with the same icon in its header.
  await visit(page, '/main/coach/tags/edit/none');
  await page.getByText("doesn't exist").waitFor();
  // Let go only after the other screen is there. The answer asks for a question whose screen is
  // gone, so a plain message has to take its place.
  answers[0]?.();
  await page.getByRole('alert').getByText(message).waitFor();
  expect(await page.getByRole('alertdialog').count()).toBe(0);
  await page.context().setOffline(true);
  await page.getByText('No connection.').waitFor();
  // An unanswered question must not keep its request in the queue.
  expect(await page.getByText('This is sent as soon as there is a connection.').count()).toBe(0);
});

test('a session that began a while ago ends the one that ran until then at its own start', async () => {
  const first = await planned('Set pieces', { startedAt: hoursAgo(1), date: hoursAgo(1) });
  const page = await program.open({ path: '/main/coach/teamsession/addnow', userId: 'ann' });
  await page.getByRole('button', { name: 'Save & Run Session' }).click();
  await page.getByRole('button', { name: 'Stop It and Start This One' }).click();
  await page.waitForURL('**/liveteamstats/session/*');
  // The store was emptied before the test, so the one session with another id is the new one.
  const next = await teamSessions.findOne({ _id: { $ne: first } });
  expect(next?.startedAt).toBeInstanceOf(Date);
  // Exactly equal, where other tests allow an earlier end: the old session is closed with the
  // start of the new one, not with the moment of the tap.
  expect((await teamSessions.get(first))?.completedAt).toEqual(next?.startedAt);
});

test('two coaches who start a session at the same moment get one', async () => {
  await planned('Set pieces');
  await planned('Sprints', { date: hoursAgo(-1) });
  const pages = await Promise.all(['ann', 'all'].map((userId) => program.open({ path: '/main/team-summary', userId })));
  // Ann gets the first button and the other coach the second, so they start different sessions.
  const starts = pages.map((page, nth) => page.getByRole('button', { name: 'Start', exact: true }).nth(nth));
  // Both buttons have to be there before either is tapped, or the wait for the second page would
  // pull the two starts apart.
  for (const start of starts) await start.waitFor();
  await Promise.all(starts.map((start) => start.click()));
  const asked = pages.map((page) => page.getByRole('alertdialog').waitFor());
  // Which coach comes first is open, so the question may appear on either page, and one is enough.
  await Promise.any(asked);
  // The page that won gets no question, and its wait runs into a timeout. Without a handler that
  // late rejection could fail the run.
  for (const one of asked) one.catch(() => {});
  // `$ne: null` leaves out sessions without a start, so just the winner is counted.
  expect(await teamSessions.count({ startedAt: { $ne: null } })).toBe(1);
});

test.each(['at once', 'late'])(
  'a first drill asks about another session of which the page has not heard yet, if the server answers %s',
  async (when) => {
    // Error messages from the server end up here, each as a function that delivers it later.
    const refusals: (() => void)[] = [];
    const first = await planned('Set pieces');
    const second = await planned('Sprints', { tags: [{ _id: 'run', name: 'Run' }] });
    const page = await program.open({
      path: `/main/coach/teamsession/active/${second}`,
      userId: 'all',
      size: phone,
      onOpen: async (opened) => {
        // The clock is put in place while the page is being opened, so that the timers of the
        // program run on it.
        await withClock(opened);
        await opened.routeWebSocket('**', (socket) => {
          const server = socket.connectToServer();
          // With this handler the server's messages no longer pass by themselves. Errors are held,
          // those about `teamSessions` are dropped, and the rest goes on. So the page can't learn
          // of the other session before the refusal.
          server.onMessage((text) => {
            const { collection, error } = JSON.parse(String(text));
            if (error) refusals.push(() => socket.send(text));
            else if (collection !== 'teamSessions') socket.send(text);
          });
        });
      },
    });
    const startDrill = page.getByRole('button', { name: 'Start Run' });
    await startDrill.waitFor();
    // Started behind the page's back, after its list of drills has been drawn.
    await teamSessions.updateOne({ _id: first }, { $set: { startedAt: new Date() } });
    // The drill waits only so long for the answer.
    await page.clock.pauseAt(Date.now() + 60_000);
    // The pause jumps a minute ahead. Setting the time back to the real one keeps the stored dates
    // comparable, while the timers stay still.
    await page.clock.setSystemTime(Date.now());
    await startDrill.click();
    // The refusal has arrived and is held, so in both cases the server has decided before the test
    // goes on.
    await expect.poll(() => refusals.length).toBe(1);
    if (when === 'late') {
      // Three seconds on the page's clock are enough for the drill to stop waiting. "Break" shows
      // that it runs on the page without an answer.
      await page.clock.runFor(3000);
      await page.getByRole('button', { name: 'Break' }).waitFor();
    }
    // At once, this comes while the drill still waits; late, it comes when the drill already runs.
    // The same question has to follow.
    refusals[0]?.();
    await page.getByRole('alertdialog').getByText('The practice “Set pieces” has been running since').waitFor();
    if (when === 'at once') expect(await teamSessions.get(second)).not.toHaveProperty('startedAt');
    // The rest of the flow needs running timers again.
    await page.clock.resume();
    await page.getByRole('button', { name: 'Stop It and Start This One' }).click();
    await expect.poll(() => teamSessions.get(first)).toMatchObject({ completedAt: expect.any(Date) });
    // The start belongs to the drill as well as to the session, so both are looked at.
    await expect.poll(() => teamSessions.get(second)).toMatchObject({ tags: [{ startedAt: expect.any(Date) }] });
    const [{ completedAt } = {}, { startedAt } = {}] = [await teamSessions.get(first), await teamSessions.get(second)];
    expect(Number(completedAt)).toBeLessThanOrEqual(Number(startedAt));
  },
);

test('"Start" on a session that another coach has deleted says so, and opens no monitor', async () => {
  // Holds answers once `isSlow` is set. Before that they pass at once, so that the page can load.
  const late: (() => void)[] = [];
  let isSlow = false;
  await planned('Set pieces');
  const page = await program.open({
    path: '/main/team-summary',
    userId: 'ann',
    onOpen: (opened) =>
      interceptAnswers(opened, ['getTeamSummaryData'], ({ send }) => (isSlow ? late.push(send) : send())),
  });
  await page.getByRole('button', { name: 'Start', exact: true }).waitFor();
  // Set before the sessions are removed, so that no fresh summary takes away the button that is
  // about to be tapped.
  isSlow = true;
  await teamSessions.remove({});
  await page.getByRole('button', { name: 'Start', exact: true }).click();
  await page.getByText("This session doesn't exist any more.").waitFor();
  // Still the summary: the tap must not have opened a session that isn't there.
  expect(new URL(page.url()).pathname).toBe('/main/team-summary');
  // Lets the held answers go, so that no request is left open at the end.
  for (const send of late) send();
});

test('changes that two coaches make in a planned session at the same time are both kept', async () => {
  // Each drill has 10 minutes at a load of 3 per minute, on which the sums at the end rest.
  const tag = (_id: string, more = {}) => ({ _id, name: _id, duration: 10, defaultLoadPerMinute: 3, ...more });
  const date = daysAfter(new Date(), 1);
  const tags = ['Warm-up', 'Rondo', 'Game'].map((name, sequence) => tag(name, { sequence }));
  // The catalogue entries are the same drills without a `duration`, which is picked out into `_`
  // and dropped.
  await teamSessionTags.insertMany(
    tags.map(({ duration: _, ...drill }) => ({ ...drill, teamId: 'lions', sessionType: null, isActive: true })),
  );
  const _id = await planned('Set pieces', { date, tags });
  const [ann, all] = await Promise.all(
    ['ann', 'all'].map((userId) => program.open({ path: `/main/coach/teamsession/edit/${_id}`, userId })),
  );
  // Narrows the types, as the array from `map` doesn't promise two elements.
  if (!ann || !all) throw new Error('No pages');
  await ann.getByLabel('Session Notes').fill('Corners');
  await ann.getByRole('button', { name: 'Delete Rondo' }).click();
  // Takes Game from 10 to 15 minutes.
  await ann.getByRole('button', { name: '+5 min, Game' }).click();
  // This page has to hold the old list, Rondo included, before Ann saves. Otherwise there would be
  // nothing to merge.
  await all.getByLabel('Notes, Rondo').waitFor();
  await ann.getByRole('button', { name: 'Save', exact: true }).click();
  await expect.poll(() => teamSessions.get(_id)).toMatchObject({ notes: 'Corners' });

  await all.getByRole('radio', { name: 'Game' }).check();
  await all.getByLabel('Notes, Warm-up').fill('With the ball');
  // In the old list Game moves ahead of Rondo. As Rondo is gone in the store, Warm-up and Game
  // keep their order.
  await all.getByRole('button', { name: 'Move up, Game' }).click();
  await all.getByRole('button', { name: 'Save', exact: true }).click();
  await expect.poll(() => teamSessions.get(_id)).toMatchObject({ type: 'game' });
  const after = await teamSessions.get(_id);
  // Warm-up's 10 and Game's 15 minutes make 25, and 25 * 3 makes 75. Both sums have to follow from
  // the merged drills and not from the old list of three.
  expect(after).toMatchObject({ notes: 'Corners', date, plannedDuration: 25, plannedLoad: 75 });
  expect(after?.tags).toMatchObject([
    { name: 'Warm-up', duration: 10, notes: 'With the ball' },
    { name: 'Game', duration: 15 },
  ]);
});

test('a session that another coach has started since is deleted only after a second question', async () => {
  const startedAt = new Date();
  const tags = ['Rondo', 'Game'].map((name, sequence) => ({ _id: name, name, sequence, duration: 10 }));
  // Neither the session nor its drills have started when the two pages load it.
  const _id = await planned('Set pieces', { tags });
  const editor = await program.open({ path: `/main/coach/teamsession/edit/${_id}`, userId: 'ann' });
  const runner = await program.open({ path: `/main/coach/teamsession/active/${_id}`, userId: 'ann', size: phone });
  await editor.getByLabel('Session Notes').waitFor();
  await runner.getByRole('button', { name: 'Edit Tags' }).click();
  await pressKey(runner.getByRole('button', { name: 'Delete Rondo' }));
  // Written between the first tap on delete and its confirmation, so what was confirmed is no
  // longer what is stored.
  await teamSessions.updateOne({ _id }, { $set: { startedAt, tags: tags.map((tag) => ({ ...tag, startedAt })) } });

  await pressKey(runner.getByRole('button', { name: 'Delete It' }));
  await runner.getByText('This tag has started in the meantime.').waitFor();
  // The first confirmation was given for a drill that hadn't started, so both drills must still be
  // there.
  expect((await teamSessions.get(_id))?.tags).toHaveLength(2);
  await pressKey(runner.getByRole('button', { name: 'Delete It' }));
  await expect.poll(async () => (await teamSessions.get(_id))?.tags).toMatchObject([{ name: 'Game' }]);

  await editor.getByRole('button', { name: 'Delete Session' }).click();
  // Confirms while the editor was opened on a session not yet started; the same second question
  // has to follow for the whole session.
  await editor.getByRole('button', { name: 'Delete', exact: true }).click();
  await editor.getByText('This session has started in the meantime.').waitFor();
  expect(await teamSessions.count({})).toBe(1);
  await editor.getByRole('button', { name: 'Delete', exact: true }).click();
  await expect.poll(() => teamSessions.count({})).toBe(0);
});

test('whoever saves the tags of a session that another coach has deleted reads that it is gone', async () => {
  const _id = await planned('Set pieces', { tags: [{ _id: 'rondo', name: 'Rondo', sequence: 0, duration: 10 }] });
  const page = await program.open({ path: `/main/coach/teamsession/active/${_id}`, userId: 'ann', size: phone });
  await page.getByRole('button', { name: 'Edit Tags' }).click();
  await teamSessions.remove({});
  await page.getByRole('button', { name: 'Save Changes' }).click();
  await page.getByText("This session doesn't exist any more.").waitFor();
  // Trying again can't help when the session is gone, so the general advice must not appear beside
  // the reason.
  expect(await page.getByText('Please try again').count()).toBe(0);
});

test('a tap on a drill of a session that another coach has deleted is answered with that', async () => {
  const startedAt = new Date();
  const tags = [{ _id: 'rondo', name: 'Rondo', duration: 10, startedAt }];
  const _id = await planned('Set pieces', { startedAt, tags });
  // Read by the handler below at each answer, so changing it later takes effect on the open page.
  let isDeleted = false;
  const page = await program.open({
    path: `/main/coach/teamsession/active/${_id}`,
    userId: 'ann',
    size: phone,
    // It looks at the session every few seconds, and would find out by itself.
    onOpen: (opened) => interceptAnswers(opened, ['getTeamSessionWithTags'], ({ send }) => isDeleted || send()),
  });
  await page.getByRole('button', { name: 'Break' }).waitFor();
  // From here on the answers are swallowed, so the message at the end has to come from the tap
  // itself.
  isDeleted = true;
  await teamSessions.remove({});
  await page.getByRole('button', { name: 'Break' }).click();
  await page.getByRole('alert').getByText("This session doesn't exist any more.").waitFor();
});

test('saving a tag keeps what another coach has changed in it, and says so if the tag is gone', async () => {
  const tag = { teamId: 'lions', name: 'Rondo', defaultLoadPerMinute: 3, defaultDuration: 10, sessionType: null };
  const tagId = await teamSessionTags.insert({ ...tag, isActive: true });
  const open = () => program.open({ path: `/main/coach/tags/edit/${tagId}`, userId: 'ann' });
  // Both pages load the tag before anything changes, so each works from the old values.
  const [page, other] = [await open(), await open()];
  await page.getByLabel('Default Duration (mins)').fill('20');
  const others = { name: 'Wide Rondo', sessionType: 'game', defaultLoadPerMinute: 5 };
  // Changes three fields behind the page, none of them the duration that its form is about to
  // save.
  await teamSessionTags.updateOne({ _id: tagId }, { $set: others });
  await page.getByRole('button', { name: 'Update Tag' }).click();
  // The duration comes from the form and the rest from the store. The old name and load that the
  // form was loaded with must not come back.
  await expect.poll(() => teamSessionTags.get(tagId)).toMatchObject({ ...others, defaultDuration: 20 });

  await other.getByLabel('Tag Name').fill('Circle');
  await teamSessionTags.remove({ _id: tagId });
  // This form still shows the removed tag. Saving must not quietly pass as a success.
  await other.getByRole('button', { name: 'Update Tag' }).click();
  await other.getByText("This tag doesn't exist any more.").waitFor();
});

test('of a logged duration the minutes of one coach and the type of another are both kept', async () => {
  const day = { sessionDate: new Date('2026-03-05T00:00Z'), localSessionDate: '03/05/2026' };
  const logged = {
    ...day,
    teamId: 'lions',
    sessionType: 'practice',
    sessionDuration: 60,
    created: new Date(),
  } as const;
  const _id = await sessions.insert(logged);
  const open = (userId: string) => program.open({ path: `/main/coach/sessiondurations/edit/${_id}`, userId });
  // Both forms are loaded with 60 minutes of practice before either is saved.
  const [ann, all] = [await open('ann'), await open('all')];
  await all.getByLabel('Game').check();
  await ann.getByLabel('How long was the session').fill('90');
  // Ann saves first. The second form still holds 60 minutes, which must not replace her 90.
  for (const page of [ann, all]) {
    await page.getByRole('button', { name: 'Add Session Duration' }).click();
    // Leaving the form shows that one save is through before the next begins.
    await page.waitForURL((url) => !url.pathname.includes('/edit'));
  }
  // The day is compared too, since neither coach touched it.
  expect(await sessions.get(_id)).toMatchObject({ ...day, sessionDuration: 90, sessionType: 'game' });
});
