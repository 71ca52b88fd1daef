import type { BarSettings } from './page';

/** The tabs of the player's app. */
export function PlayerBottomNav(_: BarSettings) {
  return null;
}
