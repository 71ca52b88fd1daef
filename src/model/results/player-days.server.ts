import type { Muscle } from '../packets/packet';
import type { CachedSession } from './cached-sessions.server';
import { playerRowTable } from './player-rows.server';
import { shown } from './summary-figures.server';

/** What each player did on each day, as a table to ask in the database. Loads over seasons are sums over it. */

type Name = Capitalize<Muscle>;
export type MuscleZone = `${Muscle}FrequencyZone${1 | 2 | 3}`;

const figuresLike = <T extends string>(pattern: RegExp): Record<T, T> =>
  Object.fromEntries(
    Object.keys(shown.byPlayer).flatMap((name) => (pattern.test(name) ? [[name, name]] : [])),
  ) as Record<T, T>;
const zones = figuresLike<MuscleZone>(/FrequencyZone/);
export const muscleZones = Object.values(zones);

/** What is summed over a player's sessions of a day, and over the days, by the figure of a session. */
export const sums = {
  traditionalPlayerLoad: 'traditionalPlayerLoad',
  distance: 'totalDistance',
  totalTime: 'seconds',
  totalActiveTime: 'totalActiveTime',
  internalLoad: 'internalLoad',
  highSpeedDistance: 'highSpeedDistance',
  ...zones,
  ...figuresLike<`total${Name}`>(/^total(Left|Right)/),
};

/** Of these the mean is taken, twice. */
export const means = {
  avgSpeed: 'averageSpeed',
  loadPerMinute: 'loadPerMinute',
  ...figuresLike<`avg${Name}Frequency`>(/^avg(Left|Right).*Frequency$/),
};

/** What a usual day comes to, by the sum of a day. */
export const usual = {
  avgLoad: 'traditionalPlayerLoad',
  avgTraditionalPlayerLoad: 'traditionalPlayerLoad',
  avgDistance: 'distance',
  avgTotalTime: 'totalTime',
  avgActiveTime: 'totalActiveTime',
  avgInternalLoad: 'internalLoad',
  avgHighSpeedDistance: 'highSpeedDistance',
} as const;

export type Key = Record<string, string | number | null>;

export interface Asked {
  /** In their order. */
  sessions: readonly CachedSession[];
  /** By what a player's rows are told apart. */
  keyOf?: ((session: CachedSession) => Key) | undefined;
  /** `null` stands for everybody. */
  playerIds: readonly string[] | null;
  /** Only these are worked out, or all. */
  fields?: Readonly<Record<string, 0 | 1>> | undefined;
}

type Columns = Readonly<Record<string, string>>;

/** A load a minute of no minutes would spoil every mean. */
const finite = (figure: string) =>
  `case when "${figure}" > '-infinity' and "${figure}" < 'infinity' then "${figure}" end`;
const mapped = (of: Columns, expression: (figure: string, name: string) => string): Columns =>
  Object.fromEntries(Object.entries(of).map(([name, figure]) => [name, expression(figure, name)]));

const ofDay: Columns = {
  firstName: '(array_agg("playerFirstName" order by nth))[1]',
  lastName: '(array_agg("playerLastName" order by nth))[1]',
  allLoads: 'jsonb_agg("traditionalPlayerLoad" order by nth)',
  ...mapped(sums, (figure) => `coalesce(sum(${finite(figure)}), 0)`),
  ...mapped(means, (figure) => `avg(${finite(figure)})`),
};
/** The same over several days of that table. */
export const ofDays: Columns = {
  ...mapped(sums, (_, name) => `sum("${name}")`),
  ...mapped(means, (_, name) => `avg("${name}")`),
  ...mapped(usual, (sum) => `avg("${sum}")`),
};

/** The figures that are asked for, each behind a comma. */
export const selected = (of: Columns, fields: Asked['fields'], over = ''): string =>
  Object.entries(of)
    .map(([name, expression]) => (!fields || fields[name] ? `, ${expression} ${over} as "${name}"` : ''))
    .join('');

/** The days of each player, as a table to ask, and the values that it takes. */
export function daysOf({ sessions, keyOf = () => ({}), playerIds, fields }: Asked): {
  days: string;
  values: unknown[];
} {
  const summed = fields && { ...fields };
  for (const [name, sum] of Object.entries(usual)) if (summed?.[name]) summed[sum] = 1;
  return {
    days: `with wanted as materialized (
        select * from unnest($1::text[], $2::text[], $3::text[], $4::float8[]) with ordinality as _ (id, day, key, seconds, nth)),
      days as materialized (
        select day, key, "playerId", min(nth * 100000 + place) as place, jsonb_agg(nth order by nth) as sessions
          ${selected(ofDay, summed)}
        from wanted join "${playerRowTable}" on "teamSessionId" = id
        where "tagName" is null and ($5::text[] is null or "playerId" = any($5::text[]))
        group by day, key, "playerId")`,
    values: [
      sessions.map(({ _id }) => _id),
      sessions.map(({ day }) => day),
      sessions.map((session) => JSON.stringify(keyOf(session))),
      sessions.map(({ actualTotalDurationSecs }) => actualTotalDurationSecs ?? null),
      playerIds,
    ],
  };
}
