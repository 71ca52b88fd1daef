/*
 * Drives packet upload and the phone gateway on a fake clock, from two tests of the queue and
 * upload alone up to a whole simulated phone that talks to a served endpoint. Packets go from a
 * simulated transmitter or wearer into the queue, and leave it once the server has answered for
 * them. Calls to the endpoint take real time, so the last test may turn its clock only through
 * `pass`, which waits for them. `localBLEDeviceList` belongs to the module and outlives a test, so
 * a gateway has to be stopped before the next one counts names.
 */
import { setImmediate as realTurn } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { SimulatedPhone } from '../../platform/bluetooth/simulated-phone';
import { playerBiometricsMethods } from '../biometrics/player-biometrics.server';
import { packetsWhere } from '../packets/packet-table.server';
import { SimulatedWearer } from '../packets/simulated-wearer';
import { transmitterSchema } from '../packets/transmitter-schema';
import type { HeldPacket } from '../packets/upload.server';
import { players } from '../people/records.server';
import { liveFeedMethods } from '../sensors/live-feeds.server';
import type { GatewayServer } from './gateway-server.client';
import { isServed, LocalBleDevices, localBLEDeviceList } from './local-devices.client';
import { PacketQueue } from './packet-queue.client';
import { PacketSchema } from './packet-schema.client';
import { PacketUpload } from './packet-upload.client';
import { SimulatedTransmitter } from './simulated-transmitter';

vi.mock('../messages/support.client', () => ({ logserver: () => {} }));

const served = useEndpoint({ methods: [playerBiometricsMethods, liveFeedMethods, becoming], publications: [] });
useSettingsOf({});
useStore();
useClubs();
// Runs after a failed expectation too, so a fake clock never leaks into the next test.
afterEach(() => vi.useRealTimers());

const second = 1000;
const minute = 60 * second;

/** The phone of Ann, with what it keeps when the app is closed. */
class AnnsPhone {
  readonly bluetooth = new SimulatedPhone();
  isOnline = true;
  /** Calls that the server works on. The clock waits for them. */
  private working = 0;
  /**
   * Outlives each app: `openApp` hands its keys to the new queue, which is how packets survive a
   * closing.
   */
  private readonly kept = new Map<string, string>();

  constructor(private readonly call: (method: string, asked: unknown) => Promise<unknown>) {}

  /** Starts the app. What it does after its end reaches nobody. */
  openApp() {
    // One flag for each start. Late writes of a closed app are dropped by it and can't disturb
    // what its successor keeps.
    let isOpen = true;
    const keep = (change: () => void) => isOpen && change();
    const storage = {
      getItem: (key: string) => this.kept.get(key) ?? null,
      setItem: (key: string, text: string) => void keep(() => this.kept.set(key, text)),
      removeItem: (key: string) => void keep(() => this.kept.delete(key)),
    };
    // A call made without a network waits and looks again every 100 milliseconds. The network is
    // checked once more after the answer, because it may go while the server works.
    const ask = async (method: string, asked: unknown) => {
      while (!this.isOnline) await new Promise((resolve) => setTimeout(resolve, 100));
      this.working++;
      // Counts down after a rejection as well; otherwise `pass` would wait for this call forever.
      const answer = await this.call(method, asked).finally(() => this.working--);
      // A lost answer never settles, though the server has done its work. The phone can't tell
      // this from a call that never arrived, so the same packets may be sent again.
      return isOpen && this.isOnline ? answer : new Promise(() => {});
    };
    const server: GatewayServer = {
      getCurrentSchema: (asked) => ask('getCurrentSchema', asked) as ReturnType<GatewayServer['getCurrentSchema']>,
      getForeignTransmitters: (asked) =>
        ask('getForeignTransmitters', asked) as ReturnType<GatewayServer['getForeignTransmitters']>,
      storePacketsArrayFromApp: (upload) =>
        ask('storePacketsArrayFromApp', upload) as ReturnType<GatewayServer['storePacketsArrayFromApp']>,
      tapPacketStream: () => {},
    };
    const queue = new PacketQueue(storage, [...this.kept.keys()], () => 'ann');
    const upload = new PacketUpload(queue, server);
    const schema = new PacketSchema(server);
    const gateway = new LocalBleDevices({}, { bluetooth: this.bluetooth, queue, schema, server, upload });
    gateway.autoSyncDevices();
    // Sends what an earlier app left behind, without waiting for a new packet to arrive.
    void upload.send();
    const close = () => {
      // Comes before the gateway stops, so nothing that the stopping sets off is still written to
      // `kept`.
      isOpen = false;
      gateway.stopAutoSync();
    };
    return { gateway, queue, close };
  }

  /** Turns the clock, and has `look` see each second. */
  async pass(milliseconds: number, look = () => {}): Promise<void> {
    // Small steps let calls begin and end close to their proper time. A minute is 1200 steps and
    // 60 looks, the first of them after 50 milliseconds.
    for (let passed = 0; passed < milliseconds; passed += 50) {
      await vi.advanceTimersByTimeAsync(50);
      for (let turns = 0; this.working > 0; turns++) {
        // Gives real sockets and the database a chance to proceed while the fake clock stands
        // still.
        await realTurn();
        // What the server itself waits for.
        if (turns % 100 === 99) await vi.advanceTimersByTimeAsync(1);
      }
      if (passed % second === 0) look();
    }
  }
}

const servedNames = () =>
  localBLEDeviceList
    .get()
    .filter(isServed)
    .map(({ device }) => device.name);

/** The queue of an empty phone, and an upload to a server that does this with each batch. */
function uploadTo(store: (newPackets: HeldPacket[]) => Promise<HeldPacket[]>) {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
    removeItem: (key: string) => void kept.delete(key),
  };
  const queue = new PacketQueue(storage, [], () => 'ann');
  const server: GatewayServer = {
    getCurrentSchema: async () => transmitterSchema(),
    // Nobody is foreign, so a gateway on this server treats each transmitter it finds as its own.
    getForeignTransmitters: async () => [],
    tapPacketStream: () => {},
    storePacketsArrayFromApp: ({ newPackets }) => store(newPackets as HeldPacket[]),
  };
  return { queue, server, upload: new PacketUpload(queue, server) };
}

/**
 * Uses the global timer, so under fake timers it ends only when a test turns the clock.
 */
const later = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

// Twenty-five players give 25 packets a second, or 125 during one answer of five seconds. With at
// most 50 in a batch, a single call at a time would manage only 10 a second, so at least three
// have to overlap.
test('uploads keep up with a whole team over a network in which each answer takes five seconds', async () => {
  vi.useFakeTimers();
  const { queue, upload } = uploadTo(async (newPackets) => {
    expect(newPackets.length).toBeLessThanOrEqual(50);
    await later(5 * second);
    return newPackets;
  });
  const from = new Date();
  const drill = { from, to: new Date(from.getTime() + 60 * second), effort: 1 };
  const team = Array.from({ length: 25 }, (_, index) => new SimulatedWearer(`tap-${index}`, index).packets(drill));
  let most = 0;
  for (let at = 0; at < 60; at++) {
    for (const packets of team) {
      const packet = packets[at];
      if (packet) queue.add(packet);
      upload.added();
    }
    await vi.advanceTimersByTimeAsync(second);
    most = Math.max(most, queue.length);
  }
  // What comes in the time of two answers, and no more from minute to minute.
  expect(most).toBeLessThanOrEqual(300);
  // Time for three answers in a row, which is enough to empty the queue once nothing more is
  // added.
  await vi.advanceTimersByTimeAsync(15 * second);
  expect(queue.length).toBe(0);
});

test('packets that come during a slow upload are sent soon after it has failed', async () => {
  vi.useFakeTimers();
  let calls = 0;
  const { queue, upload } = uploadTo(async (newPackets) => {
    calls++;
    if (calls > 1) return newPackets;
    // Longer than the eight seconds in which packets are added, so all of them arrive while the
    // first call is still open.
    await later(10 * second);
    throw new Error('The server is busy');
  });
  const from = new Date();
  const drill = { from, to: new Date(from.getTime() + 8 * second), effort: 1 };
  for (const packet of new SimulatedWearer('tap', 1).packets(drill)) {
    queue.add(packet);
    upload.added();
    await vi.advanceTimersByTimeAsync(second);
  }
  // Packets under way still count in the queue: they leave it only when the server has confirmed
  // them.
  expect([calls, queue.length]).toEqual([1, 8]);
  // Ends at 16 seconds. The first call fails at 10 or later, which leaves the retry six seconds at
  // most, and that one call must carry all eight.
  await vi.advanceTimersByTimeAsync(8 * second);
  expect([calls, queue.length]).toEqual([2, 0]);
});

test('packets of a renamed transmitter go by its new name, which a phone may hear a moment after the old one', async () => {
  vi.useFakeTimers();
  const names = new Set<unknown>();
  const { server, ...sending } = uploadTo(async (newPackets) => {
    for (const { transmitterId } of newPackets) names.add(transmitterId);
    return newPackets;
  });
  const transmitter = new SimulatedTransmitter('Brovik-new');
  const bluetooth = new SimulatedPhone([transmitter]);
  // Taken before the spy replaces it, so that the mock can go on to the real scan.
  const { scan } = bluetooth;
  // Only the first scan hears the old name. The same id then turns up with the new one, and
  // `addItemToDeviceList` must drop the old entry instead of keeping both.
  vi.spyOn(bluetooth, 'scan').mockImplementationOnce((hear) => {
    hear({ id: transmitter.id, name: 'Brovik-old' });
    return scan(hear);
  });
  const gateway = new LocalBleDevices({}, { bluetooth, server, schema: new PacketSchema(server), ...sending });
  gateway.autoSyncDevices();
  await vi.advanceTimersByTimeAsync(minute);
  expect(names).toEqual(new Set(['Brovik-new']));
  expect(servedNames()).toEqual(['Brovik-new']);
  // Also empties the shared list, so the next test doesn't count this transmitter.
  gateway.stopAutoSync();
  transmitter.stop();
});

test('thirty transmitters, a network that goes and an app that is closed: each packet is stored once, for its player', async () => {
  const ann = await clientOf(served.url(), 'ann');
  const names = Array.from({ length: 30 }, (_, index) => `Brovik-${index + 1}`);
  const created = new Date();
  await players.insertMany(
    names.map((name) => ({ _id: `of ${name}`, coach: 'ann', teams: ['lions'], created, transmitterId: name })),
  );
  // Faked only after the client has connected and the players are stored, as both need real time.
  // `setImmediate` is left out because `pass` relies on real turns.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  const phone = new AnnsPhone(async (method, asked) => (await ann.call(method, asked)).result);
  const transmitters = names.map((name, index) => new SimulatedTransmitter(name, index));
  for (const transmitter of transmitters) phone.bluetooth.bring(transmitter);

  let app = phone.openApp();
  await phone.pass(minute / 2);
  // The phone has fewer links than there are transmitters. All thirty count as served only if each
  // gets its next turn within the 30 seconds of `isServed`.
  await phone.pass(minute, () => expect(servedNames()).toHaveLength(30));
  const [leaving] = transmitters as [SimulatedTransmitter];
  phone.bluetooth.takeAway(leaving.id);
  // Twice the 30 seconds for which a transmitter still counts as served after its last reading.
  await phone.pass(minute);
  expect(servedNames()).not.toContain(leaving.name);
  phone.bluetooth.bring(leaving);
  // A scan of 5 seconds and a pause of 15 make a new scan begin every 20, which leaves about ten
  // to link and read.
  await phone.pass(minute / 2);
  expect(servedNames()).toContain(leaving.name);

  phone.isOnline = false;
  await phone.pass(minute);
  // The others keep what they have: the phone has no room for it.
  expect(servedNames().length).toBeLessThanOrEqual(phone.bluetooth.mostLinks);
  // `processQueue` checks only every two seconds, so the queue may pass `mostWaiting` somewhat
  // before reading stops.
  expect(app.queue.length).toBeLessThan(220);
  phone.isOnline = true;
  await phone.pass(minute);
  phone.isOnline = false;
  // Leaves packets that exist only on the phone when the app is closed.
  await phone.pass(5 * second);
  app.close();
  // A call of the closed app that still waits in `ask` now goes out as well, while the new app
  // sends what was kept. The server can thus get a packet twice and must store it once.
  phone.isOnline = true;
  app = phone.openApp();
  await phone.pass(minute);

  const { connections, reads, writes } = phone.bluetooth.counts;
  // At least 365 seconds by the fake clock, so three a second allows roughly 1100 connections for
  // the whole run.
  const seconds = (Date.now() - created.getTime()) / second;
  expect(connections / seconds).toBeLessThan(3);
  expect(writes / seconds).toBeLessThan(3);
  expect(reads / seconds).toBeLessThan(130);

  // Measuring ends first, so `measured` is final and the last half minute can bring in the
  // remainder.
  for (const transmitter of transmitters) transmitter.stop();
  await phone.pass(minute / 2);
  app.close();
  // The queries below run outside `pass`, where nobody would turn a fake clock for them.
  vi.useRealTimers();
  for (const { name, measured } of transmitters) {
    const stored = await packetsWhere('"transmitterId" = $1 order by "reportTime"', [name]);
    // Compares the times in order, so a lost packet shows up as well as one stored twice.
    expect(stored.map(({ reportTime }) => reportTime?.getTime())).toEqual(measured);
    expect(new Set(stored.map(({ playerId }) => playerId))).toEqual(new Set([`of ${name}`]));
  }
});
