/*
 * Runs the forms for players, groups, teams and assistant coaches, and the two imports, in a
 * browser, and then looks into the stored records. Many tests let a second coach write to the same
 * record while a form is open, being saved or without a network, and check that a save carries
 * just what this coach has changed. To fix the order of events they hold back, lose or drop
 * messages from the server. The clubs are stored once, so records live on from test to test unless
 * a test removes them.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { goOffline, interceptAnswers, phone, useBrowsers } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { groups, players, teams, users } from '../../model/people/records.server';

const program = useBrowsers();
beforeAll(storeClubs);

/**
 * The exact name matters: "Delete" would otherwise match "Delete Player" as well, and a click on
 * two matches fails.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/** The form goes when the server has answered. */
const closed = (page: Page, form: string) => page.waitForURL((url) => !url.pathname.includes(form));
/**
 * Playwright answers null for an element that isn't visible. Throwing here gives the callers plain
 * numbers to calculate with.
 */
async function boxOf(element: Locator) {
  const box = await element.boundingBox();
  if (!box) throw new Error('It has gone');
  return box;
}
/** Opens the list behind an entry of the settings. */
async function listOf(page: Page, entry: string): Promise<void> {
  await page.goto('/main/coach/settings');
  await page.getByText(entry, { exact: true }).click();
}

test('a player is added, changed and deleted, and a reload right after each loses nothing', async () => {
  const page = await program.open({ path: '/main/coach/players/add', userId: 'ann', size: phone });
  // Sent empty first, to see that one of the two names is asked for.
  await tap(page, 'Add Player');
  await page.getByText('Please enter a first or a last name.').waitFor();
  await page.getByLabel('First Name').fill('Nikola');
  await page.getByLabel('Last Name').fill('Bašić');
  const phoneField = page.getByLabel('Mobile Phone');
  // Nine digits. The caret then goes before the last 0, the x is refused, and the 1 lands between
  // 1 and 0: 202555010 becomes 2025550110.
  await phoneField.fill('202555010');
  // A wrong key in the middle leaves the caret where it is, so that the next digit comes where it was meant to.
  for (const key of ['ArrowLeft', 'x', '1']) await phoneField.press(key);
  expect(await phoneField.inputValue()).toBe('(202) 555-0110');
  await phoneField.press('8');
  await page.getByText('This number has more than 10 digits.').waitFor();
  // Six digits are accepted while typing and refused when the form is sent, which also brings the
  // focus back to the field.
  await phoneField.fill('202555');
  await page.getByRole('button', { name: 'Add Player' }).click();
  await page.getByText('Please enter your full 10 digit number.').waitFor();
  await expect.poll(() => phoneField.evaluate((field) => field === document.activeElement)).toBe(true);
  // The country code, blanks and signs are dropped on the way to the record, which has 2025550107.
  await phoneField.fill('+1 (202) 555-0107');
  await page.getByLabel('Groups').click();
  await page.getByLabel('Cubs').check();
  await tap(page, 'Ok');
  await page.getByRole('button', { name: 'Add Player' }).dblclick();
  // This poll is content with the first record it sees. A second one from the double click would
  // show at the end, where deleting one player must leave none.
  await expect.poll(() => players.count({ lastName: 'Bašić' })).toBe(1);
  const added = await players.findOne({ lastName: 'Bašić' });
  expect(added).toMatchObject({ firstName: 'Nikola', cellPhone: '2025550107', teams: ['lions'], coach: 'ann' });
  // Membership is stored with the group and not with the player, so it is looked up there.
  await expect.poll(async () => (await groups.get('cubs'))?.players).toContain(added?._id);
  await closed(page, '/add');

  await page.goto(`/main/coach/players/${added?._id}/edit`);
  // Typed but not saved. The change that follows must come into the untouched first name and leave
  // this number alone.
  await page.getByLabel('Player Number').fill('4');
  // The record changes while somebody types, as it does all morning.
  await players.updateOne({ _id: added?._id }, { $set: { playerHealth: 0.5, firstName: 'Niko' } });
  await expect.poll(() => page.getByLabel('First Name').inputValue()).toBe('Niko');
  expect(await page.getByLabel('Player Number').inputValue()).toBe('4');
  const surveys = page.getByLabel('Send Surveys');
  await surveys.uncheck();
  // A notice stays for as long as the pointer is on it.
  await page.getByText('Surveys Disabled').hover();
  // The switch is stored at once, before the form itself is sent.
  expect(await players.get(added?._id ?? '')).toMatchObject({ surveysEnabled: false });
  await tap(page, 'undo');
  await page.getByText('Surveys Enabled').waitFor();
  // Undo has to bring back the tick in the open form as well as the stored value.
  expect(await surveys.isChecked()).toBe(true);
  await tap(page, 'Update Player Details');
  await expect.poll(() => players.get(added?._id ?? '')).toMatchObject({ playerNumber: '4', surveysEnabled: true });
  await closed(page, '/edit');

  // Loads the page anew, so what it shows comes from what was saved.
  await page.goto(`/main/coach/players/${added?._id}/edit`);
  await tap(page, 'Delete Player');
  await tap(page, 'Delete');
  await expect.poll(() => players.count({ lastName: 'Bašić' })).toBe(0);
});

test('who enters a player whom another coach has just added is asked whether it is the same one', async () => {
  const form = { path: '/main/coach/players/add', userId: 'ann' };
  // Both forms are open before either player is stored, so neither coach can know of the other's.
  const [quick, slow] = await Promise.all([program.open({ ...form, userId: 'all' }), program.open(form)]);
  // The second name differs by a small letter and a blank at its end, and still has to count as
  // the same.
  for (const [page, name, phone] of [
    [quick, 'Una', '(202) 555-0171'],
    [slow, 'una ', ''],
  ] as const) {
    await page.getByLabel('First Name').fill(name);
    await page.getByLabel('Last Name').fill('Berg');
    await page.getByLabel('Mobile Phone').fill(phone);
  }
  // The quick form has to be closed before the slow one is sent, or the server might not have the
  // first player yet.
  await tap(quick, 'Add Player');
  await closed(quick, '/add');
  await tap(slow, 'Add Player');
  await slow.getByText('“Una Berg” is on this team already.').waitFor();
  await tap(slow, 'Same Player');
  // The slow coach left the phone empty, so this number comes from the stored player, whose form
  // has opened.
  await expect.poll(() => slow.getByLabel('Mobile Phone').inputValue()).toBe('(202) 555-0171');
  expect(await players.count({ lastName: 'Berg' })).toBe(1);

  await slow.goto(form.path);
  // Now the last name differs and the phone number is the same, written in another way. That asks
  // too, but the coach may insist.
  await slow.getByLabel('Last Name').fill('Bergman');
  await slow.getByLabel('Mobile Phone').fill('202 555 0171');
  await tap(slow, 'Add Player');
  await slow.getByText('“Una Berg” is on this team already with this phone number.').waitFor();
  await tap(slow, 'Add Another');
  await closed(slow, '/add');
  expect(await players.count({ lastName: 'Bergman' })).toBe(1);
  await players.remove({ lastName: { $in: ['Berg', 'Bergman'] } });
});

test('who leaves the form before that question hears that the player was not added', async () => {
  // Holds the answers back. Each entry is a function that lets one of them through to the page.
  const answers: (() => void)[] = [];
  const page = await program.open({
    path: '/main/coach/players/add',
    userId: 'ann',
    size: phone,
    onOpen: (opened) => interceptAnswers(opened, ['addPlayer'], ({ send }) => answers.push(send)),
  });
  // A player of the same name is there already, so the answer will be the question and not a
  // success.
  await players.insert({ _id: 'ida', lastName: 'Holm', coach: 'ann', teams: ['lions'], created: new Date() });
  await page.getByLabel('Last Name').fill('Holm');
  await tap(page, 'Add Player');
  // The server has answered once this is 1. Leaving earlier would not test an answer that comes
  // after the form has gone.
  await expect.poll(() => answers.length).toBe(1);
  await tap(page, 'Back');
  await closed(page, '/add');
  answers[0]?.();
  // With the form gone there is nowhere to ask, so a notice has to say what became of the player.
  await page.getByText('The player was not added. “Holm” is on this team already.').waitFor();
  await players.remove({ _id: 'ida' });
});

test('a player is deleted once, and the coach hears it though the network broke before the answer', async () => {
  await players.insert({ _id: 'leaves', lastName: 'Gone', coach: 'ann', teams: ['lions'], created: new Date() });
  // The first answer is lost after the server has removed the player; later ones pass. The
  // repeated request finds nobody and must still count as done.
  let answers = 0;
  const page = await program.open({
    path: '/main/coach/players/leaves/edit',
    userId: 'ann',
    onOpen: (opened) =>
      interceptAnswers(opened, ['removePlayer'], ({ send, lose }) => (answers++ === 0 ? lose() : send())),
  });
  await tap(page, 'Delete Player');
  // Without a first name no blank may stand inside the quotes.
  await page.getByText('"Gone"?', { exact: true }).waitFor();
  await tap(page, 'Delete');
  await closed(page, '/edit');
  expect(await players.get('leaves')).toBeUndefined();
  // The repeated request must not turn a deletion that worked into a message of failure.
  expect(await page.getByText('could not be deleted').count()).toBe(0);
});

test('a saved form takes back nothing that another coach saved in the same moment or while the link was broken', async () => {
  await players.insert({ _id: 'both', lastName: 'Both', coach: 'ann', teams: ['lions'], created: new Date() });
  // What the other coach stores after the first delivery of the form and before its repetition.
  const others = { firstName: 'New', playerNumber: '12' };
  // The record as the first delivery left it. It also tells the handler that the first answer has
  // been dealt with.
  let first: unknown;
  const page = await program.open({
    path: '/main/coach/players/both/edit',
    userId: 'ann',
    onOpen: (opened) =>
      interceptAnswers(opened, ['updatePlayer'], async ({ send, lose }) => {
        if (first) return send();
        // Read before the other coach writes, or it would show 12 and not the 11 of this form.
        first = await players.get('both');
        await players.updateOne({ _id: 'both' }, { $set: others });
        // Without an answer the page sends the same change again, now on top of the newer record.
        lose();
      }),
  });
  await page.getByLabel('Player Number').fill('11');
  await goOffline(page);
  // The page is offline and doesn't hear of this name. Its form still has none, and saving must
  // not put that back.
  await players.updateOne({ _id: 'both' }, { $set: { firstName: 'New' } });
  await tap(page, 'Update Player Details');
  await page.context().setOffline(false);
  await closed(page, '/edit');
  // The first delivery stored 11 and kept the new name. After the repetition the number has to be
  // 12, since the other coach wrote last.
  expect(first).toMatchObject({ firstName: 'New', playerNumber: '11' });
  expect(await players.get('both')).toMatchObject({ lastName: 'Both', ...others });
});

test('the form of a group or a team that is saved without a network leaves what another coach has changed meanwhile', async () => {
  await groups.insert({ _id: 'day', groupName: 'Day', players: ['lea'], coachId: 'ann', teams: ['lions'] });
  const created = new Date();
  const metrics = { distance: 'miles', speed: 'mph' };
  // The units are one object with two parts. Below, another coach changes the speed alone, and the
  // distance has to stay.
  await teams.insert({ _id: 'owls', teamName: 'Owls', coachId: 'ann', playerIds: null, metrics, created });
  const open = (path: string) => program.open({ path, userId: 'ann', size: phone });
  const group = await open('/main/coach/settings/groups/day/edit');
  const team = await open('/main/coach/teams/owls/edit');
  await group.getByLabel('Young').check();
  await team.getByLabel('Enable Passcode').check();
  await team.getByLabel('Edit Passcode').fill('owls26');
  // Offline before the buttons are tapped, so both forms wait in the page while the other coach
  // writes.
  await Promise.all([goOffline(group), goOffline(team)]);
  await tap(group, 'Save Group');
  await tap(team, 'Update Team');
  // Neither page hears of these changes before it sends its own.
  await groups.updateOne({ _id: 'day' }, { $set: { groupName: 'Early' } });
  await teams.updateOne({ _id: 'owls' }, { $set: { teamName: 'Snowy Owls', 'metrics.speed': 'kph' } });
  for (const page of [group, team]) {
    await page.context().setOffline(false);
    await closed(page, '/edit');
  }
  // The name is the other coach's, and of the players just the ticked one, leo, is added to lea.
  expect(await groups.get('day')).toMatchObject({ groupName: 'Early', players: ['lea', 'leo'] });
  expect(await teams.get('owls')).toMatchObject({
    teamName: 'Snowy Owls',
    passcode: 'owls26',
    metrics: { distance: 'miles', speed: 'kph' },
  });
});

test('what was typed or ticked and taken back leaves what another coach has stored meanwhile', async () => {
  await players.insert({
    _id: 'back',
    firstName: 'An',
    lastName: 'Back',
    coach: 'ann',
    teams: ['lions'],
    created: new Date(),
  });
  await groups.insert({ _id: 'late', groupName: 'Late', players: ['lea'], coachId: 'ann', teams: ['lions'] });
  await teams.insert({
    _id: 'larks',
    teamName: 'Larks',
    coachId: 'ann',
    playerIds: null,
    metrics: { distance: 'miles', speed: 'mph' },
    created: new Date(),
  });
  const open = (path: string) => program.open({ path, userId: 'ann' });
  const [player, group, team] = await Promise.all([
    open('/main/coach/players/back/edit'),
    open('/main/coach/settings/groups/late/edit'),
    open('/main/coach/teams/larks/edit'),
  ]);
  // Taken back before the other coach saves, and after that.
  await player.getByLabel('Last Name').fill('Beck');
  await player.getByLabel('Last Name').fill('Back');
  // This one stays changed for now, so the stored Ante must not replace it yet.
  await player.getByLabel('First Name').fill('Anna');
  // Young is ticked and unticked, which changes nothing. Abbot is unticked once, which is a
  // change.
  for (const name of ['Young', 'Young', 'Abbot']) await group.getByLabel(name).press('Space');
  // A passcode is typed and then the switch is turned off again, as it was at the start. The
  // team's form has nothing to save.
  await team.getByLabel('Enable Passcode').check();
  await team.getByLabel('Edit Passcode').fill('larks26');
  await team.getByLabel('Enable Passcode').uncheck();
  // The team's page must not hear of the new passcode, so that just the form itself can keep
  // larks27 from being overwritten.
  await goOffline(team);
  await teams.updateOne({ _id: 'larks' }, { $set: { passcode: 'larks27' } });
  await players.updateOne({ _id: 'back' }, { $set: { firstName: 'Ante', lastName: 'Bach', playerNumber: '5' } });
  await groups.updateOne({ _id: 'late' }, { $set: { groupName: 'Later', players: ['leo'] } });
  // The number and the names arrive in one change, so once the 5 is there the form has heard of
  // the rest as well.
  await expect.poll(() => player.getByLabel('Player Number').inputValue()).toBe('5');
  await expect.poll(() => group.getByLabel('Group Name').inputValue()).toBe('Later');
  // Who types on has not taken it back.
  const firstName = player.getByLabel('First Name');
  // Two steps back from Anna pass through An, the name at the start. If the field followed the
  // record at that moment, the next letters would be added to Ante.
  await firstName.press('End');
  for (const key of ['Backspace', 'Backspace', 'd', 'y']) await firstName.press(key);
  expect(await firstName.inputValue()).toBe('Andy');
  // The same An, but now the field is left. That takes the change back, and the stored Ante
  // appears.
  await firstName.fill('An');
  await firstName.blur();
  await expect.poll(() => firstName.inputValue()).toBe('Ante');
  // leo comes from the other coach's list: two ticks that cancel each other don't hold the old
  // state.
  expect(await group.getByLabel('Young').isChecked()).toBe(true);
  // Also by the Enter key, in the field that was taken back.
  const groupName = group.getByLabel('Group Name');
  await groupName.fill('Latest');
  await groups.updateOne({ _id: 'late' }, { $set: { groupName: 'Last', players: [] } });
  // Waits until the second change of the group has reached the page, before the name is taken
  // back.
  await expect.poll(() => group.getByLabel('Young').isChecked()).toBe(false);
  // Later is what the field had before this coach typed. The Enter key sends the form while the
  // field still has the focus, so leaving it can't be what takes the name back.
  await groupName.fill('Later');

  await tap(player, 'Update Player Details');
  await groupName.press('Enter');
  await tap(team, 'Update Team');
  await team.context().setOffline(false);
  await Promise.all([player, group, team].map((page) => closed(page, '/edit')));
  expect(await teams.get('larks')).toMatchObject({ passcode: 'larks27' });
  // Nothing of this coach's is left to save, so the record is as the other coach wrote it.
  expect(await players.get('back')).toMatchObject({ firstName: 'Ante', lastName: 'Bach', playerNumber: '5' });
  expect(await groups.get('late')).toMatchObject({ groupName: 'Last', players: [] });
});

test('a coach who saves a form of something that another coach has deleted is not told to try again', async () => {
  const gone = { lastName: 'Late', coach: 'ann', teams: ['lions'], created: new Date() };
  await players.insert({ _id: 'late', ...gone });
  await groups.insert({ _id: 'lates', groupName: 'Lates', players: [], coachId: 'ann', teams: ['lions'] });
  /** The news that something was deleted are still on their way. */
  const onOpen = (opened: Page) =>
    opened.routeWebSocket('**', (socket) => {
      // Messages from the page go on to the server by themselves; just the other direction is
      // handled here.
      const server = socket.connectToServer();
      // Drops the messages that tell of a removal and passes on the others, so the forms stay open
      // as if the record were still there.
      server.onMessage((text) => void (JSON.parse(String(text)).msg === 'removed' || socket.send(text)));
    });
  const open = (path: string) => program.open({ path, userId: 'ann', onOpen });
  // The forms have to be open before the records go. Two of them belong to the same player: one
  // will save and one will delete.
  const [player, group, weight, other] = await Promise.all([
    open('/main/coach/players/late/edit'),
    open('/main/coach/settings/groups/lates/edit'),
    open('/main/coach/players/late/add-weight'),
    open('/main/coach/players/late/edit'),
  ]);
  await player.getByLabel('Player Number').fill('7');
  await group.getByLabel('Group Name').fill('Latest');
  await weight.getByPlaceholder('Enter Player weight').fill('180');
  // Opens the question now, so that it can be confirmed after somebody else has deleted the
  // player.
  await other.getByRole('button', { name: 'Delete Player' }).click();
  await players.remove({ _id: 'late' });
  await groups.remove({ _id: 'lates' });

  // A removed record can't come back by trying again, so the message has to say that it is gone.
  await tap(player, 'Update Player Details');
  await player.getByText("This player doesn't exist any more.").waitFor();
  await tap(group, 'Save Group');
  await group.getByText("This group doesn't exist any more.").waitFor();
  await tap(weight, 'Add Player Weight');
  await weight.getByText("This player doesn't exist any more.").waitFor();
  // What is wanted is done already.
  await tap(other, 'Delete');
  await closed(other, '/edit');
});

// The team is changed by the other coach while this one has typed a name but hasn't saved.
test('a new name of a team leaves the units that another coach has chosen since the form was opened', async () => {
  const page = await program.open({ path: '/main/coach/teams/kites/edit', userId: 'ann' });
  await page.getByLabel('Team Name').fill('Red Kites');
  await teams.updateOne({ _id: 'kites' }, { $set: { metrics: { distance: 'kilometers', speed: 'kph' } } });
  // The new unit has reached the open form before it is sent. Saving has to leave both units as
  // the other coach chose them.
  await page.getByText('Kilometers').waitFor();
  await tap(page, 'Update Team');
  await closed(page, '/edit');
  expect(await teams.get('kites')).toMatchObject({
    teamName: 'Red Kites',
    metrics: { distance: 'kilometers', speed: 'kph' },
  });
});

test('a team without units has those that its form shows as soon as that is saved', async () => {
  // Takes the units away, whatever an earlier test has left, so that the form has to fall back on
  // its own.
  await teams.updateOne({ _id: 'kites' }, { $unset: { metrics: true } });
  const page = await program.open({ path: '/main/coach/teams/kites/edit', userId: 'ann' });
  await page.getByText('MPH').waitFor();
  // Nothing was changed by hand. What the form shows is stored nevertheless, so that the record
  // and the screen agree.
  await tap(page, 'Update Team');
  await closed(page, '/edit');
  expect(await teams.get('kites')).toMatchObject({ metrics: { distance: 'miles', speed: 'mph' } });
});

test('a coach who opens another screen while a form is being saved stays there', async () => {
  // Holds the answer to the new group until the coach is in another form.
  const answers: (() => void)[] = [];
  const page = await program.open({
    path: '/main/coach/settings',
    userId: 'ann',
    onOpen: (opened) => interceptAnswers(opened, ['addGroup'], ({ send }) => answers.push(send)),
  });
  await page.getByText('Groups', { exact: true }).click();
  await tap(page, 'Add');
  await page.getByLabel('Group Name').fill('Slow');
  await tap(page, 'Create Group');
  await expect.poll(() => answers.length).toBe(1);
  await tap(page, 'Back');
  // The group is in the list although the page has no answer yet: the server has stored it.
  await page.getByText('Slow', { exact: true }).click();
  await page.getByLabel('Group Name').fill('Slower');
  // The late answer belongs to the form that was left. It must not close the one that is open now,
  // nor lose what is typed there.
  answers[0]?.();
  // A form that is left would be gone within this time.
  await page.waitForTimeout(500);
  expect(await page.getByLabel('Group Name').inputValue()).toBe('Slower');
});

test('the list of how surveys reach players names no way for those whom nothing reaches', async () => {
  // One player without a phone number and one with it, so that both kinds of rows are in the list.
  await players.updateOne({ _id: 'leo' }, { $set: { cellPhone: '' } });
  await players.updateOne({ _id: 'lea' }, { $set: { cellPhone: '(202) 555-0108' } });
  const page = await program.open({ path: '/main/coach/settings/surveydelivery', userId: 'ann' });
  const method = (name: string) => page.getByRole('row', { name }).getByRole('cell').first();
  // Polls until the rows are there; the other row can then be read at once.
  await expect.poll(() => method('Abbot').textContent()).toBe('Text');
  expect(await method('Young').textContent()).toBe('');
});

// Goes through a whole life of each record, and opens it from its list, as a coach would, and not
// by its address.
test('a group and an assistant are added, found in their lists, changed and deleted', async () => {
  const page = await program.open({ path: '/main/coach/settings/groups/add/', userId: 'ann' });
  await page.getByLabel('Group Name').fill('Wings');
  await page.getByLabel('Young').check();
  await page.getByText('Players In Group').waitFor();
  await tap(page, 'Create Group');
  await expect.poll(() => groups.findOne({ groupName: 'Wings' })).toMatchObject({ players: ['leo'], teams: ['lions'] });

  // The form goes when the answer is there. Loading another page earlier could cut off the saving.
  await closed(page, '/add');
  await listOf(page, 'Groups');
  await page.getByText('Wings').click();
  await page.getByLabel('Group Name').fill('Tails');
  await tap(page, 'Save Group');
  await page.getByText('Tails').click();
  await tap(page, 'Delete Group');
  await tap(page, 'Delete');
  await expect.poll(() => groups.count({ groupName: 'Tails' })).toBe(0);
  await closed(page, '/edit');

  await page.goto('/main/coach/settings/othercoaches/add');
  await page.getByLabel('First Name').fill('Eva');
  await page.getByLabel('Last Name').fill('Novak');
  await page.getByLabel('Email Address').fill('eva@example.com');
  await page.getByLabel('Some players').check();
  await page.getByLabel('Young').check();
  await tap(page, 'Add Coach');
  // The email address becomes the user name, and the one ticked player is what this assistant may
  // see.
  await expect
    .poll(() => users.findOne({ username: 'eva@example.com' }))
    .toMatchObject({ role: 'other_coach', access: [{ playerAccess: 'some_players', playerArray: ['leo'] }] });

  await closed(page, '/add');
  await listOf(page, 'Additional Coaches');
  await page.getByText('Eva Novak').click();
  await page.getByLabel('All Players').check();
  await tap(page, 'Update Coach');
  await expect
    .poll(() => users.findOne({ username: 'eva@example.com' }))
    .toMatchObject({ access: [{ playerAccess: 'all_players' }] });
  await page.getByText('Eva Novak').click();
  // Another coach changes what she sees, but not who she is.
  await page.waitForURL('**/edit');
  // The id of the new coach isn't known to the test, so the second coach gets the address from the
  // first one's page.
  const { pathname } = new URL(page.url());
  const other = await program.open({ path: pathname, userId: 'all' });
  await other.getByText('Only the head coach who invited this coach').waitFor();
  expect(await other.getByLabel('Email Address').isDisabled()).toBe(true);
  // The same field in the form of the coach who sent the invitation, which shows that the lock
  // depends on who is looking.
  expect(await page.getByLabel('Email Address').isDisabled()).toBe(false);
  await tap(page, 'Delete Coach');
  await tap(page, 'Delete');
  await expect.poll(() => users.count({ username: 'eva@example.com' })).toBe(0);
});

test('a notice never covers a form’s button, and a form sent without a network is saved when that is back', async () => {
  const page = await program.open({ path: '/main/coach/settings/groups/add/', userId: 'ann' });
  const button = page.getByRole('button', { name: 'Create Group' });
  // The players stand above it.
  await page.getByText('Not In Group').waitFor();
  // Measured once the players are there, as they push the button down.
  const { y, height } = await boxOf(button);
  // So low that the button stands where notices usually do.
  await page.setViewportSize({ width: 1280, height: Math.round(y + height / 2 + 110) });
  // The window now ends 110 pixels below the middle of the button: with its top at 500 and a
  // height of 40 that is 630.
  await button.click();
  await page.getByText('Please enter a name for the group.').waitFor();

  await page.getByLabel('Group Name').fill('Patient');
  await goOffline(page);
  await button.click();
  const notice = await boxOf(page.getByRole('alert').filter({ hasText: 'This is sent as soon as' }));
  // Lengths on the screen grow downwards, so the lower edge of the notice must not go beyond the
  // upper edge of the button. The button is measured again, as it may have moved to make room.
  expect(notice.y + notice.height).toBeLessThanOrEqual((await boxOf(button)).y);
  await page.context().setOffline(false);
  await closed(page, '/add');
  // Saved once, though the first tap came back with a message and the second waited for the
  // network.
  expect(await groups.count({ groupName: 'Patient' })).toBe(1);
});

test('the older page of a new group has all players in one list', async () => {
  const page = await program.open({ path: '/coach/settings/groups/add', userId: 'ann' });
  await page.getByLabel('Group Name').fill('Heads');
  for (const name of ['Young', 'Abbot']) await page.getByLabel(name).check();
  // Part of a text is enough for a match, so neither "Players In Group" nor "Not In Group" may be
  // on this page.
  expect(await page.getByText('In Group').count()).toBe(0);
  await tap(page, 'Create Group');
  // The players are stored in the order in which they were ticked.
  await expect.poll(() => groups.findOne({ groupName: 'Heads' })).toMatchObject({ players: ['leo', 'lea'] });
});

test('players that others add to a group while its form is open stay in the group', async () => {
  const _id = await groups.insert({ groupName: 'Backs', players: [], coachId: 'ann', teams: ['lions'] });
  const page = await program.open({ path: `/main/coach/settings/groups/${_id}/edit`, userId: 'ann' });
  // Ticked and not yet saved. The player that another coach adds next has to appear beside this
  // one.
  await page.getByLabel('Young').check();
  await groups.updateOne({ _id }, { $addToSet: { players: 'lea' } });
  await expect.poll(() => page.getByLabel('Abbot').isChecked()).toBe(true);
  // Nor does it go where the page hasn't heard of it yet.
  await goOffline(page);
  // The page still shows lea, whom the other coach has taken out while it was offline.
  await groups.updateOne({ _id }, { $set: { players: ['kit'] } });
  await tap(page, 'Save Group');
  await page.context().setOffline(false);
  await closed(page, '/edit');
  // Just this coach's own tick is added to what is stored now. Saving the list as shown would
  // bring lea back and lose kit.
  expect((await groups.get(_id))?.players).toEqual(['kit', 'leo']);
});

test('a form of the team that is opened on a new device waits for the team', async () => {
  // Stands in until the promise below puts its own function here, which happens at once, before
  // the page opens.
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const page = await program.open({
    path: '/main/coach/players/add',
    userId: 'ann',
    onOpen: (opened) =>
      opened.routeWebSocket('**', (socket) => {
        const server = socket.connectToServer();
        // What comes behind the first team waits with it: another one would be the current team.
        let line = Promise.resolve();
        // Each message is chained behind the one before, so the page gets them in the order of the
        // server. Of A, a team and B, the page has A, while the team and B wait.
        server.onMessage((text) => {
          if (String(text).includes('"collection":"teams"')) line = line.then(() => arrived);
          line = line.then(() => socket.send(text));
        });
      }),
  });
  // Until the team is there the page shows that it waits, and no field, since a player needs a
  // team to belong to.
  await page.getByRole('progressbar').waitFor();
  expect(await page.getByLabel('First Name').count()).toBe(0);
  // Lets the team and what waited behind it through.
  arrive();
  await page.getByLabel('First Name').fill('Soon');
  await tap(page, 'Add Player');
  await expect.poll(() => players.findOne({ firstName: 'Soon' })).toMatchObject({ teams: ['lions'] });
});

test("a club secretary's spreadsheet becomes players", async () => {
  const page = await program.open({ path: '/main/coach/settings/importplayers', userId: 'ann' });
  // As Windows writes it: another order of columns, quoted names, an empty line, letters in its own code.
  const contents = 'PhoneNumber;FirstName;LastName\r\n"1 (202) 555-0133";José;"Núñez, jr."\r\n;;\r\n;Åsa;Öberg\r\n';
  const folder = await mkdtemp(join(tmpdir(), 'import-'));
  const file = join(folder, 'players.csv');
  // Neither heading is one that the import knows, so it has to refuse the file.
  await writeFile(file, 'a,b\n1,2');
  await page.getByLabel('File').setInputFiles(file);
  await tap(page, 'Import Players');
  await page.getByText('The file has no column').waitFor();
  // It is mended in the spreadsheet. A browser reads no file that has changed since it was chosen.
  await writeFile(file, Buffer.from(contents, 'latin1'));
  // The same choice again, although the contents are new: the message has to ask for the file anew
  // and not speak of columns.
  await tap(page, 'Import Players');
  await page.getByText('The file could not be read. Please choose it again.').waitFor();
  await page.getByLabel('File').setInputFiles(file);
  // The double click must not import twice, or the count in the message would tell of players who
  // are there already.
  await page.getByRole('button', { name: 'Import Players' }).dblclick();
  // Of the four lines after the headings' quotes and blanks are sorted out, José has a number, the
  // empty line is passed over, and Åsa is the one without a number.
  await page.getByText('2 players were imported. 1 has no phone number.').waitFor();
  await page.goto('/main/coach/settings/importplayers');
  await page.getByLabel('File').setInputFiles(file);
  await tap(page, 'Import Players');
  // The same file again adds nobody, as both are recognised.
  await page.getByText('0 players were imported. 2 were on the team already.').waitFor();
  await page.goto('/main/coach/settings/importplayers');
  // Commas in place of semicolons, and other words for the headings. Åsa is on the team without a
  // number, so this line fills it in and adds no second player.
  await writeFile(file, 'Surname,First name,Tel.\nÖberg,Åsa,202 555 0134');
  await page.getByLabel('File').setInputFiles(file);
  await tap(page, 'Import Players');
  await page.getByText('0 players were imported. 1 on the team got a phone number.').waitFor();
  await rm(folder, { recursive: true });
  // Three imports with her name have left one record.
  await expect.poll(() => players.count({ lastName: 'Öberg' })).toBe(1);
  // The comma inside the quotes belongs to the name, the accents have survived the older code, and
  // the leading 1 of the number is gone.
  expect(await players.findOne({ lastName: 'Núñez, jr.' })).toMatchObject({
    firstName: 'José',
    cellPhone: '2025550133',
    teams: ['lions'],
  });
});

test('periods that another system has recorded become a session, which opens to be corrected', async () => {
  const page = await program.open({ path: '/main/coach/settings/importsessions', userId: 'ann' });
  // The columns want seconds since 1970, while Date.parse gives milliseconds.
  const start = Date.parse('2026-03-05T16:00Z') / 1000;
  // One period of 600 seconds, which is ten minutes.
  const contents = `Player,Period Name,Unix Start Time,Unix End Time\r\nLeo,Warm-up,${start},${start + 600}\r\n`;
  const buffer = Buffer.from(contents);
  await page.getByLabel('File').setInputFiles({ name: 'sessions.csv', mimeType: 'text/csv', buffer });
  await tap(page, 'Import Session');
  // After the import the page goes on to the form of the new session, so that the coach can
  // correct it there.
  await page.getByRole('heading', { level: 1, name: 'Edit Team Session' }).waitFor();
  // The session begins with its one period, at the time that the file gave.
  await expect.poll(() => page.getByLabel('Start Time').inputValue()).toBe('16:00');
});
