/*
 * Runs the path of a packet from a simulated transmitter over a simulated phone, through the
 * driver, into the stored queue and on to a mocked server, all on a faked clock. `setUp` builds
 * one such chain around a plain map that plays the browser's storage. A test then moves the clock
 * by hand and compares what was queued, shown and sent. Some tests call the driver directly,
 * others let a `LocalBleDevices` gateway do the linking over the same tools. As time stands still
 * between advances, the counts follow from the milliseconds passed, at one packet a second.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SimulatedPhone } from '../../platform/bluetooth/simulated-phone';
import { transmitterSchema } from '../packets/transmitter-schema';
import type { TapStreamRecord } from '../sensors/sensors';
import { LocalBleDevices, localBLEDeviceList } from './local-devices.client';
import { PacketQueue } from './packet-queue.client';
import { PacketSchema } from './packet-schema.client';
import { PacketUpload } from './packet-upload.client';
import { SimulatedTransmitter } from './simulated-transmitter';
import { TransmitterBleApi } from './transmitter-driver.client';
import { settingsPacket } from './transmitter-settings';

// Vitest hoists this above the imports, so the modules under test already load with the silent
// logger.
vi.mock('../messages/support.client', () => ({ logserver: () => {} }));

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-05T10:00:00.250Z') });
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
// The pending fake timers have to be cleared while the fake clock is still in place. After
// `useRealTimers` they could no longer be reached from here.
afterEach(() => {
  vi.restoreAllMocks();
  vi.clearAllTimers();
  vi.useRealTimers();
});

/**
 * `kept` can be filled beforehand to play a phone that starts with packets from an earlier run.
 * Tests read it afterwards to see what was really stored.
 */
function setUp(kept = new Map<string, string>()) {
  const transmitter = new SimulatedTransmitter('Brovik-1');
  const bluetooth = new SimulatedPhone([transmitter]);
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
    removeItem: (key: string) => void kept.delete(key),
  };
  const tapped: TapStreamRecord[] = [];
  const server = {
    getCurrentSchema: vi.fn(async () => transmitterSchema()),
    getForeignTransmitters: async () => ['Brovik-foreign'],
    storePacketsArrayFromApp: vi.fn(async (_: unknown) => [] as { clientId: unknown; transmitterId: unknown }[]),
    tapPacketStream: (record: TapStreamRecord) => void tapped.push(record),
  };
  // The queue gets the keys as they stand now, so whatever a test wants found at the start must be
  // in `kept` before `setUp`. The signed-in coach is `ann`.
  const queue = new PacketQueue(storage, [...kept.keys()], () => 'ann');
  const upload = new PacketUpload(queue, server);
  // A gateway built from these tools shares queue, server and phone with the driver, so the counts
  // cover both.
  const tools = { bluetooth, queue, upload, server, schema: new PacketSchema(server) };
  const driver = new TransmitterBleApi({ device: transmitter }, tools);
  return { transmitter, bluetooth, kept, queue, server, tapped, tools, driver };
}

/** Packets that wait for the server, of a sensor that nobody wears here. */
const waiting = (count: number) =>
  new Map(
    Array.from({ length: count }, (_, index) => [`clientId_${index}`, `{"clientId":"${index}","transmitterId":"far"}`]),
  );

test('the settings packet tells a transmitter the time, and to sum up each second', () => {
  const bytes = settingsPacket(new Date('2026-03-05T10:00:00.250Z'));
  const time = [0x20, 0x54, 0xa9, 0x69, 250, 0];
  expect([...bytes]).toEqual([...time, ...Array(30).fill(0), 0xe8, 0x03]);
});

test('what a transmitter has kept is read packet by packet, queued and shown', async () => {
  const { transmitter, driver, queue, kept, tapped } = setUp();
  // Five packets pile up before the link, and two more arrive in the 2.5 seconds after it: 7.5
  // seconds give the 7 whole ones expected below. The first sums up the second that ends at
  // 10:00:01.250.
  await vi.advanceTimersByTimeAsync(5000);
  driver.connectToDevice();
  await vi.advanceTimersByTimeAsync(2500);
  expect(transmitter.kept).toEqual([]);
  expect(transmitter.settings).toHaveLength(1);
  expect([queue.length, queue.countOf('Brovik-1'), kept.get('Brovik-1_packets')]).toEqual([7, 7, '7']);
  const [first] = tapped.map(({ data }) => data.storagePacket);
  expect(first).toMatchObject({
    gatewayName: 'Personal Device (App)',
    transmitterId: 'Brovik-1',
    dateStamp: new Date('2026-03-05T10:00:01.250Z'),
    batteryLife: 80,
    totalTime: 1000,
  });
  // The round trip through JSON turns the date into text, as storing did. Only the stored copy
  // names its collector.
  expect(JSON.parse(kept.get(`clientId_${first?.clientId}`) ?? '')).toEqual({
    ...JSON.parse(JSON.stringify(first)),
    collectedBy: 'ann',
  });
  expect(new Set(tapped.map(({ data }) => data.storagePacket.clientId)).size).toBe(7);
});

test('a silent transmitter gets the time again after 81 empty reads, and loses its link after five seconds', async () => {
  const { transmitter, driver, bluetooth } = setUp();
  // Stopped before a first second is over, it has no packet to give.
  transmitter.stop();
  const ended = vi.fn();
  driver.onDeviceDisconnect = ended;
  driver.connectToDevice();
  await vi.advanceTimersByTimeAsync(700);
  const { reads } = bluetooth.counts;
  // Goes in steps of 10 ms, for 5 seconds at most, and stops at the second settings packet. The
  // first was written when the link was made.
  for (let time = 0; transmitter.settings.length < 2 && time < 500; time++) await vi.advanceTimersByTimeAsync(10);
  expect(bluetooth.counts.reads - reads).toBeGreaterThan(70);
  expect(ended).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(ended).toHaveBeenCalledOnce();
  expect(await bluetooth.isConnected(transmitter.id)).toBe(false);
});

test('packets without a load are shown, and of 91 in a row only one is stored', async () => {
  const { driver, queue, tapped } = setUp();
  const packet = (load: number) => {
    // Set by hand, as this test never links. The schema holds nothing but the load, so the battery
    // level falls back to -1 at the end.
    driver.currentSchema = [{ key: 'traditionalPlayerLoad', type: 'Int32Array', offsetStart: 0, offsetEnd: 4 }];
    return new Uint8Array(Int32Array.of(load).buffer);
  };
  for (let time = 0; time < 90; time++) driver.readAndSendPacket(packet(-1));
  expect([queue.length, tapped.length]).toEqual([0, 90]);
  driver.readAndSendPacket(packet(-1));
  expect(queue.length).toBe(1);
  driver.readAndSendPacket(packet(1));
  expect([queue.length, tapped.length]).toEqual([2, 92]);
  expect(tapped[0]?.data.storagePacket.batteryLife).toBe(-1);
});

test('a link that breaks while a packet is read loses and doubles nothing', async () => {
  const { transmitter, driver, bluetooth, tapped } = setUp();
  bluetooth.answersIn = 300;
  driver.onDeviceDisconnect = () => driver.connectToDevice();
  driver.connectToDevice();
  for (let time = 0; time < 5; time++) {
    // 4321 is no multiple of the packets' 1000 ms, so the breaks come at shifting points of a
    // second: 321, 642, 963, 284 and 605 ms.
    await vi.advanceTimersByTimeAsync(4321);
    bluetooth.lose(transmitter.id);
  }
  // Without the stop, a packet measured just before the comparison could still be unread. The 20
  // seconds let the rest drain.
  transmitter.stop();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(tapped.map(({ data }) => data.storagePacket.dateStamp?.getTime())).toEqual(transmitter.measured);
});

test('a phone reads no transmitter while more than 200 packets wait to be sent, and goes on below 50', async () => {
  const { transmitter, bluetooth, queue, tapped, tools } = setUp(waiting(200));
  // With each upload failing, nothing leaves the queue unless the test removes it.
  tools.server.storePacketsArrayFromApp.mockRejectedValue(new Error('no network'));
  const gateway = new LocalBleDevices({}, tools);
  gateway.autoSyncDevices();
  await vi.advanceTimersByTimeAsync(10_000);
  // 200 is not yet too many, so one more packet is read. At 201 reading stops.
  expect([queue.length, tapped.length, gateway.dataStoppedTooManyPackets]).toEqual([201, 1, true]);
  const { reads } = bluetooth.counts;
  await vi.advanceTimersByTimeAsync(10_000);
  // Its battery alone.
  expect(bluetooth.counts.reads - reads).toBeLessThan(3);

  // 201 less 151 leaves 50, which is not below 50: the pause has to last. Removing one more makes
  // 49 and ends it.
  queue.remove(queue.first(151).map(({ clientId, transmitterId }) => ({ clientId, transmitterId })));
  await vi.advanceTimersByTimeAsync(3000);
  expect([queue.length, gateway.dataStoppedTooManyPackets]).toEqual([50, true]);
  queue.remove([{ clientId: '151', transmitterId: 'far' }]);
  await vi.advanceTimersByTimeAsync(3500);
  expect([transmitter.kept.length, gateway.dataStoppedTooManyPackets]).toEqual([0, false]);
  gateway.stopAutoSync();
});

test('a stopped gateway links to nobody, whatever a scan still finds', async () => {
  const { bluetooth, tools } = setUp();
  const gateway = new LocalBleDevices({}, tools);
  gateway.autoSyncDevices();
  await vi.advanceTimersByTimeAsync(2000);
  gateway.stopAutoSync();
  bluetooth.bring(new SimulatedTransmitter('Brovik-2'));
  // Counted after the stop, so links made in the first two seconds don't matter.
  const { connections } = bluetooth.counts;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(bluetooth.counts.connections).toBe(connections);
  expect(await bluetooth.connectedDevices('180D')).toEqual([]);
});

test('another club’s transmitter is left alone, and keeps what its players did', async () => {
  const { bluetooth, tapped, tools } = setUp();
  const foreign = new SimulatedTransmitter('Brovik-foreign');
  bluetooth.bring(foreign);
  const gateway = new LocalBleDevices({}, tools);
  gateway.autoSyncDevices();
  await vi.advanceTimersByTimeAsync(70_500);
  expect(tapped.length).toBeGreaterThan(60);
  // Reading takes packets off a transmitter, so equal lengths show that none was read.
  expect(foreign.kept).toHaveLength(foreign.measured.length);
  expect(localBLEDeviceList.get().map(({ device }) => device.name)).toEqual(['Brovik-1']);
  gateway.stopAutoSync();
});

test('a phone reads no transmitter before it has the schema of packets, which it asks for again', async () => {
  const { tapped, tools, transmitter } = setUp();
  // The first request fails and the second brings an empty schema, which must not count as one.
  // From the third on, the mock answers properly again.
  tools.server.getCurrentSchema.mockRejectedValueOnce(new Error('no answer')).mockResolvedValueOnce([]);
  const gateway = new LocalBleDevices({}, tools);
  gateway.autoSyncDevices();
  await vi.advanceTimersByTimeAsync(5500);
  expect(tools.server.getCurrentSchema.mock.calls.length).toBeGreaterThan(2);
  expect(tapped.length).toBe(transmitter.measured.length);
  gateway.stopAutoSync();
});

test('a phone that starts counts its stored packets anew, and sends none that another coach has collected', () => {
  const kept = waiting(3);
  kept.set('clientId_other', '{"clientId":"other","transmitterId":"far","collectedBy":"bob"}');
  kept.set('clientId_broken', '{');
  // Both stored counts are wrong on purpose. `far` has 4 packets, bob's included, although only 3
  // are ann's to send, and `gone` has none.
  kept.set('far_packets', '9').set('gone_packets', '4');
  const { queue } = setUp(kept);
  expect([queue.length, queue.countOf('far'), queue.countOf('gone')]).toEqual([3, 4, 0]);
  expect(kept.has('clientId_broken')).toBe(false);
  const held = [{ clientId: '1', transmitterId: 'far' }];
  // Removing the same packet twice lowers the count once, from 4 to 3.
  expect([queue.remove(held), queue.remove(held), queue.countOf('far')]).toEqual([1, 0, 3]);
});

test('a batch of packets is sent when it is full or two seconds old, and none for two seconds after a failure', async () => {
  // One short of a full batch: the first `read` makes 50 and sends at once.
  const { queue, server, driver } = setUp(waiting(49));
  const { storePacketsArrayFromApp } = server;
  const read = () => {
    driver.currentSchema = transmitterSchema();
    driver.readAndSendPacket(new Uint8Array(200).fill(1));
  };
  storePacketsArrayFromApp.mockRejectedValueOnce(new Error('no network'));
  read();
  expect(storePacketsArrayFromApp).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1000);
  read();
  expect(storePacketsArrayFromApp).toHaveBeenCalledTimes(1);
  // The server now hands back what it was given, which confirms the packets and lets the queue
  // drop them. The 51 that wait go out in two calls, hence three in all.
  storePacketsArrayFromApp.mockImplementation(async (upload) => (upload as { newPackets: [] }).newPackets);
  await vi.advanceTimersByTimeAsync(1000);
  expect(storePacketsArrayFromApp).toHaveBeenCalledTimes(3);
  expect([queue.length, queue.countOf('far')]).toEqual([0, 0]);
  read();
  // 1.9 seconds are too short for a lone packet to be sent; 200 ms later it is past two seconds
  // old.
  await vi.advanceTimersByTimeAsync(1900);
  expect(queue.length).toBe(1);
  await vi.advanceTimersByTimeAsync(200);
  expect(queue.length).toBe(0);
});
