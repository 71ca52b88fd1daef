/*
 * Checks, with a clock that the test sets itself, that a packet counts once, whether it is heard
 * live first or found in the server's figures first.
 */
import { expect, test, vi } from 'vitest';
import { HeardPackets } from './heard-packets';
import { LiveTransmitterTotalsRecord } from './transmitter-totals';

test('the live monitor adds to the server’s figures the packets that these don’t have yet', () => {
  vi.useFakeTimers({ now: 0 });
  const heard = new HeardPackets();
  const counted = new LiveTransmitterTotalsRecord('tap');
  /** Returns which ones are new. */
  const hear = (...ids: string[]) =>
    ids.filter((clientId) => {
      if (heard.has(clientId)) return false;
      heard.add({ clientId, transmitterId: 'tap', counted });
      return true;
    });
  const beside = (...latest: string[]) => heard.beside(latest).map(({ clientId }) => clientId);

  expect(hear('long stored', 'a', 'a')).toEqual(['long stored', 'a']);
  vi.setSystemTime(60_000);
  hear('stored', 'on its way');
  heard.ask();
  // The answer takes a while, in which more is measured.
  vi.setSystemTime(100_000);
  hear('next');
  expect(beside('stored', 'still to be heard')).toEqual(['on its way', 'next']);
  expect(hear('still to be heard', 'stored', 'next', 'new')).toEqual(['new']);
  heard.ask();
  // `stored` is missing from this list as well, yet it stays out: it was heard at 60 seconds, the
  // server was asked at 100, and a packet that old counts as stored.
  expect(beside('on its way', 'next')).toEqual(['new']);
});
