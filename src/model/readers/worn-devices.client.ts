import { reaction } from 'mobx';
import { after } from '../../platform/after';
import { server } from '../../platform/server.client';
import { players } from '../people/records.client';
import { type PlayerDoc, transmitterOf } from '../people/roster';
import { Player } from '../roster/player.client';

/** What a player wears. On a pitch without a network the page answers itself. `undefined` when neither of them knows. */

/** Milliseconds. */
const firstLink = 3000;

type Answer<T> = T | null | undefined;

function ofPlayer<T>(
  playerId: string,
  ask: (of: { playerId: string }) => Promise<Answer<T>>,
  known: (player: PlayerDoc) => Answer<T>,
): Promise<Answer<T>> {
  const own = () => {
    const player = players().get(playerId);
    return player && known(player);
  };
  const { connected, everConnected } = server();
  if (!connected && everConnected) return Promise.resolve(own());
  return new Promise((resolve) => {
    const answer = (worn: Answer<T>) => {
      stopWatching();
      resolve(worn);
    };
    const stopWatching = reaction(
      () => server().connected,
      (isConnected) => isConnected || answer(own()),
    );
    ask({ playerId }).then(answer, () => answer(own()));
    // A page that has just been opened has a link in a moment, also on a device without a network that is the server itself.
    if (!navigator.onLine) void after(firstLink).then(() => server().connected || answer(own()));
  });
}

export const transmitterWornBy = (playerId: string): Promise<Answer<string>> =>
  ofPlayer(playerId, Player.getPlayerTransmitterId, transmitterOf);

/** With the name of the chest strap, if one is known. */
export const devicesWornBy = (playerId: string) =>
  ofPlayer(playerId, Player.getPlayerTransmitterIdAndExternalHR, (player) => {
    const transmitterId = transmitterOf(player);
    return transmitterId && { transmitterId, externalHRName: player.externalDevices?.hr ?? null };
  });
