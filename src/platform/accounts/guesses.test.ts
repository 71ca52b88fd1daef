/*
 * Checks the limits on password guesses, sign-ups, messages and codes by counting how many calls
 * of a burst get through, then moving a fake clock and counting again. `guess` does this for
 * passwords, while `taken` and `fromOneNetwork` run the other limits as a caller from a given
 * address. What is owed stays in maps that outlast a test, so most names come from `newId`, which
 * keeps one test from using up the limit of another.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runAs } from '../ddp/caller.server';
import type { Failure } from '../failure';
import { newId } from '../ids';
import { log } from '../log.server';
import {
  countFirstCode,
  countInvitation,
  countNumber,
  countSignUp,
  countWeightOf,
  countWrongCode,
  countWrongPasscode,
  mayReport,
  mayTextSurvey,
  mayTextTo,
  startGuess,
} from './guesses.server';

// Debts are measured with `performance.now()`, so it is faked too. `vi.setSystemTime` then shifts
// the date alone, and `vi.advanceTimersByTime` moves both.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'performance'] }));
afterEach(() => void vi.useRealTimers());

const minutes = (count: number) => vi.advanceTimersByTime(count * 60_000);

/** How many of so many wrong guesses are let through. What isn't given is another one each time. */
function guess(times: number, at: { account?: string; network?: string; device?: string }): number {
  let taken = 0;
  for (let i = 0; i < times; i++) {
    const { account = newId(), network = newId(), device } = at;
    try {
      // The returned function is dropped, so the guess stays counted as wrong.
      startGuess(account, { network, device });
      taken++;
    } catch {}
  }
  return taken;
}

test('a clock that is a month ahead for a moment gives nobody more guesses, and locks nobody out afterwards', () => {
  const [account, network] = [newId(), newId()];
  const month = 31 * 24 * 60 * 60_000;
  expect(guess(20, { account, network })).toBe(10);
  for (const jump of [month, -month]) {
    vi.setSystemTime(Date.now() + jump);
    expect(guess(20, { account, network })).toBe(0);
  }
  // Ten guesses at 30 s each owe 300 s, just what five minutes pay. Refused guesses added nothing
  // to that.
  minutes(5);
  expect(guess(20, { account, network })).toBe(10);
});

test('guesses at one account from many networks are slowed down further, and a new network still has its first', () => {
  const account = newId();
  const taken = Array.from({ length: 200 }, () => guess(20, { account, network: newId() }));
  expect(taken.slice(0, 4)).toEqual([10, 10, 10, 10]);
  // Four networks with 10 guesses each reach the 40 that mark an attack, and from then on a new
  // network gets 2.
  expect(taken.slice(5)).toEqual(Array(195).fill(2));

  const network = newId();
  // Taken back at once, so both guesses are still there on the next line.
  startGuess(account, { network })();
  expect(guess(20, { account, network })).toBe(2);
  expect(guess(20, { account, network, device: 'known' })).toBe(10);
  minutes(5);
  // Two guesses at 4.5 minutes owe 9, of which 4 are left. The attack has faded by now, and the
  // usual pace lets through whoever owes no more than 4.5.
  expect(guess(1, { account, network })).toBe(1);
});

test('one network that tries many accounts is slowed down, and the known devices in it are not', () => {
  const network = newId();
  expect(guess(1000, { network })).toBe(100);
  expect(guess(1, { network, device: 'known' })).toBe(1);
  minutes(1);
  // At 3 s each, a minute pays for 20.
  expect(guess(1000, { network })).toBe(20);
});

/** How many are let through, one from each address. */
const taken = (addresses: readonly string[], what: () => unknown): number =>
  addresses.filter((address) => {
    try {
      // Some limits refuse by throwing and others by returning false; both count as refused.
      return runAs({ userId: null, session: null, connectionId: '', address, signIn: () => {} }, what) !== false;
    } catch {
      return false;
    }
  }).length;

/** How many of two thousand are let through from one network, and how many of as many more an hour later. */
function fromOneNetwork(what: () => unknown): [number, number] {
  // `newId()` runs once here, so all 2000 calls share one address.
  const addresses = Array(2000).fill(newId());
  const first = taken(addresses, what);
  minutes(60);
  return [first, taken(addresses, what)];
}

test.each([
  ['IPv4', (index: number) => `192.0.2.${index % 256}`],
  ['IPv6', (index: number) => `2001:db8:9:${index.toString(16)}::1`],
])('a stranger with many %s networks has a limit for all of them', (_, addressOf) => {
  const addresses = Array.from({ length: 5000 }, (_, index) => addressOf(index));
  // No IPv4 address comes more than 20 times, far below its own 200. What stops them is the shared
  // limit, ten times as high.
  expect(taken(addresses, countWrongPasscode)).toBe(2000);
  expect(taken(['203.0.113.7', '2001:db8:a::1'], countWrongPasscode)).toBe(2);
});

// Each pair is the burst, then what an hour pays back, at most the burst again. Sign-ups cost 3
// minutes each, so 20 return; log lines go 12 to a call, so 10,000 allow 833 full calls.
test.each<[string, () => unknown, [number, number]]>([
  ['phone numbers', () => countNumber('phone'), [1500, 1500]],
  ['new accounts', countSignUp, [30, 20]],
  ['wrong codes', countWrongCode, [300, 300]],
  ['wrong passcodes', countWrongPasscode, [200, 200]],
  ['invitations', () => countInvitation(newId()), [100, 100]],
  ['invitations of one address', () => countInvitation(`a+${newId()}@club.example`), [3, 3]],
  ['first sign-in codes of one coach’s players', () => countFirstCode('phone', 'ann'), [1000, 250]],
  ['surveys of one coach', () => mayTextSurvey({ phone: newId(), coachId: 'ann' }), [1000, 120]],
  ['surveys to one phone', () => mayTextSurvey({ phone: 'one', coachId: newId() }), [6, 0]],
  ['lines in the log', () => Array.from({ length: 12 }, mayReport).every(Boolean), [833, 833]],
  ['weights of one player', () => countWeightOf('leo'), [200, 12]],
  ['texts to one phone', () => mayTextTo({ phone: 'one' }), [5, 5]],
])('a stranger has a limit for %s', (_, what, taken) => expect(fromOneNetwork(what)).toEqual(taken));

test('the log names a network whose phones have to wait for their sign-in codes', () => {
  const told = vi.spyOn(log, 'info').mockImplementation(() => {});
  const caller = { userId: null, session: null, connectionId: 'any', address: '203.0.113.7', signIn: () => {} };
  const ask = () => runAs(caller, () => countNumber(newId()));
  for (let count = 0; count < 1500; count++) ask();
  expect(told).not.toHaveBeenCalled();
  expect(ask).toThrow('Too many attempts');
  expect(told.mock.lastCall?.[0]).toContain('The network 203.0.113.7 asks for more sign-in codes');
  told.mockRestore();
});

test('of many who come too early each is told a time that stays true, however many others wait or come', () => {
  const isIn = (device: string): number => {
    try {
      countFirstCode(device, 'school');
      return 0;
    } catch (error) {
      return Number((error as Failure).details);
    }
  };
  const pupils = Array.from({ length: 1100 }, () => newId());
  const early = pupils.flatMap((device) => ({ device, wait: isIn(device) })).filter(({ wait }) => wait > 0);
  expect(early).toHaveLength(100);
  // Codes cost 14.4 s each, so the hundredth in the queue waits 1440 s.
  expect(early.at(-1)?.wait).toBe(1440);
  let passed = 0;
  for (const { device, wait } of early) {
    expect(isIn(device)).toBe(wait - passed);
    vi.advanceTimersByTime((wait - passed) * 1000);
    passed = wait;
    // A newcomer still waits at the moment when the device's turn comes, because those in the
    // queue are charged already.
    expect(isIn(newId())).toBeGreaterThan(0);
    expect(isIn(device)).toBe(0);
  }
});

test('guesses with made-up names free nobody who is slowed down', () => {
  const account = newId();
  const network = newId();
  guess(1000, { network });
  expect(guess(11, { account, device: 'known' })).toBe(10);
  // More names than are remembered, so the cheapest are dropped. These owe 30 s each, and the two
  // slowed down above owe 300 s.
  for (let i = 0; i < 120_000; i++) startGuess(`${i}`, { network: '', device: `${i}` });
  expect([guess(1, { network }), guess(1, { account, device: 'known' })]).toEqual([0, 0]);
});

test('right passwords use up no guesses', () => {
  const [account, network] = [newId(), newId()];
  // Taking back must also undo the count for the attack, or 40 rounds would bring on the stricter
  // pace.
  for (let i = 0; i < 1000; i++) startGuess(account, { network })();
  expect(guess(20, { account, network })).toBe(10);
});
