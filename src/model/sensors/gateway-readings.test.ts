/*
 * Checks over real client connections who receives what gateways pass on, and what a gateway is
 * told to stream while somebody watches. The first test subscribes one client, sends the same
 * readings with a wrong key, with none and with the right one, and counts what reached the
 * subscription. The second follows the device list in a gateway's record as watchers come and go.
 * Both lean on the people, clubs and settings that the helpers set up beforehand.
 */
import { expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { players, users } from '../people/records.server';
import { gatewayReadingMethods } from './gateway-readings.server';
import { liveFeedPublications } from './live-feeds.server';
import { gateways } from './records.server';

const served = useEndpoint({
  methods: [gatewayReadingMethods, becoming],
  publications: [liveFeedPublications],
});
useSettingsOf({ GATEWAY_KEY: 'a key for gateways' });
useStore();
useClubs();

const muscles = {
  ...{ quad_right: 1, quad_left: 2, ham_right: 3, ham_left: 4, glute_right: 5, glute_left: 6 },
  ...{ quad_frequency_right: 7, quad_frequency_left: 8, hamstring_frequency_right: 9 },
  ...{ hamstring_frequency_left: 10, glute_frequency_right: 11, glute_frequency_left: 12 },
};
/**
 * One reading with all three parts, so a single call serves the three feeds; for tap-leo the
 * module's words are 60 and 7, the length of its id.
 */
const readingsOf = (transmitterId: string) => ({
  transmitterId,
  muscles,
  heart: { c: [1, 2], hr1: 1, hr2: 2, hr3: 3, hr4: 4, hr5: 5, hr6: 6 },
  module: { char: '2a37', sensorData: [60, transmitterId.length], deviceName: transmitterId },
});

async function send(key: string | undefined, ...transmitterIds: string[]): Promise<void> {
  const gateway = await WireClient.connect(served.url());
  await gateway.call('sendLiveReadings', { gatewayName: 'gate', key, readings: transmitterIds.map(readingsOf) });
}

const worn = ['tap-leo', 'tap-lea', 'tap-rex', 'unknown'];

// The last column counts readings from one accepted batch of four. The operator's four include the
// transmitter named unknown, while ann's two modules match the players she can also follow singly,
// leo and lea.
test.each([
  ['a player’s muscles', 'ann', 'memoryRealTimeEMGFeed', { playerId: 'leo' }, 1],
  ['the muscles of another club’s player', 'bob', 'memoryRealTimeEMGFeed', { playerId: 'leo' }, 0],
  ['the muscles of a player whom an assistant doesn’t see', 'some', 'memoryRealTimeEMGFeed', { playerId: 'lea' }, 0],
  ['any muscles for a coach', 'ann', 'memoryRealTimeEMGFeed', { playerId: 'any' }, 0],
  ['any muscles for an operator', 'root', 'memoryRealTimeEMGFeed', { playerId: 'any' }, 4],
  ['a player’s module', 'ann', 'memoryGatewayFeed', { playerIds: ['lea'] }, 1],
  ['all modules that a coach may see', 'ann', 'memoryGatewayFeed', { modules: 'all' }, 2],
  ['all modules that an assistant may see', 'some', 'memoryGatewayFeed', { modules: 'all' }, 1],
  ['all modules for an operator', 'root', 'memoryGatewayFeed', { modules: 'all' }, 4],
  ['all modules for nobody', '', 'memoryGatewayFeed', { modules: 'all' }, 0],
  ['heartbeats for a coach', 'ann', 'memoryRealTimeHRFeed', {}, 0],
  ['heartbeats for an operator', 'root', 'memoryRealTimeHRFeed', {}, 4],
])('who gets live readings from gateways: %s', async (_, userId, feed, asked, count) => {
  await users.upsert({ _id: 'root' }, { $set: { role: 'brovik-admin' }, $setOnInsert: { created: new Date() } });
  const client = userId ? await clientOf(served.url(), userId) : await WireClient.connect(served.url());
  await client.subscribe('live', feed, asked);
  // Had either refused call got through, the operator would count more than four.
  await send('another key', ...worn);
  await send(undefined, ...worn);
  await send('a key for gateways', ...worn);
  // A round trip on the watching connection lets earlier feed messages arrive first, which matters
  // most where the expected count is zero.
  await client.call('sayHello123');
  const items = client.documents().flatMap((message) => (message.msg === 'added' ? [message.collection] : []));
  expect(items.filter((name) => name === feed)).toHaveLength(count);
});

test('gateways stream a player’s muscles for as long as a coach watches', async () => {
  await gateways.insert({ name: 'zoo gate', orgId: 'zoo', config: { env: 'prod' } });
  const streamed = (...names: string[]) =>
    vi.waitFor(async () => {
      const devices = (await gateways.findOne({ name: 'zoo gate' }))?.config?.realTimeDevices ?? [];
      expect(devices.map(({ deviceName }) => deviceName)).toEqual(names);
    });
  // Two connections of one coach, each with its own subscription called live, so ending one leaves
  // the other in place.
  const [first, second] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'ann')];
  await first.subscribe('live', 'memoryRealTimeEMGFeed', { playerId: 'kit' });
  await second.subscribe('live', 'memoryRealTimeEMGFeed', { playerId: 'kit' });
  await streamed('tap-kit');
  first.send({ msg: 'unsub', id: 'live' });
  // Another transmitter for the player is another stream.
  await players.updateOne({ _id: 'kit' }, { $set: { transmitterId: 'tap-new' } });
  await streamed('tap-new');
  // The socket drops without an unsub, so the list must empty on a lost connection too.
  second.socket.terminate();
  await streamed();
});
