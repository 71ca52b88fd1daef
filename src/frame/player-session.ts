import { observable, reaction, runInAction } from 'mobx';
import { Player } from '../model/roster/player.client';
import { DeviceValue } from '../platform/device.client';
import { account, server } from '../platform/server.client';
import { router } from './navigation';

/** The player whose device this is. Players have no sign-in: the device that has proved a number keeps the player's id. */
const player = new DeviceValue('playerId');

/** Older versions of the page may have kept one of these for nobody. */
const nobody = new Set<string | null>([null, '', 'undefined', 'null']);

/** The player whom the server doesn't know. The device keeps the id: a server may have lost its data for an hour. */
const missing = observable.box<string | null>(null);

export const DevicePlayer = {
  /** Observable. */
  id: (): string | null => (nobody.has(player.value) || player.value === missing.get() ? null : player.value),
  set: (playerId: string): void => player.set(playerId),
  remove: (): void => player.remove(),
};

/** Milliseconds. What the player has opened loads first. */
const afterStart = 5000;

/**
 * Takes the device for nobody's while the coach has deleted its player. The player's screens then offer the set-up, where the
 * same number leads to the record on another team.
 */
export function followPlayer(): void {
  reaction(
    () => server().connected,
    async (connected) => {
      const playerId = player.value;
      if (!connected || !playerId || nobody.has(playerId)) return;
      await new Promise((resolve) => setTimeout(resolve, afterStart));
      const isThere = await Player.getPlayerById({ playerId }).then(Boolean, () => true);
      // An assistant who is signed in here too may be refused an answer.
      runInAction(() => missing.set(isThere || account.userId ? null : playerId));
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
