/*
 * Checks the arithmetic of the consoles on plain objects, then the pages themselves in browsers.
 * The first three tests feed `ConsoleTotals` and `movement` directly with what `packet` makes. The
 * last one opens several consoles, sends packets over a socket as a phone would, and compares the
 * count of accelerations on each page. The pages have to be listening before the first packet is
 * sent, because their sums start from nothing when they open.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { followReady, useBrowsers } from '../../../../test/browser';
import { storeClubs } from '../../../../test/clubs';
import { WireClient } from '../../../../test/wire';
import type { PlayerBiometricsDoc } from '../../../model/packets/packet';
import { users } from '../../../model/people/records.server';
import { newLogin } from '../../../platform/accounts/logins.server';
import { rounded } from '../../../platform/statistics';
import { exact, metric, movement, shown, stored } from './columns';
import { ConsoleTotals } from './console-totals';

const browsers = useBrowsers();

// The last test opens its consoles as root, whose role lets it past the refusal that `Console`
// shows to others.
beforeAll(async () => {
  await storeClubs();
  await users.insert({ _id: 'root', role: 'brovik-admin', created: new Date() });
});

type Sent = Partial<PlayerBiometricsDoc>;

/**
 * Counts on through all tests of the file, so that each packet gets a `clientId` of its own.
 */
let sent = 0;
const packet = (figures: Sent) => ({ clientId: `packet-${sent++}`, transmitterId: 'tap-leo', ...figures });
const totalsOf = (...packets: readonly Sent[]) => {
  // Room for two packets, so that a third pushes the oldest out of `newest`.
  const totals = new ConsoleTotals(2);
  for (const figures of packets) totals.add(packet(figures));
  return totals;
};

test('in a console’s average speed the newest one weighs half, and standing still changes nothing', () => {
  const speeds = [2, 4, 0].map((avgSpeed) => ({ speed: { avgSpeed, maxSpeed: 2 * avgSpeed } }));
  // Sums up the first one, two and three speeds, each time from new totals, to see the average
  // after every packet.
  const averages = speeds.map((_, index) => totalsOf(...speeds.slice(0, index + 1)).avgSpeed ?? 0);
  // 2 m/s are 4.47388 miles per hour and 4 m/s are 8.94776; half of their sum is 6.71082. The 0
  // that follows leaves that as it is.
  expect(averages.map(exact)).toEqual([4.47388, 6.71082, 6.71082]);
  // The highest maximum is twice 4, so 8 m/s.
  expect(exact(totalsOf(...speeds).maxSpeed)).toBe(17.89552);
  const steps = totalsOf({ speed: { cadence: { avgSpeed: 300, cadence: 150 } } }, {});
  // 300 cm/s are 3 m/s, or 6.71082 miles per hour. This average starts at 0 rather than absent, so
  // the first speed is halved too. The empty packet after it changes nothing.
  expect(rounded(steps.avgCadenceSpeed, 5)).toBe(3.35541);
  expect(steps.avgSpeed).toBeUndefined();
});

test('a console sums up all packets, starts its minute anew, and drops the oldest packets', () => {
  const totals = totalsOf(
    ...[1, 2, 3].map((numJumps) => ({ jumps: { numJumps }, load: { traditionalPlayerLoad: 250 } })),
  );
  // Each load of 250 counts as 2.5, and three of them make 7.5; the jumps are 1 + 2 + 3.
  expect(totals).toMatchObject({ jumps: 6, load: 7.5, minuteLoad: 7.5, lastMinuteLoad: 0 });
  totals.endMinute();
  expect(totals).toMatchObject({ load: 7.5, minuteLoad: 0, lastMinuteLoad: 7.5 });
  expect(totals.newest.map(({ packet: { jumps } }) => jumps?.numJumps)).toEqual([3, 2]);
});

test('each console shows a packet in its own units', () => {
  const passed = packet({
    speed: { avgSpeed: 2 },
    distance: { totalDistance: 0.62137 },
    jumps: { maxJumpHeight: 10 },
    load: { traditionalPlayerLoad: 250 },
  });
  // The same packet goes through all three sets of units, so the rows below differ by the
  // conversions alone: 2 m/s become 200 cm/s, 0.62137 miles 1000 m, and 10 inches 254 mm.
  const said = [shown, stored, metric].map((units) => {
    const columns = movement(units);
    return ['A Spd', 'Tot Dist', 'Max JH', 'PL'].map((name) => columns[name]?.(passed));
  });
  expect(said).toEqual([
    [4.47388, 0.62137, 10, 2.5],
    [4.47388, 0.62137, 10, 250],
    [200, 1000, 254, 250],
  ]);
});

/**
 * The name matches as a part of the text, so '# Accel' finds the line both with a colon after it
 * and without.
 */
const line = (page: Page, name: string) => page.locator('.console__lines p', { hasText: name }).locator('strong');

test('operators see the packets of any transmitter in the consoles, and a coach sees and gets none', async () => {
  const asked: string[] = [];
  const open = async (path: string) => {
    let isFed: ReturnType<typeof followReady> | undefined;
    // The wait for the feed is begun while the page opens and awaited only after that.
    const onOpen = (page: Page) => {
      isFed = followReady(page);
    };
    const page = await browsers.open({ path, userId: 'root', onOpen });
    // What is sent before that it never hears.
    await isFed?.('memoryTAPFeed');
    return page;
  };
  const [load, graphs, feed, coach] = await Promise.all([
    open('/liveplayerload/all?limit=2'),
    open('/liveplayerloadgraphs/all'),
    open('/taplivefeed/tap-rex'),
    browsers.open({
      path: '/liveplayerload/all',
      userId: 'ann',
      onOpen: (page) =>
        page.on('websocket', (socket) => socket.on('framesent', ({ payload }) => asked.push(String(payload)))),
    }),
  ]);
  await coach.getByRole('heading', { name: 'Not Authorized' }).waitFor();
  // Ann's page is refused before anything subscribes, so none of the frames it sent names the
  // feed.
  expect(asked.join()).not.toContain('memoryTAPFeed');

  const phone = await WireClient.connect(`${browsers.url().replace(/^http/, 'ws')}/websocket`);
  await phone.call('login', { resume: (await newLogin('root')).token });
  const send = (transmitterId: string) => {
    const acceleration = { positiveAcceleration: { numAccelerations: 1 } };
    const storagePacket = { ...packet({ transmitterId, acceleration, dateStamp: new Date() }), reportTime: new Date() };
    return phone.call('tapPacketStream', { gatewayName: 'Shed', data: { storagePacket } });
  };
  const count = async (page: Page) => Number(await line(page, '# Accel').textContent());
  // The calls run one after another, each awaited before the next packet is made.
  for (let times = 0; times < 4; times++) await send('tap-leo');
  await expect.poll(() => count(load)).toBe(4);
  // Figures and table are drawn each in their own beat.
  await expect.poll(() => load.getByRole('row').count()).toBe(3);
  await load.getByText('Shed').first().waitFor();
  // This console follows tap-rex, so the four packets of tap-leo must not reach it.
  await feed.getByText('No data has come').waitFor();

  await expect.poll(() => count(graphs)).toBe(4);
  await graphs.getByText('tap-leo').first().waitFor();
  // The pause comes before the next two packets, which the graphs must therefore miss.
  await graphs.getByRole('button', { name: 'Pause' }).click();
  await send('tap-lea');
  await send('tap-rex');
  // Once the other console has counted both, they have gone out, and only then does the unmoved 4
  // of the paused page mean something.
  await expect.poll(() => count(load)).toBe(6);
  await feed.getByRole('row').nth(1).waitFor();
  expect(await count(graphs)).toBe(4);
  await graphs.getByRole('button', { name: 'Play' }).click();
  // Play starts new totals and clears the charts, so the four packets from before the pause are
  // gone as well.
  await expect.poll(() => count(graphs)).toBe(0);
  expect(await graphs.getByText('tap-leo').count()).toBe(0);
  phone.socket.close();
});
