import { partsOf } from '../../platform/parts';
import { query } from '../../platform/store/database.server';
import { dayLength } from '../../platform/time/spans';
import { column } from '../expressions.server';
import { coachIdsOf } from '../people/assistants.server';
import { organisationsOf } from '../people/organisations.server';
import { players } from '../people/records.server';
import { packetTable } from './packet-table.server';

/** Which packets count: those for which all that is given holds. Name a session, players or transmitters, by which they are found. */
export interface PacketSelection {
  /** By their stamp. `null` means those outside sessions. */
  teamSessionId?: string | null | undefined;
  playerIds?: readonly string[] | undefined;
  /** Those of sessions of these types. */
  teamSessionTypes?: readonly string[] | undefined;
  /** The team that is stamped on them. */
  teamId?: string | undefined;
  /** `null` means those outside drills. */
  tagName?: string | null | undefined;
  transmitterIds?: readonly string[] | undefined;
  /** Beside those of the players, packets of which nobody knows who wore the transmitter, sent by these. */
  orNobodyFrom?: Believed | undefined;
  /** By `reportTime`, both ends included. `null` means those without one. */
  from?: Date | null | undefined;
  to?: Date | undefined;
}

/** Whose word on packets of which nobody knows who wore the transmitter counts for somebody's teams. */
interface Believed {
  /** Their coaches, and the organisations whose gateways they have. */
  senderIds: readonly string[];
  /** Transmitters that no other club says to have. */
  undisputed: readonly string[];
}

/** In place of a sender: several clubs said that they have the transmitter, and nothing told whose packet it is. */
export const disputed = '';

/** Packets of which nobody knows who wore the transmitter, by `senderIds` and `undisputed`. Those that a stranger sent say nothing. */
export const nobodys = (senderIds: string, undisputed: string): string =>
  `("playerId" is null and ("senderId" is null or "senderId" = any(${senderIds}::text[])
     or ("senderId" = '${disputed}' and "transmitterId" = any(${undisputed}::text[]))))`;

export async function believedBy(teamIds: readonly string[], transmitterIds: readonly string[]): Promise<Believed> {
  const [coachIds, organisations] = await Promise.all([coachIdsOf(teamIds), organisationsOf(teamIds)]);
  const others = await players.find(
    { transmitterId: { $in: [...transmitterIds] }, coach: { $nin: coachIds } },
    { fields: { transmitterId: 1 } },
  );
  const claimed = new Set(others.map(({ transmitterId }) => transmitterId));
  return {
    senderIds: [...coachIds, ...teamIds.flatMap(organisations)],
    undisputed: transmitterIds.filter((id) => !claimed.has(id)),
  };
}

/** The selection as SQL, for whoever asks the table for something else than figures. */
export function conditionOf(of: PacketSelection): { where: string; values: unknown[] } {
  const { teamSessionId, teamId, tagName, playerIds, orNobodyFrom, transmitterIds, from, to } = of;
  const values: unknown[] = [];
  const given = (value: unknown) => `$${values.push(value)}`;
  const conditions = Object.entries({ teamSessionId, teamId, tagName }).flatMap(([name, value]) => {
    if (value === undefined) return [];
    return value === null ? `${column(name)} is null` : `${column(name)} = ${given(value)}`;
  });
  if (playerIds) {
    const ofPlayers = `"playerId" = any(${given(playerIds)}::text[])`;
    const { senderIds, undisputed } = orNobodyFrom ?? {};
    conditions.push(senderIds ? `(${ofPlayers} or ${nobodys(given(senderIds), given(undisputed))})` : ofPlayers);
  }
  if (transmitterIds) conditions.push(`"transmitterId" = any(${given(transmitterIds)}::text[])`);
  if (of.teamSessionTypes) conditions.push(`"teamSessionType" = any(${given(of.teamSessionTypes)}::text[])`);
  if (from === null) conditions.push('"reportTime" is null');
  if (from) conditions.push(`"reportTime" >= ${given(from)}`);
  if (to) conditions.push(`"reportTime" <= ${given(to)}`);
  return { where: conditions.join(' and ') || 'true', values };
}

/**
 * A selection of more packets than this is asked for in pieces of so many players and a day. With more players in a piece the
 * database goes through the whole table for each of them.
 */
export const pieceSize = { packets: { much: 30_000, little: 80_000 }, players: 5 };

/**
 * Parts of a selection, each small enough that the embedded database is free again for others within a tenth of a second.
 * Most selections are small as they are.
 */
export async function piecesOf(of: PacketSelection, asked: keyof typeof pieceSize.packets): Promise<PacketSelection[]> {
  // To count those of a session takes longer than to ask for each few of its players.
  if (!of.teamSessionId && (await hasAtMost(pieceSize.packets[asked], of))) return [of];
  const inPieces = (ids: readonly string[]) => [...partsOf([...new Set(ids)], pieceSize.players)];
  const wearers = of.transmitterIds
    ? inPieces(of.transmitterIds).map((transmitterIds) => ({ ...of, transmitterIds }))
    : inPieces(of.playerIds ?? (await playersIn(of))).map((playerIds) => ({ ...of, playerIds }));
  const { from, to } = of;
  if (of.teamSessionId || !from || !to) return wearers;
  const pieces = await Promise.all(
    wearers.map(async (some) => (await busyDays(some)).map((day) => ({ ...some, ...day }))),
  );
  return pieces.flat();
}

/**
 * The days of UTC on which the wearers of a selection have packets, as parts of its span: one packet with a wrong date makes a
 * season of thousands of years. What is measured tomorrow isn't there yet.
 */
async function busyDays({ playerIds, transmitterIds, from, to }: PacketSelection) {
  const wearer = transmitterIds ? '"transmitterId"' : '"playerId"';
  const first = from ?? new Date(0);
  const last = new Date(Math.min(to?.getTime() ?? Number.POSITIVE_INFINITY, Date.now() + dayLength));
  // Through the index from one day of each wearer to the next.
  const next = (id: string, after: string) =>
    `(select min("reportTime") from ${packetTable} where ${wearer} = ${id} and "reportTime" >= ${after} and "reportTime" <= $3)`;
  const rows = await query<{ day: number }>(
    `with recursive busy (id, at) as (
       select id, ${next('id', '$2')} from unnest($1::text[]) as wearers (id)
       union all select id, ${next('busy.id', `date_trunc('day', busy.at, 'UTC') + interval '1 day'`)}
       from busy where busy.at is not null
     ) select distinct floor(extract(epoch from at) / 86400)::float8 as day from busy where at is not null order by 1`,
    [transmitterIds ?? playerIds ?? [], first, last],
  );
  return rows.map(({ day }) => ({
    from: new Date(Math.max(first.getTime(), day * dayLength)),
    to: new Date(Math.min(last.getTime(), (day + 1) * dayLength - 1)),
  }));
}

async function hasAtMost(packets: number, of: PacketSelection): Promise<boolean> {
  const { where, values } = conditionOf(of);
  const rows = await query(`select from ${packetTable} where ${where} offset $${values.length + 1} limit 1`, [
    ...values,
    packets,
  ]);
  return rows.length === 0;
}

/** Whose packets they are. It goes through the index from one player to the next, not through all the packets. */
export async function playersIn(of: PacketSelection): Promise<string[]> {
  const { where, values } = conditionOf(of);
  const next = `select min("playerId") as id from ${packetTable} where ${where}`;
  const rows = await query<{ id: string }>(
    `with recursive wearers as (
       select * from (${next}) as first
       union all select (${next} and "playerId" > wearers.id) from wearers where wearers.id is not null
     ) select id from wearers where id is not null`,
    values,
  );
  return rows.map(({ id }) => id);
}
