import { query } from '../../platform/store/database.server';
import { dayLength } from '../../platform/time/spans';
import { column, type Expression } from '../expressions.server';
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
  /** Beside those of the players, packets of which nobody knows who wore the transmitter. */
  orNobody?: boolean | undefined;
  /** By `reportTime`, both ends included. `null` means those without one. */
  from?: Date | null | undefined;
  to?: Date | undefined;
}

/** How a figure is taken from packets. What is null doesn't count; a sum over nothing is 0, every other figure null. */
export type Figure =
  | { sum: Expression; into?: (total: number) => number }
  /** The number of packets for which a condition holds. */
  | { count: Expression }
  | { mean: Expression }
  | { max: Expression }
  | { min: Expression }
  /** The different texts. */
  | { distinct: Expression }
  /** Every packet's value. */
  | { each: Expression };

export type FigureValue<F> = F extends { sum: Expression } | { count: Expression }
  ? number
  : F extends { distinct: Expression }
    ? string[]
    : F extends { each: Expression }
      ? (number | null)[]
      : number | null;

export type Figures<F> = { [K in keyof F]: FigureValue<F[K]> };

/** A group's key by the names of `by`, and its figures. */
export type FiguresRow<F, K extends string = string> = { key: Record<K, string | number | null>; figures: Figures<F> };

/**
 * Figures of many packets, one row for each group. Each is taken piece by piece, of a few players and a day, and put together
 * here: the embedded database answers others only in between.
 */
export async function packetFigures<const F extends Record<string, Figure>, K extends string = never>({
  of,
  by,
  figures,
}: {
  of: PacketSelection;
  by?: Readonly<Record<K, Expression>>;
  figures: F;
}): Promise<FiguresRow<F, K>[]> {
  const keys = Object.entries<Expression>(by ?? {});
  const names = Object.keys(figures);
  const wanted = Object.values(figures);
  const selected = [
    ...keys.map(([, expression], index) => `${expression} as k${index}`),
    ...wanted.map((figure, index) => `${partOf(figure)} as f${index}`),
    'count(*) as packets',
  ].join(', ');
  const grouping = keys.length > 0 ? `group by ${keys.map((_, index) => index + 1).join(', ')}` : '';

  const groups = new Map<string, { key: Record<string, string | number | null>; parts: unknown[][] }>();
  for (const piece of await piecesOf(of, playersOfPiece(wanted.length))) {
    const { where, values } = conditionOf(piece);
    const rows = await query<Record<string, unknown>>(
      `select ${selected} from ${packetTable} where ${where} ${grouping}`,
      values,
    );
    for (const row of rows) {
      if (row.packets === '0') continue;
      const key = Object.fromEntries(keys.map(([name], index) => [name, row[`k${index}`] as string | number | null]));
      const text = JSON.stringify(key);
      const group = groups.get(text) ?? { key, parts: names.map(() => []) };
      groups.set(text, group);
      for (const [index, parts] of group.parts.entries()) parts.push(row[`f${index}`]);
    }
  }
  return [...groups.values()].map(({ key, parts }) => ({
    key,
    figures: Object.fromEntries(
      names.map((name, index) => [name, joined(wanted[index] as Figure, parts[index] ?? [])]),
    ) as Figures<F>,
  }));
}

/** How many players' day is one piece: of a few figures the database takes more packets in the same time. */
const playersOfPiece = (figures: number): number => (figures > 20 ? 8 : 32);

async function piecesOf(of: PacketSelection, size: number): Promise<PacketSelection[]> {
  const wearers = of.transmitterIds
    ? inPieces(of.transmitterIds, size).map((transmitterIds) => ({ ...of, transmitterIds }))
    : inPieces(of.playerIds ?? (await playersIn(of)), size).map((playerIds) => ({ ...of, playerIds }));
  const { from, to } = of;
  if (of.teamSessionId || !from || !to) return wearers;
  const spans: { from: Date; to: Date }[] = [];
  for (let start = from.getTime(); start <= to.getTime(); start += dayLength) {
    spans.push({ from: new Date(start), to: new Date(Math.min(to.getTime(), start + dayLength - 1)) });
  }
  return spans.flatMap((span) => wearers.map((some) => ({ ...some, ...span })));
}

const inPieces = (ids: readonly string[], size: number): string[][] =>
  Array.from({ length: Math.ceil(ids.length / size) }, (_, index) => ids.slice(index * size, (index + 1) * size));

async function playersIn(of: PacketSelection): Promise<string[]> {
  const { where, values } = conditionOf(of);
  const rows = await query<{ playerId: string }>(
    `select distinct "playerId" from ${packetTable} where ${where} and "playerId" is not null order by 1`,
    values,
  );
  return rows.map(({ playerId }) => playerId);
}

/** The selection as SQL, for whoever asks the table for something else than figures. */
export function conditionOf(of: PacketSelection): { where: string; values: unknown[] } {
  const { teamSessionId, teamId, tagName, playerIds, orNobody, transmitterIds, from, to } = of;
  const values: unknown[] = [];
  const given = (value: unknown) => `$${values.push(value)}`;
  const conditions = Object.entries({ teamSessionId, teamId, tagName }).flatMap(([name, value]) => {
    if (value === undefined) return [];
    return value === null ? `${column(name)} is null` : `${column(name)} = ${given(value)}`;
  });
  if (playerIds) {
    const ofPlayers = `"playerId" = any(${given(playerIds)}::text[])`;
    conditions.push(orNobody ? `(${ofPlayers} or "playerId" is null)` : ofPlayers);
  }
  if (transmitterIds) conditions.push(`"transmitterId" = any(${given(transmitterIds)}::text[])`);
  if (of.teamSessionTypes) conditions.push(`"teamSessionType" = any(${given(of.teamSessionTypes)}::text[])`);
  if (from === null) conditions.push('"reportTime" is null');
  if (from) conditions.push(`"reportTime" >= ${given(from)}`);
  if (to) conditions.push(`"reportTime" <= ${given(to)}`);
  return { where: conditions.join(' and ') || 'true', values };
}

/** What SQL makes of one piece, so that those of several can be put together. */
function partOf(figure: Figure): Expression {
  if ('sum' in figure) return `sum(${figure.sum})::float8`;
  if ('count' in figure) return `(count(*) filter (where ${figure.count}))::float8`;
  if ('mean' in figure) return `array[sum(${figure.mean}), count(${figure.mean})]::float8[]`;
  if ('max' in figure) return `max(${figure.max})`;
  if ('min' in figure) return `min(${figure.min})`;
  if ('distinct' in figure)
    return `json_agg(distinct ${figure.distinct}) filter (where ${figure.distinct} is not null)`;
  return `json_agg(${figure.each})`;
}

function joined(figure: Figure, parts: readonly unknown[]): unknown {
  const present = parts.filter((part) => part !== null);
  if ('distinct' in figure) return [...new Set((present as string[][]).flat())];
  if ('each' in figure) return (present as (number | null)[][]).flat();
  if ('mean' in figure) {
    const pairs = present as [total: number | null, count: number][];
    const count = sum(pairs.map(([, number]) => number));
    return count > 0 ? sum(pairs.map(([total]) => total ?? 0)) / count : null;
  }
  const numbers = present as number[];
  if ('max' in figure) return numbers.length > 0 ? Math.max(...numbers) : null;
  if ('min' in figure) return numbers.length > 0 ? Math.min(...numbers) : null;
  const total = sum(numbers);
  return 'sum' in figure && figure.into ? figure.into(total) : total;
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);
