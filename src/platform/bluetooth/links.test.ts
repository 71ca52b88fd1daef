/*
 * Drives the link keeping in `Links` and the shared scan through a `SimulatedPhone` whose delays
 * run on fake timers. Each test asks for a link or a scan, causes a loss, refusal or switch-off,
 * moves the clock and compares what was reported. The waits follow from the phone's 200 ms to
 * connect and the 1000 ms pause before another try, so changing either can shift the expected
 * lists.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BluetoothError } from './bluetooth';
import { type SimulatedDevice, SimulatedPhone } from './simulated-phone';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const battery = { service: '180F', characteristic: '2A19' };
const device = (id: string): SimulatedDevice => ({
  id,
  name: id,
  services: { '180f': { '2a19': { read: () => Uint8Array.of(80) } } },
});

/** Notes what is told of a link. */
function reports() {
  const told: string[] = [];
  return {
    told,
    connected: () => told.push('connected'),
    // A broken link comes without an error and is noted as "lost"; a failed try is noted by its
    // fault name, such as "failed" or "busy".
    lost: (error?: BluetoothError) => told.push(error?.name ?? 'lost'),
  };
}

test('a Bluetooth link that is to last comes back after each loss and each failure, until it is ended', async () => {
  const phone = new SimulatedPhone([device('one')]);
  const { told, ...hear } = reports();
  phone.connect('one', hear, { again: true });
  await vi.advanceTimersByTimeAsync(500);
  phone.lose('one');
  await vi.advanceTimersByTimeAsync(2000);
  // Open at 200, lost at 500, tried again at 1500 and open at 1700. `splice(0)` also empties the
  // list for the next stage.
  expect(told.splice(0)).toEqual(['connected', 'lost', 'connected']);
  const around = device('one');
  phone.takeAway('one');
  await vi.advanceTimersByTimeAsync(3000);
  phone.bring(around);
  await vi.advanceTimersByTimeAsync(2000);
  // Gone at 2500, the device fails tries at 3700 and 4900; back from 5500, it is linked by the try
  // that starts at 5900.
  expect(told.splice(0)).toEqual(['lost', 'failed', 'failed', 'connected']);
  await phone.disconnect('one');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told).toEqual([]);
  expect(await phone.isConnected('one')).toBe(false);
});

test('a Bluetooth link that was to be made only once isn’t made again after a loss', async () => {
  const phone = new SimulatedPhone([device('one')]);
  const { told, ...hear } = reports();
  phone.connect('one', hear);
  await vi.advanceTimersByTimeAsync(500);
  phone.lose('one');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told).toEqual(['connected', 'lost']);
});

test('a device that refuses what is asked of it on a new link gets another one', async () => {
  const phone = new SimulatedPhone([device('one')]);
  const { told, lost } = reports();
  const connected = vi.fn(async () => {}).mockRejectedValueOnce(new Error('refused'));
  phone.connect('one', { connected, lost }, { again: true });
  await vi.advanceTimersByTimeAsync(10_000);
  // The rejected `connected` makes `begin` end the link, which counts as a loss and brings the
  // second try.
  expect([told, connected.mock.calls.length]).toEqual([['lost'], 2]);
  expect(await phone.isConnected('one')).toBe(true);
});

test('a Bluetooth link that is ended before it stands never stands', async () => {
  const phone = new SimulatedPhone([device('one')]);
  const { told, ...hear } = reports();
  phone.connect('one', hear, { again: true });
  await phone.disconnect('one');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told).toEqual([]);
  await expect(phone.read('one', battery)).rejects.toMatchObject({ name: 'isDisconnected' });
  // The opening finishes at 200 ms but is ended at once, before `wasOpen` is set.
  await expect(phone.isConnected('one')).rejects.toMatchObject({ name: 'neverConnected' });
});

test('reports of a Bluetooth link go to whoever has asked for it last', async () => {
  const phone = new SimulatedPhone([device('one')]);
  const [before, after] = [reports(), reports()];
  phone.connect('one', before);
  await vi.advanceTimersByTimeAsync(500);
  phone.connect('one', after);
  // The new reports are told in a microtask, which needs a turn but no time.
  await vi.advanceTimersByTimeAsync(0);
  phone.lose('one');
  expect([before.told, after.told]).toEqual([['connected'], ['connected', 'lost']]);
  expect(phone.counts.connections).toBe(1);
});

test('a search goes on when Bluetooth was off for a moment', async () => {
  const phone = new SimulatedPhone();
  const heard = vi.fn();
  const end = await phone.scan(({ id }) => heard(id));
  phone.isOff = true;
  phone.isOff = false;
  phone.bring(device('one'));
  await vi.advanceTimersByTimeAsync(600);
  end();
  await vi.advanceTimersByTimeAsync(5000);
  // Had the first scan survived the switch-off, the device would be heard twice at 500 ms.
  expect(heard.mock.calls).toEqual([['one']]);
});

test('a phone without a link left refuses the next device', async () => {
  const phone = new SimulatedPhone([device('one'), device('two')]);
  phone.mostLinks = 1;
  phone.connect('one', reports());
  await vi.advanceTimersByTimeAsync(500);
  const { told, ...hear } = reports();
  phone.connect('two', hear);
  await vi.advanceTimersByTimeAsync(500);
  expect(told).toEqual(['busy']);
});
