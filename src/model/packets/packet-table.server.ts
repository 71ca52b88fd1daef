import { partsOf } from '../../platform/parts';
import { numbersOf, timesOf } from '../../platform/store/bulk-arrays.server';
import { query } from '../../platform/store/database.server';
import { prepareToo } from '../../platform/store/store.server';
import { firstTime, junkTime, type PlayerBiometricsDoc } from './packet';
import { keysOf, origin, putAt, readings, sentOnly, stamps, texts, times, valueAt } from './packet-columns';

/**
 * The packets of all seasons: a table of its own with a column for every figure that SQL sums. They come by the million,
 * so they are written in batches, and nobody watches them as documents are watched.
 */
export const packetTable = 'playerbiometrics';

/** Those that a packet has on its way in; `_id` is always its `clientId`. */
export type NewPacket = Omit<PlayerBiometricsDoc, '_id'>;

interface Column {
  name: string;
  type: 'text' | 'timestamptz' | 'float8' | 'boolean';
  keys: readonly string[];
}

const columns: readonly Column[] = [
  ...columnsOf(texts, 'text'),
  ...columnsOf(times, 'timestamptz'),
  ...columnsOf(stamps, 'text'),
  ...columnsOf({ hideData: 'hideData' }, 'boolean'),
  ...columnsOf(readings, 'float8'),
  ...columnsOf(origin, 'text'),
];

function columnsOf(paths: Readonly<Record<string, string>>, type: Column['type']): Column[] {
  return Object.entries(paths).map(([name, path]) => ({
    name,
    keys: keysOf(path),
    type: name === 'tagSequence' ? 'float8' : type,
  }));
}

/** Rows of one statement: few enough that others' questions are answered in between. */
const batch = 1000;

prepareToo(async () => {
  await query(
    `create table if not exists ${packetTable} (
       ${columns.map(({ name, type }) => `"${name}" ${type}`).join(', ')}, sent json, primary key ("clientId"))`,
  );
  const added = Object.keys(origin).map((name) => `add column if not exists "${name}" text`);
  // Nobody looks for a reading, so the planner needn't know how each is spread: that takes longest to find out.
  const unsought = [...Object.keys(readings), 'sent'].map((name) => `alter "${name}" set statistics 0`);
  await query(`alter table ${packetTable} ${[...added, ...unsought].join(', ')}`);
  await makeIndexes();
});

export async function makeIndexes(): Promise<void> {
  for (const [name, index] of Object.entries(indexes)) {
    await query(`create index if not exists ${packetTable}_${name} on ${packetTable} ${index}`);
  }
}

/** Packets that are put right at the next start, as the index for them knows them. */
export const isJunk = `"totalTime" = ${junkTime}`;
export const isTimeless = `"reportTime" < '${firstTime.toISOString()}'`;

const indexes = {
  // With the session, so that the packets of none are found without a look at all the others.
  player: '("playerId", "reportTime", "teamSessionId")',
  session: '("teamSessionId", "playerId") where "teamSessionId" is not null',
  transmitter: '("transmitterId", "reportTime")',
  stored: '("storedAt")',
  odd: `("reportTime") where ${isJunk} or ${isTimeless}`,
};

// In the order of the key: of two phones that send the same packets at once, none waits for the other for ever.
const insertion = `
  insert into ${packetTable} (${columns.map(({ name }) => `"${name}"`).join(', ')}, sent)
  select * from unnest(${columns.map(({ type }, index) => `$${index + 1}::${type}[]`).join(', ')}, $${columns.length + 1}::json[])
  order by 1 on conflict do nothing returning "clientId"`;

/** Stores packets and returns the ids of those that are new: one with a known `clientId` is the same packet again. */
export async function insertPackets(packets: readonly NewPacket[]): Promise<string[]> {
  const stored: string[] = [];
  for (const next of partsOf(packets, batch)) {
    const values = columns.map((column) => arrayOf(next, column));
    const rows = await query<{ clientId: string }>(insertion, [...values, next.map(sentOf)]);
    for (const { clientId } of rows) stored.push(clientId);
  }
  return stored;
}

function arrayOf(packets: readonly NewPacket[], { keys, type }: Column): unknown {
  const values = packets.map((packet) => valueAt(packet, keys) ?? null);
  if (type === 'float8') return numbersOf(values as (number | null)[]);
  return type === 'timestamptz' ? timesOf(values as (Date | null)[]) : values;
}

const sentKeys = sentOnly.map(keysOf);

const sentOf = (packet: NewPacket): string => JSON.stringify(sentKeys.map((keys) => valueAt(packet, keys) ?? null));

type Row = Record<string, unknown> & { clientId: string; sent: unknown[] };

/**
 * Whole packets, such as `packetsWhere('"playerId" = $1 order by "reportTime"', [playerId])`. What sums them asks the table
 * for columns instead.
 */
export async function packetsWhere(condition: string, values: unknown[]): Promise<PlayerBiometricsDoc[]> {
  return (await query<Row>(`select * from ${packetTable} where ${condition}`, values)).map(packetOf);
}

function packetOf(row: Row): PlayerBiometricsDoc {
  const packet = { _id: row.clientId };
  for (const { name, keys } of columns) {
    if (row[name] !== null) putAt(packet, keys, row[name]);
  }
  for (const [index, keys] of sentKeys.entries()) {
    const value = row.sent[index] ?? null;
    if (value !== null) putAt(packet, keys, value);
  }
  return packet as PlayerBiometricsDoc;
}
