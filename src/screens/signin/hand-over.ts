import { router } from '../../frame/navigation';
import { pushRegistration, savePushToken } from '../../frame/phone';
import { DevicePlayer } from '../../frame/player-session';
import { reportStatus } from '../../frame/report-status';

/** The number, the code, and its check. */
const signInPages = 3;

/** Makes this the player's device, and opens the player's surveys at once. */
export function handOver(playerId: string): void {
  DevicePlayer.set(playerId);
  reportStatus({ status: 'saveToken called', playerId });
  reportStatus({ var: 'playerid', _pid: playerId });
  reportStatus({ var: 'token' });
  reportStatus({ var: 'service', _s: pushRegistration.service });
  reportStatus('i have all my variables now');
  void savePushToken(playerId);
  // One step back leads past the pages of the sign-in, whose code is used up.
  router.returnTo('/player/surveys', signInPages);
}
