/*
 * Sends packets in by the live method and by upload, and checks which watchers of `memoryTAPFeed`
 * get them. A watcher has to subscribe before a packet is sent, because the feed keeps nothing for
 * later. Every case ends in `heardBy`, which returns what came since it was last asked, so a
 * second call sees new packets only. The tests that change players or access come after the table
 * of who sees what, which relies on the clubs as they were set up.
 */
import { expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { playerBiometricsMethods } from '../biometrics/player-biometrics.server';
import { players, teams, users } from '../people/records.server';
import { liveFeedMethods, liveFeedPublications } from './live-feeds.server';
import { gateways } from './records.server';

/**
 * The upload is served beside the live method, since packets from both pass through the same
 * memory of what was already sent on.
 */
const served = useEndpoint({
  methods: [liveFeedMethods, playerBiometricsMethods, becoming],
  publications: [liveFeedPublications],
});
useSettingsOf({ GATEWAY_KEY: 'a key for gateways' });
useStore();
useClubs();

let sent = 0;
/**
 * Each packet needs a `clientId` of its own: the server remembers those it passed on, across tests
 * too, and would drop a repeated one without a word.
 */
const packetOf = (transmitterId: string) => ({
  clientId: `packet ${++sent}`,
  transmitterId,
  dateStamp: new Date(),
  reportTime: new Date(),
  heart: { bpm: 120 },
});
type Packet = ReturnType<typeof packetOf>;
/**
 * `more` comes last, so a gateway can put its own name in place of the app's and add its key.
 */
const stream = (phone: WireClient, storagePacket: Packet, more = {}) =>
  phone.call('tapPacketStream', { gatewayName: 'Personal Device (App)', data: { storagePacket }, ...more });
const upload = (phone: WireClient, newPackets: readonly Packet[], more = {}) =>
  phone.call('storePacketsArrayFromApp', { newPackets, ...more });

/** The transmitters of the packets that have come to the client, which forgets them. */
async function heardBy(client: WireClient): Promise<string[]> {
  // The answer comes after whatever was sent to this client before it, so an empty list means that
  // nothing was passed on, not that it was read too early.
  await client.call('sayHello123');
  return client.documents().flatMap((message) => {
    if (message.msg !== 'added' || message.collection !== 'memoryTAPFeed') return [];
    const { data } = (message.fields ?? {}) as { data: { data: { storagePacket: Packet } } };
    return data.data.storagePacket.transmitterId;
  });
}

async function watcher(userId: string, asked: object): Promise<WireClient> {
  const client = userId ? await clientOf(served.url(), userId) : await WireClient.connect(served.url());
  await client.subscribe('live', 'memoryTAPFeed', asked);
  return client;
}

const ofTeam = { transmitterId: 'all', teamId: 'lions' };

// Expected transmitters are in the order of sending. A team narrows the choice: a transmitter worn
// outside it gives nothing. `all` without a team is for administrators, who also get `x`, which no
// player wears.
test.each([
  ['the coach of the team', 'ann', ofTeam, ['tap-leo', 'tap-lea']],
  ['an assistant who sees all', 'all', ofTeam, ['tap-leo', 'tap-lea']],
  ['an assistant who sees one player', 'some', ofTeam, ['tap-leo']],
  ['an assistant who sees a group', 'grouped', ofTeam, ['tap-lea']],
  ['an assistant who sees nobody', 'none', ofTeam, []],
  ['another coach', 'bob', ofTeam, []],
  ['somebody not signed in', '', ofTeam, []],
  ['a coach, of one transmitter', 'ann', { transmitterId: 'tap-kit' }, ['tap-kit']],
  ['a coach, of another team’s transmitter', 'ann', { transmitterId: 'tap-kit', teamId: 'lions' }, []],
  ['a coach, of another club’s transmitter', 'bob', { transmitterId: 'tap-leo' }, []],
  ['a coach, of one player', 'ann', { playerIds: ['lea'], teamId: 'lions' }, ['tap-lea']],
  ['a coach, of another club’s player', 'bob', { playerIds: ['lea', 'rex'] }, ['tap-rex']],
  ['a coach, of everything', 'ann', { transmitterId: 'all' }, []],
  ['a coach, of nothing', 'ann', {}, []],
  [
    'an administrator, of everything',
    'root',
    { transmitterId: 'all' },
    ['tap-leo', 'tap-lea', 'tap-kit', 'x', 'tap-rex', 'tap-kit'],
  ],
])('who gets which live packets: %s', async (_, userId, asked, expected) => {
  if (userId === 'root') await users.insert({ _id: 'root', role: 'brovik-admin', created: new Date() });
  const client = await watcher(userId, asked);
  const phone = await clientOf(served.url(), 'ann');
  for (const transmitterId of ['tap-leo', 'tap-lea', 'tap-kit', 'x']) await stream(phone, packetOf(transmitterId));
  // The last one is none of his players'.
  const stranger = await clientOf(served.url(), 'bob');
  // Bob's `tap-kit` is a new packet and no repeat, yet it isn't taken as one of Kit's: the
  // administrator gets it as a second one, while Ann, who watches that transmitter, gets only her
  // own.
  for (const transmitterId of ['tap-rex', 'tap-kit']) await stream(stranger, packetOf(transmitterId));
  expect(await heardBy(client)).toEqual(expected);
});

test('a packet that comes both live and by upload is passed on once, whichever comes first', async () => {
  const client = await watcher('ann', ofTeam);
  const phone = await clientOf(served.url(), 'ann');
  const [first, second] = [packetOf('tap-leo'), packetOf('tap-lea')];
  await stream(phone, first);
  // Passes on just `second`, as `first` came live before. Both calls after this bring nothing new.
  await upload(phone, [first, second]);
  await stream(phone, second);
  await upload(phone, [first, second]);
  expect(await heardBy(client)).toEqual(['tap-leo', 'tap-lea']);
});

test('an assistant who may no longer see a player gets no more live packets of that player', async () => {
  const client = await watcher('some', ofTeam);
  const phone = await clientOf(served.url(), 'ann');
  await stream(phone, packetOf('tap-leo'));
  expect(await heardBy(client)).toEqual(['tap-leo']);
  await users.updateOne({ _id: 'some' }, { $set: { 'access.0.playerArray': ['kit'] } });
  // The change reaches the open subscription a little later. Each try sends a new packet, since
  // one sent too early may still arrive, and `heardBy` clears it away for the next try.
  await vi.waitFor(async () => {
    await stream(phone, packetOf('tap-leo'));
    expect(await heardBy(client)).toEqual([]);
  });
});

test('a player who is given a transmitter is followed live by it at once', async () => {
  const client = await watcher('ann', { playerIds: ['kit'] });
  const phone = await clientOf(served.url(), 'ann');
  await stream(phone, packetOf('tap-lent'));
  expect(await heardBy(client)).toEqual([]);
  await players.updateOne({ _id: 'kit' }, { $set: { transmitterId: 'tap-lent' } });
  // Unlike above there is no waiting: the wearer is looked up for each packet, so the very first
  // one after the change must arrive. The one sent before it is not made up for.
  await stream(phone, packetOf('tap-lent'));
  expect(await heardBy(client)).toEqual(['tap-lent']);
});

test('live packets of a transmitter that two clubs claim go to the club that sends them', async () => {
  // Rex is one of Bob's players, so now both clubs have a player with `tap-leo`, and the sender
  // decides whose packet it is.
  await players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'tap-leo' } });
  const [ann, bob] = [await watcher('ann', ofTeam), await watcher('bob', { transmitterId: 'all', teamId: 'dogs' })];
  await stream(await clientOf(served.url(), 'ann'), packetOf('tap-leo'));
  expect([await heardBy(ann), await heardBy(bob)]).toEqual([['tap-leo'], []]);

  // A gateway isn't signed in and stands for its organisation, so the team needs the same one for
  // Leo to be found as the wearer.
  await teams.updateOne({ _id: 'lions' }, { $set: { orgId: 'zoo' } });
  await gateways.insert({ name: 'gate', orgId: 'zoo' });
  const gateway = await WireClient.connect(served.url());
  const known = { gatewayName: 'gate', key: 'a key for gateways' };
  await stream(gateway, packetOf('tap-leo'), known);
  // This is another packet than the live one before, so Ann gets two.
  await upload(gateway, [packetOf('tap-leo')], known);
  expect([await heardBy(ann), await heardBy(bob)]).toEqual([['tap-leo', 'tap-leo'], []]);
  // Without the right key neither way is open to a caller who isn't signed in: none of these six
  // packets may reach Ann.
  for (const key of [undefined, '', 'another']) {
    await stream(gateway, packetOf('tap-leo'), { ...known, key });
    expect((await upload(gateway, [packetOf('tap-leo')], { ...known, key })).result).toBeUndefined();
  }
  expect(await heardBy(ann)).toEqual([]);
});
