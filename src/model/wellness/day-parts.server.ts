import { groupBy } from '../../platform/group-by';
import { query } from '../../platform/store/database.server';
import { dayLength } from '../../platform/time/spans';
import { type AskedAnswers, answersAsked, parametersOf } from './answer-sums.server';
import { averageOf, type Total } from './statistics';
import { numberAt } from './survey-sums.server';

/**
 * A part of one UTC day's values: those before, at or after the time of day at which samples begin and end. Samples that
 * all do so at the same time of day slide over the parts, without anything being read again.
 */
export interface DayPart extends Total {
  /** A question's id, or the group of a score. */
  series: string;
  /** The day's number since 1970. */
  day: number;
  side: -1 | 0 | 1;
}

/** The answers by question. The span ends at the time of day that divides the days. */
export const partsOfAnswers = (asked: AskedAnswers): Promise<DayPart[]> =>
  query<DayPart>(
    `select "questionId" #>> '{}' as series, ${place(asked)}, sum(answer) as total, count(*)::int as count
     from (${answersAsked(asked)}) as answers group by 1, 2, 3`,
    parametersOf(asked),
  );

/** The scores in body and mind, likewise. */
export const partsOfScores = (asked: AskedAnswers): Promise<DayPart[]> =>
  query<DayPart>(
    `select series, ${place(asked)}, sum(score) as total, count(score)::int as count
     from surveyinstance, lateral (
       values ('body', ${numberAt('groupScores,body')}), ('mind', ${numberAt('groupScores,mind')})
     ) as scores (series, score)
     where "surveyId" = any($1::jsonb[]) and created >= $2::jsonb and created <= $3::jsonb and score is not null
     group by 1, 2, 3`,
    parametersOf(asked).slice(0, 3),
  );

const place = ({ to }: AskedAnswers) => `
  ((created ->> '$date')::bigint / ${dayLength})::int as day,
  sign((created ->> '$date')::bigint % ${dayLength} - ${to.getTime() % dayLength})::int as side`;

/** The daily averages from so many days before the instant up to it, both included. */
export function sampleOf(parts: readonly DayPart[], end: Date, sampleSize: number): number[] {
  const last = Math.floor(end.getTime() / dayLength);
  const first = last - sampleSize;
  const within = parts.filter(
    ({ day, side }) => (day > first || (day === first && side >= 0)) && (day < last || (day === last && side <= 0)),
  );
  return [...groupBy(within, ({ day }) => day)].sort(([a], [b]) => a - b).map(([, ofDay]) => averageOf(ofDay));
}
