import { router } from '../../frame/navigation';
import { pushRegistration, savePushToken } from '../../frame/phone';
import { DevicePlayer } from '../../frame/player-session';
import { logserver } from '../../model/messages/support.client';

/** The number, the code, and its check. */
const signInPages = 3;

/** Makes this the player's device, and opens the player's surveys at once. */
export function handOver(playerId: string): void {
  DevicePlayer.set(playerId);
  logserver({ status: 'saveToken called', playerId });
  logserver({ var: 'playerid', _pid: playerId });
  logserver({ var: 'token' });
  logserver({ var: 'service', _s: pushRegistration.service });
  logserver('i have all my variables now');
  void savePushToken(playerId);
  // One step back leads past the pages of the sign-in, whose code is used up.
  router.returnTo('/player/surveys', signInPages);
}
