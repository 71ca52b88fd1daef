import { internalLoad, movementClasses } from '../biometrics/readings.server';
import { type Expression, MongoUtils, numeral } from '../expressions.server';
import { capitalized, type Muscle, muscles } from '../packets/packet';
import type { Figure, Figures } from '../packets/packet-figures.server';
import type { TeamDoc } from '../people/roster';
import { activeThresholdOf, highSpeedThreshold } from '../roster/team';

/** What is summed of a session's packets. Sessions, drills and players have these figures in common. */

/** Live figures of drills count what is above the threshold, all others also what reaches it. */
export const isActive = (team: TeamDoc | undefined, comparison: '>' | '>='): Expression =>
  `"traditionalPlayerLoad" ${comparison} ${numeral(activeThresholdOf(team))}`;

const moving = MongoUtils.averageIfNotZero('"avgSpeed"');

export const sums = (active: Expression) =>
  ({
    totalDistance: { sum: '"totalDistance"' },
    totalTime: { sum: '"totalTime"' },
    totalActiveTime: { sum: `case when ${active} then "totalTime" end` },
    averageSpeed: { mean: moving },
    positiveAccelerationZoneFour: { sum: '"positiveAccelerationZoneFour"' },
    positiveAccelerationZoneFive: { sum: '"positiveAccelerationZoneFive"' },
    decelerationZoneFour: { sum: '"decelerationZoneFour"' },
    decelerationZoneFive: { sum: '"decelerationZoneFive"' },
    countJumps: { sum: '"numJumps"' },
    traditionalPlayerLoad: { sum: '"traditionalPlayerLoad"' },
  }) satisfies Record<string, Figure>;

export const efforts = {
  explosiveMovements: { count: '"avgDeceleration" >= 150 or "avgAcceleration" >= 150' },
  highSpeedDistance: { sum: `case when "avgSpeed" >= ${numeral(highSpeedThreshold)} then "totalDistance" end` },
} satisfies Record<string, Figure>;

export const activeLoad = (active: Expression) => ({ sum: `case when ${active} then "traditionalPlayerLoad" end` });

const extremes = { maxSpeed: { max: '"maxSpeed"' }, maxAverageSpeed: { max: moving } } satisfies Record<string, Figure>;

type Name = Capitalize<Muscle>;

/** Seconds in which it holds. Most packets are of one, and those that say nothing of it count as such. */
const secondsWhere = (condition: Expression) => ({
  sum: `case when ${condition} then coalesce("totalTime", 1000) end`,
  into: (milliseconds: number) => milliseconds / 1000,
});

const muscleSums = Object.fromEntries(
  muscles.flatMap((muscle) => {
    const frequency = `"${muscle}Frequency"`;
    return [
      [`total${capitalized(muscle)}`, { sum: `"${muscle}"` }],
      [`avg${capitalized(muscle)}`, { mean: `"${muscle}"` }],
      [`${muscle}FrequencyZone1`, secondsWhere(`${frequency} >= 200`)],
      [`${muscle}FrequencyZone2`, secondsWhere(`${frequency} >= 125 and ${frequency} < 200`)],
      [`${muscle}FrequencyZone3`, secondsWhere(`${frequency} >= 70 and ${frequency} < 125`)],
    ];
  }),
) as Record<`total${Name}`, { sum: string }> &
  Record<`avg${Name}`, { mean: string }> &
  Record<`${Muscle}FrequencyZone${1 | 2 | 3}`, ReturnType<typeof secondsWhere>>;

const frequencies = Object.fromEntries(
  muscles.map((muscle) => [`avg${capitalized(muscle)}Frequency`, { mean: `"${muscle}Frequency"` }]),
) as Record<`avg${Name}Frequency`, { mean: string }>;

/** All of them, for one way through the packets. */
export const summaryFigures = (team: TeamDoc | undefined) => {
  const active = isActive(team, '>=');
  return {
    ...sums(active),
    ...efforts,
    ...extremes,
    ...movementClasses,
    ...muscleSums,
    ...frequencies,
    totalActiveLoad: activeLoad(active),
    /** Standing still included. */
    overallSpeed: { mean: '"avgSpeed"' },
    internalLoad,
    transmitterIds: { distinct: '"transmitterId"' },
  } satisfies Record<string, Figure>;
};

const common = { ...sums(''), ...efforts, ...extremes };

/** Which figures each kind of summary shows. */
export const shown = {
  byTag: { ...common, ...muscleSums },
  byTagByPlayer: { ...common, ...movementClasses },
  byPlayer: { ...common, ...movementClasses, ...muscleSums, ...frequencies },
};

/** Of all figures those that the table names. */
export const only = <T extends Record<string, Figure>>(table: T, figures: Figures<T>): Figures<T> =>
  Object.fromEntries(Object.keys(table).map((name) => [name, figures[name]])) as Figures<T>;
