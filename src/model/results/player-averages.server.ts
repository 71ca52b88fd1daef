import { partsOf } from '../../platform/parts';
import { mapInPieces } from '../../platform/pieces.server';
import { query } from '../../platform/store/database.server';
import { dateOf } from '../../platform/time/calendar';
import type { Day } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import {
  type Asked,
  daysOf,
  type Key,
  type means,
  ofDays,
  selected,
  type sums,
  type usual,
} from './player-days.server';
import { playersIn } from './player-rows.server';

/** What players do on average: a row for each of their days, for each player, or for each player with another key. */

/** A player's usual days: the last month, with the day itself. */
export const normDays = 31;

/** A player over several days, or on one. Times are in milliseconds, but `totalTime` and its mean are in seconds. */
export interface PlayerLoadAveragesRecord
  extends Partial<Record<keyof typeof sums | keyof typeof means | keyof typeof usual, number | null>> {
  /** The player's id alone, or with the day and the key. */
  _id: string | (Key & { playerId: string });
  firstName?: string | null;
  lastName?: string | null;
  allLoads?: number[] | number[][];
  /** Of a day: when its first session began, and which there were. */
  date?: Date;
  sessionTypes?: string[];
  allSessionIds?: string[];
  /** Of several days. */
  sessionIds?: string[][];
  allDates?: Date[];
}

/** As the database returns it. The lists are JSON, and count the sessions from 1. */
interface Found extends Omit<PlayerLoadAveragesRecord, '_id' | 'allLoads'> {
  day: Day;
  key: string;
  playerId: string;
  place: unknown;
  sessions: string;
  allLoads?: string;
}

/** So many sessions of players are summed at a time: the embedded database answers others only in between. */
const atATime = 750;

/** Asks for some players after the other where there are many sessions. Each player's rows stand for themselves. */
async function forFew<Row>(asked: Asked, ask: (asked: Asked) => Promise<Row[]>): Promise<Row[]> {
  const { sessions } = asked;
  const few = Math.max(1, Math.floor(atATime / Math.max(1, sessions.length)));
  if (few > 25) return ask(asked);
  const playerIds = asked.playerIds ?? (await playersIn(sessions.map(({ _id }) => _id)));
  const rows: Row[] = [];
  for (const some of partsOf(playerIds, few)) {
    for (const row of await ask({ ...asked, playerIds: some })) rows.push(row);
  }
  return rows;
}

/** A row for each day of each player, in their order. */
export async function playerDays(asked: Asked): Promise<PlayerLoadAveragesRecord[]> {
  const rows = await forFew(asked, (some) => {
    const { days, values } = daysOf(some);
    return query<Found>(`${days} select * from days`, values);
  });
  rows.sort((a, b) => (a.day === b.day ? Number(a.place) - Number(b.place) : a.day < b.day ? -1 : 1));
  return mapInPieces(rows, ({ day, key, playerId, place: _, sessions, allLoads, ...row }) => {
    const own = (JSON.parse(sessions) as number[]).flatMap((nth) => asked.sessions[nth - 1] ?? []);
    return {
      ...row,
      _id: { ...dateOf(day), playerId, ...JSON.parse(key) },
      ...(own[0] && { date: own[0].date }),
      sessionTypes: [...new Set(own.flatMap(({ type }) => type ?? []))],
      allSessionIds: own.map(({ _id }) => _id),
      ...(allLoads && { allLoads: JSON.parse(allLoads) }),
    };
  });
}

/** What isn't summed of the days is listed. */
const listed = {
  firstName: '(array_agg("firstName" order by place))[1]',
  lastName: '(array_agg("lastName" order by place))[1]',
  allLoads: 'jsonb_agg("allLoads" order by place)',
  sessionIds: 'jsonb_agg(sessions order by place)',
};

/** A row for each player, in the order in which they first trained. */
export async function playersOverDays(asked: Asked): Promise<PlayerLoadAveragesRecord[]> {
  const rows = await forFew(asked, (some) => {
    const { days, values } = daysOf(some);
    return query<Omit<Found, 'day' | 'sessions'> & { sessionIds?: string }>(
      `${days} select key, "playerId", min(place) as place ${selected({ ...listed, ...ofDays }, asked.fields)}
       from days group by key, "playerId"`,
      values,
    );
  });
  rows.sort((a, b) => Number(a.place) - Number(b.place));
  return mapInPieces(rows, ({ key, playerId, place: _, sessionIds, allLoads, ...row }) => ({
    ...row,
    _id: key === '{}' ? playerId : { playerId, ...JSON.parse(key) },
    ...(allLoads && { allLoads: JSON.parse(allLoads) }),
    ...(sessionIds && sessionsOfDays(asked, JSON.parse(sessionIds))),
  }));
}

function sessionsOfDays({ sessions }: Asked, found: number[][]) {
  const days = found.map((day) => day.flatMap((nth) => sessions[nth - 1] ?? []));
  return {
    sessionIds: days.map((day) => day.map(({ _id }) => _id)),
    allDates: days.flatMap(([first]) => first?.date ?? []),
  };
}

/** What each player's usual day was, by the `_id` of the day as text: the mean of the month that ends with it. */
export async function normsOn(of: readonly Day[], asked: Asked): Promise<Map<string, PlayerLoadAveragesRecord>> {
  const month = `partition by "playerId" order by day::date range between '${normDays - 1} days' preceding and current row`;
  const rows = await forFew(asked, (some) => {
    const { days, values } = daysOf(some);
    return query<Omit<Found, 'sessions' | 'allLoads' | 'key' | 'place'>>(
      `${days}, norms as (
         select day, "playerId" ${selected(ofDays, asked.fields, 'over month')}
         from days window month as (${month}))
       select * from norms where day = any($6::text[])`,
      [...values, of],
    );
  });
  return new Map(
    await mapInPieces(rows, ({ day, playerId, ...norm }): [string, PlayerLoadAveragesRecord] => [
      toText({ ...dateOf(day), playerId }),
      { _id: playerId, ...norm },
    ]),
  );
}
