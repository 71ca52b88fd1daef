/*
 * Sends packets through the server's methods as coaches, strangers and gateways, then compares the
 * answer with what the table holds. The two differ on purpose: an upload is answered packet by
 * packet, whether or not a packet was stored, so most checks need both. Rows that an upload would
 * mend or drop are written with `insertPackets` directly, to give the upkeep functions something
 * to do. The tests share one server address and one change to the players, which makes a
 * transmitter count in two clubs.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { log } from '../../platform/log.server';
import { countStored } from '../../platform/store/room.server';
import { playerBiometricsMethods } from '../biometrics/player-biometrics.server';
import { players } from '../people/records.server';
import { gateways } from '../sensors/records.server';
import { believedBy } from './packet-selection.server';
import { insertPackets, packetsWhere } from './packet-table.server';
import { cleanUpJunkPackets, fixBadReportTimesWithProcessedAt } from './upkeep.server';
import { hearPackets } from './upload.server';

const served = useEndpoint({ methods: [playerBiometricsMethods, becoming], publications: [] });
useSettingsOf({ GATEWAY_KEY: 'a key for gateways' });
useStore();
useClubs();
// From here on both leo and rex wear tap-leo. Who sends then decides: the same transmitter gives
// leo for ann and rex for bob, and it is foreign to neither of them.
beforeAll(() => players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'tap-leo' } }));

const reportTime = '2026-03-05T10:00:00.250Z';
/**
 * Gives undefined if the server refuses the call, since only `result` is passed on; an accepted
 * call gives one entry for each packet.
 */
const upload = async (coach: string, ...newPackets: unknown[]) =>
  (await (await clientOf(served.url(), coach)).call('storePacketsArrayFromApp', { newPackets })).result;
const storedAs = async (clientId: string) => (await packetsWhere('"clientId" = $1', [clientId]))[0];

// Seven entries go in and two are stored. The junk one is dropped for its `totalTime`, the others
// because no storable packet comes out of them, yet each is confirmed, as a phone would otherwise
// send it again forever.
test('every packet that a phone uploads is confirmed, stored once and passed on once', async () => {
  const heard = vi.fn();
  const stop = hearPackets((packets) => packets.map(({ clientId }) => heard(clientId)));
  const packet = { clientId: 'first', transmitterId: 'tap-leo', reportTime, load: { traditionalPlayerLoad: 7 } };
  const sent = [
    packet,
    { ...packet, clientId: 'second', load: null, heart: { bpm: Number.NaN } },
    { ...packet, clientId: 'junk', totalTime: 65_535 },
    { ...packet, clientId: 'odd', speed: { avgSpeed: 'fast' } },
    { ...packet, clientId: 'endless', distance: { totalDistance: 1e300 } },
    { transmitterId: 'tap-leo' },
    null,
  ];
  // The answer is built from what was sent, not from what was stored, so it keeps the order and
  // the length. A missing id comes back as null, and so does everything of an entry that is null
  // itself.
  const held = await upload('ann', ...sent);
  expect(held).toEqual([
    ...['first', 'second', 'junk', 'odd', 'endless', null].map((clientId) => ({ clientId, transmitterId: 'tap-leo' })),
    { clientId: null, transmitterId: null },
  ]);
  // Phones mend their clocks: what was sent before is the same packet at another time, too.
  expect(await upload('ann', ...sent, { ...packet, reportTime: new Date() })).toHaveLength(8);
  // Listeners stay in a set of the upload module, so this one would go on hearing the packets of
  // later tests.
  stop();
  expect(heard.mock.calls.flat()).toEqual(['first', 'second']);
  // The condition goes into the query as text, which lets it carry the order too. The second
  // packet must have neither `load` nor `heart`: null and NaN leave no field behind. The first
  // keeps its original `reportTime` although a copy with another one came later.
  expect(await packetsWhere('true order by "clientId"', [])).toEqual([
    expect.objectContaining({ ...packet, reportTime: new Date(reportTime), playerId: 'leo' }),
    {
      _id: 'second',
      clientId: 'second',
      transmitterId: 'tap-leo',
      playerId: 'leo',
      reportTime: new Date(reportTime),
      storedAt: expect.any(Date),
    },
  ]);
});

test('made-up packets come no faster than transmitters can have kept them, and end when an account has filled its room', async () => {
  // Keeps the lines out of the output and records them for the checks at the end.
  const told = vi.spyOn(log, 'info').mockImplementation(() => {});
  const send = async (coach: string, count: number) =>
    (await clientOf(served.url(), coach)).call('storePacketsArrayFromApp', { newPackets: Array(count).fill(null) });
  const began = performance.now();
  // Room is asked for by the length of the array, before anything is sorted out, so even nulls use
  // it up. These are 53,000 packets, and the server has to hold them back for more than two
  // seconds in all.
  for (let sent = 0; sent < 53; sent++) await send('nobody', 1000);
  expect(performance.now() - began).toBeGreaterThan(2000);
  expect(await send('ann', 50)).toHaveProperty('result');

  // Counts the records for the account directly, as sending so many would take far too long. The
  // owner is named as in the log line that is expected below.
  countStored({ records: 1_950_000, owner: 'user nobody' });
  expect(await send('nobody', 50)).toMatchObject({ error: { error: 'too-many-requests' } });
  expect(await send('ann', 50)).toHaveProperty('result');
  // Copied before the spy is restored, as restoring can drop the recorded calls.
  const lines = told.mock.calls.map(([line]) => line);
  told.mockRestore();
  expect(lines).toContainEqual(expect.stringMatching(/^The user nobody /));
  expect(lines).not.toContainEqual(expect.stringMatching(/^The user ann /));
});

test('the server decides to which player and session a packet belongs, not its sender', async () => {
  // Fields that only the server may set, or that it doesn't know. `toEqual` below fails if one of
  // them gets through.
  const foreign = { teamId: 'dogs', tag: { teamSessionId: 'x' }, hideData: true, storedAt: new Date(0), other: 1 };
  const packet = { transmitterId: 'tap-lea', reportTime, ...foreign };
  // A named player goes before the transmitter's wearer, so the first counts for kit though lea
  // wears tap-lea. Ann doesn't coach rex, so the second falls back to lea. Nobody wears the third
  // one's transmitter, and it is stored without a player.
  await upload(
    'ann',
    { ...packet, clientId: 'named', playerId: 'kit' },
    { ...packet, clientId: 'foreign', playerId: 'rex' },
    { ...packet, clientId: 'nobody', transmitterId: 'lost' },
  );
  await upload('bob', { ...packet, clientId: 'own', transmitterId: 'tap-leo' });
  const { storedAt, ...named } = (await storedAs('named')) ?? {};
  expect(named).toEqual({
    _id: 'named',
    clientId: 'named',
    transmitterId: 'tap-lea',
    playerId: 'kit',
    reportTime: new Date(reportTime),
  });
  // The sender claimed 1970; the time has to come from the server's clock.
  expect(Date.now() - Number(storedAt)).toBeLessThan(60_000);
  expect((await storedAs('foreign'))?.playerId).toBe('lea');
  expect((await storedAs('nobody'))?.playerId).toBeUndefined();
  expect((await storedAs('own'))?.playerId).toBe('rex');

  const stranger = await WireClient.connect(served.url());
  const refused = await stranger.call('storePacketsArrayFromApp', { newPackets: [{ ...packet, clientId: 'refused' }] });
  expect([refused.result, await storedAs('refused')]).toEqual([undefined, undefined]);
});

test('a packet counts for a player only from a coach of its team or a gateway, and not with a time far ahead', async () => {
  const reportIn = (days: number) => new Date(Date.now() + days * 86_400_000);
  const send = async (coach: string, more: object = {}) => {
    // The names of the extra fields keep the ids apart, such as "of ann reportTime" and "of ann
    // reportTime,gatewayName". With the same id, the second packet would count as already stored
    // and the check would read the first.
    const clientId = `of ${coach} ${Object.keys(more)}`;
    expect(await upload(coach, { clientId, transmitterId: 'tap-lea', reportTime, ...more })).toHaveLength(1);
    const { playerId, senderId } = (await storedAs(clientId)) ?? {};
    return playerId ?? `sent by ${senderId}`;
  };
  expect(await send('ann')).toBe('lea');
  expect(await send('ann', { reportTime: reportIn(0.9) })).toBe('lea');
  // Two days ahead is too far, so no wearer is looked up and only the sender is noted. The
  // `gatewayName` lies on the packet, not beside `newPackets`, so it doesn't turn ann into a
  // gateway.
  expect(await send('ann', { reportTime: reportIn(2), gatewayName: 'x' })).toBe('sent by ann');
  // It doesn't see her, but its phone collects for the whole team.
  expect(await send('some')).toBe('lea');
  expect(await send('none')).toBe('sent by none');
  expect(await send('bob')).toBe('sent by bob');
  // Naming the player doesn't help: players whom the sender doesn't coach are left out before
  // either the id or the transmitter is looked up.
  expect(await send('bob', { playerId: 'lea' })).toBe('sent by bob');

  const gateway = await WireClient.connect(served.url());
  // The same connection without a sign-in sends twice, so the key alone makes the difference.
  for (const key of ['a guess', 'a key for gateways']) {
    const newPackets = [{ clientId: key, transmitterId: 'tap-lea', reportTime }];
    await gateway.call('storePacketsArrayFromApp', { newPackets, gatewayName: 'gate', key });
  }
  expect([await storedAs('a guess'), await storedAs('a key for gateways')]).toMatchObject([
    undefined,
    { playerId: 'lea' },
  ]);
});

test('a gateway’s packets go to players of its organisation, and to others only where nobody else can be meant', async () => {
  await gateways.insertMany([{ name: 'zoo gate', orgId: 'zoo' }, { name: 'any gate' }]);
  const stranger = { coach: 'bob', teams: ['dogs'], created: new Date() };
  // Both clubs say that they have it, the other one first.
  await players.insertMany([
    { ...stranger, _id: 'ron', transmitterId: 'tap-kit' },
    { ...stranger, _id: 'roy', transmitterId: 'lent' },
    { ...stranger, _id: 'ray', transmitterId: 'claimed' },
    { ...stranger, _id: 'rob', transmitterId: 'claimed' },
  ]);
  const gateway = await WireClient.connect(served.url());
  const brought = async (gatewayName: string, transmitterId: string) => {
    const clientId = `${transmitterId} by ${gatewayName}`;
    const newPackets = [{ clientId, transmitterId, reportTime }];
    await gateway.call('storePacketsArrayFromApp', { newPackets, gatewayName, key: 'a key for gateways' });
    const { playerId, senderId } = (await storedAs(clientId)) ?? {};
    return [playerId, senderId];
  };
  // Kit and ron both wear tap-kit. For the gateway of the zoo its own player wins; the other
  // gateway has no organisation, and a transmitter with two wearers is then given to neither.
  expect(await brought('zoo gate', 'tap-kit')).toEqual(['kit', undefined]);
  expect(await brought('any gate', 'tap-kit')).toEqual([undefined, '']);
  // Roy is the only wearer, so he gets the packet even from the gateway of another organisation.
  for (const gate of ['zoo gate', 'any gate']) expect(await brought(gate, 'lent')).toEqual(['roy', undefined]);
  // Later the organisation may say whose these are, and nobody else.
  expect(await brought('zoo gate', 'claimed')).toEqual([undefined, 'zoo']);
  // Nobody wears this one. A gateway with an organisation still leaves its name as sender, while
  // one without leaves none, as there is no dispute to note.
  expect(await brought('zoo gate', 'spare')).toEqual([undefined, 'zoo']);
  expect(await brought('any gate', 'spare')).toEqual([undefined, undefined]);
  const asked = ['tap-kit', 'claimed'];
  // Tap-kit is worn in both clubs and so is undisputed for neither. Both wearers of the claimed
  // one are in the dogs, which makes it undisputed for them alone.
  expect(await believedBy(['kites'], asked)).toEqual({ senderIds: ['ann', 'zoo'], undisputed: [] });
  expect(await believedBy(['dogs'], asked)).toEqual({ senderIds: ['bob'], undisputed: ['claimed'] });
});

test('a transmitter that lost its clock gets the time of the phone, at once and at every start', async () => {
  const processedAt = new Date('2026-03-05T10:00:01Z');
  // Five seconds after the start of 1970, as from a clock that began at zero.
  const lost = { reportTime: new Date(5000), dateStamp: new Date(5000), processedAt, transmitterId: 'tap-lea' };
  await upload('ann', { ...lost, clientId: 'late' });
  const stored = { ...lost, storedAt: new Date() };
  // Goes around the upload, which would have mended or dropped these before they reached the
  // table.
  await insertPackets([
    { ...stored, clientId: 'older' },
    { ...stored, clientId: 'hopeless', processedAt: new Date(6000) },
    { ...stored, clientId: 'older junk', totalTime: 65_535 },
  ]);
  await cleanUpJunkPackets();
  await fixBadReportTimesWithProcessedAt();
  for (const clientId of ['late', 'older']) {
    // Only `reportTime` is mended. `dateStamp` has to stay as it was sent, because duplicates are
    // found by it.
    expect(await storedAs(clientId)).toMatchObject({ reportTime: processedAt, dateStamp: new Date(5000) });
  }
  // The phone's time, six seconds after the start of 1970, is no better, so the update passes the
  // packet by.
  expect((await storedAs('hopeless'))?.reportTime).toEqual(new Date(5000));
  expect(await storedAs('older junk')).toBeUndefined();
});

test('packets from older apps, which send no time of measurement, are stored once too', async () => {
  const phone = await clientOf(served.url(), 'ann');
  const packet = {
    clientId: 'old',
    reportTime,
    speed: { avgSpeed: 3 },
    load: { traditionalPlayerLoad: 5 },
    totalTime: 2000,
  };
  // The second round sends the same id again and must get the same answer without a second row.
  for (let time = 0; time < 2; time++) {
    const { result } = await phone.call('storeNewBiometricPacket', { playerId: 'leo', packet });
    expect(result).toEqual({ _id: 'old', clientId: 'old' });
  }
  // `reportTime` and `load` were sent but are missing here, because only a fixed choice of fields
  // is taken over from such a packet. The player comes from the argument beside it, as there is no
  // transmitter to go by.
  expect(await storedAs('old')).toEqual({
    _id: 'old',
    clientId: 'old',
    playerId: 'leo',
    speed: { avgSpeed: 3 },
    totalTime: 2000,
    storedAt: expect.any(Date),
  });
  // Here a player of another club makes the whole call fail, whereas an array upload stores the
  // packet and looks for another wearer.
  const refused = await phone.call('storeNewBiometricPacket', { playerId: 'rex', packet: { clientId: 'no' } });
  expect([refused.result, await storedAs('no')]).toEqual([undefined, undefined]);
});

test('a phone learns which transmitters only others’ players wear, and leaves them alone', async () => {
  // Nobody wears the last one, so it is foreign to no coach: a transmitter has to be worn by
  // somebody else to be left alone.
  const transmitterIds = ['tap-lea', 'tap-leo', 'free'];
  const foreign = async (coach: string) =>
    (await (await clientOf(served.url(), coach)).call('getForeignTransmitters', { transmitterIds })).result;
  // Leo's is worn in both clubs. An assistant's phone collects for the whole team.
  expect([await foreign('ann'), await foreign('some'), await foreign('bob')]).toEqual([[], [], ['tap-lea']]);
});
