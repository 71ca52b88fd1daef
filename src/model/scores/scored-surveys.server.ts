import { query } from '../../platform/store/database.server';
import type { Span } from '../../platform/time/calendar';
import { fromText, toText } from '../../platform/values';
import type { SurveyDoc } from '../surveys/surveys';
import { questionsOf } from '../surveys/surveys-of.server';
import { type Scale, scaleOf } from './scale';

/** A completed survey with its scores: the stored ones, and those that count beside other surveys. */
export interface ScoredSurvey {
  playerId: string;
  surveyId: string;
  created: Date;
  stored: { score: number; groupScores: Record<string, number> };
  /** `null` where the survey asks for nothing, or scores no player. */
  total: number | null;
  body: number | null;
  mind: number | null;
}

/** A number inside a document. What is stored there in its place, such as infinity, counts as missing. */
const numberAt = (path: string): string =>
  `case when jsonb_typeof(doc #> '{${path}}') = 'number' then (doc #> '{${path}}')::float8 end`;

/** The scale on which these surveys count together, by what they ask now. */
export const scaleOfSurveys = async (surveys: readonly SurveyDoc[]): Promise<Scale> =>
  scaleOf(surveys, await questionsOf(surveys));

/** A parameter for `scoredSurveys`. */
export const scaleParameter = ({ surveys }: Scale): string => toText(surveys);

/** Completed surveys as rows that also have a `total`, a `body` and a `mind` on the scale, which is a parameter of the query. */
export const scoredSurveys = (scale: string): string => {
  const scaled = (path: string, name: string, part: number) => {
    const highest = numberAt(`highest,${name}`);
    const times = `case when ${highest} is null then times[${part}] else most[${part}] / nullif(${highest}, 0) end`;
    const score = `${numberAt(path)} * ${times}`;
    // What wasn't answered has none, where `least` would give it the highest one.
    // Most surveys count as they are, and a look into a document has its price.
    return `case when most[${part}] is null then ${numberAt(path)} * times[${part}]
                 when ${score} > most[${part}] then most[${part}] else ${score} end as ${name}`;
  };
  return `(
    select instance.*, ${scaled('score', 'total', 1)}, ${scaled('groupScores,body', 'body', 2)},
           ${scaled('groupScores,mind', 'mind', 3)}
    from surveyinstance as instance
    left join jsonb_to_recordset(${scale}::jsonb) as scale ("surveyId" jsonb, times float8[], most float8[])
      on instance."surveyId" = scale."surveyId"
    where doc -> 'complete' = 'true'
  ) as scored`;
};

interface AskedScores extends Span {
  playerIds: readonly string[];
  scale: Scale;
}

/** What the players have completed of any survey, in stored order. */
export async function scoresOfPlayers({ playerIds, scale, from, to }: AskedScores): Promise<ScoredSurvey[]> {
  const rows = await query<
    Omit<ScoredSurvey, 'created' | 'stored'> & { created: number; score: number; groups: string }
  >(
    `select "playerId" #>> '{}' as "playerId", "surveyId" #>> '{}' as "surveyId", total, body, mind,
            (created ->> '$date')::float8 as created, ${numberAt('score')} as score, doc -> 'groupScores' as groups
     from ${scoredSurveys('$1')}
     where "playerId" = any($2::jsonb[]) and created >= $3::jsonb and created <= $4::jsonb
       and ${numberAt('score')} is not null and jsonb_typeof(doc -> 'groupScores') = 'object'
     order by place`,
    [scaleParameter(scale), playerIds.map(toText), toText(from), toText(to)],
  );
  return rows.map(({ created, score, groups, ...row }) => ({
    ...row,
    created: new Date(created),
    stored: { score, groupScores: fromText(groups) as Record<string, number> },
  }));
}

/** The sums of a player's answers to one question of a survey, one for each period that was asked for. */
export interface AnswerSums {
  playerId: string;
  surveyId: string;
  questionId: string;
  sums: number[];
}

interface AskedSums {
  playerIds: readonly string[];
  /** When the periods begin, the longest one last. They end together. */
  starts: readonly Date[];
  end: Date;
}

/** Of the completed surveys that were sent within the periods, their bounds excluded. */
export const answerSums = ({ playerIds, starts, end }: AskedSums): Promise<AnswerSums[]> =>
  query<AnswerSums>(
    `select instance."playerId" #>> '{}' as "playerId", instance."surveyId" #>> '{}' as "surveyId",
            "questionId" #>> '{}' as "questionId",
            array[${starts.map(
              (_, place) => `coalesce(sum(answer) filter (where instance.created > $${place + 4}::jsonb), 0)`,
            )}] as sums
     from surveyinstance as instance
     join lateral (
       select "questionId", (doc -> 'answer')::float8 as answer from respones
       where "surveyInstanceId" = to_jsonb(instance._id) and jsonb_typeof(doc -> 'answer') = 'number'
     ) as given on true
     where instance."playerId" = any($1::jsonb[]) and instance.created > $2::jsonb and instance.created < $3::jsonb
       and instance.doc -> 'complete' = 'true'
     group by 1, 2, 3`,
    [playerIds.map(toText), toText(starts.at(-1)), toText(end), ...starts.map(toText)],
  );
