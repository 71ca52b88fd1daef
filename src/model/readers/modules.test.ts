import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BluetoothError } from '../../platform/bluetooth/bluetooth';
import { SimulatedPhone } from '../../platform/bluetooth/simulated-phone';
import type { ModuleReadingRecord } from '../sensors/sensors';
import { Ble } from './ble.client';
import { BluetoothCore } from './bluetooth-core.client';
import { BrovikModule } from './module-reader.client';
import { PlayerModule } from './player-module.client';
import { BluetoothDeviceCache } from './scanned-modules.client';
import { simulatedModule, simulatedPolledModule } from './simulated-devices';

const { heard, kept } = vi.hoisted(() => ({ heard: [] as ModuleReadingRecord[], kept: [] as unknown[] }));
vi.mock('../messages/support.client', () => ({ logserver: () => {} }));
vi.mock('../sensors/gateway-stream.client', () => ({
  gatewayStream: { sendLocalData: (reading: ModuleReadingRecord) => heard.push(reading) },
}));
vi.mock('../sensors/recordings.client', () => ({
  RawData: class {
    send = async (data: unknown) => void kept.push(data);
  },
}));

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  heard.length = 0;
  kept.length = 0;
});

const linksOf = (phone: SimulatedPhone) =>
  Promise.all([phone.connectedDevices(garment), phone.connectedDevices(polled)]);
const garment = '00000303-0001-0000-0000-000000000000';
const polled = '00000101-0001-0000-0000-000000000000';

test('a garment’s module is found by name, heard again after a loss, and silent once it is let go', async () => {
  const phone = new SimulatedPhone([simulatedModule('Brovik Bottom', 'bottom'), simulatedModule('Other', 'bottom')]);
  const bluetooth = new Ble(phone);
  const module = new PlayerModule({ moduleType: 'bottom', name: 'Brovik Bottom' }, bluetooth);
  // The page that uses it asks every two seconds until something comes.
  for (let time = 0; time < 4; time++) {
    void module.findAndConnect();
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(bluetooth.onNewDevice).toHaveLength(1);
  const last = heard.at(-1);
  expect(last).toMatchObject({
    deviceId: 'id-of-Brovik Bottom',
    deviceName: 'Brovik Top',
    service: '00000303000100000000000000000000',
  });
  expect(last?.sensorData).toHaveLength(10);
  expect(last?.packetCounter).toBe(last?.sensorData?.[9]);
  expect(new Set(heard.map(({ char }) => char)).size).toBe(3);

  phone.lose('id-of-Brovik Bottom');
  heard.length = 0;
  for (let time = 0; time < 5; time++) {
    void module.findAndConnect();
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(heard.length).toBeGreaterThan(0);

  module.disconnect();
  await vi.advanceTimersByTimeAsync(1000);
  heard.length = 0;
  await vi.advanceTimersByTimeAsync(5000);
  expect([heard, await linksOf(phone)]).toEqual([[], [[], []]]);
});

test('a module that was let go while it was being linked can be linked again', async () => {
  const phone = new SimulatedPhone([simulatedModule('Early', 'top')]);
  const module = new PlayerModule({ moduleType: 'top', name: 'Early' }, new Ble(phone));
  void module.findAndConnect();
  await vi.advanceTimersByTimeAsync(600);
  module.disconnect();
  await vi.advanceTimersByTimeAsync(6000);
  expect(heard).toEqual([]);
  void module.findAndConnect();
  await vi.advanceTimersByTimeAsync(3000);
  expect(heard.length).toBeGreaterThan(0);
  module.disconnect();
});

test('of two modules of one name only one is heard, until its link is lost', async () => {
  const twins = ['one', 'other'].map((id) => ({ ...simulatedModule('Twin', 'top'), id }));
  const phone = new SimulatedPhone(twins);
  const module = new PlayerModule({ moduleType: 'top', name: 'Twin' }, new Ble(phone));
  const hearFor = async (milliseconds: number) => {
    heard.length = 0;
    for (let passed = 0; passed < milliseconds; passed += 2000) {
      module.scanForDevice();
      await vi.advanceTimersByTimeAsync(2000);
    }
    return [...new Set(heard.map(({ deviceId }) => deviceId))];
  };
  const [first = '', ...others] = await hearFor(12_000);
  expect([twins.map(({ id }) => id).includes(first), others]).toEqual([true, []]);
  phone.takeAway(first);
  expect(await hearFor(12_000)).toEqual(twins.map(({ id }) => id).filter((id) => id !== first));
  module.disconnect();
});

test('the jump of a top module is its first byte', async () => {
  const phone = new SimulatedPhone([simulatedModule('Brovik Top', 'top')]);
  const module = new PlayerModule({ moduleType: 'top', name: 'Brovik Top' }, new Ble(phone));
  void module.findAndConnect();
  await vi.advanceTimersByTimeAsync(3000);
  expect(heard.at(-1)).toMatchObject({
    sensorData: [100],
    packetCounter: 100,
    char: '00001401000100000000000000000000',
  });
  module.disconnect();
});

test('a polled module is found, read in pairs, and each reading is kept, until somebody stops it', async () => {
  const phone = new SimulatedPhone([simulatedPolledModule('AA1 HR Monitor')]);
  const reader = new BrovikModule({}, new BluetoothCore(phone));
  const found = reader.listAvailableModules();
  await vi.advanceTimersByTimeAsync(1000);
  expect(found()).toMatchObject([{ name: 'AA1 HR Monitor', address: 'id-of-AA1 HR Monitor' }]);
  const linked = reader.connectToModule({ address: found()[0]?.address ?? '' });
  await vi.advanceTimersByTimeAsync(500);
  expect(await linked).toMatchObject({ isConnected: true });

  reader.startReadData();
  await vi.advanceTimersByTimeAsync(1050);
  // What fails then is nobody's fault: a rejection that nobody handles would fail this test.
  phone.lose('id-of-AA1 HR Monitor');
  await vi.advanceTimersByTimeAsync(1050);
  reader.stopReadData();
  await vi.advanceTimersByTimeAsync(5000);
  expect(kept.length).toBeGreaterThan(10);
  expect(kept.length).toBeLessThan(25);
  expect(kept.slice(0, 2)).toEqual([
    {
      ts: expect.any(Date),
      data: expect.objectContaining({ sensorData: expect.any(Array), gpId: expect.any(String) }),
    },
    {
      ts: expect.any(Date),
      data: expect.objectContaining({ gpId: (kept[0] as { data: { gpId: string } }).data.gpId }),
    },
  ]);
  expect(reader.sensorDataA()).toHaveLength(10);
  expect(reader.sensorDataB()).toHaveLength(10);
});

test('a link to a module that stands is used again, and one that was lost is cleared away before the next', async () => {
  const phone = new SimulatedPhone([simulatedModule('Top', 'top')]);
  const core = new BluetoothCore(phone);
  const address = 'id-of-Top';
  const ensure = async (milliseconds: number) => {
    const linked = core.ensureConnection({ address });
    await vi.advanceTimersByTimeAsync(milliseconds);
    return { ...(await linked), connections: phone.counts.connections };
  };
  expect(await ensure(300)).toMatchObject({ isConnected: true, connections: 1 });
  expect(await ensure(0)).toMatchObject({ isConnected: true, connections: 1 });
  phone.lose(address);
  expect(core.connectedDevices).toEqual([]);
  expect(await ensure(2300)).toMatchObject({ isConnected: true, connections: 2 });
});

test('a garment’s notifications begin and end in steps, and a phone that was not ready is asked again', async () => {
  const phone = new SimulatedPhone([simulatedModule('Steps', 'top')]);
  const core = new BluetoothCore(phone);
  void core.connectToDeviceNotifications('id-of-Steps', 'top');
  await vi.advanceTimersByTimeAsync(6000);
  expect(core.currentBleSubscriptions).toHaveLength(4);
  expect(heard.at(-1)).toMatchObject({ deviceId: 'id-of-Steps', deviceName: expect.any(String) });
  void core.disconnectFromDeviceNotifications('id-of-Steps');
  await vi.advanceTimersByTimeAsync(1000);
  heard.length = 0;
  await vi.advanceTimersByTimeAsync(4000);
  expect([heard, (await linksOf(phone))[0].length]).toEqual([[], 1]);
  await vi.advanceTimersByTimeAsync(1500);
  expect(await linksOf(phone)).toEqual([[], []]);

  phone.isOff = true;
  await expect(core.startScan()).rejects.toMatchObject({ name: 'initialize' });
  phone.isOff = false;
  vi.spyOn(phone, 'scan').mockRejectedValueOnce(new BluetoothError('initialize'));
  const told = vi.fn();
  core.onNewDevice = told;
  phone.bring(simulatedModule('New', 'top'));
  await core.startScan();
  await vi.advanceTimersByTimeAsync(3000);
  expect(told.mock.calls.flat().filter(({ name }) => name === 'New')).toHaveLength(1);
  expect(BluetoothDeviceCache.find({ name: 'New' })).toHaveLength(1);
});

test('two searches for modules at the same time both come to an end', async () => {
  const phone = new SimulatedPhone();
  const core = new BluetoothCore(phone);
  await Promise.all([core.startScan(), core.startScan()]);
  await vi.advanceTimersByTimeAsync(6000);
  phone.bring(simulatedModule('Late', 'top'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(await phone.knownDevices()).toEqual([]);
});
