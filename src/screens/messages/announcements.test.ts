/*
 * Runs announcements through real pages, with a coach on one side and a player's phone on the
 * other, and checks the stored records as well as the screen. The clubs are stored once for the
 * whole file, so announcements of one test are still there in the next. Tests therefore look up
 * their own by message, id or schedule, and the order of the tests matters. Waits on visible text
 * stand before the checks that do not wait themselves.
 */
import { beforeAll, expect, test } from 'vitest';
import { goOffline, interceptAnswers, moveTo, phone, useBrowsers, visit } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { announcements } from '../../model/messages/records.server';
import { groups } from '../../model/people/records.server';
import { daysAfter } from '../../platform/time/spans';
import { dayOf, instantOf } from '../../platform/time/zones';

const program = useBrowsers();
beforeAll(storeClubs);

// Both pages stay open for the whole test and neither is loaded again between sending and reading,
// so each change has to arrive by itself.
test("an announcement reaches the player, and GOT IT! moves the coach's count at once", async () => {
  const player = await program.open({
    path: '/player/announcements',
    size: phone,
    // An init script runs before the page's own scripts, so the player is already known when the
    // program starts.
    onOpen: (page) => page.addInitScript(() => localStorage.setItem('playerId', 'leo')),
  });
  await player.getByText('RECENT ANNOUNCEMENTS').waitFor();
  // count does not wait. Without the wait for the heading above, it would give 0 on a page that is
  // still empty.
  expect(await player.getByText('NEW ANNOUNCEMENTS').count()).toBe(0);

  const coach = await program.open({ path: '/main/coach/announcements', userId: 'ann' });
  await coach.getByRole('button', { name: 'NEW ANNOUNCEMENT' }).click();
  // Finish with an empty message has to bring up the error and leave the form open, as the next
  // steps fill in that same form.
  await coach.getByRole('button', { name: 'Finish' }).click();
  await coach.locator('form').getByText('An announcement message is required.').waitFor();
  await coach.getByLabel('Your Announcement').fill('Bus leaves at 8.\nBring both kits.');
  await coach.getByRole('button', { name: 'Finish' }).click();
  await coach.getByText('0 / 2').waitFor();

  await player.getByText('Bring both kits.').waitFor();
  await player.getByRole('button', { name: 'GOT IT!' }).click();
  await coach.getByText('1 / 2').waitFor();
  // The button goes, but the message must stay, which the next line checks.
  await expect.poll(() => player.getByRole('button', { name: 'GOT IT!' }).count()).toBe(0);
  await player.getByText('Bring both kits.').waitFor();

  await coach.getByText('1 / 2').click();
  // Unread players come before those who have read it. The player leo is Young here, the one who
  // pressed the button.
  await expect
    .poll(() => coach.locator('.row').allInnerTexts())
    .toEqual([expect.stringMatching(/Abbot\s+Unread/), expect.stringMatching(/Young\s+Read/)]);
  await coach.goBack();
  await coach.getByText('1 / 2').waitFor();
  // Who has read it and left the team since then is neither read nor told.
  await announcements.updateMany(
    {},
    { $addToSet: { playersConfirmed: 'gone' }, $set: { message: 'Bus leaves at 9.' } },
  );
  // The new message shows that the update has arrived. Only then does "1 / 2" prove that the id
  // "gone" was left out, since the same text stood there before.
  await coach.getByText('Bus leaves at 9.').waitFor();
  await coach.getByText('1 / 2').waitFor();
  // The way back leads past the form of what is sent.
  await coach.goBack();
  await expect.poll(() => coach.url()).not.toContain('/add');
});

test('without a network GOT IT! counts on the phone at once, and for the coach when the network is back', async () => {
  const now = new Date();
  // Stored directly, as sent and for leo alone. A click needs exactly one matching button, which
  // holds because leo has confirmed the announcement of the test before.
  const _id = await announcements.insert({
    message: 'Boots for the wet pitch.',
    schedule: 'send_now',
    audience: 'all_players',
    sendDate: now,
    coach: 'ann',
    teamId: 'lions',
    playerArray: ['leo'],
    playersConfirmed: [],
    status: 'sent',
    // It was planned.
    created: daysAfter(now, -3),
    updated: now,
  });
  const player = await program.open({
    path: '/player/announcements',
    size: phone,
    onOpen: (page) => page.addInitScript(() => localStorage.setItem('playerId', 'leo')),
  });
  await player.getByText('Boots for the wet pitch.').waitFor();
  await goOffline(player);
  await player.getByRole('button', { name: 'GOT IT!' }).click();
  await expect.poll(() => player.getByRole('button', { name: 'GOT IT!' }).count()).toBe(0);
  await player.getByText('Boots for the wet pitch.').waitFor();
  // The button has gone from the phone while the record is unchanged, so the tap is so far known
  // to the phone only.
  expect(await announcements.get(_id)).toMatchObject({ playersConfirmed: [] });

  await player.context().setOffline(false);
  // Nothing is pressed again: the tap made without a network has to reach the server by itself.
  await expect.poll(() => announcements.get(_id)).toMatchObject({ playersConfirmed: ['leo'] });
  await visit(player, `/player/announcements/${_id}`);
  // The record was created three days ago and sent just now. A time counted from created would be
  // in days and would not match.
  await player.getByText(/(second|minute)s? ago/).waitFor();
});

test('an announcement that could not be sent stays in the form, and its time is the one on the clock', async () => {
  // Where it is about noon, the day still has a last minute to come.
  const ahead = 12 - new Date().getUTCHours();
  // These names count the other way.
  const zone = `Etc/GMT${ahead > 0 ? '-' : '+'}${Math.abs(ahead)}`;
  // The zone is picked so that its clock shows the hour of noon. At 20:00 UTC, ahead is -8 and the
  // zone Etc/GMT+8, which is eight hours behind UTC; at 03:00 UTC it is Etc/GMT-9, nine hours
  // ahead. So 23:59 is still to come today, at whatever hour the test runs.
  const coach = await program.open({
    path: '/main/coach/announcements/add',
    userId: 'ann',
    onOpen: (page) => moveTo(page, zone),
  });
  await coach.getByLabel('Your Announcement').fill('Weights for the Cubs');
  await coach.getByRole('radio', { name: 'Player Group' }).check();
  await coach.getByRole('checkbox', { name: 'Cubs' }).check();
  await coach.getByRole('radio', { name: 'Send Later' }).check();
  await coach.getByLabel('Time?').fill('23:59');
  // Kept so that the same group, with the same id, can be put back further down.
  const cubs = await groups.get('cubs');
  await groups.remove({ _id: 'cubs' });
  await coach.getByRole('button', { name: 'Finish' }).click();
  await coach.getByText('A group that you chose was deleted. Please check your choice.').first().waitFor();
  // The form is busy while it sends. Its text is read only after that, to see that the refusal did
  // not empty it.
  await coach.locator('form[aria-busy=false]').waitFor();
  expect(await coach.getByLabel('Your Announcement').inputValue()).toBe('Weights for the Cubs');

  // The server may have refused it before the page has heard of the group.
  await coach.getByRole('checkbox', { name: 'Cubs' }).waitFor({ state: 'detached' });
  if (cubs) await groups.insert(cubs);
  // The page must know the group again before the second Finish. Its box is not ticked anew, yet
  // the record has to name lea, the player of the Cubs.
  await coach.getByRole('checkbox', { name: 'Cubs' }).waitFor();
  await coach.getByRole('button', { name: 'Finish' }).click();
  await coach.getByText('Scheduled').waitFor();
  await coach.getByText('Today at 11:59 pm').waitFor();
  // Worked out in the coach's zone: in Etc/GMT+8, 23:59 is 07:59 UTC on the next day. Reading the
  // time in the server's zone would give another instant.
  const sendDate = instantOf(dayOf(new Date(), zone), '23:59', zone);
  expect(await announcements.findOne({ schedule: 'send_later' })).toMatchObject({
    status: 'new',
    playerArray: ['lea'],
    sendDate,
  });
});

test('a coach who cannot know whether an announcement went out is not told to send it again', async () => {
  const coach = await program.open({
    path: '/main/coach/announcements/add',
    userId: 'ann',
    // As after a restart of the server.
    onOpen: (page) => interceptAnswers(page, ['addAnnouncement'], ({ fail }) => fail('interrupted')),
  });
  await coach.getByLabel('Your Announcement').fill('No practice today.');
  await coach.getByRole('button', { name: 'Finish' }).click();
  await coach.getByText('Please check whether it was saved before you try again.').waitFor();
  // The record is there although the page was told of a failure. That is why the page asks the
  // coach to check first: a second try would send the announcement twice.
  expect(await announcements.count({ message: 'No practice today.' })).toBe(1);
});

// The Backs hold leo and the Cubs lea, so playerArray shows which of the two groups was counted.
test('a chosen group that another coach deletes is taken from the choice, and the others get the announcement', async () => {
  await groups.insert({ _id: 'backs', groupName: 'Backs', players: ['leo'], coachId: 'ann', teams: ['lions'] });
  const page = await program.open({ path: '/main/coach/announcements/add', userId: 'ann', size: phone });
  await page.getByLabel('Your Announcement').fill('Backs and cubs: gym at 9.');
  await page.getByLabel('Player Group').check();
  await page.getByLabel('Cubs').check();
  await page.getByLabel('Backs').check();
  // Deleted while the form is open and before Finish, so the page has to notice it without an
  // answer from the server to a sent form.
  await groups.remove({ _id: 'backs' });
  await page.getByText('A group that you chose was deleted').waitFor();
  await expect.poll(() => page.getByLabel('Cubs').isChecked()).toBe(true);
  await page.getByRole('button', { name: 'Finish' }).click();
  await expect.poll(() => announcements.count({ message: 'Backs and cubs: gym at 9.' })).toBe(1);
  expect(await announcements.findOne({ message: 'Backs and cubs: gym at 9.' })).toMatchObject({
    groupArray: ['cubs'],
    playerArray: ['lea'],
  });
});

// Each row is a path and a text that appears there only if the page could be drawn. The
// announcement is marked as read by leo, so it is not a new one.
test.each([
  ['/player/announcements', 'Helmets on.'],
  ['/player/list-weights', 'RECORD NEW WEIGHT'],
])('a player whose device has no time zone can open %s', async (path, text) => {
  const now = new Date();
  await announcements.insert({
    message: 'Helmets on.',
    schedule: 'send_now',
    audience: 'all_players',
    sendDate: now,
    coach: 'ann',
    teamId: 'lions',
    playerArray: ['leo'],
    playersConfirmed: ['leo'],
    status: 'sent',
    created: now,
    updated: now,
  });
  const page = await program.open({
    path,
    size: phone,
    onOpen: (opened) =>
      opened.addInitScript(() => {
        localStorage.setItem('playerId', 'leo');
        // The original is taken out before it is replaced, as the new function would otherwise
        // call itself without end. The other options pass through unchanged, and only timeZone
        // differs. All of this stands inside the callback because it runs in the page, where the
        // test's variables do not exist.
        const { resolvedOptions } = Intl.DateTimeFormat.prototype;
        Intl.DateTimeFormat.prototype.resolvedOptions = function () {
          return { ...resolvedOptions.call(this), timeZone: 'Etc/Unknown' };
        };
      }),
  });
  await page.getByText(text).first().waitFor();
});
