/*
 * Stores packets and reads them back whole, to show that the way through columns and arrays loses
 * nothing and that the first packet with a `clientId` stays.
 */
import { expect, test } from 'vitest';
import { useStore } from '../../../test/store';
import { insertPackets, packetsWhere } from './packet-table.server';

useStore();

const at = new Date('2026-03-05T10:00:00.250Z');

test('a packet is read as it was stored, and storing it a second time adds nothing', async () => {
  const zones = { one: 1, two: 0, three: 0.062137, four: 0, five: 0 };
  // Quotes, commas and braces have a meaning in Postgres array literals, and ids travel in arrays.
  const packet = {
    clientId: 'a "quoted", {odd} one',
    transmitterId: 'tap-1',
    playerId: 'leo',
    reportTime: at,
    storedAt: at,
    distance: { totalDistance: 0.186411, distanceZones: zones },
    muscle: { rightQuad: 12.5, medianFrequency: { rightQuadMedianFrequency: 80 } },
    gps: { lat: 51.5, gpsLock: true },
    tag: { teamSessionId: 'monday', tagName: 'Sprints', tagSequence: 2 },
    sessionId: 'x1',
  };
  const other = { clientId: 'b', storedAt: at };
  // The same packet twice in one batch is one row, and only ids of new rows return.
  expect(await insertPackets([packet, packet, other])).toEqual([packet.clientId, 'b']);
  expect(await insertPackets([{ ...packet, reportTime: new Date() }])).toEqual([]);
  expect(await packetsWhere('"playerId" = $1', ['leo'])).toEqual([{ _id: packet.clientId, ...packet }]);
  // Columns that are null come back as missing keys.
  expect(await packetsWhere('"playerId" is null', [])).toEqual([{ _id: 'b', ...other }]);
});
