/*
 * Turns a player's records into bars or lines for the two general chart views. Each graph maps its
 * data to labelled values or to points, then replaces some of the view's settings, mostly the
 * ticks, through `chartModifier`. Where a label is made from a moment in time, it is written in
 * the head coach's zone, so it doesn't depend on the device.
 */
import { memo } from 'react';
import type { PlayerDoc } from '../../../model/people/roster';
import { saidDay, saidTime } from '../../../platform/time/said-time';
import { addDays, type Day, dayOf } from '../../../platform/time/zones';
import { colors } from '../../colors';
import { useWide } from '../../kit/tap';
import { headCoachZone } from '../../zones';
import { ticksBetween, timesBetween } from '../core/ranges';
import { type ChartPointRecord, readable } from '../core/series';
import { DiscreteBarChartView } from './discrete-bar-chart-view';
import { LineChartGraph } from './line-chart-graph';

interface ChangeInputs {
  /** One series, or none while it is on its way: how far each day with answers lay above or below the usual, as a fraction. */
  data: readonly { key: string; values: readonly { value: number; color?: string; localDay: Day }[] }[];
  height?: number;
}

/** How the last days compare with what is usual for the player. */
export const PlayerChangeGraph = memo(function PlayerChangeGraph({ data, height }: ChangeInputs) {
  const isWide = useWide();
  // Without a series there are no bars, and `isWaiting` below tells this apart from a series that
  // has arrived with no days in it.
  const { key = 'changes', values = [] } = data[0] ?? {};
  return (
    <DiscreteBarChartView
      data={{
        key: seriesNames[key] ?? key,
        values: values.map(({ value, color, localDay }) => ({
          label: saidDay(localDay, 'ddd'),
          value,
          color,
        })),
      }}
      width="100%"
      height={height ?? (isWide ? 142 : 100)}
      chartModifier={() => ({
        cover: [-0.5, 0.5],
        ticks: endsWith(0, 1),
        values: { text: readable },
        isWaiting: data.length === 0,
      })}
    />
  );
});

/**
 * A key that isn't listed here becomes the chart's name as it is.
 */
const seriesNames: Readonly<Record<string, string>> = { 'body-changes': 'Body', 'mind-changes': 'Mind' };

/** Both ends of an axis, and the given values between them where they don't touch the ends. */
const endsWith =
  (...between: readonly number[]) =>
  ([from, to]: readonly [number, number]) => {
    // A value needs more than a sixth of the range between itself and either end. From -0.5 to 0.5
    // that is about 0.17, so 0 stays and 1 is dropped; from -0.5 to 2 it is about 0.42, and both
    // stay.
    const apart = (to - from) / 6;
    return [from, ...between.filter((value) => value > from + apart && value < to - apart), to];
  };

interface ZScoreInputs {
  playerDoc: Pick<PlayerDoc, 'stats'>;
}

/** How unusual each of the player's last seven days was. */
export const PlayerTrendZScoreGraph = memo(function PlayerTrendZScoreGraph({ playerDoc }: ZScoreInputs) {
  // Without a stored last day, today in the head coach's zone stands in for it.
  const { dailyZScores: days = [], lastDay = dayOf(Date.now(), headCoachZone()) } = playerDoc.stats ?? {};
  // The scores carry no dates, so the position gives the day: index 6 is `lastDay` and index 0 six
  // days before it. This counts on seven scores, oldest first.
  const values = days.map(({ dayZScore: { totalZScore } }, index) => ({
    label: saidDay(addDays(lastDay, index - 6), 'M/DD'),
    value: totalZScore,
    color: zScoreColor(totalZScore),
  }));
  return (
    <DiscreteBarChartView
      data={{ key: 'Player ZScore Trend', values }}
      width={307}
      height={140}
      chartModifier={() => ({ cover: [-2, 2], ticks: ([from, to]) => ticksBetween(from, to, 4) })}
    />
  );
});

/**
 * Only low scores stand out: -1.5 itself is still yellow, -0.5 too, and everything above that is
 * green, however high.
 */
function zScoreColor(zScore: number): string {
  if (zScore < -1.5) return colors.red;
  return zScore <= -0.5 ? colors.yellow : colors.green;
}

interface ReactionInputs {
  /** One series: each test's average in ms, numbered from 0. */
  graphData: readonly { key: string; color?: string; values: readonly ReactionPoint[] }[];
}

interface ReactionPoint extends ChartPointRecord {
  date: Date | null;
}

/** A player's reaction times, test by test. */
export function PlayerReactionTimeGraph({ graphData }: ReactionInputs) {
  const isWide = useWide();
  // The position on the axis serves as an index into the first series, so the points' numbers must
  // match their places in the array.
  const dateAt = (at: number) => {
    // Between two tests there is none.
    const date = graphData[0]?.values[at]?.date;
    if (!date) return undefined;
    // Time 0 falls in 1969 on a device whose zone is behind UTC. This only logs it; the label is
    // written all the same.
    if (date.getFullYear() === 1969) console.error('A reaction time has no date', graphData);
    return saidTime(date, 'MMM DD', headCoachZone());
  };
  return (
    <LineChartGraph
      data={graphData}
      width="100%"
      height={isWide ? 142 : 100}
      xAxisFormat={dateAt}
      chartModifier={({ positions }) => ({
        positions: positions && { ...positions, ticks: ([from, to]) => ticksBetween(from, to, 4) },
        values: { ticks: ([from, to]) => ticksBetween(from, to, 3) },
      })}
    />
  );
}

interface WeightsInputs {
  displayWeights: readonly { date: Date; dailyWeight: number | null }[];
}

/** A player's daily weights. */
export function PlayerWeightsGraph({ displayWeights }: WeightsInputs) {
  if (displayWeights.length === 0) return null;
  // Days with a weight of null or 0 are left out instead of pulling the line down. `flatMap` makes
  // a new array, so sorting doesn't reorder the caller's list.
  const values = displayWeights
    .flatMap(({ date, dailyWeight }) => (dailyWeight ? { x: date.getTime(), y: dailyWeight } : []))
    .sort((a, b) => a.x - b.x);
  // One tick for every four weights: 10 weights ask for 2, and fewer than 4 for none.
  const count = Math.floor(values.length / 4);
  return (
    <LineChartGraph
      id="playerWeightsLineGraph"
      data={[{ key: 'Daily', color: colors.blue, values }]}
      width="100%"
      height={140}
      xAxisFormat={(at) => saidTime(at, 'MMM DD', headCoachZone())}
      chartModifier={({ positions }) => ({
        positions: positions && {
          ...positions,
          // With a count of 0 the axis gets an empty list, and `timesBetween` isn't called.
          ticks: ([from, to]) => (count > 0 ? timesBetween(from, to, count) : []),
        },
        values: { title: 'Weight' },
      })}
    />
  );
}
