/*
 * Builds a few weeks of made-up answers, reaction times and weights, all dated back from today,
 * and hands them to the charts of a single player. Dates are counted in whole UTC days, and the
 * day names are taken in UTC too, so both always mean the same day. Several charts appear a second
 * time with empty or undefined data, to show what they look like before there is anything to draw.
 */
import { dayOf } from '../../platform/time/zones';
import { DistanceGraph } from '../../ui/charts/player/distance-graph';
import { RankingGauge } from '../../ui/charts/player/player-ranking-gauge';
import { type ChronicAcuteRecord, SevenDayChart } from '../../ui/charts/player/seven-day-chart';
import {
  PlayerChangeGraph,
  PlayerReactionTimeGraph,
  PlayerTrendZScoreGraph,
  PlayerWeightsGraph,
} from '../../ui/charts/player/trend-charts';
import { ZonesGraph } from '../../ui/charts/player/zones-graph';
import { wave } from './figures';
import type { Examples } from './gallery';

const day = 24 * 60 * 60 * 1000;
/**
 * Rounds down to midnight UTC: Unix time counts 86,400,000 ms for each day, so whole multiples
 * fall on day boundaries.
 */
const today = Math.floor(Date.now() / day) * day;
/**
 * A fixed day length is exact here because UTC has no daylight saving time; local midnights would
 * slip by an hour.
 */
const daysAgo = (days: number) => new Date(today - days * day);

/**
 * Zero counts as not negative, so the third value gets the blue and not the red.
 */
const changes = [0.12, -0.2, 0, -0.08, 0.31].map((value, index) => ({
  value,
  color: value < 0 ? 'red' : '#00A3DA',
  // Nobody answered five days ago.
  localDay: dayOf(daysAgo([7, 6, 4, 3, 1][index] ?? 0), 'UTC'),
}));

/**
 * Close pairs such as -1.5 and -1.51, or -0.5 and -0.49, show on which side of a limit a chart
 * puts each one.
 */
const zScores = [0.4, -0.5, -1.5, -1.51, -0.49, 1.2, -3].map((totalZScore) => ({ dayZScore: { totalZScore } }));

/**
 * The three answered days appear twice, as day names and as [milliseconds, answer] pairs, and must
 * stay in step. The chronic line has a point for all eight days from 3.7 a week ago down to 3
 * today, so it continues across the days without an answer.
 */
const answers: ChronicAcuteRecord = {
  days: [6, 4, 1].map((ago) => dayOf(daysAgo(ago), 'UTC')),
  responseArray: [
    [Number(daysAgo(6)), 5],
    [Number(daysAgo(4)), 2],
    [Number(daysAgo(1)), 3],
  ],
  chronicResults: [7, 6, 5, 4, 3, 2, 1, 0].map((days) => [Number(daysAgo(days)), 3 + days / 10] as const),
};

/**
 * Every second day, oldest first: x = 0 is 30 days ago and x = 11 is 8 days ago.
 */
const reactions = wave(12, 230, 410).map((y, x) => ({ x, y, date: daysAgo(30 - 2 * x) }));
const weights = wave(24, 78.2, 81.4, 2).map((dailyWeight, index) => ({ dailyWeight, date: daysAgo(24 - index) }));

export const examples: Examples = {
  'Change by day, one day missed': <PlayerChangeGraph data={[{ key: 'body-changes', values: changes }]} />,
  'Change by day, no answers': <PlayerChangeGraph data={[{ key: 'body-changes', values: [] }]} />,
  'Z-scores of a week': <PlayerTrendZScoreGraph playerDoc={{ stats: { sevenDayZScore: -1, dailyZScores: zScores } }} />,
  'Reaction times': <PlayerReactionTimeGraph graphData={[{ key: 'player-reaction-times', values: reactions }]} />,
  Weights: <PlayerWeightsGraph displayWeights={weights} />,
  'One question': <SevenDayChart answers={answers} />,
  'One question, no answers': <SevenDayChart answers={undefined} />,
  Ranking: <RankingGauge place={3} players={12} />,
  'Ranking, no place': <RankingGauge place={undefined} players={12} />,
  Direction: <DistanceGraph left={0.5} forward={0.5} right={0.2} back={1.5} />,
  'Direction, nothing yet': <DistanceGraph />,
  Zones: <ZonesGraph values={[0.1, 0.2, 0.3, 0.25, 0.15]} subHeaderValues={['0.2 mi', '0.4 mi', '0.6 mi', '0.5 mi']} />,
};
