import { sum } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import type { Expression } from '../expressions.server';
import { conditionOf, type PacketSelection, piecesOf } from './packet-selection.server';
import { packetTable } from './packet-table.server';

/** How a figure is taken from packets. What is null doesn't count; a sum over nothing is 0, every other figure null. */
export type Figure =
  | { sum: Expression; into?: (total: number) => number }
  /** The number of packets for which a condition holds. */
  | { count: Expression }
  | { mean: Expression }
  | { max: Expression }
  | { min: Expression }
  /** Of a time, in milliseconds. */
  | { earliest: Expression }
  | { latest: Expression }
  /** The different texts. */
  | { distinct: Expression }
  /** Every packet's value. */
  | { each: Expression }
  /** The `clientId` of each packet for which a condition holds. */
  | { idsWhere: Expression };

type FigureValue<F> = F extends { sum: Expression } | { count: Expression }
  ? number
  : F extends { distinct: Expression } | { idsWhere: Expression }
    ? string[]
    : F extends { each: Expression }
      ? (number | null)[]
      : number | null;

export type Figures<F> = { [K in keyof F]: FigureValue<F[K]> };

/** A group's key by the names of `by`, and its figures. */
export type FiguresRow<F, K extends string = string> = { key: Record<K, string | number | null>; figures: Figures<F> };

interface Asked<F, K extends string> {
  of: PacketSelection;
  by?: Readonly<Record<K, Expression>>;
  figures: F;
}

/** Figures of many packets, one row for each group. */
export async function packetFigures<const F extends Record<string, Figure>, K extends string = never>(
  asked: Asked<F, K>,
): Promise<FiguresRow<F, K>[]> {
  return (await summedPackets(asked)).all();
}

/** Packets that have been gone through once, for figures by all of the keys and by fewer of them. */
interface SummedPackets<F, K extends string> {
  all(): FiguresRow<F, K>[];
  by<const Fewer extends K = never>(...names: Fewer[]): FiguresRow<F, Fewer>[];
  /** Only those with such a key. */
  where(holds: (key: Record<K, string | number | null>) => boolean): SummedPackets<F, K>;
  /** Under other keys: what has the same one then is put together. */
  under(keyOf: (key: Record<K, string | number | null>) => Record<K, string | number | null>): SummedPackets<F, K>;
  /** With only these of the figures: each takes time wherever it is put together. */
  of<N extends keyof F>(figures: Readonly<Record<N, Figure>>): SummedPackets<Pick<F, N>, K>;
}

type Key = Record<string, string | number | null>;

/** A group as one piece has it, with a value for each figure. */
interface Part {
  key: Key;
  values: readonly unknown[];
}

/**
 * Sums packets piece by piece, of a few players and a day, and puts the figures together here: the embedded database
 * answers others only in between.
 */
export async function summedPackets<const F extends Record<string, Figure>, K extends string = never>({
  of,
  by,
  figures,
}: Asked<F, K>): Promise<SummedPackets<F, K>> {
  const keys = Object.entries<Expression>(by ?? {});
  const wanted = Object.values(figures);
  const selected = [
    ...keys.map(([, expression], index) => `${expression} as k${index}`),
    ...wanted.map((figure, index) => `${partOf(figure)} as f${index}`),
    'count(*) as packets',
  ].join(', ');
  // To group by different texts too is quicker than to collect them.
  const listed = wanted.flatMap((figure, index) => ('distinct' in figure ? keys.length + index + 1 : []));
  const groupedBy = [...keys.map((_, index) => index + 1), ...listed].join(', ');

  const names = wanted.map((_, index) => `f${index}`);
  const found: Part[] = [];
  for (const piece of await piecesOf(of, wanted.length > 20 ? 'much' : 'little')) {
    const { where, values } = conditionOf(piece);
    const rows = await query<Record<string, unknown>>(
      `select ${selected} from ${packetTable} where ${where}${groupedBy && ` group by ${groupedBy}`}`,
      values,
    );
    for (const row of rows) {
      if (row.packets === '0') continue;
      const key = keys.map(([name], index) => [name, row[`k${index}`]]);
      found.push({ key: Object.fromEntries(key), values: names.map((name) => row[name]) });
    }
  }

  return summed(figures, Object.keys(by ?? {}) as K[], found);
}

function summed<F extends Record<string, Figure>, K extends string>(
  figures: F,
  names: readonly K[],
  found: readonly Part[],
  places: readonly number[] = Object.keys(figures).map((_, place) => place),
): SummedPackets<F, K> {
  const wanted = Object.entries(figures);
  const rowsBy = <N extends string>(fewer: readonly N[]): FiguresRow<F, N>[] =>
    joinedBy(fewer, found, places).map(({ key, parts }) => ({
      key: key as Record<N, string | number | null>,
      figures: Object.fromEntries(
        wanted.map(([name, figure], index) => [name, joined(figure, parts[index] ?? [])]),
      ) as Figures<F>,
    }));
  return {
    all: () => rowsBy(names),
    by: (...fewer) => rowsBy(fewer),
    where: (holds) =>
      summed(
        figures,
        names,
        found.filter(({ key }) => holds(key as Record<K, string | number | null>)),
        places,
      ),
    under: (keyOf) =>
      summed(
        figures,
        names,
        found.map(({ key, values }) => ({ key: keyOf(key as Record<K, string | number | null>), values })),
        places,
      ),
    of: (some) => {
      const kept = wanted.flatMap(([name, figure], index) =>
        Object.hasOwn(some, name) ? { entry: [name, figure] as const, place: places[index] ?? -1 } : [],
      );
      return summed(
        Object.fromEntries(kept.map(({ entry }) => entry)) as Pick<F, keyof typeof some>,
        names,
        found,
        kept.map(({ place }) => place),
      );
    },
  };
}

/** The groups by fewer keys, each with what all its parts say of the figures at the places. */
function joinedBy(names: readonly string[], found: readonly Part[], places: readonly number[]) {
  const groups = new Map<string, { key: Key; parts: unknown[][] }>();
  for (const { key: whole, values } of found) {
    const text = JSON.stringify(names.map((name) => whole[name]));
    let group = groups.get(text);
    if (!group) {
      const key = Object.fromEntries(names.map((name) => [name, whole[name] ?? null]));
      group = { key, parts: places.map(() => []) };
      groups.set(text, group);
    }
    for (const [index, place] of places.entries()) group.parts[index]?.push(values[place]);
  }
  return [...groups.values()];
}

/** What SQL makes of one piece, so that those of several can be put together. */
function partOf(figure: Figure): Expression {
  if ('sum' in figure) return `sum(${figure.sum})::float8`;
  if ('count' in figure) return `(count(*) filter (where ${figure.count}))::float8`;
  if ('mean' in figure) return `array[sum(${figure.mean}), count(${figure.mean})]::float8[]`;
  if ('max' in figure) return `max(${figure.max})`;
  if ('min' in figure) return `min(${figure.min})`;
  if ('earliest' in figure) return millisOf(`min(${figure.earliest})`);
  if ('latest' in figure) return millisOf(`max(${figure.latest})`);
  if ('distinct' in figure) return figure.distinct;
  if ('idsWhere' in figure) return `json_agg("clientId") filter (where ${figure.idsWhere})`;
  return `json_agg(${figure.each})`;
}

/** Converted once for each group, not for each packet. */
const millisOf = (time: Expression): Expression => `round(date_part('epoch', ${time}) * 1000)`;

function joined(figure: Figure, parts: readonly unknown[]): unknown {
  const present = parts.filter((part) => part !== null);
  if ('distinct' in figure) return [...new Set(present)];
  if ('each' in figure || 'idsWhere' in figure) return present.flat();
  if ('mean' in figure) {
    const pairs = present as [total: number | null, count: number][];
    const count = sum(pairs.map(([, number]) => number));
    return count > 0 ? sum(pairs.map(([total]) => total ?? 0)) / count : null;
  }
  const numbers = present as number[];
  if ('max' in figure || 'latest' in figure) return furthest(numbers, Math.max);
  if ('min' in figure || 'earliest' in figure) return furthest(numbers, Math.min);
  const total = sum(numbers);
  return 'sum' in figure && figure.into ? figure.into(total) : total;
}

/** A season has more parts than a function takes arguments. */
const furthest = (numbers: readonly number[], of: (one: number, another: number) => number): number | null =>
  numbers.length > 0 ? numbers.reduce((found, value) => of(found, value)) : null;
