import { groupBy } from '../../platform/group-by';
import { averageOf, type Total } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import { dayOf, startOfDay } from '../../platform/time/zones';
import { ZoneTimes } from '../people/time-utils';
import type { Scale } from '../scores/scale';
import { scaleParameter, scoredSurveys } from '../scores/scored-surveys.server';
import { type AskedAnswers, answersAsked, parametersOf } from './answer-sums.server';

/**
 * A part of one day's values: those before, at or after the time of day at which samples begin and end. Samples that all
 * do so at the same time of day slide over the parts, without anything being read again.
 */
export interface DayPart extends Total {
  /** A question's id, or the group of a score. */
  series: string;
  /** The day's place among the divided days, from 1. */
  day: number;
  side: -1 | 0 | 1;
}

/** Which values, and when each day is divided. */
interface DividedDays extends Pick<AskedAnswers, 'surveyIds' | 'questionIds'> {
  zone: string;
  /** The same time of day on one day after another of the zone's calendar. */
  instants: readonly Date[];
}

/** The time of day of `instant`, on its own day and on so many before and after it. */
export const sameTimeOfDays = (instant: Date, zone: string, before: number, after: number): Date[] =>
  Array.from({ length: before + 1 + after }, (_, place) => ZoneTimes.addDays(instant, place - before, zone));

/** The answers by question. */
export const partsOfAnswers = (asked: DividedDays): Promise<DayPart[]> =>
  query<DayPart>(
    `select "questionId" #>> '{}' as series, ${place('sent', '$6', '$7')}, sum(answer) as total, count(*)::int as count
     from (${answersAsked}) as answers group by 1, 2, 3`,
    [...parametersOf(spanOf(asked)), ...dividersOf(asked)],
  );

/** The scores in body and mind, likewise. */
export const partsOfScores = (asked: DividedDays & { scale: Scale }): Promise<DayPart[]> =>
  query<DayPart>(
    `select series, ${place('created', '$4', '$5')}, sum(score) as total, count(score)::int as count
     from ${scoredSurveys('$6')}, lateral (values ('body', body), ('mind', mind)) as scores (series, score)
     where "surveyId" = any($1::jsonb[]) and created >= $2::jsonb and created <= $3::jsonb and score is not null
     group by 1, 2, 3`,
    [...parametersOf(spanOf(asked)).slice(0, 3), ...dividersOf(asked), scaleParameter(asked.scale)],
  );

const spanOf = ({ surveyIds, questionIds, instants }: DividedDays): AskedAnswers => ({
  surveyIds,
  questionIds,
  from: instants[0] as Date,
  to: instants.at(-1) as Date,
});

const dividersOf = ({ instants, zone }: DividedDays): number[][] => [
  instants.map((instant) => startOfDay(dayOf(instant, zone), zone).getTime()),
  instants.map((instant) => instant.getTime()),
];

function place(date: string, starts: string, instants: string): string {
  const time = `(${date} ->> '$date')::bigint`;
  const day = `width_bucket(${time}, ${starts}::bigint[])`;
  return `${day} as day, sign(${time} - (${instants}::bigint[])[${day}])::int as side`;
}

/** The daily averages from the divider of one day up to that of another, both included. */
export function sampleOf(parts: readonly DayPart[], first: number, last: number): number[] {
  const within = parts.filter(
    ({ day, side }) => (day > first || (day === first && side >= 0)) && (day < last || (day === last && side <= 0)),
  );
  return [...groupBy(within, ({ day }) => day)].sort(([a], [b]) => a - b).map(([, ofDay]) => averageOf(ofDay));
}
