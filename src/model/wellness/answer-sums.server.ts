import { averageOf, type Total } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import { daysOf, type Span } from '../../platform/time/calendar';
import type { Day } from '../../platform/time/zones';
import { toText } from '../../platform/values';

/**
 * Sums over many answers, made in the database: what comes back grows with the days that are asked for, not with the
 * season. Answers that aren't numbers don't count.
 */
interface AskedAnswers extends Span {
  surveyIds: readonly string[];
  /** Only answers to these questions. */
  questionIds?: readonly string[] | undefined;
  /** Only answers of these players. */
  playerIds?: readonly string[] | undefined;
}

export interface DailyTotal extends Total {
  question: string;
  day: Day;
}

export interface DailyAnswers extends DailyTotal {
  /** How often each value from 1 to 5 was answered. */
  values: [number, number, number, number, number];
  /** The survey of each answer. */
  instances: string[];
}

type AskedDays = AskedAnswers & { zone: string };

/** Each question's answers of each of the zone's days, by question id and then by day. */
export const dailyAnswers = (asked: AskedDays): Promise<DailyAnswers[]> =>
  dailyRows(
    asked,
    `, array[${[1, 2, 3, 4, 5].map((value) => `count(*) filter (where answer = ${value})`)}]::int[] as values,
     array_agg("surveyInstanceId" #>> '{}') as instances`,
  );

/** The same without what only some ask for, which is long. */
export const dailyTotals = (asked: AskedDays): Promise<DailyTotal[]> => dailyRows(asked);

async function dailyRows<More extends object>(asked: AskedDays, more = ''): Promise<(DailyTotal & More)[]> {
  const { days, starts } = daysOf(asked);
  const rows = await query<Omit<DailyTotal, 'day'> & More & { place: number }>(
    `select ("questionId" #>> '{}') collate "C" as question,
            width_bucket((sent ->> '$date')::bigint, $6::bigint[]) as place,
            sum(answer) as total, count(*)::int as count ${more}
     from (${answersAsked}) as answers group by 1, 2 order by 1, 2`,
    [...parametersOf(asked), starts],
  );
  return rows.map((row) => Object.assign(row, { day: days[row.place - 1] as Day }));
}

/** All answers of the span to each question, or of each player. */
export async function answerTotals(asked: AskedAnswers, by: 'questionId' | 'playerId'): Promise<Map<string, Total>> {
  const rows = await query<Total & { key: string }>(
    `select "${by}" #>> '{}' as key, sum(answer) as total, count(*)::int as count
     from (${answersAsked}) as answers where "${by}" is not null group by 1`,
    parametersOf(asked),
  );
  return new Map(rows.map(({ key, total, count }) => [key, { total, count }]));
}

export async function averageAnswers(asked: AskedAnswers, by: 'questionId' | 'playerId'): Promise<Map<string, number>> {
  const totals = await answerTotals(asked, by);
  return new Map([...totals].map(([key, total]) => [key, averageOf([total])]));
}

/** The questions that any of the players ever answered. Goes from one to the next, and not through all the answers. */
export async function questionsAnswered(surveyIds: readonly string[], playerIds: readonly string[]): Promise<string[]> {
  const next = (after = '') =>
    `(select "questionId" from respones where "surveyId" = survey ${after} order by "surveyId", "questionId" limit 1)`;
  const rows = await query<{ question: string }>(
    `with recursive asked as (
       select survey, ${next()} as question from unnest($1::jsonb[]) as survey
       union all
       select survey, ${next('and "questionId" > question')} from asked where question is not null
     )
     select distinct question #>> '{}' as question from asked
     where exists (
       select from respones where "surveyId" = survey and "questionId" = question and "playerId" = any($2::jsonb[]) limit 1
     )`,
    [surveyIds.map(toText), playerIds.map(toText)],
  );
  return rows.map(({ question }) => question);
}

/**
 * The answers as rows with an `answer`, and when their survey was `sent`: what is answered after midnight is of the evening before.
 * Takes `parametersOf` the question. Only an answer's own date is indexed beside its survey, and none is older than that.
 */
const answersAsked = `
  select *, (doc -> 'answer')::float8 as answer
  from respones, lateral (select coalesce("instanceCreated", created) as sent) as survey
  where "surveyId" = any($1::jsonb[]) and created >= $2::jsonb and sent >= $2::jsonb and sent <= $3::jsonb
    and ($4::jsonb[] is null or "questionId" = any($4::jsonb[]))
    and ($5::jsonb[] is null or "playerId" = any($5::jsonb[]))
    and jsonb_typeof(doc -> 'answer') = 'number'`;

const parametersOf = ({ surveyIds, from, to, questionIds, playerIds }: AskedAnswers): unknown[] => [
  surveyIds.map(toText),
  toText(from),
  toText(to),
  questionIds?.map(toText) ?? null,
  playerIds?.map(toText) ?? null,
];
