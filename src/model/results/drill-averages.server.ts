import { groupBy } from '../../platform/group-by';
import { partsOf } from '../../platform/parts';
import { sum } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import type { CachedSession } from './cached-sessions.server';
import { type MuscleZone, muscleZones } from './player-days.server';
import { playerRowTable, sessionsAtATime } from './player-rows.server';

/** A drill by its name, over all its runs, with the team's sums. Times are in milliseconds but for whole ones, in seconds. */
export type DrillAveragesRecord = Record<Figure, number> & {
  _id: string;
  /** What a player did on average in each run, added up like the time. */
  perPlayer: Record<Figure, number>;
  /** On so many it ran. */
  days: number;
  sessions: number;
  totalTime: number;
  avgTime: number;
  avgActiveTime: number;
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

type Figure = MuscleZone | keyof typeof sums;
const figures = summed.map(([name]) => name as Figure);

/** What is no number counts as nothing. */
const numberIn = (value: string) => `case when jsonb_typeof(${value}) = 'number' then ${value}::float8 end`;
const sumOf = (value: string) => `coalesce(sum(${value}), 0)`;
const columns = (expression: (name: string, figure: string) => string) =>
  summed.map(([name, figure]) => expression(name, figure)).join(', ');

type Each = `each ${Figure}`;
const each = (figure: Figure): Each => `each ${figure}`;

/** A player's part in a run. What muscles do together is no sum: of sessions from before it is estimated. */
const partOf = (name: string, figure: string) =>
  name === 'internalLoad'
    ? `coalesce("ownInternalLoad", ${numberIn(`"${figure}"`)} / sqrt(coalesce(players, 1)))`
    : `${numberIn(`"${figure}"`)} / coalesce(players, 1)`;

/** The runs of a drill in some of the sessions. */
type Runs = Record<Figure | Each | 'runs' | 'seconds', number> & { name: string; nths: number[] };

/** The drills of these sessions by their names. One that brought next to no load isn't among them. */
export async function drillAverages(sessions: readonly CachedSession[]): Promise<DrillAveragesRecord[]> {
  const found: (Runs & { sessions: CachedSession[] })[] = [];
  for (const some of partsOf(sessions, sessionsAtATime)) {
    for (const runs of await runsIn(some.map(({ _id }) => _id))) {
      found.push({ ...runs, sessions: runs.nths.flatMap((nth) => some[nth - 1] ?? []) });
    }
  }
  return [...groupBy(found, ({ name }) => name)]
    .map(([name, runs]) => {
      const total = (figure: Figure | Each | 'runs' | 'seconds') => sum(runs.map((of) => of[figure]));
      const totals = (of: (figure: Figure) => Figure | Each) =>
        Object.fromEntries(figures.map((figure) => [figure, total(of(figure))])) as Record<Figure, number>;
      const ran = runs.flatMap((of) => of.sessions);
      const days = new Set(ran.map(({ day }) => day)).size;
      return {
        _id: name,
        days,
        sessions: total('runs'),
        totalTime: total('seconds'),
        avgTime: total('seconds') / days,
        avgActiveTime: total('totalActiveTime') / days,
        ...totals((figure) => figure),
        perPlayer: totals(each),
        sessionIds: ran.map(({ _id }) => _id),
      };
    })
    .filter(({ traditionalPlayerLoad }) => traditionalPlayerLoad > 1)
    .sort((one, other) => (one._id < other._id ? -1 : 1));
}

const runsIn = (teamSessionIds: readonly string[]): Promise<Runs[]> =>
  query(
    `with took_part as materialized (
       select "teamSessionId", "tagName", "tagId", "tagSequence", count(*) as players,
         avg(nullif("internalLoad", 0)) as "ownInternalLoad"
       from "${playerRowTable}" where "teamSessionId" = any($1::text[]) and "tagName" is not null group by 1, 2, 3, 4)
     select drill ->> 'name' as name, count(*)::int as runs, array_agg(distinct nth::int) as nths,
       ${sumOf(numberIn(`(drill -> 'actualDurationSecs')`))} as seconds,
       ${columns((name, figure) => `${sumOf(numberIn(`"${figure}"`))} as "${name}"`)},
       ${columns((name, figure) => `${sumOf(partOf(name, figure))} as "each ${name}"`)}
     from unnest($1::text[]) with ordinality as wanted (id, nth) join "teamSessions" on _id = id
       cross join lateral jsonb_array_elements(case jsonb_typeof(doc -> 'tags') when 'array' then doc -> 'tags' end) as drill
       cross join lateral jsonb_to_record(case jsonb_typeof(drill -> 'sessionData') when 'object' then drill -> 'sessionData' else '{}' end)
         as figures (${columns((_, figure) => `"${figure}" jsonb`)})
       left join took_part on "teamSessionId" = id and "tagName" = drill ->> 'name' and ("tagId" is null or
         "tagId" = coalesce(drill ->> '_id', '') and "tagSequence" is not distinct from ${numberIn(`(drill -> 'sequence')`)})
     group by 1`,
    [teamSessionIds],
  );
