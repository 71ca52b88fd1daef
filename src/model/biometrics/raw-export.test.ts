/*
 * Exports packets as CSV in both forms, as pages over the wire and as files in the data directory,
 * and reads the text back to check it. The packets are inserted once and nearly all share one
 * instant, which makes their order across pages the hard part. Page tests go through a signed-in
 * client, so access rules and the caller's view of the players count. File tests call the server
 * functions directly and look into the exports folder, whose contents build up from one call to
 * the next.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { becoming, clientOf } from '../../../test/people';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { recordsOfCsv } from '../../platform/csv';
import { insertPackets, type NewPacket } from '../packets/packet-table.server';
import { players, teams, users } from '../people/records.server';
import { type CsvExportBatchRecord, joinPages } from './export-pages';
import { PlayerBiometrics, playerBiometricsMethods } from './player-biometrics.server';

const served = useEndpoint({ methods: [playerBiometricsMethods, becoming], publications: [] });
const { dataDir } = useSettingsOf({});
useStore();
useClubs();

/**
 * The quarter of a second shows whether milliseconds survive into the time column.
 */
const at = new Date('2026-03-05T15:00:00.250Z');
/**
 * The quotes in tagName must be escaped in the CSV and come back unchanged when it is read.
 */
const packet = (clientId: string, playerId: string, values: Partial<NewPacket> = {}): NewPacket => ({
  clientId,
  playerId,
  transmitterId: `tap-${playerId}`,
  reportTime: at,
  storedAt: at,
  teamId: playerId === 'rex' ? 'dogs' : 'lions',
  tag: { teamSessionId: 'monday', teamSessionType: 'practice', tagName: 'Say "go"' },
  ...values,
});

beforeAll(async () => {
  await users.updateOne({ _id: 'ann' }, { $set: { 'profile.timezone': 'America/New_York' } });
  // Other units than the stored ones, so a column that is not converted would show.
  await teams.updateOne({ _id: 'lions' }, { $set: { metrics: { distance: 'kilometers', speed: 'kph' } } });
  await players.updateOne({ _id: 'leo' }, { $set: { biometrics: { coefficients: { one: 0, two: 2, three: 0 } } } });
  // All but one packet are of one instant.
  await insertPackets([
    packet('full', 'leo', {
      reportTime: new Date(at.getTime() - 1000),
      load: { traditionalPlayerLoad: 5 },
      speed: { avgSpeed: 10, cadence: { cadence: 100, avgSpeed: 210 } },
      distance: { totalDistance: 0.5, distanceZones: { one: 2.5 } },
      acceleration: { positiveAcceleration: { avgAcceleration: 250 } },
      gps: { lat: 40.5 },
      totalTime: 1000,
    }),
    ...Array.from({ length: 40 }, (_, index) => packet(`leo-${index}`, 'leo', { totalTime: index })),
    packet('lea', 'lea', { tag: undefined, reportTime: new Date('2026-01-05T15:00:00Z') }),
    packet('rex', 'rex'),
  ]);
});

/**
 * The result is undefined when the call is refused, which the cast hides. Values in `page` replace
 * the defaults before them.
 */
const pageOf = async (coach: string, page: object) =>
  (
    await (
      await clientOf(served.url(), coach)
    ).call('exportTeamBiometricsToCSV', { teamId: 'lions', mode: 'rawData', ...page })
  ).result as CsvExportBatchRecord;

test('the pages of an export join to one table: every packet once, in the team’s units and on its clock', async () => {
  const progress = vi.fn();
  const page = { teamSessionId: 'monday', numPackets: 7 };
  const csv = await joinPages((startPacket) => pageOf('ann', { ...page, startPacket }), progress);
  // Pages of 7 for 41 packets are five full ones and a last one of 6.
  expect(progress).toHaveBeenCalledTimes(6);
  const rows = recordsOfCsv(csv ?? '');
  expect(Object.keys(rows[0] ?? {})).toHaveLength(89);
  // Each packet of the session has its own totalTime, 0 to 39 and 1000. With 41 different values
  // none was lost between pages, although 40 packets have the same reportTime.
  expect(new Set(rows.map(({ totalTime }) => totalTime)).size).toBe(41);
  // The packet one second earlier comes first. A distance of 0.5 is 0.804672 in kilometers, and a
  // speed of 10 times 3.6 is 36.
  expect(rows[0]).toMatchObject({
    ms: '',
    time: '2026-03-05 09:59:59.250 AM',
    totalDistance: '0.804672',
    traditionalPlayerLoadPerActiveMinute: String(5 / 60),
    avgSpeed: '36',
    maxSpeed: '0',
    postCalculatedSpeed: '7.2',
    distanceZoneOne: '4.02',
    distanceZoneTwo: '',
    highAcceleration: '0',
    medAcceleration: '1',
    lat: '40.5',
    heartrate: '',
    totalActiveTime: '1000',
    periodTag: 'Say "go"',
    sessionType: 'practice',
  });
  // Without a reading the speed is 0 but the distance is empty.
  expect(rows[1]).toMatchObject({ avgSpeed: '0', totalDistance: '', totalActiveTime: '0' });
});

test('an export goes on when the link breaks before a page has come', async () => {
  const client = await clientOf(served.url(), 'ann');
  const params = [{ teamId: 'lions', mode: 'rawData', teamSessionId: 'monday' }];
  // The message says `again` for a call this connection has never seen, and it must be run and
  // answered like a new one.
  client.send({ msg: 'method', id: 'of the last link', method: 'exportTeamBiometricsToCSV', params, again: true });
  const answer = await client.next((message) => message.msg === 'result' && message.id === 'of the last link');
  expect(answer).toMatchObject({ result: { packetsInBatch: 41 } });
});

test('an assistant exports only its own players, and an export of nothing is a header', async () => {
  // Only lea's packet is counted for this assistant; leo's are missing from totalPackets as well
  // as from the text.
  expect((await pageOf('grouped', {})).totalPackets).toBe(1);
  const empty = await pageOf('ann', { teamSessionId: 'never' });
  expect([empty.csv.split('\n').length, empty.packetsInBatch]).toEqual([1, 0]);
  expect(await pageOf('bob', {})).toBeUndefined();
});

test('exported files hold a whole team, a session’s transmitter or one player', async () => {
  const read = async (name: string) => recordsOfCsv(await readFile(join(dataDir(), 'exports', name), 'utf8'));
  // A transmitter's clock was wrong: nobody goes through all the days until then.
  await insertPackets([packet('far', 'leo', { tag: undefined, reportTime: new Date('9000-01-01T00:00:00Z') })]);
  await PlayerBiometrics.exportTeamBiometricsToCSV({ teamId: 'lions' });
  const all = await read('lions-biometrics.csv');
  // 42 rows are leo's 41 packets and lea's one, without the packet of the year 9000. The oldest,
  // from January, comes first.
  expect([all.length, all[0]?.playerId]).toEqual([42, 'lea']);
  const part = { teamId: 'lions', teamSessionId: 'monday', transmitterId: 'tap-leo' };
  await PlayerBiometrics.exportTeamBiometricsToCSV(part);
  expect(await read('monday - tap-leo-lions-biometrics.csv')).toHaveLength(41);
  await PlayerBiometrics.exportTeamBiometricsToCSV({ ...part, teamSessionId: 'never' });
  await expect(PlayerBiometrics.exportTeamBiometricsToCSV({ ...part, transmitterId: '../x' })).rejects.toThrow('plain');
  // Only the first two exports left a file. The session without packets wrote none, and the name
  // with a path in it was refused.
  expect(await readdir(join(dataDir(), 'exports'))).toHaveLength(2);
  await PlayerBiometrics.exportBiometricsToCSV({ playerId: 'leo' });
  const short = await read('biometricsCSVExport.csv');
  // The short table keeps the distance as stored, 0.5, while its time is in the zone of the
  // player's coach.
  expect(short[0]).toMatchObject({ timestamp: '2026-03-05 09:59:59.250 AM', distance: '0.5', avgAcceleration: '250' });
  await PlayerBiometrics.exportBiometricsToCSV({});
  // The name is the same as for the export before, whose rows are replaced. Without arguments
  // rex's packet of the other club is included: 41 + 1 + 1.
  expect(await read('biometricsCSVExport.csv')).toHaveLength(43);
});
