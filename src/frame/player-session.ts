import { Player } from '../model/roster/player.client';
import { DeviceValue } from '../platform/device.client';
import { router } from './navigation';

/** The player whose device this is. Players have no sign-in: the device that has proved a number keeps the player's id. */
const player = new DeviceValue('playerId');

/** Older versions of the page may have kept one of these for nobody. */
const nobody = new Set(['', 'undefined', 'null']);

export const DevicePlayer = {
  /** Observable. */
  id: (): string | null => (player.value === null || nobody.has(player.value) ? null : player.value),
  set: (playerId: string): void => player.set(playerId),
  remove: (): void => player.remove(),
};

/** What a player's app shows differs from a coach's, so the page starts anew. */
export async function signOutPlayer(): Promise<void> {
  const playerId = DevicePlayer.id();
  // Whether or not the server answers, this device is nobody's afterwards.
  const patience = new Promise((resolve) => setTimeout(resolve, 100));
  if (playerId) await Promise.race([Player.logoutPlayer(playerId).catch((error) => console.error(error)), patience]);
  DevicePlayer.remove();
  router.load('/');
}
