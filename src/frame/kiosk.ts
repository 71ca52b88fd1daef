import { Team } from '../model/roster/team.client';
import { pathOf, ROUTES } from '../model/routes';
import { DeviceValue } from '../platform/device.client';
import { masterController } from './master-controller';

/** Whether the device is handed from player to player for the surveys. Kept over restarts: a reload doesn't unlock it. */
const kioskMode = new DeviceValue('isKioskMode');

export const Kiosk = {
  isOn: (): boolean => kioskMode.value !== null,
  start: (): void => kioskMode.set('true'),
  end: (): void => kioskMode.remove(),

  /** The list from which players take their surveys, while the device is a kiosk. */
  path(): string | undefined {
    const teamId = Team.getCurrentTeamId();
    return Kiosk.isOn() && teamId ? pathOf(ROUTES.COACH_SETTINGS_KIOSK_MODE, { teamId }) : undefined;
  },

  /**
   * Ends it for another of the coach's screens. Where only the coach's password leads out, the way back to the list is
   * the answer; so it is until the coach's record is there, which after a reload takes a moment.
   */
  leave(): string | undefined {
    const { user } = masterController;
    if (!user || user.isKioskModeProtected) return Kiosk.path();
    Kiosk.end();
    return undefined;
  },
};
