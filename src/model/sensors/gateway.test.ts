/*
 * Calls the gateway methods and publications over a wire connection, as gateways and coaches do,
 * and then looks at what the store holds. Records stay from one test to the next, so the order
 * counts: the first tests get the built-in configuration because no default gateway is stored yet,
 * later ones get the one that the test of the key inserts, and the last test uses the gateway
 * `zoo` of the blocking test. A new test should take names of its own.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { hurryJobs } from '../../../test/queue';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { startJobs, stopJobs } from '../../platform/jobs/jobs.server';
import { query } from '../../platform/store/database.server';
import { insertPackets } from '../packets/packet-table.server';
import { players, teams, users } from '../people/records.server';
import { CalyxaDevices } from './devices.server';
import { Gateway, gatewayMethods, gatewayPublications } from './gateway.server';
import { updateConnections } from './gateway-status.server';
import { calyxaDevices, gateways } from './records.server';

const served = useEndpoint({ methods: [gatewayMethods, becoming], publications: [gatewayPublications] });
// The extra organisation is the one whose gateways take part in blocks of other organisations, as
// `extra` does below.
useSettingsOf({ GATEWAY_KEY: 'a key for gateways', GATEWAY_BLOCK_EXTRA_ORG_ID: 'extra' });
useStore();
useClubs();
beforeAll(() => users.insert({ _id: 'root', role: 'brovik-admin', created: new Date() }));

const key = 'a key for gateways';
/**
 * Gives the error code or the result. Undefined is ambiguous: a gateway without a configuration
 * gets it, and so does a caller with a wrong key. Where that matters, look at `stored` too.
 */
async function report(gatewayName: string, gatewayObj: object, sentKey: string | undefined = key) {
  const gateway = await WireClient.connect(served.url());
  const { result, error } = await gateway.call('updateGateway', { gatewayName, gatewayObj, key: sentKey });
  return error ? error.error : result;
}
/**
 * A gateway that isn't there gives an empty object, so that its absence can be compared like its
 * fields.
 */
const stored = async (name: string) => (await gateways.findOne({ name })) ?? {};
const ago = (seconds: number) => new Date(Date.now() - 1000 * seconds);

test('a gateway gets its configuration with its second report, and keeps it', async () => {
  expect(await report('gate', { orgId: 'zoo', server: { cpu: 7 } })).toBeUndefined();
  expect(await stored('gate')).toMatchObject({ orgId: 'zoo', server: { cpu: 7 }, lastSeenAt: expect.any(Date) });
  // Now the gateway is known but has no configuration, so `keepReport` writes the default one, and
  // the default `info` as none was reported.
  const config = await report('gate', { nodeVersion: '18' });
  expect(config).toMatchObject({ storageQuotaMB: 4096, runCommand: '', logLevel: 'debug', env: 'prod' });
  expect(await stored('gate')).toMatchObject({ orgId: 'zoo', nodeVersion: '18', info: { org: 'Brovik' } });
  // Once configured, what a gateway sends as `config` is left out of the update, so `silent`
  // changes nothing.
  expect(await report('gate', { config: { logLevel: 'silent' } })).toEqual(config);
});

test('a gateway that reports only a part of its place is stored with that part', async () => {
  // The null receiver is dropped before it is stored. The default place isn't filled in either, as
  // that happens only when a known gateway gets its configuration.
  expect(await report('shed', { info: { org: 'Zoo', receiver: null }, ipAddress: '10.0.0.7' })).toBeUndefined();
  const { info, ipAddress } = (await gateways.findOne({ name: 'shed' })) ?? {};
  expect({ info, ipAddress }).toEqual({ info: { org: 'Zoo' }, ipAddress: '10.0.0.7' });
});

test('a stream that is asked of a gateway while it gets its configuration is not lost', async () => {
  const gateway = await WireClient.connect(served.url());
  const configured = (gatewayName: string) => gateway.call('updateGateway', { gatewayName, gatewayObj: {}, key });
  // Which of the two calls comes first is up to chance, hence ten rounds, each with a new gateway
  // whose name is also its organisation. `keepReport` writes the configuration as a whole, so
  // without its lock it could overwrite a stream added after it had read the record. Either order
  // must end with both parts.
  for (const orgId of Array.from({ length: 10 }, (_, index) => `org-${index}`)) {
    await report(orgId, { orgId });
    await Promise.all([configured(orgId), Gateway.enableRealTimeStream({ orgId, transmitterId: 'tap-lea' })]);
    expect(await stored(orgId)).toMatchObject({
      config: { env: 'prod', realTimeDevices: [{ deviceName: 'tap-lea' }] },
    });
  }
});

test('a gateway’s report needs the key, brings no command and can’t change the default configuration', async () => {
  // Stays in the store, so gateways configured from here on get `error` as their log level and
  // nothing of the built-in defaults.
  await gateways.insert({ name: 'brovik-default-gateway', config: { logLevel: 'error' } });
  // Tries a command inside `config` and as a dotted path, and other values for `_id` and `name`.
  // The schema of reports knows none of these and drops them.
  const odd = { config: { runCommand: 'rm', logLevel: 'info' }, 'config.runCommand': 'rm', _id: 'x', name: 'y' };
  expect(await report('brovik-default-gateway', odd)).toBe(403);
  expect(await report('odd', odd, 'another')).toBeUndefined();
  expect(await stored('odd')).toEqual({});
  // An unknown gateway that sends a configuration has it stored as sent, here without the command,
  // and gets it back with its first report.
  expect(await report('odd', odd)).toEqual({ logLevel: 'info' });
  expect(await report('new', {})).toBeUndefined();
  expect(await report('new', {})).toEqual({ logLevel: 'error' });
  expect(await stored('brovik-default-gateway')).toMatchObject({ config: { logLevel: 'error' } });
});

test('gateways leave a blocked transmitter alone until a job frees it', async () => {
  await gateways.insertMany([
    { name: 'zoo', orgId: 'zoo' },
    { name: 'extra', orgId: 'extra' },
    { name: 'free' },
    { name: 'other', orgId: 'other' },
  ]);
  // Gateways of the tests before that have no organisation would be blocked too, so only these
  // names are looked at. The default one is among them to show that it is left out.
  const names = ['zoo', 'extra', 'free', 'other', 'brovik-default-gateway'];
  const blocked = async () =>
    (await gateways.find({ name: { $in: names } })).flatMap(({ name, config }) =>
      config?.blockedDevices?.length ? name : [],
    );
  const device = { orgId: 'zoo', transmitterId: 'tap-leo' };
  // Bob belongs to another organisation, so `mayConnect` refuses him.
  await (await clientOf(served.url(), 'bob')).call('disableDeviceConnection', device);
  expect(await blocked()).toEqual([]);
  const ann = await clientOf(served.url(), 'ann');
  await ann.call('disableDeviceConnection', device);
  // The second call adds no second entry, as `$addToSet` finds an equal one, and its job takes the
  // place of the first by having the same key.
  await ann.call('disableDeviceConnection', device);
  // `zoo` by its own organisation, `extra` by the setting, `free` because it serves nobody yet.
  expect(await blocked()).toEqual(['zoo', 'extra', 'free']);
  // What is blocked before it has a configuration still gets one.
  expect(await report('free', {})).toEqual({ logLevel: 'error', blockedDevices: [{ transmitterId: 'tap-leo' }] });

  const jobs = await query<{ run_at: Date }>('select run_at from graphile_worker.jobs');
  // One job, about 60 seconds ahead: in tens of seconds that rounds to 6, with some seconds to
  // spare for a slow run.
  expect(jobs.map(({ run_at }) => Math.round((run_at.getTime() - Date.now()) / 10_000))).toEqual([6]);
  await hurryJobs();
  startJobs();
  await vi.waitFor(async () => expect(await blocked()).toEqual([]));
  // With the worker stopped, the blocks of the next test stay until it has looked at them.
  await stopJobs();
});

test('nobody stops another club’s transmitter, not even by claiming it', async () => {
  await gateways.insert({ name: 'eve gate', orgId: 'eve org' });
  await users.insert({ _id: 'eve', created: new Date(), profile: { orgId: 'eve org' } });
  const team = { teamName: 'Eves', playerIds: null, metrics: { distance: 'miles', speed: 'mph' }, created: new Date() };
  await teams.insert({ ...team, _id: 'eves', coachId: 'eve' });
  const eve = await clientOf(served.url(), 'eve');
  const device = { orgId: 'eve org', transmitterId: 'tap-lea' };
  const blocked = async () =>
    (await gateways.find({ 'config.blockedDevices': { $elemMatch: { transmitterId: 'tap-lea' } } })).map(
      ({ name }) => name,
    );
  // Refused: only a player of another club wears this transmitter.
  await eve.call('disableDeviceConnection', device);
  expect(await blocked()).toEqual([]);
  // With a player of her own who wears it Eve may block it, but now it counts as shared, so the
  // block reaches the gateways of her own organisation and not those that serve nobody.
  await players.insert({ _id: 'fake', coach: 'eve', teams: ['eves'], transmitterId: 'tap-lea', created: new Date() });
  await eve.call('disableDeviceConnection', device);
  expect(await blocked()).toEqual(['eve gate']);
  // Ends the claim. The transmitter is no longer shared, so Ann's block reaches `free` again, and
  // Eve's call below to lift it is refused.
  await players.remove({ _id: 'fake' });
  const ann = await clientOf(served.url(), 'ann');
  await ann.call('disableDeviceConnection', { ...device, orgId: 'zoo' });
  const all = await blocked();
  expect(all).toContain('free');
  await eve.call('reenableDeviceConnection', device);
  expect(await blocked()).toEqual(all);
});

test('gateways and transmitters that were heard within two minutes count as connected', async () => {
  // Two seconds on either side of the limit of 120. What was stored in `isConnected` is the
  // opposite of what is expected.
  await gateways.insertMany([
    { name: 'back', isConnected: false, lastSeenAt: ago(118) },
    { name: 'lost', isConnected: true, lastSeenAt: ago(122) },
  ]);
  await calyxaDevices.insertMany([
    { transmitterId: 'sends', isConnected: false, lastSeenAt: ago(300) },
    { transmitterId: 'silent', isConnected: true, lastSeenAt: ago(122) },
  ]);
  const packet = { transmitterId: 'sends', reportTime: ago(400) };
  await insertPackets([
    { ...packet, clientId: '1', storedAt: ago(150), batteryLife: 40, dateStamp: ago(402), gatewayName: 'Hall' },
    { ...packet, clientId: '2', storedAt: ago(60), batteryLife: 44, dateStamp: ago(400), gatewayName: 'Pitch' },
  ]);
  // The number of gateways is left open, as those of earlier tests count too.
  expect(await updateConnections()).toMatch(/^Updated # of Gateways \/ Transmitters: \d+ \/ 1$/);
  expect(await stored('back')).toMatchObject({ isConnected: true });
  expect(await stored('lost')).toMatchObject({ isConnected: false });
  const [sends, silent] = await CalyxaDevices.getCalyxaDevices({ transmitterId: { $in: ['sends', 'silent'] } });
  expect(sends).toMatchObject({
    isConnected: true,
    batteryLevel: 40,
    lastGatewayName: 'Pitch',
    hasDataToDownload: true,
  });
  // Taken from the newer packet: stamped 400 seconds ago and stored 60 seconds ago, which is 340
  // behind.
  expect(Math.round((sends?.millisecondsBehind ?? 0) / 1000)).toBe(340);
  // The stamps of the two packets are two seconds apart, in milliseconds.
  expect(sends?.dateStampDiff).toBeGreaterThan(1900);
  expect(silent).toMatchObject({ isConnected: false });
});

test.each([
  ['an operator', 'root', ['config', 'name']],
  ['a coach', 'ann', []],
])('%s (%s) sees of a gateway’s configuration the fields %j', async (_, userId, fields) => {
  const client = await clientOf(served.url(), userId);
  await client.subscribe('1', 'getGateways');
  const [shown] = client.documents().filter((message) => message.msg === 'added' && message.collection === 'gateways');
  expect(
    Object.keys(shown && 'fields' in shown ? (shown.fields ?? {}) : {})
      .filter((name) => fields.includes(name))
      .sort(),
  ).toEqual(fields);
  await client.subscribe('2', 'gatewayConnectionsForOrg', { orgId: 'zoo' });
  const connections = client.documents();
  expect(JSON.stringify(connections)).not.toContain('logLevel');
  // Ensures that the check above had something to look at. The operator has no organisation and
  // gets no connections here.
  if (userId === 'ann') expect(connections.length).toBeGreaterThan(0);
});

test('a muscle stream that two pages ask for is asked of the gateway once', async () => {
  const device = { orgId: 'zoo', transmitterId: 'tap-lea' };
  await Gateway.enableRealTimeStream(device);
  await Gateway.enableRealTimeStream(device);
  const streams = async () => (await gateways.findOne({ name: 'zoo' }))?.config?.realTimeDevices;
  expect(await streams()).toEqual([{ deviceName: 'tap-lea', realTimeMode: 'emg' }]);
  // There is one entry however many pages asked, so a single call takes the stream away for all of
  // them.
  await Gateway.disableRealTimeStream(device);
  expect(await streams()).toEqual([]);
});
