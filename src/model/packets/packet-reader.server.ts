import { query } from '../../platform/store/database.server';
import type { PlayerBiometricsDoc } from './packet';
import { busyDays, conditionOf, type PacketSelection } from './packet-selection.server';
import { packetsWhere, packetTable } from './packet-table.server';

/** Some of a selection's packets. */
export interface Page {
  skip?: number | undefined;
  limit?: number | undefined;
}

/** So many whole packets are read at a time, so that others are answered in between. */
const atATime = 1000;

/** Packets are in the order in which they were measured, and those of one instant in a fixed one. */
const order = '"reportTime" nulls first, "clientId"';

export async function countPackets(of: PacketSelection): Promise<number> {
  const { where, values } = conditionOf(of);
  const [row] = await query<{ count: number }>(
    `select count(*)::int as count from ${packetTable} where ${where}`,
    values,
  );
  return row?.count ?? 0;
}

/** Whole packets in order, some at a time. */
export async function* packetsInOrder(of: PacketSelection, page: Page = {}): AsyncGenerator<PlayerBiometricsDoc[]> {
  const { where, values } = conditionOf(of);
  const first = values.length + 1;
  const rows = await query<{ clientId: string }>(
    `select "clientId" from ${packetTable} where ${where} order by ${order} offset $${first} limit $${first + 1}`,
    [...values, page.skip ?? 0, page.limit ?? null],
  );
  const ids = rows.map(({ clientId }) => clientId);
  for (let start = 0; start < ids.length; start += atATime) {
    yield await packetsWhere(`"clientId" = any($1::text[]) order by ${order}`, [ids.slice(start, start + atATime)]);
  }
}

/** The same for packets of all seasons: day by day, as no memory holds them in order. */
export async function* packetsOfAllTime(of: PacketSelection): AsyncGenerator<PlayerBiometricsDoc[]> {
  if (!of.from) yield* packetsInOrder({ ...of, from: null });
  for (const day of await busyDays(of)) yield* packetsInOrder({ ...of, ...day });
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
