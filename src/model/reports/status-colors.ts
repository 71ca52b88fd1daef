import { meanIfAny } from '../../platform/statistics';
import { colors } from '../colors';
import type { PlayerDoc } from '../people/roster';

/** How good a value is, as reports colour it. What is stored as `null` counts as 0. */

type Value = number | null | undefined;

/** The mean health of the players of whom one is known; not a number without any. */
export const teamStatusOf = (players: readonly Pick<PlayerDoc, 'playerHealth'>[]): number =>
  meanIfAny(players.flatMap(({ playerHealth }) => playerHealth || []));

/** A health beside that of a usual day, which is 1: too much is no better than too little. */
export function biometricColor(value: Value): string {
  const health = value === null ? 0 : Number(value);
  if (Number.isNaN(health)) return colors.lightgrey;
  if (health >= 0.8 && health <= 1.3) return colors.green;
  return health >= 0.6 && health <= 1.5 ? colors.yellow : colors.red;
}

/** A share of the best possible score. */
export function wellnessColor(value: Value): string {
  const share = value === null ? 0 : Number(value);
  return Number.isNaN(share) ? colors.lightgrey : weeklyColor(share);
}

/** The same for a team's week, where nothing known is red and what is no number green. */
export function weeklyColor(value: Value): string {
  const share = value ?? 0;
  if (share < 0.4) return colors.red;
  return share < 0.6 ? colors.yellow : colors.green;
}
