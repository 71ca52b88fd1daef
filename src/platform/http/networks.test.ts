/*
 * Checks that `networkOf` keeps an IPv4 address whole and cuts others to four groups.
 */
import { expect, test } from 'vitest';
import { networkOf } from './networks.server';

// `2001:db8::5:6` names four groups, so four zeros fill the gap and two remain.
test.each([
  ['::ffff:10.1.2.3', '10.1.2.3'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['2001:db8::5:6', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
  ['2001:db8:1:2::', '2001:db8:1:2'],
])('the address %s belongs to the network %s', (address, network) => expect(networkOf(address)).toBe(network));
