/*
 * Drives the pages for sensor data in a browser and checks what they show, store and send. `say`
 * puts readings of the player leo on the live feed, and `whileSaying` repeats them, because a
 * single reading sent before the page listens would be missed. Heartbeats go out through a feed of
 * their own. Where a page changes stored data, the tests look into the tables of the server or the
 * page's local storage, and they poll for whatever takes time.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { phone, pressKey, useBrowsers, visit } from '../../../../test/browser';
import { useClubs } from '../../../../test/clubs';
import { pass, withClock } from '../../../../test/page-clock';
import { asPhoneApp } from '../../../../test/phone-app';
import { packetsWhere } from '../../../model/packets/packet-table.server';
import { users } from '../../../model/people/records.server';
import { heartFeed, readingFeed } from '../../../model/sensors/live-feeds.server';
import { rawData, recordings } from '../../../model/sensors/records.server';
import { packetOfSpeeds } from './speed-packets';

const browsers = useBrowsers();
useClubs();

/**
 * `Said` takes its keys from here, so a new kind of reading needs its entry first.
 */
const chars = {
  position: '00000303000200010000000000000000',
  muscles: '00000303000200040000000000000000',
  arm: '00000303000200030000000000000000',
  jump: '22222222222222222222222222222222',
};

type Said = Partial<Record<keyof typeof chars, number[]>>;

/** Has the module of a player of Ann's say this. */
function say(said: Said): void {
  // Each kind goes out as a message of its own. `Object.entries` widens the keys to strings, hence
  // the cast below.
  for (const [kind, sensorData] of Object.entries(said)) {
    const data = { char: chars[kind as keyof typeof chars], sensorData };
    readingFeed.send({ data: { data } }, { playerId: 'leo' });
  }
}

/** Has it say this again and again, as long as the work takes. */
async function whileSaying(said: Said, work: () => Promise<void>) {
  // The first reading goes out after 50 ms and not at once.
  const timer = setInterval(() => say(said), 50);
  // `finally` stops the timer even when the work fails; otherwise the readings would run on into
  // later tests.
  await work().finally(() => clearInterval(timer));
}

test('the page of gateway data shows the latest readings word by word, and the strength of both arms', async () => {
  const page = await browsers.open({ path: '/gatewaydata', userId: 'ann' });
  // Twelve words, from 65535 down to 65524.
  const words = Array.from({ length: 12 }, (_, index) => 65_535 - index);
  await whileSaying({ position: words, arm: [1500], muscles: [750] }, async () => {
    // The last of the twelve, as it was sent. Once it is there, the table can be read.
    await page.getByText('65524').waitFor();
    const table = page.locator('section', { has: page.getByRole('heading', { name: 'Position' }) });
    // The table reads the words as signed 16-bit numbers, so 65535 is -1 and 65526 is -10. They
    // run down in columns of three and end after ten.
    expect(await table.getByRole('row').allInnerTexts()).toEqual(['-1\t-4\t-7\t-10', '-2\t-5\t-8', '-3\t-6\t-9']);
    const jump = page.locator('section', { has: page.getByRole('heading', { name: 'Jump Height' }) });
    // Nothing was said of the jump, so its section has no table.
    expect(await jump.getByRole('table').count()).toBe(0);
  });
  // The stream stays when another page of the app is opened.
  await visit(page, '/gw/emgarms');
  const heights = () =>
    page.locator('.emg-arms figure > div').evaluateAll((bars) => bars.map((bar) => bar.clientHeight));
  // A bar has 0.4 pixels for each unit: 1500 gives 600 and 750 gives 300.
  await expect.poll(heights).toEqual([600, 300]);
  // Once the last reading is here, none is on its way.
  say({ arm: [500] });
  // 500 gives 200. The other bar keeps its 300, as its last reading still stands.
  await expect.poll(heights).toEqual([200, 300]);

  // Whoever signs in after that sees nothing of it.
  await visit(page, '/playerdemo');
  // The percentages fit a full scale of 2000: 500 is 25%, and 750 is 37.5%, said as 38%.
  await page.getByRole('img', { name: 'Arms: left 25%, right 38%' }).waitFor();
  // Browsers send the storage event only to other pages, not to the one that wrote. It is
  // therefore dispatched by hand, as if another tab had signed bob in.
  await page.evaluate(() => {
    const kept = localStorage.getItem('signedIn') ?? '';
    localStorage.setItem('signedIn', JSON.stringify({ ...JSON.parse(kept), userId: 'bob' }));
    dispatchEvent(new StorageEvent('storage'));
  });
  await page.getByRole('img', { name: 'Arms: left 0%, right 0%' }).waitFor();
});

test('the live graph of heartbeats draws each of them once', async () => {
  await users.insert({ _id: 'root', role: 'brovik-admin', created: new Date() });
  const page = await browsers.open({ path: '/livehrgraph?arrayLimit=3&chartUpdateMS=100', userId: 'root' });
  const figures = { hr1: 7, hr2: 0, hr3: 0, hr4: 0, hr5: 0, hr6: 0 };
  await expect
    .poll(() => {
      // Sent again at each try, since the page may not be listening yet.
      heartFeed.send({ data: { c: [60, 61], ...figures } });
      return page.getByText('hr1: 7').count();
    })
    .toBe(1);
  // Three beats at once, as many as `arrayLimit` allows. The label of the chart ends in the last
  // of them.
  heartFeed.send({ data: { c: [70, 71, 72], ...figures } });
  await page.getByRole('img', { name: 'my test 72' }).waitFor();
});

test('a recording of sensors starts, ends and comes as a file, and clearing all asks first', async () => {
  const page = await browsers.open({ path: '/previousrecordings', userId: 'ann', size: phone });
  const start = async (name: string, seconds: string) => {
    await page.getByPlaceholder('Name').fill(name);
    await page.getByPlaceholder('Seconds').fill(seconds);
    await page.getByRole('button', { name: 'Start Recording' }).click();
    // The emptied field shows that the form was taken, so the next recording can be typed in.
    await expect.poll(() => page.getByPlaceholder('Name').inputValue()).toBe('');
  };
  // Neither a word nor an empty field for the seconds keeps a recording from starting; both are
  // counted below.
  await start('warmup', 'abc');
  await start('sprint', '');
  await page.getByRole('button', { name: 'Stop warmup' }).click();
  // The wait for the download begins before the click, or the event could pass unseen.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Download warmup' }).click(),
  ]);
  expect(download.suggestedFilename()).toBe('warmup.csv');
  expect(await readFile(await download.path(), 'utf8')).toContain('"time","service"');

  // Gives the clearing some raw data to delete besides the recordings.
  await rawData.insert({ userId: 'ann', storedAt: new Date(), data: {} });
  await page.getByRole('button', { name: 'Clear Data' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling has left both recordings in place.
  expect(await recordings.count({ userId: 'ann' })).toBe(2);
  await pressKey(page.getByRole('button', { name: 'Clear Data' }));
  // Without `exact` the name would also match the button "Clear Data".
  await page.getByRole('button', { name: 'Clear', exact: true }).click();
  await page.getByText('warmup').waitFor({ state: 'detached' });
  expect(await rawData.count({ userId: 'ann' })).toBe(0);
});

test('a phone starts and ends the notifications of a module', async () => {
  // A module is left alone for so long, before it is linked and before the link ends.
  const patience = 6000;
  const page = await browsers.open({
    path: '/testnotify',
    userId: 'ann',
    size: phone,
    // The page gets a clock that `pass` moves on, and a simulated phone with two tops in reach.
    onOpen: async (opened) => {
      await withClock(opened);
      await asPhoneApp(opened, { tops: ['Brovik Top', 'Other Top'] });
    },
  });
  const row = page.getByRole('button', { name: 'id-of-Brovik Top' });
  // A failing question counts as not linked, so that polling can go on.
  const isLinked = () => page.evaluate(() => simulatedPhone.isConnected('id-of-Brovik Top').catch(() => false));
  const isMarked = () => row.locator('strong').count();
  await row.click();
  // The row is marked soon after the click, while the link comes only when the patience has run
  // out. Ending it goes the same way.
  await expect.poll(isMarked).toBe(1);
  await page.getByText('id-of-Other Top').waitFor();
  await pass(page, patience);
  await expect.poll(isLinked).toBe(true);
  await row.click();
  await expect.poll(isMarked).toBe(0);
  await pass(page, patience);
  await expect.poll(isLinked).toBe(false);
});

test('live speeds are sent as packets, also those that an earlier visit left behind', async () => {
  // A first page is needed only to have local storage to write to, before the page under test
  // opens.
  const page = await browsers.open({ path: '/gatewaydata', userId: 'ann' });
  await page.getByRole('button', { name: 'Connect' }).waitFor();
  // A packet as an earlier visit would leave it, with a speed of 3 that the live readings never
  // have.
  const left = packetOfSpeeds([3], 0);
  await page.evaluate(
    (packet) => localStorage.setItem('playerbio_left', packet),
    JSON.stringify({ ...left, playerId: 'leo', clientId: 'left' }),
  );
  await visit(page, '/debug/leo/processdata');
  // The last of the four words is the speed, which the page then gives as its maximum of 10.
  await whileSaying({ position: [0, 0, 0, 10] }, async () => {
    await page.getByText('Connected', { exact: true }).waitFor();
    await page.getByText('Max Speed 10').waitFor();
  });
  // The page says so once the readings have stopped.
  await page.getByText('Not Connected').waitFor();
  const waiting = () => page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('playerbio_')));
  // No key is left, so the packet of the earlier visit has been taken from storage as well as the
  // new ones.
  await expect.poll(waiting).toEqual([]);
  // Reads the number in the brackets that follow another closing bracket. Below, the table must
  // hold one packet more than this count, the one left behind.
  const processed = async () => Number(/\) \((\d+)\)/.exec(await page.getByText('Processing Data').innerText())?.[1]);
  const stored = () => packetsWhere('"playerId" = $1', ['leo']);
  // What was heard last may become a packet only now.
  await expect.poll(async () => (await stored()).length - (await processed())).toBe(1);
  // 3 comes from the packet left behind and 10 from the live readings; a set is compared because
  // the number of live packets varies.
  expect(new Set((await stored()).map(({ speed }) => speed?.maxSpeed))).toEqual(new Set([3, 10]));
});
