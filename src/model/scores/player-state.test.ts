/*
 * Checks the pure rules that turn completed surveys into averages, a scale, z-scores, health and
 * colour, without touching a store. Most cases share one day in New York and surveys built from a
 * bare total. Inputs sit right on bounds and thresholds, so shifting one of those fails a case.
 */
import { expect, test } from 'vitest';
import { zScoreOfLast } from '../../platform/statistics';
import type { ScoreAverageRecord } from '../people/roster';
import type { QuestionDoc, SurveyDoc } from '../surveys/surveys';
import { healthOf, scoreDetailOf, statsOf } from './player-state';
import { scaleOf } from './scale';

/**
 * New York's clocks go forward on 8 March 2026, so midnight is 05:00Z on 3 March but 04:00Z on
 * this day.
 */
const today = { today: '2026-03-10', zone: 'America/New_York' };

const scored = (created: string, total: number) => ({
  created: new Date(created),
  total,
  body: total / 2,
  mind: total / 2,
});

const week = (scorePercent: number) => ({ scorePercent }) as ScoreAverageRecord;

test('a player’s average of a period covers its whole days up to yesterday', () => {
  // The first lies exactly on the start of the seven days, which is excluded, and the last is from
  // today. Seven days thus give (2 + 4) / 2 = 3, and 21 days (1 + 2 + 4) / 3.
  const instances = [
    scored('2026-03-03T05:00:00Z', 1),
    scored('2026-03-03T14:00:00Z', 2),
    scored('2026-03-10T03:59:59Z', 4),
    scored('2026-03-10T13:00:00Z', 5),
  ];
  const { oneDayAverage, threeDayAverage, sevenDayAverage, twentyOneDayAverage } = scoreDetailOf(
    instances,
    { total: 5, body: 2.75, mind: 2.25 },
    today,
  );
  expect([oneDayAverage, threeDayAverage, sevenDayAverage, twentyOneDayAverage].map((of) => of?.scoreAverage)).toEqual([
    4,
    4,
    3,
    7 / 3,
  ]);
  expect(sevenDayAverage).toMatchObject({ scorePercent: 3 / 5, bodyPercent: 1.5 / 2.75, mindPercent: 1.5 / 2.25 });
});

test('surveys without scores have no averages', () => {
  expect(Object.values(scoreDetailOf([], { total: 5, body: 1, mind: 1 }, today))).toEqual([null, null, null, null]);
});

test('the highest possible score counts a question of two surveys once, but both surveys', () => {
  const question = { _id: 'q', weight: 1, questionGroup: 'body' } as QuestionDoc;
  // Only surveys with a type raise the maximum. Here 5 × 1 / 2 surveys = 2.5, while mind, which
  // nothing asks for, falls back to 2.25.
  const survey = { questions: ['q'], surveyType: 'rpe' } as SurveyDoc;
  expect(scaleOf([survey, survey], [question]).maximum).toEqual({ total: 2.5, body: 2.5, mind: 2.25 });
});

// A quarter of the z-score is added to the week's share and held within 0 to 1: 0.25 × 2.4 + 0.7 =
// 1.3 becomes 1. A warning lowers 0.9 to 0.4 but leaves 0.3.
test.each([
  { zScore: 0, percent: 0.7, health: null, color: null },
  { zScore: undefined, percent: 0.7, health: null, color: null },
  { zScore: 2.4, percent: 0.7, health: 1, color: 'green' },
  { zScore: -2, percent: 0.3, health: 0, color: 'red' },
  { zScore: 0.4, percent: 0.5, health: 0.6, color: 'green' },
  { zScore: -0.4, percent: 0.5, health: 0.4, color: 'yellow' },
  { zScore: 0.8, percent: 0.7, warning: 'TODAY: Stress', health: 0.4, color: 'red' },
  { zScore: -0.8, percent: 0.5, warning: 'TODAY: Stress', health: 0.3, color: 'red' },
  { zScore: 0, percent: 0.5, warning: 'TODAY: Stress', health: null, color: 'red' },
])(
  'the z-score $zScore, a week of $percent and the warning $warning make the health $health and the colour $color',
  ({ zScore, percent, warning, health, color }) => {
    const { playerHealth, playerColor } = healthOf(zScore, week(percent), warning);
    expect(playerColor).toBe(color);
    if (health === null) expect(playerHealth).toBeNull();
    else expect(playerHealth).toBeCloseTo(health, 12);
  },
);

test('a player who always answers the same is steady, not without data', () => {
  const same = Array.from({ length: 20 }, (_, index) =>
    scored(`2026-02-${index + 9}T09:00:00Z`.replace(/-(\d)T/, '-0$1T'), 4.1),
  );
  const steady = statsOf(same, { ...today, today: '2026-02-28' });
  expect(steady.dailyZScores).toHaveLength(7);
  // `healthOf` reads exactly 0 as no data, so a steady player needs a tiny value instead.
  expect(steady.sevenDayZScore).not.toBe(0);
  expect(Math.abs(steady.sevenDayZScore)).toBeLessThan(1e-3);
  expect(statsOf([], today)).toEqual({
    sevenDayZScore: 0,
    dailyZScores: Array(7).fill({ dayZScore: { totalZScore: 0 } }),
  });
});

test('a bad day stands out in a player’s z-scores, and a day without answers is 0', () => {
  const { dailyZScores } = statsOf(
    [scored('2026-03-06T09:00:00Z', 4), scored('2026-03-07T09:00:00Z', 4), scored('2026-03-09T09:00:00Z', 1)],
    today,
  );
  // The list ends with today, so index 5 is 9 March: 4, 4 and 1 have mean 3 and deviation √2,
  // hence -2 / √2.
  const zScores = dailyZScores.map(({ dayZScore }) => dayZScore.totalZScore);
  expect(zScores[4]).toBe(0);
  expect(zScores[5]).toBeCloseTo(-Math.SQRT2, 12);
  expect(zScores[6]).toBe(0);
});

test.each([
  [[3, 3, 3, 2], -1.732],
  [[3.5, 4, 4.5], 1.2247],
  [[0.1 + 0.2, 0.3, 0.3], 0],
  [[4], 0],
  [[], 0],
])('the last of the scores %j has the z-score %d', (values, zScore) => {
  expect(zScoreOfLast(values)).toBeCloseTo(zScore, 3);
});
