import { observable, reaction, runInAction } from 'mobx';
import { players } from '../model/people/records.client';
import { Player } from '../model/roster/player.client';
import type { Subscription } from '../platform/ddp/link.client';
import { DeviceValue } from '../platform/device.client';
import { account, subscribe } from '../platform/server.client';
import { router } from './navigation';

/** The player whose device this is. Players have no sign-in: the device that has proved a number keeps the player's id. */
const player = new DeviceValue('playerId');

/** Older versions of the page may have kept one of these for nobody. */
const nobody = new Set<string | null>([null, '', 'undefined', 'null']);

/** Tells whether the server knows the player, as long as the page is open. */
const onRoster = observable.box<Subscription | undefined>(undefined, { deep: false });

/** Both can be observed. */
export const DevicePlayer = {
  id: (): string | null => (nobody.has(player.value) || DevicePlayer.isRemoved() ? null : player.value),
  /**
   * Whether a coach has removed the player. The device keeps the id until somebody signs in again: a server may have lost its
   * data for an hour.
   */
  isRemoved(): boolean {
    const known = onRoster.get();
    // An assistant who is signed in here too may be refused an answer.
    if (!known?.ready || known.failure || account.userId) return false;
    return player.value !== null && players().get(player.value) === undefined;
  },
  set: (playerId: string): void => player.set(playerId),
  remove: (): void => player.remove(),
};

/** Milliseconds. What the player has opened loads first. */
const afterStart = 5000;

/** Hears when a coach removes the player. The same number may then lead to a record on another team. */
export function followPlayer(): void {
  // On a tablet that players share, what the next one enters in a tab of the last one would be the last one's.
  window.addEventListener('storage', () => player.follow());
  reaction(
    () => (nobody.has(player.value) ? null : player.value),
    async (playerId) => {
      onRoster.get()?.stop();
      runInAction(() => onRoster.set(undefined));
      if (!playerId) return;
      await new Promise((resolve) => setTimeout(resolve, afterStart));
      if (player.value === playerId) runInAction(() => onRoster.set(subscribe('getPlayerOfPhone', playerId)));
    },
    { fireImmediately: true },
  );
}

/** Where the number that the coach has now leads to the player's record. */
export function signInAgain(): void {
  DevicePlayer.remove();
  router.load('/setup');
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
