/*
 * Checks the status words and the order of devices as plain functions, then drives the screens in
 * a browser with a simulated phone. The records are filled once before all tests, and the browser
 * tests go on changing them: the first one removes the player 'leo', for instance. Each test that
 * simulates a phone therefore uses transmitter names of its own. What a phone has read is looked
 * up in the stored packets, so these tests cover the way from the transmitter to the server as
 * well.
 */
import { beforeAll, expect, test } from 'vitest';
import { goOffline, phone, useBrowsers, visit } from '../../../test/browser';
import { storeClubs } from '../../../test/clubs';
import { pass, withClock } from '../../../test/page-clock';
import { asPhoneApp } from '../../../test/phone-app';
import { packetsWhere } from '../../model/packets/packet-table.server';
import { players, teams, users } from '../../model/people/records.server';
import type { PlayerDoc } from '../../model/people/roster';
import { calyxaDevices } from '../../model/sensors/records.server';
import { teamSessions } from '../../model/sessions/records.server';
import { listedDevices, type SeenDevice, statusOf } from './listed-devices';

/**
 * A fixed moment that is also handed to statusOf, so the result depends on the ages given below
 * and not on when the test runs.
 */
const now = Date.parse('2026-03-05T10:00:00Z');
const ago = (milliseconds: number) => new Date(now - milliseconds);

// The values lie close to the limits: 31 000 ms is just over the allowed lag of 30 000 and counts
// even without a connection, 11 waiting packets are more than 10, and 10 are not. The two texts
// for downloading differ by the space before the dots, which tells the branch of statusOf that has
// answered.
test.each<[what: string, status: string, device: Partial<SeenDevice>]>([
  ['that sent a packet half a minute ago', 'Downloading data...', { lastPacketDate: ago(31_000) }],
  ['with many packets waiting', 'Downloading data ...', { isConnected: true, waiting: 11, lastPacketDate: ago(1000) }],
  ['with few packets waiting', 'Device is up to date', { isConnected: true, waiting: 10 }],
  ['with data to download', 'Downloading data ...', { isConnected: true, hasDataToDownload: true }],
  ['that is not connected', 'N/A', { hasDataToDownload: true, waiting: 11 }],
])('a device %s has the status "%s"', (_, status, device) => {
  expect(statusOf({ transmitterId: 'one', ...device }, now)).toBe(status);
});

test('connected devices are listed first, then players’ by last name and others by their ids', () => {
  const player = (_id: string, lastName: string, team: string): PlayerDoc => ({
    ...{ _id, lastName, coach: 'ann', teams: [team], created: new Date(), transmitterId: `tap-${_id}` },
  });
  const roster = [player('a', 'young', 'lions'), player('b', 'Miller', 'lions'), player('c', 'Abbot', 'kites')];
  const devices = ['tap-a', 'tap-b', 'tap-c', 'Free', 'apart', 'on'].map((transmitterId) => ({ transmitterId }));
  const connected = devices.map((device) => ({ ...device, isConnected: device.transmitterId === 'on' }));
  const { assigned, other } = listedDevices(connected, roster, 'lions');
  // MILLER comes before YOUNG, so the order is that of the names and not of the ids.
  expect(assigned.map(({ transmitterId }) => transmitterId)).toEqual(['tap-b', 'tap-a']);
  // 'on' leads because it is connected, though by name it would follow 'Free'. In capitals APART
  // precedes FREE, while compared as written 'Free' would precede 'apart'. 'tap-c' has a wearer,
  // but one who plays for the kites, so for the lions it is among the others.
  expect(other.map(({ transmitterId }) => transmitterId)).toEqual(['on', 'apart', 'Free', 'tap-c']);
});

const program = useBrowsers();
beforeAll(async () => {
  // The updates below change stored records, so the clubs have to be there first.
  await storeClubs();
  await teams.updateMany({ coachId: 'ann' }, { $set: { orgId: 'zoo' } });
  await players.updateOne({ _id: 'leo' }, { $set: { firstName: 'Leo', playerNumber: '7', transmitterId: 'Brovik-1' } });
  await calyxaDevices.insertMany(['Brovik-1', 'spare'].map((transmitterId) => ({ transmitterId, orgId: 'zoo' })));
});

test('on a phone the list of devices shows what the phone reads, and a device can be given to another player', async () => {
  const page = await program.open({
    path: '/main/coach/settings/calyxa-listing/zoo/lions',
    size: phone,
    userId: 'ann',
    // The server knows Brovik-1, and 'leo' wears it; Brovik-2 is known to the phone alone. The
    // list has to join both sources.
    onOpen: (opened) => asPhoneApp(opened, { transmitters: ['Brovik-1', 'Brovik-2'] }),
  });
  // A locator searches again at each use, so it outlives redraws. A string matches part of the
  // button's name; the patterns with "Connected to this phone" also demand the icon's title, which
  // is part of that name.
  const row = (name: string | RegExp) => page.getByRole('button', { name });
  await row(/Brovik-1.*Connected to this phone/).waitFor();
  await row('Brovik-1').getByText('Young, Leo # 7').waitFor();
  await row('Brovik-1').getByText('Status: Device is up to date').waitFor();
  // Packets stored under the player's id show that readings reach the server and are counted for
  // the wearer. They arrive after a while, hence the polling.
  await expect.poll(() => packetsWhere(`"playerId" = 'leo'`, []).then(({ length }) => length)).toBeGreaterThan(2);

  // What only the phone has found can be given to a player as well.
  await page.getByRole('tab', { name: 'Other' }).click();
  await row('Brovik-2').getByText('UNASSIGNED').click();
  const dialog = page.getByRole('dialog');
  // No player is chosen yet, so this press must leave the dialog open for the steps that follow.
  await dialog.getByRole('button', { name: 'Assign' }).click();
  await dialog.getByLabel('Choose a Player').fill('abb');
  await page.getByRole('option', { name: 'Abbot' }).click();
  if (process.env.PICTURES) await page.screenshot({ path: `${process.env.PICTURES}-dialog.png` });
  await dialog.getByRole('button', { name: 'Assign' }).click();
  await dialog.waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: 'Assigned' }).click();
  await row('Brovik-2').getByText('Abbot').click();
  // Read once without polling, which relies on the dialog closing only after the move has been
  // stored.
  expect((await players.get('lea'))?.transmitterId).toBe('Brovik-2');

  await dialog.getByText('What the device still holds will count for the new player.').waitFor();
  // Somebody else has taken the player away meanwhile.
  await dialog.getByLabel('Choose a Player').fill('young');
  await page.getByRole('option', { name: 'Young' }).click();
  // The player goes after having been chosen, so the dialog still offers someone the server no
  // longer has. The refusal must leave the dialog usable, as Unassign is pressed in it next.
  await players.remove({ _id: 'leo' });
  await dialog.getByRole('button', { name: 'Reassign' }).click();
  await page.getByText('This player is no longer on any of your teams.').waitFor();
  await dialog.getByRole('button', { name: 'Unassign' }).click();
  await dialog.waitFor({ state: 'detached' });
  expect((await players.get('lea'))?.transmitterId).toBeNull();

  // Who leaves the screen lets go of the transmitters.
  await page.getByRole('button', { name: 'Back' }).click();
  // Letting go takes a moment, so the simulated phone is asked until no link is left.
  await expect.poll(() => page.evaluate(() => simulatedPhone.connectedDevices('180D'))).toEqual([]);
});

const listing = '/main/coach/settings/calyxa-listing/zoo/lions';

test('with Bluetooth off the list and a running session say so, and the phone goes on by itself when it is back', async () => {
  const startedAt = new Date();
  // The session has to be active, since the test needs a running one to open later.
  const teamSessionId = await teamSessions.insert({ teamId: 'lions', date: startedAt, startedAt, isActive: true });
  const page = await program.open({
    path: listing,
    size: phone,
    userId: 'ann',
    onOpen: (opened) => asPhoneApp(opened, { transmitters: ['Brovik-5'] }),
  });
  const notice = page.getByText('Bluetooth is off or not allowed.');
  // The function given to evaluate runs inside the page and can't see variables of the test, so
  // the wanted state goes along as an argument.
  const switchOff = (isOff: boolean) =>
    page.evaluate((off) => {
      simulatedPhone.isOff = off;
    }, isOff);
  await page.getByRole('tab', { name: 'Other' }).click();
  const linked = page.getByRole('button', { name: /Brovik-5.*Connected to this phone/ });
  // The link must stand before Bluetooth goes off; otherwise the last wait would show a first
  // connection and not a return.
  await linked.waitFor();
  await switchOff(true);
  await notice.waitFor();
  await visit(page, `/liveteamstats/session/${teamSessionId}`);
  // Waits for the session's own screen, so that the notice found next isn't the one of the list.
  await page.getByText('Live Data').waitFor();
  await notice.waitFor();
  // In flight mode there is no network either, and what says so covers no word.
  await goOffline(page);
  const strip = await page.getByText('No connection. Trying again…').boundingBox();
  // A range around the contents measures the text itself. The box of the element would include its
  // padding, which the strip may cover.
  const words = await notice.evaluate((element) => {
    const range = document.createRange();
    range.selectNodeContents(element);
    return range.getBoundingClientRect().top;
  });
  // The text must begin at or below the lower edge of the strip: with a strip at 0 that is 40
  // high, at 40 or more. If the strip has no box, NaN makes the check fail instead of passing by
  // chance.
  expect(words).toBeGreaterThanOrEqual((strip?.y ?? Number.NaN) + (strip?.height ?? 0));
  await page.context().setOffline(false);
  await visit(page, listing);
  await page.getByRole('tab', { name: 'Other' }).click();
  await notice.waitFor();
  // Nothing is pressed from here on, so the phone has to find the transmitter again by itself.
  await switchOff(false);
  await notice.waitFor({ state: 'detached' });
  await linked.waitFor();
});

test('without a network only what the phone itself reads is connected, and the newest time and battery stay', async () => {
  const lastDateStamp = new Date(Date.now() - 60_000);
  // By the server's account both devices are connected with data to download. What the screen
  // shows differently must come from the phone or from the lost network.
  const reported = { orgId: 'zoo', isConnected: true, hasDataToDownload: true, batteryLevel: 33, lastDateStamp };
  await calyxaDevices.insertMany(['Brovik-3', 'Brovik-4'].map((transmitterId) => ({ transmitterId, ...reported })));
  const page = await program.open({
    path: listing,
    size: phone,
    userId: 'ann',
    onOpen: async (opened) => {
      await withClock(opened);
      await asPhoneApp(opened, { transmitters: ['Brovik-3'] });
    },
  });
  await page.getByRole('tab', { name: 'Other' }).click();
  const row = (name: string | RegExp) => page.getByRole('button', { name });
  // The server has stored 33 percent, so 80 proves that the phone's newer reading has taken its
  // place.
  await row(/Brovik-3.*Connected to this phone/)
    .getByText('Battery: 80%')
    .waitFor();
  await row('Brovik-4').getByText('Status: Downloading data ...').waitFor();
  const time = () => row('Brovik-3').getByText('Data from').innerText();
  await page.context().setOffline(true);
  // The server's last word was "connected", but without a network nobody can confirm it, so the
  // row gives it up. Brovik-3 keeps its connection, as the phone reads it directly.
  await row('Brovik-4').getByText('Status: N/A').waitFor();
  await row(/Brovik-3.*Connected to this phone/).waitFor();
  const before = await time();
  // A time that moves on while offline shows that the phone still reads and that the row follows.
  await expect.poll(time).not.toBe(before);
  await page.evaluate(() => simulatedPhone.takeAway('id-of-Brovik-3'));
  // A reading may still be on its way to the screen.
  await pass(page, 5000);
  const last = await time();
  // Longer than the 30 000 ms that statusOf allows: a row that still carried the date of the
  // phone's last packet would now say "Downloading data..." and not "N/A".
  await pass(page, 40_000);
  await row('Brovik-3').getByText('Status: N/A').waitFor();
  await row('Brovik-3').getByText('Battery: 80%').waitFor();
  // The time must stay at the last reading and not fall back to the older one the server has.
  expect(await time()).toBe(last);
});

test('an assistant reads that another player wears a device, also when it is to be assigned', async () => {
  await users.updateOne({ _id: 'some' }, { $set: { 'profile.orgId': 'zoo' } });
  // The last name is a word that occurs nowhere else, so the final check can search the page for
  // it.
  const hidden = { coach: 'ann', teams: ['lions'], created: new Date(), lastName: 'Secret', transmitterId: 'Brovik-6' };
  await players.insert({ _id: 'hid', ...hidden });
  // Takes any device off the player who is to be chosen below, so the refusal is due to the wearer
  // of Brovik-6.
  await players.updateOne({ _id: 'kit' }, { $set: { transmitterId: null } });
  await calyxaDevices.insert({ transmitterId: 'Brovik-6', orgId: 'zoo' });
  const page = await program.open({ path: listing, size: phone, userId: 'some' });
  await page.getByRole('tab', { name: 'Other' }).click();
  const row = page.getByRole('button', { name: /^Brovik-6/ });
  await row.getByText('Another player wears this device').waitFor();
  await row.click();
  const dialog = page.getByRole('dialog');
  await dialog.getByText('Another player wears this device').waitFor();
  await dialog.getByLabel('Choose a Player').fill('mill');
  await page.getByRole('option', { name: 'Miller' }).click();
  await dialog.getByRole('button', { name: 'Assign' }).click();
  await page.getByText('Another player wears this device. Please ask a coach').waitFor();
  // Counting doesn't wait, so it comes last, when the row, the dialog and the refusal have all
  // been drawn and could have shown the name.
  expect(await page.getByText('Secret').count()).toBe(0);
});

test('on a pitch without a gateway the phone that shows a running session collects what the players do', async () => {
  await players.updateOne({ _id: 'kit' }, { $set: { transmitterId: 'Brovik-9' } });
  const startedAt = new Date();
  const teamSessionId = await teamSessions.insert({ teamId: 'kites', date: startedAt, startedAt, isActive: true });
  const page = await program.open({
    path: `/liveteamstats/session/${teamSessionId}`,
    size: phone,
    userId: 'ann',
    onOpen: async (opened) => {
      // Init scripts run before those of the page, so the app finds the team in the storage when
      // it starts.
      await opened.addInitScript(() => localStorage.setItem('currentTeamId', 'kites'));
      await asPhoneApp(opened, { transmitters: ['Brovik-9'] });
    },
  });
  // The list of devices is not opened in this test, so the packets come from the session's screen.
  await expect.poll(() => packetsWhere(`"playerId" = 'kit'`, []).then(({ length }) => length)).toBeGreaterThan(2);
  await page.getByText('Miller').first().waitFor();
});

test('packets that a phone has collected are sent at the next start of the app, whichever screen comes first', async () => {
  await program.open({
    path: '/main/coach/settings',
    userId: 'ann',
    onOpen: (opened) =>
      opened.addInitScript(() => {
        const packet = { clientId: 'kept', transmitterId: 'tap-lea', reportTime: new Date(), collectedBy: 'ann' };
        // The script runs at each load of the page. The mark 'visited' lets it store the packet
        // just once; without it a reload would bring back one that had already been sent.
        if (!localStorage.getItem('visited')) localStorage.setItem('clientId_kept', JSON.stringify(packet));
        localStorage.setItem('visited', 'yes');
      }),
  });
  // Exactly one: the packet has to arrive, and not twice.
  await expect.poll(() => packetsWhere(`"clientId" = 'kept'`, []).then(({ length }) => length)).toBe(1);
});
