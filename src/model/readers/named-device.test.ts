import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SimulatedPhone } from '../../platform/bluetooth/simulated-phone';
import { BluetoothPromises, type SubscriptionReport } from './named-device.client';
import { SimulatedTransmitter } from './simulated-transmitter';
import { heartRateIn, transmitterProfile } from './transmitter-profile';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function setUp(deviceName: string) {
  const transmitter = new SimulatedTransmitter('TAP-1');
  const phone = new SimulatedPhone([transmitter, new SimulatedTransmitter('TAP-12')]);
  const device = new BluetoothPromises({ deviceName }, phone);
  const reports: SubscriptionReport[] = [];
  device.onDataSub = (report) => reports.push(report);
  return { transmitter, phone, device, reports };
}

test('what a named device sends is heard, after a lost link too, until it is let go', async () => {
  const { transmitter, phone, device, reports } = setUp('TAP-1');
  const linked = device.connectAndSubscribe(transmitterProfile.heartRate);
  await vi.advanceTimersByTimeAsync(3500);
  await linked;
  const [first, ...beats] = reports.splice(0);
  expect(first).toEqual({ status: 'subscribed' });
  expect(beats.length).toBeGreaterThan(0);
  for (const beat of beats) expect('value' in beat && heartRateIn(beat.value)).toBeGreaterThan(60);
  phone.lose(transmitter.id);
  await vi.advanceTimersByTimeAsync(4000);
  expect(reports.splice(0).length).toBeGreaterThan(2);
  // It refuses to send on the next link.
  vi.spyOn(phone, 'notify').mockRejectedValueOnce(new Error('refused'));
  phone.lose(transmitter.id);
  await vi.advanceTimersByTimeAsync(6000);
  expect(reports.splice(0).length).toBeGreaterThan(2);
  await device.clearPreviousConnections();
  await vi.advanceTimersByTimeAsync(4000);
  expect(reports).toEqual([]);
  expect(await phone.connectedDevices('180D')).toEqual([]);
});

test('a search for a named device that is not there fails', async () => {
  const { device } = setUp('TAP');
  const linked = expect(device.connectAndSubscribe(transmitterProfile.heartRate)).rejects.toMatchObject({
    name: 'failed',
  });
  await vi.advanceTimersByTimeAsync(5500);
  await linked;
});

test('a search for a device that is given up before it has begun ends all the same', async () => {
  const { phone, device } = setUp('TAP-1');
  const found = expect(device.startScan()).rejects.toBeInstanceOf(Error);
  device.stopScan();
  await found;
  await vi.advanceTimersByTimeAsync(2000);
  expect(await phone.knownDevices()).toEqual([]);
});

test('a device that is let go during the search is never linked', async () => {
  const { phone, device } = setUp('TAP-1');
  const linked = expect(device.connectAndSubscribe(transmitterProfile.heartRate)).rejects.toBeInstanceOf(Error);
  await vi.advanceTimersByTimeAsync(550);
  await device.clearPreviousConnections();
  await linked;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await phone.connectedDevices('180D')).toEqual([]);
});
