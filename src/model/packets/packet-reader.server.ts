import { query } from '../../platform/store/database.server';
import { daysAfter } from '../../platform/time/spans';
import type { PlayerBiometricsDoc } from './packet';
import { conditionOf, type PacketSelection, piecesOf } from './packet-selection.server';
import { packetsWhere, packetTable } from './packet-table.server';

/** Some of a selection's packets. */
interface Page {
  skip?: number | undefined;
  limit?: number | undefined;
}

/** So many whole packets are read at a time, so that others are answered in between. */
const atATime = 150;

/** Packets are in the order in which they were measured, and those of one instant in a fixed one. */
const order = '"reportTime" nulls first, "clientId"';

/** Milliseconds in which a large team has about as many. */
const stretch = 5000;

/** A part of a selection that stands together in its order. */
interface Run {
  of: PacketSelection;
  /** How many packets come before it. */
  first: number;
  count: number;
}

/** Packets that were counted, to be read in order. */
export interface OrderedPackets {
  count: number;
  /** Some at a time. */
  read: (page?: Page) => AsyncGenerator<PlayerBiometricsDoc[]>;
}

/** No memory holds a season's packets in order, and to sort them keeps everybody waiting: they are read stretch by stretch. */
export async function packetsInOrder(of: PacketSelection): Promise<OrderedPackets> {
  const runs: Run[] = [];
  let count = 0;
  for (const [start, packets] of await countedByTime(of)) {
    const last = runs.at(-1);
    const from = new Date(Math.max(Number(of.from ?? 0), start ?? 0));
    const to = new Date(Math.min(of.to?.getTime() ?? Number.POSITIVE_INFINITY, (start ?? 0) + stretch - 1));
    if (last?.of.to && last.count + packets <= atATime) {
      last.of.to = to;
      last.count += packets;
    } else
      runs.push({ of: start === null ? { ...of, from: null } : { ...of, from, to }, first: count, count: packets });
    count += packets;
  }
  return { count, read: (page) => readRuns(runs, page) };
}

async function* readRuns(runs: readonly Run[], { skip = 0, limit = Number.POSITIVE_INFINITY }: Page = {}) {
  for (const { of, first, count } of runs) {
    const { where, values } = conditionOf(of);
    const end = Math.min(count, skip + limit - first);
    for (let at = Math.max(0, skip - first); at < end; at += atATime) {
      const next = [at, Math.min(atATime, end - at)];
      const page = `offset $${values.length + 1} limit $${values.length + 2}`;
      yield await packetsWhere(`${where} order by ${order} ${page}`, [...values, ...next]);
    }
  }
}

/** By the start of each stretch in milliseconds, in order; first those without a time, under `null`. */
async function countedByTime(of: PacketSelection): Promise<[start: number | null, packets: number][]> {
  const { from, to } = of;
  const span = { from: from ?? new Date(0), to: to ?? daysAfter(Date.now(), 1) };
  const ofSession = of.playerIds?.map((playerId) => ({ ...of, playerIds: [playerId] })) ?? [of];
  const pieces = of.teamSessionId ? ofSession : from === null ? [of] : await piecesOf({ ...of, ...span }, 'much');
  if (!of.teamSessionId && from === undefined) pieces.unshift({ ...of, from: null });
  const counted = new Map<number | null, number>();
  for (const piece of pieces) {
    const { where, values } = conditionOf(piece);
    const rows = await query<{ start: number | null; packets: number }>(
      `select floor(date_part('epoch', "reportTime") * 1000 / ${stretch}) * ${stretch} as start, count(*)::int as packets
       from ${packetTable} where ${where} group by 1`,
      values,
    );
    for (const { start, packets } of rows) counted.set(start, (counted.get(start) ?? 0) + packets);
  }
  return [...counted].sort(([a], [b]) => (a ?? -1) - (b ?? -1));
}

/** Every transmitter that has ever sent. It goes through the index from one to the next, not through all packets. */
export async function allTransmitters(): Promise<string[]> {
  const next = `select min("transmitterId") from ${packetTable} where "transmitterId" >`;
  const rows = await query<{ id: string }>(
    `with recursive known as (
       select (${next} '') as id union all select (${next} known.id) from known where known.id is not null
     ) select id from known where id is not null`,
  );
  return rows.map(({ id }) => id);
}
