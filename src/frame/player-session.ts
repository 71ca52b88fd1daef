import { reaction } from 'mobx';
import { Player } from '../model/roster/player.client';
import { DeviceValue } from '../platform/device.client';
import { account, server } from '../platform/server.client';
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

/** Milliseconds. What the player has opened loads first. */
const afterStart = 5000;

/**
 * Frees the device when the coach has deleted its player. The player's screens then offer the set-up, where the same number
 * leads to the record on another team.
 */
export function followPlayer(): void {
  reaction(
    () => server().connected,
    async (connected) => {
      const playerId = DevicePlayer.id();
      if (!connected || !playerId) return;
      await new Promise((resolve) => setTimeout(resolve, afterStart));
      const isThere = await Player.getPlayerById({ playerId }).then(Boolean, () => true);
      // An assistant who is signed in here too may be refused an answer.
      if (!isThere && !account.userId && DevicePlayer.id() === playerId) DevicePlayer.remove();
    },
    { fireImmediately: true },
  );
}

/** What a player's app shows differs from a coach's, so the page starts anew. */
export async function signOutPlayer(): Promise<void> {
  const playerId = DevicePlayer.id();
  // Whether or not the server answers, this device is nobody's afterwards.
  const patience = new Promise((resolve) => setTimeout(resolve, 100));
  if (playerId) await Promise.race([Player.logoutPlayer(playerId).catch((error) => console.error(error)), patience]);
  DevicePlayer.remove();
  router.load('/');
}
