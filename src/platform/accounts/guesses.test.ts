import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newId } from '../ids';
import { networkOf, startGuess } from './guesses.server';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

const minutes = (count: number) => vi.setSystemTime(Date.now() + count * 60_000);

/** How many of so many wrong guesses are let through. What isn't given is another one each time. */
function guess(times: number, at: { account?: string; network?: string; device?: string }): number {
  let taken = 0;
  for (let i = 0; i < times; i++) {
    const { account = newId(), network = newId(), device } = at;
    try {
      startGuess(account, { network, device });
      taken++;
    } catch {}
  }
  return taken;
}

test('an attack from many networks slows each of them further, and never bars the first guess from another', () => {
  const account = newId();
  const taken = Array.from({ length: 200 }, () => guess(20, { account, network: newId() }));
  expect(taken.slice(0, 4)).toEqual([10, 10, 10, 10]);
  expect(taken.slice(5)).toEqual(Array(195).fill(2));

  const network = newId();
  startGuess(account, { network })();
  expect(guess(20, { account, network })).toBe(2);
  expect(guess(20, { account, network, device: 'known' })).toBe(10);
  minutes(5);
  expect(guess(1, { account, network })).toBe(1);
});

test('one network that tries many accounts is slowed down, and the known devices in it are not', () => {
  const network = newId();
  expect(guess(1000, { network })).toBe(100);
  expect(guess(1, { network, device: 'known' })).toBe(1);
  minutes(1);
  expect(guess(1000, { network })).toBe(20);
});

test('right passwords cost nothing', () => {
  const [account, network] = [newId(), newId()];
  for (let i = 0; i < 1000; i++) startGuess(account, { network })();
  expect(guess(20, { account, network })).toBe(10);
});

test.each([
  ['::ffff:10.1.2.3', '10.1.2.3'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['2001:db8::5:6', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
  ['2001:db8:1:2::', '2001:db8:1:2'],
])('%s belongs to the network %s', (address, network) => expect(networkOf(address)).toBe(network));
