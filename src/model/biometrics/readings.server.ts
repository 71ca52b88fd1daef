import { column, type Expression, numeral } from '../expressions.server';
import { type Reading, type ZoneName, zoneNames } from '../packets/packet-columns';

/** What the figures of packets are made of, as SQL over one packet. */

/** Without a reading the transmitter says 0, which is left out of means and extremes. */
export const present = (reading: Reading): Expression => `nullif(${column(reading)}, 0)`;

/** How strong an acceleration or deceleration is: the averages of packets at which each class begins and ends. */
export const strengths = {
  high: { from: 350, below: Number.POSITIVE_INFINITY },
  medium: { from: 250, below: 350 },
  low: { from: 150, below: 250 },
};
export type Strength = keyof typeof strengths;

export function isOfStrength(strength: Strength, average: 'avgAcceleration' | 'avgDeceleration'): Expression {
  const { from, below } = strengths[strength];
  return `${column(average)} >= ${from} and ${column(average)} < ${numeral(below)}`;
}

/** The numbers of packets in each class, for tables of figures. */
export const movementClasses = {
  highAccelerations: { count: isOfStrength('high', 'avgAcceleration') },
  mediumAccelerations: { count: isOfStrength('medium', 'avgAcceleration') },
  lowAccelerations: { count: isOfStrength('low', 'avgAcceleration') },
  highDecelerations: { count: isOfStrength('high', 'avgDeceleration') },
  mediumDecelerations: { count: isOfStrength('medium', 'avgDeceleration') },
  lowDecelerations: { count: isOfStrength('low', 'avgDeceleration') },
};

/** The mean of all six muscles; none where one of them is missing. */
const muscleMean: Expression =
  '("rightQuad" + "leftQuad" + "rightHamstring" + "leftHamstring" + "rightGlute" + "leftGlute") / 6';

/** What a group of packets has asked of the muscles, as one of its figures. */
export const internalLoad = {
  sum: `power(${muscleMean}, 2)`,
  into: (total: number): number => Math.sqrt(total) / 5,
};

/** The same without packets whose right quad says nothing, as it is shown for all players of a session together. */
export const wornInternalLoad = {
  ...internalLoad,
  sum: `case when "rightQuad" <> 0 then ${internalLoad.sum} end`,
};

type ZoneGroup = 'distanceZone' | 'speedZone' | 'jumpZone' | 'positiveAccelerationZone' | 'decelerationZone';

/** A sum for each of a group's five zones, under the names of their columns. */
export const zoneSums = <G extends ZoneGroup>(group: G) =>
  Object.fromEntries(zoneNames.map((zone) => [`${group}${zone}`, { sum: column(`${group}${zone}`) }])) as Record<
    `${G}${ZoneName}`,
    { sum: Expression }
  >;
