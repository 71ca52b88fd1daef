/*
 * Builds a mean for each strength, direction and muscle once, when the module loads;
 * `getMuscleLoadForAccelerations` then asks for them all together over the chosen packets. Each
 * group gives one row, with its means beside the `_id`.
 */
import { capitalized, type Muscle, muscles } from '../packets/packet';
import { type Figure, packetFigures } from '../packets/packet-figures.server';
import { seenPlayers } from '../people/seen.server';
import type { MetricsRow } from './main-metrics.server';
import { isOfStrength, type Strength } from './readings.server';
import { type AskedPackets, type GroupBy, groupingOf, selectionOf } from './selections.server';

/** What the muscles give while a player accelerates and slows down, hard or softly. */

type Direction = 'Accelerations' | 'Decelerations';
type MeanName = `${Strength}${Direction}${Capitalize<Muscle>}`;
type Means = Record<MeanName, { mean: string }>;

const directions = { Accelerations: 'avgAcceleration', Decelerations: 'avgDeceleration' } as const;
const strengths = ['high', 'medium', 'low'] as const;

/**
 * A `case` without `else` gives null for readings of another strength, and an SQL average skips
 * nulls, so each mean covers its own strength alone. `Object.fromEntries` loses the exact names,
 * hence the cast: `MeanName` must change along with the names built here.
 */
const means = Object.fromEntries(
  Object.entries(directions).flatMap(([direction, average]) =>
    muscles.flatMap((muscle) =>
      strengths.map((strength): [string, Figure] => [
        `${strength}${direction}${capitalized(muscle)}`,
        { mean: `case when ${isOfStrength(strength, average)} then "${muscle}" end` },
      ]),
    ),
  ),
) as Means;

/** A given team goes before a given player. Rows of single players are only for those who see them. */
export async function getMuscleLoadForAccelerations({
  groupBy,
  playerId,
  ...asked
}: AskedPackets & { groupBy?: GroupBy }): Promise<MetricsRow<Means>[]> {
  const { teamId } = asked;
  const of = await selectionOf(teamId ? asked : { ...asked, playerId });
  const seen = teamId && groupBy ? await seenPlayers({ teamId }) : undefined;
  const { by, idOf } = groupingOf(groupBy);
  // `has` is passed without its object, so it must work without `this`; that of a plain `Set`
  // would throw.
  const playerIds = seen ? of.playerIds?.filter(seen.has) : of.playerIds;
  const rows = await packetFigures({ of: { ...of, playerIds }, by, figures: means });
  return rows.map(({ key, figures }) => ({ _id: idOf(key), ...figures }));
}
