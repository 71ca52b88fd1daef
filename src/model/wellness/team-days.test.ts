/*
 * Checks that the daily team averages follow the days of the team's own zone. The cases cover both
 * clock changes, a half-hour offset and an unknown zone, whose days are expected to begin at UTC
 * midnight. Scores stored a minute on either side of local midnights show which day each one falls
 * into.
 */
import { expect, test } from 'vitest';
import { useStore } from '../../../test/store';
import { dayLength } from '../../platform/time/spans';
import { surveyInstances, surveys } from '../surveys/records.server';
import { TeamScores } from './team-scores.server';

useStore();

const minute = 60_000;

test.each([
  ['clocks forward', 'America/New_York', '2026-03-10T15:00:00Z', '2026-03-03T05:00:00Z', '2026-03-10T04:00:00Z'],
  ['clocks back', 'America/New_York', '2026-11-03T15:00:00Z', '2026-10-27T04:00:00Z', '2026-11-03T05:00:00Z'],
  [
    'half an hour and a new year',
    'Asia/Kolkata',
    '2026-01-03T20:00:00Z',
    '2025-12-27T18:30:00Z',
    '2026-01-03T18:30:00Z',
  ],
  ['no such zone', 'Nowhere/Town', '2026-01-03T20:00:00Z', '2025-12-27T00:00:00Z', '2026-01-03T00:00:00Z'],
])("a week is the team's own seven days: %s", async (name, localTimeZone, startingFrom, first, last) => {
  const survey = {
    title: name,
    questions: [] as string[],
    coach: 'ann',
    teamId: name,
    localTimeZone,
    surveyType: 'wellness',
  } as const;
  const surveyId = await surveys.insert(survey);
  const scored = (time: string, after: number, score: number) => ({
    surveyId,
    playerId: 'leo',
    complete: true,
    created: new Date(Date.parse(time) + after),
    score,
    groupScores: {},
  });
  // Both scores of 1 lie a minute outside the seven days and would add a row of their own if they
  // were counted.
  await surveyInstances.insertMany([
    scored(first, -minute, 1),
    scored(first, minute, 2),
    scored(first, dayLength - minute, 4),
    scored(last, minute - dayLength, 3),
    scored(last, -minute, 5),
    scored(last, minute, 1),
  ]);
  const days = await TeamScores.getTeamAverageByDay({ teamId: name, startingFrom: new Date(startingFrom) });
  // Twelve hours after local midnight the UTC date equals the local one here: 18:30Z on 3 January
  // becomes 06:30Z on the 4th, the day in Kolkata.
  const today = new Date(Date.parse(last) + 12 * 60 * minute);
  const dateBefore = (ago: number) => {
    const date = new Date(today.getTime() - ago * dayLength);
    return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate() };
  };
  // (2 + 4) / 2 is 3 and (3 + 5) / 2 is 4; days without answers have no row.
  expect(days).toMatchObject([
    { _id: dateBefore(7), score: 3 },
    { _id: dateBefore(1), score: 4 },
  ]);
});
