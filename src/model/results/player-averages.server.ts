import { groupBy } from '../../platform/group-by';
import { dateOf, type PlainDate } from '../../platform/time/calendar';
import type { Day } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import type { Muscle } from '../packets/packet';
import { meanOf, type PlayerSession, sumOf } from './cached-sessions.server';
import { shown } from './summary-figures.server';

/**
 * What players do on average: first a row for each of a player's days, then one for each player, or for each player with
 * another key such as the day of the week.
 */

type Name = Capitalize<Muscle>;
export type MuscleZone = `${Muscle}FrequencyZone${1 | 2 | 3}`;
type MuscleSum = MuscleZone | `total${Name}`;
type MuscleMean = `avg${Name}Frequency`;

const namesLike = <T extends string>(pattern: RegExp): T[] =>
  Object.keys(shown.byPlayer).filter((name): name is T => pattern.test(name));
export const muscleZones = namesLike<MuscleZone>(/FrequencyZone/);
const muscleSums: readonly MuscleSum[] = [...muscleZones, ...namesLike<`total${Name}`>(/^total(Left|Right)/)];
const muscleMeans = namesLike<MuscleMean>(/^avg(Left|Right).*Frequency$/);

/** The figures of a player's session that are read for it. */
export const averaged = [
  ...(['traditionalPlayerLoad', 'totalDistance', 'totalActiveTime', 'internalLoad', 'highSpeedDistance'] as const),
  'averageSpeed',
  ...muscleSums,
  ...muscleMeans,
] as const;

export type Trained = PlayerSession<(typeof averaged)[number]>;

/** What rows have in common, summed over a player's sessions or days. */
type Sums = Record<
  | 'traditionalPlayerLoad'
  | 'distance'
  | 'totalTime'
  | 'totalActiveTime'
  | 'internalLoad'
  | 'highSpeedDistance'
  | MuscleSum,
  number
> &
  Record<'avgSpeed' | MuscleMean, number | null>;

type Key = Record<string, string | number | null>;

/** One of a player's days. Times are in milliseconds, but `totalTime` is in seconds. */
export type PlayerDayRow = Sums & {
  _id: PlainDate & { playerId: string };
  /** Of the first session. */
  date: Date;
  firstName: string | null;
  lastName: string | null;
  sessionTypes: string[];
  allSessionIds: string[];
  allLoads: number[];
};

/** A player over all the days, or over those with the same key. */
export type PlayerRow = Sums & {
  _id: string | (Key & { playerId: string });
  avgLoad: number | null;
  avgTraditionalPlayerLoad?: number | null;
  avgDistance: number | null;
  avgTotalTime?: number | null;
  avgActiveTime?: number | null;
  avgInternalLoad: number | null;
  avgHighSpeedDistance: number | null;
  firstName: string | null;
  lastName: string | null;
  sessionIds: string[][];
  allLoads: number[][];
  allDates: Date[];
};

/** Either of them, as screens get it. */
export type PlayerLoadAveragesRecord = Sums &
  Partial<Omit<PlayerDayRow & PlayerRow, keyof Sums | '_id' | 'allLoads'>> & {
    /** The player's id, or a record that has it. */
    _id: unknown;
    allLoads: number[] | number[][];
    firstName: string | null;
    lastName: string | null;
  };

/** A day with what it is grouped by. */
export interface PlayerDay {
  day: Day;
  playerId: string;
  key: Key;
  row: PlayerDayRow;
}

/** The sessions by player and day, and by the key's parts. Days come in order. */
export function playerDays(sessions: readonly Trained[], keyOf: (session: Trained) => Key = () => ({})): PlayerDay[] {
  const groups = groupBy(sessions, (own) => toText([own.session.day, own.playerId, keyOf(own)]));
  const days = [...groups.values()].flatMap((own) => {
    const [first] = own;
    if (!first) return [];
    const { playerId, session } = first;
    const key = keyOf(first);
    const sum = (name: (typeof averaged)[number]) => sumOf(own.map((trained) => trained[name]));
    const row: PlayerDayRow = {
      _id: { ...dateOf(session.day), playerId, ...key },
      traditionalPlayerLoad: sum('traditionalPlayerLoad'),
      distance: sum('totalDistance'),
      totalTime: sumOf(own.map((trained) => trained.session.actualTotalDurationSecs)),
      totalActiveTime: sum('totalActiveTime'),
      internalLoad: sum('internalLoad'),
      highSpeedDistance: sum('highSpeedDistance'),
      avgSpeed: meanOf(own.map((trained) => trained.averageSpeed)),
      ...musclesOf(own),
      date: session.date,
      firstName: first.playerFirstName,
      lastName: first.playerLastName,
      sessionTypes: [...new Set(own.flatMap((trained) => trained.session.type ?? []))],
      allSessionIds: own.map((trained) => trained.session._id),
      allLoads: own.flatMap((trained) => trained.traditionalPlayerLoad ?? []),
    };
    return { day: session.day, playerId, key, row };
  });
  return days.sort((a, b) => a.day.localeCompare(b.day));
}

/** The days of each player together, and of each key's parts. */
export function playersOver(days: readonly PlayerDay[]): { key: Key; days: PlayerDay[]; row: PlayerRow }[] {
  return [...groupBy(days, ({ playerId, key }) => toText([playerId, key])).values()].flatMap((own) => {
    const [first] = own;
    return first
      ? {
          key: first.key,
          days: own,
          row: playerOver(
            first,
            own.map(({ row }) => row),
          ),
        }
      : [];
  });
}

function playerOver({ playerId, key, row }: PlayerDay, days: readonly PlayerDayRow[]): PlayerRow {
  const all = (name: keyof Sums) => days.map((day) => day[name]);
  const loads = all('traditionalPlayerLoad');
  return {
    _id: Object.keys(key).length > 0 ? { playerId, ...key } : playerId,
    traditionalPlayerLoad: sumOf(loads),
    avgTraditionalPlayerLoad: meanOf(loads),
    avgLoad: meanOf(loads),
    distance: sumOf(all('distance')),
    avgDistance: meanOf(all('distance')),
    totalTime: sumOf(all('totalTime')),
    avgTotalTime: meanOf(all('totalTime')),
    totalActiveTime: sumOf(all('totalActiveTime')),
    avgActiveTime: meanOf(all('totalActiveTime')),
    internalLoad: sumOf(all('internalLoad')),
    avgInternalLoad: meanOf(all('internalLoad')),
    highSpeedDistance: sumOf(all('highSpeedDistance')),
    avgHighSpeedDistance: meanOf(all('highSpeedDistance')),
    avgSpeed: meanOf(all('avgSpeed')),
    ...musclesOf(days),
    firstName: row.firstName,
    lastName: row.lastName,
    sessionIds: days.map(({ allSessionIds }) => allSessionIds),
    allLoads: days.map(({ allLoads }) => allLoads),
    allDates: days.map(({ date }) => date),
  };
}

const musclesOf = (rows: readonly (Record<MuscleSum, number | null> & Record<MuscleMean, number | null>)[]) =>
  ({
    ...Object.fromEntries(muscleSums.map((name) => [name, sumOf(rows.map((row) => row[name]))])),
    ...Object.fromEntries(muscleMeans.map((name) => [name, meanOf(rows.map((row) => row[name]))])),
  }) as Record<MuscleSum, number> & Record<MuscleMean, number | null>;
