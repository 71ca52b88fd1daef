import { router } from '../../frame/navigation';
import { pushRegistration, savePushToken } from '../../frame/phone';
import { DevicePlayer } from '../../frame/player-session';
import { reportStatus } from '../../frame/report-status';

/** Makes this the player's device, and opens the player's surveys at once. */
export function handOver(playerId: string): void {
  DevicePlayer.set(playerId);
  reportStatus({ status: 'saveToken called', playerId });
  reportStatus({ var: 'playerid', _pid: playerId });
  reportStatus({ var: 'token' });
  reportStatus({ var: 'service', _s: pushRegistration.service });
  reportStatus('i have all my variables now');
  void savePushToken(playerId);
  router.go('/player/surveys');
}
