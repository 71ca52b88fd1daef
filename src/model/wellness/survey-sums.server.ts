import { query } from '../../platform/store/database.server';
import { daysOf, type Span } from '../../platform/time/calendar';
import { daysAfter } from '../../platform/time/spans';
import type { Day } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import type { Scale } from '../scores/scale';
import { scaleParameter, scoredSurveys } from '../scores/scored-surveys.server';

/** Counts and means over many survey instances, made in the database. */
export interface AskedInstances {
  surveyIds: readonly string[];
  playerIds?: readonly string[] | undefined;
  /** Created later than this. */
  after: Date;
  /** Created at this instant at the latest; without it, up to now and beyond. */
  until?: Date | undefined;
}

interface MeanScores {
  score: number | null;
  body: number | null;
  mind: number | null;
}

/** The mean scores of the completed surveys that score, on their scale; `undefined` without any. */
export async function meanScores({
  scale,
  ...asked
}: Omit<AskedInstances, 'surveyIds'> & { scale: Scale }): Promise<MeanScores | undefined> {
  const [means] = await query<{ count: number } & MeanScores>(
    `select count(*)::int as count, avg(total) as score, avg(body) as body, avg(mind) as mind
     from ${scoredSurveys('$5')} where ${isAsked}`,
    [...parametersOf({ surveyIds: surveysIn(scale), ...asked }), scaleParameter(scale)],
  );
  return means && means.count > 0 ? means : undefined;
}

interface DailyScore {
  day: Day;
  score: number | null;
  bodyAverage: number | null;
  mindAverage: number | null;
}

/** The same of each day, by day. */
export async function dailyScores({ scale, ...span }: Span & { scale: Scale }): Promise<DailyScore[]> {
  const { days, starts } = daysOf(span);
  const rows = await query<DailyScore & { place: number }>(
    `select width_bucket((created ->> '$date')::bigint, $4::bigint[]) as place,
            avg(total) as score, avg(body) as "bodyAverage", avg(mind) as "mindAverage"
     from ${scoredSurveys('$5')}
     where "surveyId" = any($1::jsonb[]) and created >= $2::jsonb and created <= $3::jsonb
     group by 1 order by 1`,
    [surveysIn(scale).map(toText), toText(span.from), toText(span.to), starts, scaleParameter(scale)],
  );
  return rows.map(({ place, ...averages }) => ({ ...averages, day: days[place - 1] as Day }));
}

const surveysIn = ({ surveys }: Scale): string[] => surveys.map(({ surveyId }) => surveyId);

/** The zone's calendar tells which copies are of one day. */
type SentSurveys = AskedInstances & { zone: string };

/**
 * Asks what went out in the span. Of each survey there is a row, which tells, by the same rule as `takenAmong`, whether it is
 * `taken`.
 */
function querySent<Row extends object>(select: string, asked: SentSurveys, rest = ''): Promise<Row[]> {
  const { zone, after, until } = asked;
  // Another copy of the first or the last day may be outside of the span.
  const around = { after: daysAfter(after, -1), until: until && daysAfter(until, 1) };
  const { starts } = daysOf({ from: around.after, to: around.until ?? new Date(), zone });
  return query<Row>(
    `select ${select} from (
       select "playerId", place, created, (complete or last is not null and (not daily or at <= last)) as taken
       from (
         select *, max(at) filter (where complete)
                     over (partition by "playerId", "surveyId", width_bucket(at, $5::bigint[])) as last
         from (
           select "playerId", "surveyId", place, created, (created ->> '$date')::bigint as at,
                  coalesce(doc -> 'complete' = 'true', false) as complete, doc ->> 'delivery' is not null as daily
           from surveyinstance where ${isAsked}
         ) as around
       ) as copies
     ) as sent where created > $6::jsonb and ($7::jsonb is null or created <= $7::jsonb) ${rest}`,
    [...parametersOf({ ...asked, ...around }), starts, toText(after), until ? toText(until) : null],
  );
}

/** The completed share; not a number without surveys. */
export async function completedShare(asked: SentSurveys): Promise<number> {
  const select = 'count(*) filter (where taken)::int as taken, count(*)::int as all';
  const [row] = await querySent<{ taken: number; all: number }>(select, asked);
  return row?.all ? row.taken / row.all : Number.NaN;
}

/** Who got a survey, in the order of each player's first, and whether every survey of the span is taken. */
export const surveyedPlayers = (asked: SentSurveys): Promise<{ playerId: string; complete: boolean }[]> =>
  querySent(`"playerId" #>> '{}' as "playerId", bool_and(taken) as complete`, asked, 'group by 1 order by min(place)');

/** How many of the players ever got one of the surveys. Looks for one survey a player, however long the season. */
export async function everSurveyed(playerIds: readonly string[], surveyIds: readonly string[]): Promise<number> {
  const [row] = await query<{ count: number }>(
    `select count(*)::int as count from unnest($1::jsonb[]) as player
     where exists (select from surveyinstance where "playerId" = player and "surveyId" = any($2::jsonb[]) limit 1)`,
    [playerIds.map(toText), surveyIds.map(toText)],
  );
  return row?.count ?? 0;
}

/** Spans that begin with their first instant are asked for as "after" the one before. */
export const justBefore = (instant: Date): Date => new Date(instant.getTime() - 1);

const isAsked = `"surveyId" = any($1::jsonb[]) and created > $2::jsonb and ($3::jsonb is null or created <= $3::jsonb)
  and ($4::jsonb[] is null or "playerId" = any($4::jsonb[]))`;

const parametersOf = ({ surveyIds, playerIds, after, until }: AskedInstances): unknown[] => [
  surveyIds.map(toText),
  toText(after),
  until ? toText(until) : null,
  playerIds?.map(toText) ?? null,
];
