import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newId } from '../ids';
import { networkOf, startGuess } from './guesses.server';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

const minutes = (count: number) => vi.setSystemTime(Date.now() + count * 60_000);

/** How many of so many wrong guesses are let through. */
function guess(times: number, account: () => string, network: () => string, device?: string): number {
  let taken = 0;
  for (let i = 0; i < times; i++) {
    try {
      startGuess(account(), { network: network(), device });
      taken++;
    } catch {}
  }
  return taken;
}

test('an attack from many networks slows each of them further, and never bars the first guess from another', () => {
  const account = newId();
  const attackers = Array.from({ length: 200 }, newId);
  const taken = attackers.map((network) =>
    guess(
      20,
      () => account,
      () => network,
    ),
  );
  expect(taken.slice(0, 4)).toEqual([10, 10, 10, 10]);
  expect(taken.slice(5)).toEqual(Array(195).fill(2));

  const home = newId();
  startGuess(account, { network: home })();
  expect(
    guess(
      20,
      () => account,
      () => home,
    ),
  ).toBe(2);
  expect(
    guess(
      20,
      () => account,
      () => home,
      'known device',
    ),
  ).toBe(10);
  minutes(5);
  expect(
    guess(
      1,
      () => account,
      () => home,
    ),
  ).toBe(1);
});

test('one network that tries many accounts is slowed down, and those who share it with known devices are not', () => {
  const club = newId();
  expect(guess(1000, newId, () => club)).toBe(100);
  expect(guess(1, newId, () => club, 'known device')).toBe(1);
  minutes(1);
  expect(guess(1000, newId, () => club)).toBe(20);
});

test('right passwords cost nothing', () => {
  const [account, club] = [newId(), newId()];
  for (let i = 0; i < 1000; i++) startGuess(account, { network: club })();
  expect(
    guess(
      20,
      () => account,
      () => club,
    ),
  ).toBe(10);
});

test.each([
  ['::ffff:10.1.2.3', '10.1.2.3'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['2001:db8::5:6', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
  ['2001:db8:1:2::', '2001:db8:1:2'],
])('%s belongs to the network %s', (address, network) => expect(networkOf(address)).toBe(network));
