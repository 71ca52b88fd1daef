import { query } from '../../platform/store/database.server';
import type { CachedSession } from './cached-sessions.server';
import { type MuscleZone, muscleZones } from './player-days.server';

/** A drill by its name, over all its runs, with the team's sums. Times are in milliseconds but for whole ones, in seconds. */
export type DrillAveragesRecord = Record<MuscleZone | keyof typeof sums, number> & {
  _id: string;
  /** On so many it ran. */
  days: number;
  sessions: number;
  totalTime: number;
  avgTime: number | null;
  avgActiveTime: number | null;
  sessionIds: string[];
};

/** By the figure that a session keeps of its drill. */
const sums = {
  traditionalPlayerLoad: 'traditionalPlayerLoad',
  distance: 'totalDistance',
  totalActiveTime: 'totalActiveTime',
  internalLoad: 'internalLoad',
  highSpeedDistance: 'highSpeedDistance',
};
const summed = [...Object.entries(sums), ...muscleZones.map((zone) => [zone, zone] as const)];

/** What is no number counts as nothing. */
const sumOf = (value: string) =>
  `coalesce(sum(case when jsonb_typeof(${value}) = 'number' then ${value}::float8 end), 0)`;
const columns = (expression: (name: string, figure: string) => string) =>
  summed.map(([name, figure]) => expression(name, figure)).join(', ');

/** The drills of these sessions by their names. One that brought next to no load isn't among them. */
export async function drillAverages(sessions: readonly CachedSession[]): Promise<DrillAveragesRecord[]> {
  const rows = await query<Omit<DrillAveragesRecord, 'sessionIds'> & { found: string }>(
    `with wanted as materialized (select * from unnest($1::text[], $2::text[]) with ordinality as _ (id, day, nth)),
     days as materialized (
       select drill ->> 'name' as name, day, count(*) as runs, jsonb_agg(distinct nth) as nths,
         ${sumOf(`(drill -> 'actualDurationSecs')`)} as seconds, ${columns((name, figure) => `${sumOf(`"${figure}"`)} as "${name}"`)}
       from wanted join "teamSessions" on _id = id
         cross join lateral jsonb_array_elements(case jsonb_typeof(doc -> 'tags') when 'array' then doc -> 'tags' end) as drill
         cross join lateral jsonb_to_record(case jsonb_typeof(drill -> 'sessionData') when 'object' then drill -> 'sessionData' else '{}' end)
           as figures (${columns((_, figure) => `"${figure}" jsonb`)})
       group by 1, 2)
     select name as _id, count(*)::int as days, sum(runs)::int as sessions, sum(seconds) as "totalTime", avg(seconds) as "avgTime",
       avg("totalActiveTime") as "avgActiveTime", jsonb_agg(nths order by day) as found, ${columns((name) => `sum("${name}") as "${name}"`)}
     from days group by name having sum("traditionalPlayerLoad") > 1 order by name collate "C"`,
    [sessions.map(({ _id }) => _id), sessions.map(({ day }) => day)],
  );
  return rows.map(({ found, ...row }) => ({
    ...row,
    sessionIds: (JSON.parse(found) as number[][]).flat().flatMap((nth) => sessions[nth - 1]?._id ?? []),
  }));
}
