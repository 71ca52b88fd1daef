/*
 * Calls the methods for sensors over the wire as different coaches and assistants, then looks into
 * the store or at what a subscription has delivered. The tests cover who may move a transmitter,
 * on whose list a device ends up, when a sensor counts as lagging, and who gets at recordings and
 * readings. They share the people set up below: zoo is the organisation of some of them, and each
 * player starts a test with a transmitter named after it. A few tests call `CalyxaDevices`
 * directly, which skips the check of the caller.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint, WireClient } from '../../../test/wire';
import { playerBiometricsMethods } from '../biometrics/player-biometrics.server';
import { players, teams, users } from '../people/records.server';
import { playerMethods } from '../roster/player.server';
import { CalyxaDevices, deviceMethods, devicePublications } from './devices.server';
import { removeOldest } from './raw-data.server';
import { recordingMethods, recordingPublications } from './recordings.server';
import { calyxaDevices, rawData } from './records.server';

/**
 * More than the device methods is served because some tests come in by another way: a player's
 * record is updated, or packets are stored, and the effect on devices is what counts.
 */
const served = useEndpoint({
  methods: [deviceMethods, recordingMethods, playerBiometricsMethods, playerMethods, becoming],
  publications: [devicePublications, recordingPublications],
});
useSettingsOf({});
useStore();
useClubs();

const playerIds = ['leo', 'lea', 'kit', 'rex'];
beforeAll(async () => {
  // Bob gets no organisation here. The test of a coach without one depends on that.
  await users.updateMany({ _id: { $in: ['some', 'all'] } }, { $set: { 'profile.orgId': 'zoo' } });
  await users.insert({ _id: 'eve', created: new Date(), profile: { orgId: 'zoo' } });
  await teams.updateMany({ coachId: 'ann' }, { $set: { orgId: 'zoo' } });
});
beforeEach(async () => {
  // Tests move these transmitters about, so each one needs them put back. Only the players'
  // records are written, by which "tap-kit" is worn without having been put on a list of devices.
  for (const _id of playerIds) await players.updateOne({ _id }, { $set: { transmitterId: `tap-${_id}` } });
});

/**
 * One line for each player, such as "lea: null" after hers was taken. Some tests compare the whole
 * list or its last line, so the order of the players matters to them.
 */
const worn = async () => (await players.find()).map(({ _id, transmitterId }) => `${_id}: ${transmitterId}`);

// The last column has only the lines that are new after the call. When Ann gives "tap-lea" to Leo,
// his line changes from "leo: tap-leo" to "leo: tap-lea" and Lea's becomes "lea: null". An empty
// list stands for a refusal as well as for a player who is the sole wearer already. In the row
// with "tap-rex" the line of Rex is missing because he keeps his.
test.each([
  ['the coach of both players', 'ann', 'tap-lea', 'leo', ['leo: tap-lea', 'lea: null']],
  ['another coach of the organisation', 'eve', 'tap-lea', 'kit', ['kit: tap-lea', 'lea: null']],
  ['the coach, to nobody', 'ann', 'tap-lea', undefined, ['lea: null']],
  ['the coach, a new transmitter', 'ann', 'new', 'lea', ['lea: new']],
  ['the coach, to the player who has it', 'ann', 'tap-lea', 'lea', []],
  ['an assistant, to a player whom it sees, from one it does not', 'some', 'tap-lea', 'leo', []],
  ['an assistant, to a player whom it does not see', 'some', 'tap-leo', 'lea', []],
  ['the coach, to a player of another club', 'ann', 'tap-lea', 'rex', []],
  ['the coach, one that another club’s player wears, too', 'ann', 'tap-rex', 'lea', ['lea: tap-rex']],
  ['another club’s coach', 'bob', 'tap-lea', 'rex', []],
])('who can give a transmitter to whom: %s', async (_, coach, transmitterId, newPlayerId, changes) => {
  const before = await worn();
  const client = await clientOf(served.url(), coach);
  await client.call('reassignTransmitter', { orgId: 'zoo', transmitterId, newPlayerId });
  expect((await worn()).filter((line) => !before.includes(line)).sort()).toEqual([...changes].sort());
  const device = await calyxaDevices.findOne({ transmitterId });
  // Without changes there may be no such device, or no `lastUpdatedAt`: a refused call never runs,
  // and one for the sole wearer returns before that field is set.
  if (changes.length > 0) expect(device).toMatchObject({ orgId: 'zoo', lastUpdatedAt: expect.any(Date) });
});

// This way leads through the player's record instead of `reassignTransmitter`. A wearer in another
// club is no obstacle, as Bob may write "tap-lea" for Rex, but one in the same club whom the
// assistant doesn't see is. A refusal has no result and leaves the old transmitter in place.
test.each([
  ['the coach of its wearer', 'ann', 'leo', 'tap-lea', true],
  ['an assistant who does not see its wearer', 'some', 'leo', 'tap-lea', false],
  ['a coach, one that another club’s player wears', 'bob', 'rex', 'tap-lea', true],
  ['a coach, a new one', 'bob', 'rex', 'brand new', true],
  ['an assistant, none', 'some', 'leo', 'n/a', true],
])('who can write a transmitter into a player’s record: %s', async (_, coach, playerId, transmitterId, isNamed) => {
  const client = await clientOf(served.url(), coach);
  expect((await client.call('updatePlayer', playerId, { transmitterId })).result).toBe(isNamed ? 1 : undefined);
  expect((await players.get(playerId))?.transmitterId).toBe(isNamed ? transmitterId : `tap-${playerId}`);
});

test('a club can use a transmitter that strangers have claimed, and both have it on their lists', async () => {
  // The team is the first holder and stays so. The claim for zoo finds a document with another
  // owner and is added to `usedBy` instead of replacing it.
  await calyxaDevices.insert({ transmitterId: 'spare', teamId: 'dogs' });
  const [eve, bob] = [await clientOf(served.url(), 'eve'), await clientOf(served.url(), 'bob')];
  const asked = { orgId: 'zoo', transmitterId: 'spare', newPlayerId: 'leo' };
  expect((await eve.call('reassignTransmitter', asked)).result).toBe(true);
  // It is taken off again, as Bob does below. With no wearer left, only the device's own document
  // can bring it onto a list.
  expect((await eve.call('reassignTransmitter', { ...asked, newPlayerId: undefined })).result).toBe(true);
  expect((await bob.call('reassignTransmitter', { transmitterId: 'spare', newPlayerId: 'rex' })).result).toBe(true);
  expect((await bob.call('reassignTransmitter', { transmitterId: 'spare' })).result).toBe(true);
  for (const coach of [eve, bob]) {
    await coach.subscribe('1', 'getTeamCalyxaDeviceData');
    // The quotes belong to the search, so that a longer name which contains the word doesn't
    // count.
    expect(JSON.stringify(coach.documents())).toContain('"spare"');
  }
});

// Nobody wears "free", so the refusals in the second and third row can't come from a wearer: one
// is due to the player, the other to the organisation that is sent along.
test.each([
  ['somebody whom the assistant doesn’t see wears it', 'some', 'zoo', 'tap-lea', 'leo', 'worn-by-other'],
  ['the player is another club’s', 'ann', 'zoo', 'free', 'rex', 'unknown-player'],
  ['the coach has another organisation by now', 'ann', 'kennel', 'free', 'leo', 'other-organization'],
])('a coach reads why a transmitter stays: %s', async (_, coach, orgId, transmitterId, newPlayerId, code) => {
  const client = await clientOf(served.url(), coach);
  const { error } = await client.call('reassignTransmitter', { orgId, transmitterId, newPlayerId });
  // Besides the code there has to be a text of at least two words, which a page can show.
  expect(error).toMatchObject({ error: code, reason: expect.stringMatching(/\w+ \w+/) });
});

// Lea's transmitter is the only one that the first assistant is told of: it sees Leo, nobody wears
// "free", and Rex is in another club. The second assistant and both coaches see all wearers in
// their own club, so they get empty lists.
test('an assistant learns which devices are worn by players whom it doesn’t see, and nothing of other clubs', async () => {
  const transmitterIds = ['tap-leo', 'tap-lea', 'tap-rex', 'free'];
  const answers = ['some', 'all', 'ann', 'bob'].map(async (userId) => {
    const client = await clientOf(served.url(), userId);
    return (await client.call('getTransmittersOfOthers', { transmitterIds })).result;
  });
  // `Promise.all` keeps the order of the callers, whichever answer comes first.
  expect(await Promise.all(answers)).toEqual([['tap-lea'], [], [], []]);
});

test('a coach without an organisation moves free transmitters and those of the own players, and finds them again', async () => {
  const bob = await clientOf(served.url(), 'bob');
  const move = async (transmitterId: string, newPlayerId?: string) =>
    (await bob.call('reassignTransmitter', { transmitterId, newPlayerId })).result;
  // Leo isn't Bob's player, so the call is refused and has no result.
  expect(await move('free', 'leo')).toBeUndefined();
  // The calls in the list run one after the other, so the transmitter is given, taken and given
  // again.
  expect([await move('free', 'rex'), await move('free'), await move('free', 'rex')]).toEqual([true, true, true]);
  expect((await worn()).at(-1)).toBe('rex: free');
  // Rex must not wear it when the list is read, or it could be there on his account. Taking it
  // away records the first team of its last wearer.
  await move('free');
  await bob.subscribe('1', 'getTeamCalyxaDeviceData');
  expect(JSON.stringify(bob.documents())).toContain('free');
  // This connection never logs in, and may not even claim a transmitter that nobody has.
  const stranger = await WireClient.connect(served.url());
  expect((await stranger.call('reassignTransmitter', { transmitterId: 'new' })).result).toBeUndefined();
});

test('a transmitter that has been worn stays with the team when its player gets another one', async () => {
  await players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'old' } });
  // The device exists but has no owner. The packet can't insert it then, and has to fill in the
  // owner of the existing document.
  await calyxaDevices.insert({ transmitterId: 'old' });
  const bob = await clientOf(served.url(), 'bob');
  const newPackets = [{ clientId: 'of rex', transmitterId: 'old', reportTime: new Date() }];
  await bob.call('storePacketsArrayFromApp', { newPackets });
  // Storing packets doesn't wait until the device has been added, so the test has to ask
  // repeatedly.
  await vi.waitFor(async () => expect(await calyxaDevices.findOne({ transmitterId: 'old' })).toHaveProperty('teamId'));
  // Now Rex wears another one, and only the `teamId` from the packet still ties the old one to
  // Bob.
  expect((await bob.call('reassignTransmitter', { transmitterId: 'better', newPlayerId: 'rex' })).result).toBe(true);
  await bob.subscribe('1', 'getTeamCalyxaDeviceData');
  expect(JSON.stringify(bob.documents())).toContain('"old"');
});

test('two clubs can claim one transmitter: it is taken from one’s own player only', async () => {
  // Both Lea and Rex wear it from here on. Ann's call reaches only the wearer in her own club, so
  // Rex keeps his.
  await players.updateOne({ _id: 'rex' }, { $set: { transmitterId: 'tap-lea' } });
  const ann = await clientOf(served.url(), 'ann');
  await ann.call('reassignTransmitter', { orgId: 'zoo', transmitterId: 'tap-lea', newPlayerId: 'leo' });
  expect(await worn()).toEqual(['leo: tap-lea', 'lea: null', 'kit: tap-kit', 'rex: tap-lea']);
});

test('a transmitter that coaches give to several players at once ends with one of them', async () => {
  const move = (newPlayerId: string) =>
    CalyxaDevices.reassignTransmitter({ orgId: 'zoo', transmitterId: 'wanted', newPlayerId });
  // Each move begins with a write to the same device document, which makes the transactions take
  // turns. Otherwise all three could find no wearer and each give it to a player of their own. Who
  // is last isn't fixed, so only the number of wearers is checked.
  await Promise.all(['leo', 'lea', 'kit'].map(move));
  expect(await players.count({ transmitterId: 'wanted' })).toBe(1);
});

test('the first packet of a worn transmitter puts it on the list of devices', async () => {
  const ann = await clientOf(served.url(), 'ann');
  const packet = (transmitterId: string) => ({
    clientId: `of ${transmitterId}`,
    transmitterId,
    reportTime: new Date(),
  });
  // A pair of transmitter and player is handled once for as long as the process runs. An earlier
  // packet of Kit with "tap-kit" in this file would keep this one from adding anything.
  const newPackets = [packet('tap-kit'), packet('nobody’s')];
  await ann.call('storePacketsArrayFromApp', { newPackets });
  await vi.waitFor(async () => expect(await calyxaDevices.count({ transmitterId: 'tap-kit' })).toBe(1));
  expect(await calyxaDevices.findOne({ transmitterId: 'tap-kit' })).toMatchObject({ orgId: 'zoo', isConnected: false });
  // Without a wearer the packet is left out before any device is added, so this one can't turn up
  // later.
  expect(await calyxaDevices.count({ transmitterId: 'nobody’s' })).toBe(0);

  await calyxaDevices.insert({ transmitterId: 'tap-rex', orgId: 'kennel' });
  for (const [coach, isShown] of [
    ['ann', true],
    ['bob', false],
  ] as const) {
    const client = await clientOf(served.url(), coach);
    await client.subscribe('1', 'getTeamCalyxaDeviceData');
    expect(JSON.stringify(client.documents()).includes('tap-kit')).toBe(isShown);
  }
  // The list has devices, not wearers: a transmitter that is worn but has no document adds nothing
  // to it.
  expect((await CalyxaDevices.getTeamCalyxaDeviceDataForTeam('ann', 'kites'))?.length).toBe(1);
  expect(await CalyxaDevices.getTeamCalyxaDeviceData(null)).toBeNull();
});

// The limit itself still counts as up to date: 300,000 is not more than 300,000, whereas 360,000
// is.
test.each([
  [300_000, false],
  [360_000, true],
])('a sensor that lags by %i ms has data to download: %s', async (millisecondsBehind, hasDataToDownload) => {
  const lastSeenAt = new Date();
  const lastDateStamp = new Date(lastSeenAt.getTime() - millisecondsBehind);
  // The device has to exist first, as `updateMotionDevice` inserts nothing. For an unknown
  // transmitter it reports 0 changed documents, which the last line checks.
  await CalyxaDevices.updateConnectedState('lags', true, 'zoo');
  await CalyxaDevices.updateMotionDevice('lags', { lastSeenAt, lastDateStamp });
  expect(await calyxaDevices.findOne({ transmitterId: 'lags' })).toMatchObject({
    millisecondsBehind,
    hasDataToDownload,
  });
  expect(await CalyxaDevices.updateMotionDevice('unknown', { lastSeenAt })).toBe(0);
});

test('recordings and readings of sensors are seen only by the user who made them', async () => {
  const [ann, bob] = [await clientOf(served.url(), 'ann'), await clientOf(served.url(), 'bob')];
  // A spreadsheet would take a text that begins with an equals sign for a formula. The export is
  // expected to put an apostrophe before it.
  const reading = (word: number) => ({ data: { sensorData: [word, 65_535], gpId: '=1' }, ts: new Date(0) });
  // Gives the lines of the file, or undefined when the call was refused and has no result.
  const csv = async (client: typeof ann, ...of: [method: string, id?: unknown]) =>
    (((await client.call(...of)).result ?? {}) as { csv?: string }).csv?.split('\n');

  await ann.call('storeRawData', reading(1));
  // Only reading 2 falls into this recording: 1 comes before it, 3 is Bob's, and 4 follows after
  // the end.
  const { result: id } = await ann.call('startNewRecording', 'warmup', '90');
  await ann.call('storeRawData', reading(2));
  await bob.call('storeRawData', reading(3));
  // Bob has the right id but not the recording. Ann's must still be without an end afterwards.
  await bob.call('stopRecording', id);
  await ann.subscribe('1', 'userRecordings');
  expect(JSON.stringify(ann.documents())).not.toContain('endTime');
  await ann.call('stopRecording', id);
  expect(JSON.stringify(ann.documents())).toContain('endTime');
  await ann.call('storeRawData', reading(4));
  // A reading without data still gets a row, with the time and six empty columns.
  await ann.call('storeRawData', { ts: new Date(0) });

  const row = (word: number) => `"1970-01-01T00:00:00.000Z",,,,"'=1",${word},65535`;
  const header = '"time","service","characteristic","device","pair","word0","word1"';
  expect(await csv(ann, 'exportData')).toEqual([header, row(1), row(2), row(4), '"1970-01-01T00:00:00.000Z",,,,,,']);
  expect(await csv(ann, 'exportRecordingData', id)).toEqual([header, row(2)]);
  expect(await csv(bob, 'exportRecordingData', id)).toBeUndefined();

  // Bob's deletions empty his own file down to the header, while Ann's recording keeps its header
  // and one row.
  await bob.call('deleteAll');
  await bob.call('deleteAllPreviousRecordings');
  expect(await csv(bob, 'exportData')).toHaveLength(1);
  expect(await csv(ann, 'exportRecordingData', id)).toHaveLength(2);
  await users.insert({ _id: 'root', role: 'brovik-admin', created: new Date() });
  // For this role the same call removes the readings of everybody, Ann's included.
  await (await clientOf(served.url(), 'root')).call('deleteAll');
  expect(await csv(ann, 'exportData')).toHaveLength(1);
});

test('the file of a user’s sensor readings has each once, in order, however many there are', async () => {
  // All have the same `ts` and almost the same `storedAt`, so a time alone can't put them in
  // order. The word is the place of each, by which a missing, doubled or swapped one shows.
  const readings = Array.from({ length: 12_000 }, (_, word) => ({
    userId: 'eve',
    storedAt: new Date(),
    data: { ts: new Date(0), data: { sensorData: [word] } },
  }));
  await rawData.insertMany(readings);
  const { result } = await (await clientOf(served.url(), 'eve')).call('exportData');
  const [, ...lines] = (result as { csv: string }).csv.split('\n');
  expect(lines.map((line) => Number(line.split(',').at(-1)))).toEqual(readings.map((_, word) => word));
});

test('when a user’s sensor readings need too much room the oldest go, and those of others stay', async () => {
  const reading = { storedAt: new Date(), data: 'x'.repeat(1000) };
  // The time of storing is equal for all, so age can only follow from the order of insertion.
  // Place 0 is Kim's oldest and goes. Place 1 is older than the two that Kim keeps, but it is
  // Max's and stays.
  await rawData.insertMany(['kim', 'max', 'kim', 'kim'].map((userId, place) => ({ ...reading, userId, place })));
  await removeOldest('kim', 4000);
  const left = await rawData.find({ userId: { $in: ['kim', 'max'] } });
  expect(left).toMatchObject([{ place: 1 }, { place: 2 }, { place: 3 }]);
});

test('a user can have only fifty recordings of sensors under way', async () => {
  const bob = await clientOf(served.url(), 'bob');
  const answers = [];
  // Each start waits for the one before, so the first 50 succeed and the last 5 are refused.
  for (let count = 0; count < 55; count++) answers.push(await bob.call('startNewRecording', 'warmup', '90'));
  expect(answers.filter(({ error }) => error?.error === 'too-many-recordings')).toHaveLength(5);
  // The first answer is the id of a recording that did start. Stopping it leaves 49, and one more
  // fits.
  await bob.call('stopRecording', answers[0]?.result);
  expect((await bob.call('startNewRecording', 'warmup', '90')).error).toBeUndefined();
});
