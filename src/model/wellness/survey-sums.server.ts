import { query } from '../../platform/store/database.server';
import { toText } from '../../platform/values';
import type { SurveyedPlayer } from './completion';

/** Counts and means over many survey instances, summed in the database. */
export interface AskedInstances {
  surveyIds: readonly string[];
  playerIds?: readonly string[] | undefined;
  /** Created later than this. */
  after: Date;
  /** Created at this instant at the latest; without it, up to now and beyond. */
  until?: Date | undefined;
}

export interface MeanScores {
  score: number;
  body: number;
  mind: number;
}

/** The mean scores of the completed surveys; nothing without any. */
export async function meanScores(asked: AskedInstances): Promise<MeanScores | undefined> {
  const [means] = await query<{ count: number } & { [K in keyof MeanScores]: number | null }>(
    `select count(*)::int as count,
            avg((doc ->> 'score')::float8) as score,
            avg((doc #>> '{groupScores,body}')::float8) as body,
            avg((doc #>> '{groupScores,mind}')::float8) as mind
     from surveyinstance where ${isAsked} and doc -> 'complete' = 'true'`,
    parametersOf(asked),
  );
  if (!means || means.count === 0) return undefined;
  return { score: means.score ?? 0, body: means.body ?? 0, mind: means.mind ?? 0 };
}

/** The completed share; not a number without surveys. */
export async function completedShare(asked: AskedInstances): Promise<number> {
  const [row] = await query<{ complete: number; all: number }>(
    `select count(*) filter (where doc -> 'complete' = 'true')::int as complete, count(*)::int as all
     from surveyinstance where ${isAsked}`,
    parametersOf(asked),
  );
  return row ? row.complete / row.all : Number.NaN;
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

const isAsked = `"surveyId" = any($1::jsonb[]) and created > $2::jsonb and ($3::jsonb is null or created <= $3::jsonb)
  and ($4::jsonb[] is null or "playerId" = any($4::jsonb[]))`;

const parametersOf = ({ surveyIds, playerIds, after, until }: AskedInstances): unknown[] => [
  surveyIds.map(toText),
  toText(after),
  until ? toText(until) : null,
  playerIds?.map(toText) ?? null,
];
