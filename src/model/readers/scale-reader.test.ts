/*
 * Runs the scale reader against a simulated phone on fake timers, and checks the weights, the
 * status messages and which links stay open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SimulatedPhone } from '../../platform/bluetooth/simulated-phone';
import { YunmaiScale } from './scale-reader.client';
import { simulatedScale } from './simulated-devices';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('of two scales in range the one counts on which somebody stands, and the weight stays when that person steps off', async () => {
  let kilos = 73;
  const phone = new SimulatedPhone([simulatedScale(0, 'YUNMAI-1'), simulatedScale(() => kilos, 'YUNMAI-2')]);
  const scale = new YunmaiScale(phone);
  const [weights, told]: [number[], string[]] = [[], []];
  scale.onNewStatus = (status) => told.push(status);
  scale.findScale(({ finalkilos }) => weights.push(finalkilos));
  await vi.advanceTimersByTimeAsync(3000);
  // From now on the notifications carry 0, which the reader drops, so 73 stays the only weight.
  kilos = 0;
  await vi.advanceTimersByTimeAsync(6000);
  // As a set, because the same weight comes again with each notification.
  expect(new Set(weights)).toEqual(new Set([73]));
  expect(new Set(told)).toEqual(new Set(['Found scale', 'Connected', 'Reading...']));
  // The first weight above 0 made the reader close its link to the other scale.
  expect(await phone.connectedDevices('FFE0')).toMatchObject([{ name: 'YUNMAI-2' }]);
  scale.stop();
  // Closing is asynchronous and stop does not wait for it.
  await vi.advanceTimersByTimeAsync(100);
  expect(await phone.connectedDevices('FFE0')).toEqual([]);
});

test('a scale can not be found while Bluetooth is off, which is said', async () => {
  const phone = new SimulatedPhone([simulatedScale(73)]);
  phone.isOff = true;
  const scale = new YunmaiScale(phone);
  const told = vi.fn();
  scale.onNewStatus = told;
  scale.findScale(() => {});
  // Longer than the scan of 5000 ms, so a second message after it would show up.
  await vi.advanceTimersByTimeAsync(6000);
  expect(told.mock.calls).toEqual([['Bluetooth is off or not allowed.']]);
});
