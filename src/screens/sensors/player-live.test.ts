/*
 * Checks the live screens of a player and the operators' list of gateways. The first tests call
 * the calculations directly with small numbers. The others open pages in a browser, send readings
 * or change records on the server's side, and wait for the page to follow. Those about linking use
 * a simulated phone and cut or delay the server's answers, to see what a request from the menu
 * does then.
 */
import { expect, test, vi } from 'vitest';
import { goOffline, interceptAnswers, phone, useBrowsers, visit } from '../../../test/browser';
import { useClubs } from '../../../test/clubs';
import { asPhoneApp } from '../../../test/phone-app';
import { players, users } from '../../model/people/records.server';
import { muscleFeed, readingFeed } from '../../model/sensors/live-feeds.server';
import { gateways } from '../../model/sensors/records.server';
import type { EmgChannelsRecord } from '../../model/sensors/sensors';
import { rounded } from '../../platform/statistics';
import { noHeartRates, withHeartRate } from './heart-rates';
import { distributionOf } from './muscle-distribution';
import { forwardAddresses, sortedAndFiltered, uptimeText } from './operators/gateway-list';

const browsers = useBrowsers();
useClubs();

/**
 * A reading with the same strength in all six muscles and every frequency at 0. Tests spread it
 * and overwrite single channels.
 */
const all = (strength: number): EmgChannelsRecord => ({
  ...{ quad_left: strength, quad_right: strength, ham_left: strength, ham_right: strength },
  ...{ glute_left: strength, glute_right: strength, quad_frequency_left: 0, quad_frequency_right: 0 },
  ...{ hamstring_frequency_left: 0, hamstring_frequency_right: 0, glute_frequency_left: 0, glute_frequency_right: 0 },
});

// Each row gives readings, the expected share of the right side and the mean of the left quad. In
// the third row the left adds up to 30 and the right to 40 + 5 + 15 = 60, so the share is 60 / 90
// = 0.67. In the second the mean of 10 and 21 is 15.5, rounded to 16.
test.each([
  ['one side alone', [{ ...all(0), quad_left: 100 }], 0, 100],
  ['both sides alike', [all(10), all(21)], 0.5, 16],
  ['a third more at the right', [{ ...all(10), quad_right: 40, ham_right: 5, glute_right: 15 }], 0.67, 10],
  ['no muscle at work', [all(0)], Number.NaN, 0],
])('the balance of muscles is worked out for %s', (_, readings, share, quadLeft) => {
  const { leftVRight, muscleObj } = distributionOf(readings);
  // toBe compares with Object.is, so NaN equals NaN and the row without any work can be checked
  // like the rest.
  expect(rounded(leftVRight, 2)).toBe(share);
  expect(muscleObj.quadLeft).toBe(quadLeft);
});

test('the heart on the screen beats over eight readings, and 0 is never the lowest heart rate', () => {
  let rates = noHeartRates;
  // Nine readings for a cycle of eight, so the last opacity is again the first one, 0.75.
  const shown = [100, 0, 90, 121, 100, 100, 100, 100, 100].map((heartRate) => {
    rates = withHeartRate(rates, heartRate);
    return [rates.heartOpacity, rates.minHeartRate];
  });
  expect(shown.map(([opacity]) => opacity)).toEqual([0.75, 0.5, 0.25, 0.5, 0.75, 1, 1.25, 1, 0.75]);
  // The 0 stands as the lowest only until the next reading replaces it with 90. The 100s and the
  // 121 after it change nothing.
  expect(shown.map(([, lowest]) => lowest)).toEqual([100, 0, 90, 90, 90, 90, 90, 90, 90]);
  // The readings add up to 811, and 811 / 9 is about 90.1, so the 0 does count towards the
  // average.
  expect(rates).toMatchObject({ maxHeartRate: 121, avgHeartRate: 90 });
});

test('gateways are listed by their place, and found by what they say of themselves', () => {
  const info = { org: 'Zoo', location: 'B', receiver: 'North', details: 'shed' };
  // Given out of order on purpose: one gateway without info, one in another club, and two that
  // differ only in location and name.
  const found = sortedAndFiltered(
    [
      { _id: '1', name: 'last' },
      { _id: '2', name: 'b', info: { ...info, org: 'ape house' } },
      { _id: '3', name: 'c', info },
      { _id: '4', name: 'd', info: { ...info, location: 'A' } },
    ],
    '',
  );
  // Both of "Zoo" come first, location A before B. "ape house" follows because small letters sort
  // after capitals, and the gateway without info is last.
  expect(found.map(({ _id }) => _id)).toEqual(['4', '3', '2', '1']);
  // The three gateways with info share the receiver "North", which is found whatever the case.
  expect(sortedAndFiltered(found, 'NORTH')).toHaveLength(3);
  // "shed" stands only in the details, which the filter does not look at.
  expect(sortedAndFiltered(found, 'shed')).toEqual([]);
  expect(forwardAddresses('10.0.0.1,127.0.0.1,10.0.0.2')).toEqual(['10.0.0.1']);
  // 20 seconds round to 0 minutes, 90 seconds to 2, and an absent uptime is treated like a short
  // one.
  expect([20, 90, undefined].map(uptimeText)).toEqual(['< 1 min', '2 min', '< 1 min']);
});

test('the muscle balance and the module of a player are shown live as the server sends them', async () => {
  const open = (path: string) => browsers.open({ path: `/coach/players/${path}`, userId: 'ann', size: phone });
  // Four pages are open at once, so the same readings can be seen to reach some and not others.
  const [balance, overview, demo, other] = await Promise.all([
    open('leo/livemuscledistribution'),
    open('leo/overview'),
    open('demo/overview'),
    open('lea/overview'),
  ]);
  // Repeats until the end of the test, because the pages begin to listen at different moments.
  const timer = setInterval(() => {
    // 25 of 100 is the right side's share, hence 75% left and 25% right on the balance page.
    muscleFeed.send({ data: { ...all(0), quad_left: 75, quad_right: 25 } }, { playerId: 'leo' });
    const sensorData = [50, 100, 150, 200];
    const data = { char: '00000303000200040000000000000000', sensorData };
    readingFeed.send({ data: { data } }, { playerId: 'leo' });
    // Readings of a further player, all 0. The demo page still has to show the 50% that come from
    // leo.
    readingFeed.send({ data: { data: { ...data, sensorData: [0, 0, 0, 0] } } }, { playerId: 'rex' });
  }, 100);
  try {
    await balance.getByRole('img', { name: 'Left 75%, right 25%' }).waitFor();
    await overview.getByRole('img', { name: 'Muscles: 50%' }).waitFor();
    await demo.getByRole('img', { name: 'Muscles: 50%' }).waitFor();
    // Checked after two pages have shown leo's readings, so they were on their way by then and
    // have not reached lea's page.
    await other.getByRole('img', { name: 'Muscles: 0%' }).waitFor();
    await demo.getByText('MUSCLE').click();
    await demo.getByRole('img', { name: 'Quads Left: 20%' }).waitFor();
    expect(demo.url()).toContain('/coach/players/demo/muscle');
  } finally {
    // Also runs after a failure; otherwise the readings would go on into the tests that follow.
    clearInterval(timer);
  }
});

test('a phone shows the heart rate of the transmitter and of a strap', async () => {
  // The strap is found by its name, so this has to be the name the simulated phone offers below.
  await players.updateOne({ _id: 'leo' }, { $set: { externalDevices: { hr: 'Strap' } } });
  const page = await browsers.open({
    path: '/coach/players/leo/heart',
    userId: 'ann',
    size: phone,
    onOpen: (opened) => asPhoneApp(opened, { transmitters: ['tap-leo'], straps: ['Strap'] }),
  });
  // The entries of the header's menu are the only way to ask for a link, so each choice opens the
  // menu first.
  const choose = async (entry: string) => {
    await page.getByRole('button', { name: 'More' }).click();
    await page.getByRole('menuitem', { name: entry }).click();
  };
  const rate = (of: string) => page.locator(of).innerText().then(Number);
  // Nothing has been heard yet, and the figures begin at 0.
  expect(await rate('.heart__rate')).toBe(0);
  await choose('Direct Connect to Brovik Puck');
  await page.getByText('Connected to tap-leo.').waitFor();
  // Polled, because the notice of the connection comes before the first reading has passed through
  // the beat.
  await vi.waitFor(async () => expect(await rate('.heart__rate')).toBeGreaterThan(60));
  await choose('Connect External HR Device');
  await page.getByText(/^Chest strap\s*\d+\s*BPM$/).waitFor();
  // The strap falls silent without any word to the page. Its line goes only when the time without
  // a reading has run out.
  await page.evaluate(() => simulatedPhone.takeAway('id-of-Strap'));
  await page.getByText('Chest strap').waitFor({ state: 'detached' });
});

// The player's screen is opened first, while there is a network, so that the phone has the
// player's data before it is cut off.
test('without a network a phone links to the transmitter that it knows', async () => {
  const page = await browsers.open({
    path: '/main/player/leo',
    userId: 'ann',
    size: phone,
    onOpen: (opened) => asPhoneApp(opened, { transmitters: ['tap-leo'] }),
  });
  await page.getByText('Young').first().waitFor();
  await visit(page, '/coach/players/leo/heart');
  await page.locator('.heart__rate').waitFor();
  // Cut off only after the heart screen is drawn, so that linking is the one thing that has to
  // manage without the server.
  await goOffline(page);
  await page.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Direct Connect to Brovik Puck' }).click();
  await page.getByText('Connected to tap-leo.').waitFor();
  await vi.waitFor(async () => expect(Number(await page.locator('.heart__rate').innerText())).toBeGreaterThan(60));
});

// Here the network is there when the page loads, and only the answer about the player's devices
// gets lost. The link still has to come about, so the transmitter must be known from elsewhere.
test('a phone links to the transmitter also when the network breaks while it asks the server which one', async () => {
  const page = await browsers.open({
    path: '/coach/players/leo/heart',
    userId: 'ann',
    size: phone,
    onOpen: async (opened) => {
      await asPhoneApp(opened, { transmitters: ['tap-leo'] });
      await interceptAnswers(opened, ['getPlayerTransmitterIdAndExternalHR'], ({ lose }) => lose());
    },
  });
  await page.getByText('Young').waitFor();
  await page.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Direct Connect to Brovik Puck' }).click();
  await page.getByText('Connected to tap-leo.').waitFor();
});

// Holds the server's answer back until the user has moved on to another screen, then lets it
// through. The request from the menu must notice that its screen is gone.
test('a phone links to no transmitter if its user leaves the player’s screen before it is known', async () => {
  // Collects the functions that release the held answers, so the test decides when they arrive.
  const answers: (() => void)[] = [];
  const page = await browsers.open({
    path: '/coach/players/leo/heart',
    userId: 'ann',
    size: phone,
    onOpen: async (opened) => {
      await asPhoneApp(opened, { transmitters: ['tap-leo'] });
      await interceptAnswers(opened, ['getPlayerTransmitterIdAndExternalHR'], ({ send }) => answers.push(send));
    },
  });
  await page.locator('.heart__rate').waitFor();
  await page.getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Direct Connect to Brovik Puck' }).click();
  // Leaving before the question has gone out would test nothing, so the test waits until one
  // answer is held.
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  await visit(page, '/coach/players/leo/motion');
  // This heading belongs to the next screen and shows that the heart screen has been left.
  await page.getByRole('heading', { name: 'Speed' }).waitFor();
  // The late answer arrives only now and names a transmitter that could be linked.
  answers[0]?.();
  // What the server says next comes after it.
  await visit(page, '/gatewaylist');
  await page.getByRole('heading', { name: 'Not Authorized' }).waitFor();
  // Not a single scan: the request ended after the answer, before it made any device.
  expect(await page.evaluate(() => simulatedPhone.counts.scans)).toBe(0);
});

// Opens the same path as a coach and as an operator, with one gateway on record.
test('only operators get the list of gateways', async () => {
  await gateways.insert({ name: 'zoo gate', info: { org: 'Zoo', location: 'Hall', receiver: '', details: '' } });
  await users.insert({ _id: 'root', role: 'brovik-admin', created: new Date() });
  // Collects what arrives over the socket, so the test can tell that the gateway was not sent at
  // all, and not merely left undrawn.
  const heard: string[] = [];
  const coach = await browsers.open({
    path: '/gatewaylist',
    userId: 'ann',
    onOpen: (opened) =>
      opened.on('websocket', (socket) => socket.on('framereceived', ({ payload }) => heard.push(String(payload)))),
  });
  await coach.getByRole('heading', { name: 'Not Authorized' }).waitFor();
  expect(heard.join()).not.toContain('zoo gate');
  const operator = await browsers.open({ path: '/gatewaylist', userId: 'root' });
  // The record says nothing about a connection, which is shown as disconnected.
  await operator.getByText('DISCONNECTED').waitFor();
  // Changed while the operator's page is open, and the page has to follow without being loaded
  // again.
  await gateways.updateOne({ name: 'zoo gate' }, { $set: { isConnected: true } });
  // Exact, because "DISCONNECTED" contains the word too and would match before the change has
  // arrived.
  await operator.getByText('CONNECTED', { exact: true }).waitFor();
});
