import { query } from '../../platform/store/database.server';
import { daysOf, type Span } from '../../platform/time/calendar';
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

/** The completed share; not a number without surveys. */
export async function completedShare(asked: AskedInstances): Promise<number> {
  const [row] = await query<{ complete: number; all: number }>(
    `select count(*) filter (where doc -> 'complete' = 'true')::int as complete, count(*)::int as all
     from surveyinstance where ${isAsked}`,
    parametersOf(asked),
  );
  return row ? row.complete / row.all : Number.NaN;
}

interface SurveyedPlayer {
  playerId: string;
  /** Whether every survey of the span is complete. */
  complete: boolean;
}

/** Who got a survey, in the order of each player's first. */
export const surveyedPlayers = (asked: AskedInstances): Promise<SurveyedPlayer[]> =>
  query<SurveyedPlayer>(
    `select "playerId" #>> '{}' as "playerId", bool_and(doc -> 'complete' = 'true') as complete
     from surveyinstance where ${isAsked} group by 1 order by min(place)`,
    parametersOf(asked),
  );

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
