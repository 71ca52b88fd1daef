/*
 * Measures how fast sensor packets are stored and a session's figures are summed, each beside
 * plain SQL on the same table. The store is first filled with a season and one more stamped
 * session, whose ids both measurements get. Uploads run first and sums after them, so the two
 * don't compete. Each pair keeps its fastest run, and the aim is a multiple of the plain time, so
 * it moves with the speed of the machine.
 */
import { getZoneMetricsAggregation } from '../src/model/biometrics/main-metrics.server';
import { playerBiometricsMethods } from '../src/model/biometrics/player-biometrics.server';
import type { StoragePacket } from '../src/model/packets/packet';
import { readings } from '../src/model/packets/packet-columns';
import { packetTable } from '../src/model/packets/packet-table.server';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import { teams } from '../src/model/people/records.server';
import { playerMethods } from '../src/model/roster/player.server';
import { query } from '../src/platform/store/database.server';
import { becoming, clientOf } from '../test/people';
import { callMeanwhile } from './meanwhile';
import { type Measurement, timeOf } from './measurement';
import { type MeasuredSession, storeSeason, storeSession } from './season';
import { onServedStore } from './served-store';

/** What sensors send, beside three million packets that are there already, and the figures of a session. */
export const measurePackets = (): Promise<Measurement[]> =>
  onServedStore([playerBiometricsMethods, playerMethods, becoming], async (url) => {
    await storeSeason();
    const session = await storeSession({ stamped: true });
    // Refreshes the planner's statistics after the bulk inserts, so that no measured query is
    // planned from old ones.
    await query(`vacuum (analyze) ${packetTable}`);
    return [...(await measureUploads(url, session)), ...(await measureSums(url, session))];
  });

async function measureUploads(url: string, { playerIds, teamId }: MeasuredSession): Promise<Measurement[]> {
  const phone = await clientOf(url, (await teams.get(teamId))?.coachId ?? '');
  // One stored row lends its columns to the plain insert, which so writes whole rows and not just
  // the few fields of an upload.
  const [pattern = {}] = await query<Row>(`select * from ${packetTable} where "playerId" = $1 limit 1`, [playerIds[0]]);
  const wearer = new SimulatedWearer(String(pattern.transmitterId), 1);
  let from = new Date();
  const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
  for (let time = 0; time < 40; time++) {
    // Each round starts where the last one ended, so no two uploads cover the same time: 50,000 ms
    // give 50 packets at one a second.
    const to = new Date(from.getTime() + 50_000);
    const newPackets = wearer.packets({ from, to, effort: 0.9 });
    // The prefix keeps these ids apart from those that the upload has just stored.
    const rows = newPackets.map((packet) => ({ ...pattern, clientId: `raw ${packet.clientId}` }));
    best.ours = Math.min(best.ours, await timeOf(() => upload(phone, newPackets)));
    best.raw = Math.min(best.raw, await timeOf(() => insertPlainly(rows)));
    from = to;
  }
  phone.socket.close();
  return [{ what: 'an upload of 50 packets', ...best, unit: 'ms', aim: 2 * best.raw }];
}

type Row = Record<string, unknown>;
type Phone = Awaited<ReturnType<typeof clientOf>>;

async function upload(phone: Phone, newPackets: StoragePacket[]): Promise<void> {
  const { result } = await phone.call('storePacketsArrayFromApp', { newPackets });
  // The answer has to hold one entry for each packet sent; a shorter one ends the measurement, so
  // a partial upload isn't timed as a fast one.
  if ((result as unknown[]).length !== newPackets.length) throw new Error('An upload was not answered');
}

/** The same rows, written as SQL is usually written. */
async function insertPlainly(rows: readonly Row[]): Promise<void> {
  const values: unknown[] = [];
  const columns = Object.keys(rows[0] ?? {});
  // push returns the new length of the array, which is just the number of the placeholder: two
  // rows of three columns become ($1, $2, $3), ($4, $5, $6).
  const lines = rows.map((row) => `(${columns.map((name) => `$${values.push(toValue(row[name]))}`).join(', ')})`);
  await query(
    `insert into ${packetTable} (${columns.map((name) => `"${name}"`).join(', ')}) values ${lines.join(', ')}`,
    values,
  );
}

const toValue = (value: unknown) => (Array.isArray(value) ? JSON.stringify(value) : value);

async function measureSums(url: string, { teamId, teamSessionId, playerIds }: MeasuredSession): Promise<Measurement[]> {
  const figures = () => getZoneMetricsAggregation({ teamId, teamSessionId });
  const best = { ours: Number.POSITIVE_INFINITY, raw: Number.POSITIVE_INFINITY };
  for (let time = 0; time < 10; time++) {
    best.ours = Math.min(best.ours, await timeOf(figures));
    best.raw = Math.min(best.raw, await timeOf(() => sumPlainly(teamSessionId)));
  }
  // These ten runs aren't timed themselves. They keep the server busy while another client calls,
  // and the stop function gives the slowest of its calls.
  const stopOthers = callMeanwhile(url, 'getPlayerById', { playerId: playerIds[0] });
  for (let time = 0; time < 10; time++) await figures();
  const slowest = await stopOthers();
  return [
    { what: 'all figures of a session of 135,000 packets', ...best, unit: 'ms', aim: 1.3 * best.raw },
    { what: 'slowest call of another client meanwhile', ours: slowest, unit: 'ms', aim: 200 },
  ];
}

/** As many sums, means and counts in one question. */
async function sumPlainly(teamSessionId: string): Promise<void> {
  const columns = Object.keys(readings).map((name) => `"${name}"`);
  const sums = columns.map((column) => `sum(${column})`);
  // Zeros become null, which avg leaves out: 0, 4 and 8 have a mean of 6 here, not 4. The slice
  // takes the first 14 keys, so the order of readings decides which columns get a mean.
  const means = columns.slice(0, 14).map((column) => `avg(nullif(${column}, 0))`);
  const classes = ['"avgAcceleration"', '"avgDeceleration"'].flatMap((column) =>
    [350, 250, 150].map((from) => `count(*) filter (where ${column} >= ${from} and ${column} < ${from + 100})`),
  );
  await query(`select ${[...sums, ...means, ...classes].join(', ')} from ${packetTable} where "teamSessionId" = $1`, [
    teamSessionId,
  ]);
}
