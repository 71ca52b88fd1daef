import { query } from '../../platform/store/database.server';
import { toText } from '../../platform/values';

/**
 * Averages over many answers and surveys, summed in the database: what comes back grows with the days that
 * are asked for, not with the season.
 */

const dayLength = 24 * 60 * 60 * 1000;

export interface Span {
  from: Date;
  /** Included. */
  to: Date;
  /** The zone's distance from UTC in milliseconds, which decides where a day begins. Without it days are UTC days. */
  offset?: number;
}

/** A calendar day as its number since 1970, which sorts and subtracts. */
export type DayNumber = number;

export const dateOf = (day: DayNumber): { year: number; month: number; day: number } => {
  const date = new Date(day * dayLength);
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate() };
};

export const instantOf = (day: DayNumber): Date => new Date(day * dayLength);

export interface AskedAnswers extends Span {
  surveyIds: readonly string[];
  /** Only answers to these questions. */
  questionIds?: readonly string[] | undefined;
  /** Only answers of these players. */
  playerIds?: readonly string[] | undefined;
  /** Which of an answer's dates counts: its own or that of its survey. */
  by?: 'created' | 'instanceCreated';
}

export interface DailyAnswer {
  question: string;
  day: DayNumber;
  average: number;
  count: number;
  /** How often each value from 1 to 5 was answered. */
  values: [number, number, number, number, number];
  /** The survey of each answer. */
  instances: string[];
}

/** Each question's answers of each day, by question id and then by day. */
export async function dailyAnswers(asked: AskedAnswers): Promise<DailyAnswer[]> {
  const rows = await query<DailyAnswer>(
    `select "questionId" #>> '{}' as question,
            ${dayOf(asked.by ?? 'created')} as day,
            avg(answer) as average,
            count(*)::int as count,
            array[${[1, 2, 3, 4, 5].map((value) => `count(*) filter (where answer = ${value})`)}]::int[] as values,
            array_agg("surveyInstanceId" #>> '{}') as instances
     from (${answersIn(asked)}) as answers group by 1, 2 order by 2`,
    parametersOf(asked),
  );
  return rows.sort((a, b) => (a.question < b.question ? -1 : a.question > b.question ? 1 : 0));
}

export interface AnswerTotal {
  total: number;
  count: number;
}

/** The sum and number of all answers to each question, or of each player, over the whole span. */
export async function answerTotals(
  asked: AskedAnswers,
  by: 'questionId' | 'playerId',
): Promise<Map<string, AnswerTotal>> {
  const rows = await query<AnswerTotal & { key: string }>(
    `select "${by}" #>> '{}' as key, sum(answer) as total, count(*)::int as count
     from (${answersIn(asked)}) as answers where "${by}" is not null group by 1`,
    parametersOf(asked),
  );
  return new Map(rows.map(({ key, total, count }) => [key, { total, count }]));
}

export async function averageAnswers(asked: AskedAnswers, by: 'questionId' | 'playerId'): Promise<Map<string, number>> {
  const totals = await answerTotals(asked, by);
  return new Map([...totals].map(([key, { total, count }]) => [key, total / count]));
}

export interface AskedSurveys extends Span {
  surveyIds: readonly string[];
  playerIds?: readonly string[] | undefined;
}

export interface DailyScore {
  day: DayNumber;
  score: number;
  bodyAverage: number | null;
  mindAverage: number | null;
}

/** The completed surveys of each day, by day. */
export function dailyScores({ surveyIds, playerIds, from, to, offset = 0 }: AskedSurveys): Promise<DailyScore[]> {
  return query<DailyScore>(
    `select ${dayOf('created')} as day,
            avg((doc ->> 'score')::float8) as score,
            avg((doc #>> '{groupScores,body}')::float8) as "bodyAverage",
            avg((doc #>> '{groupScores,mind}')::float8) as "mindAverage"
     from surveyinstance
     where "surveyId" = any($1::jsonb[]) and created >= $2::jsonb and created <= $3::jsonb
       and doc -> 'complete' = 'true' and doc ? 'groupScores' and ($5::jsonb[] is null or "playerId" = any($5::jsonb[]))
     group by 1 order by 1`,
    [surveyIds.map(toText), toText(from), toText(to), offset, playerIds?.map(toText) ?? null],
  );
}

/** A part of one day's values: those before, at or after the time of day at which samples begin and end. */
export interface DayPart {
  /** A question's id, or "body" and "mind". */
  series: string;
  day: DayNumber;
  side: -1 | 0 | 1;
  total: number;
  count: number;
}

/**
 * The answers, and the scores of completed surveys, in parts of UTC days, so that samples which all begin and end at
 * the same time of day can slide over them without being read again.
 */
export async function partsOfDays(asked: AskedAnswers): Promise<DayPart[]> {
  const edge = asked.to.getTime() % dayLength;
  const side = `sign((created ->> '$date')::bigint % ${dayLength} - ${edge})::int`;
  const scores = (['body', 'mind'] as const).map(
    (group) => `select '${group}' as series, ${dayOf('created')} as day, ${side} as side,
       sum((doc #>> '{groupScores,${group}}')::float8) as total, count(doc #>> '{groupScores,${group}}')::int as count
     from surveyinstance where "surveyId" = any($1::jsonb[]) and created >= $2::jsonb and created <= $3::jsonb
       and doc #> '{groupScores,${group}}' is not null group by 2, 3`,
  );
  return query<DayPart>(
    [
      `select "questionId" #>> '{}' as series, ${dayOf('created')} as day, ${side} as side, sum(answer) as total,
         count(*)::int as count from (${answersIn(asked)}) as answers group by 1, 2, 3`,
      ...scores,
    ].join(' union all '),
    parametersOf(asked),
  );
}

const dayOf = (column: string) => `floor((("${column}" ->> '$date')::bigint + $4) / ${dayLength}.0)::int`;

/** Only the answer's own date is indexed beside its survey; no answer is older than its survey. */
const answersIn = ({ by = 'created' }: AskedAnswers) =>
  `select *, (doc ->> 'answer')::float8 as answer from respones
   where "surveyId" = any($1::jsonb[]) and created >= $2::jsonb and "${by}" >= $2::jsonb and "${by}" <= $3::jsonb
     and $4::bigint is not null
     and ($5::jsonb[] is null or "questionId" = any($5::jsonb[]))
     and ($6::jsonb[] is null or "playerId" = any($6::jsonb[]))`;

const parametersOf = ({ surveyIds, from, to, offset = 0, questionIds, playerIds }: AskedAnswers): unknown[] => [
  surveyIds.map(toText),
  toText(from),
  toText(to),
  offset,
  questionIds?.map(toText) ?? null,
  playerIds?.map(toText) ?? null,
];
