import { query } from '../../platform/store/database.server';
import type { Day } from '../../platform/time/zones';
import type { CachedSession } from './cached-sessions.server';
import { daysOf } from './player-days.server';

/** What the team's players did on a day, on average. */
export interface TeamDay extends Record<keyof typeof averages, number | null> {
  day: Day;
  /** Players who had the same sessions, with these. */
  groups: { players: number; sessions: CachedSession[] }[];
}

const averages = {
  /** Spelled as it is read. */
  traditonalPlayerLoad: 'traditionalPlayerLoad',
  activeTime: 'totalActiveTime',
  totalTime: 'totalTime',
  distance: 'distance',
  highSpeedDistance: 'highSpeedDistance',
  internalLoad: 'internalLoad',
  loadPerMinute: 'loadPerMinute',
} as const;

type Found = Record<keyof typeof averages, number | null> & {
  day: Day;
  /** JSON, counted from 1. The day's own row has none. */
  sessions: string | null;
  players: number;
};

/** The days with sessions in their order. */
export async function teamDays(sessions: readonly CachedSession[]): Promise<TeamDay[]> {
  const fields = Object.fromEntries(Object.values(averages).map((figure) => [figure, 1 as const]));
  const { days, values } = daysOf({ sessions, playerIds: null, fields });
  const means = Object.entries(averages).map(([name, figure]) => `avg("${figure}") as "${name}"`);
  const rows = await query<Found>(
    `${days} select day, sessions, count(*)::int as players, ${means.join(', ')} from days
     group by grouping sets ((day), (day, sessions)) order by day, sessions is not null, min(place)`,
    values,
  );
  const found: TeamDay[] = [];
  for (const { sessions: own, players, ...row } of rows) {
    if (own === null) found.push({ ...row, groups: [] });
    else
      found
        .at(-1)
        ?.groups.push({ players, sessions: JSON.parse(own).flatMap((nth: number) => sessions[nth - 1] ?? []) });
  }
  return found;
}
