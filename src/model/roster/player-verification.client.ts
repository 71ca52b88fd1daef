import { DeviceValue } from '../../platform/device.client';
import { newId } from '../../platform/ids';
import { remote } from '../../platform/server.client';
import type { playerVerificationMethods } from './player-verification.server';

const server = remote<typeof playerVerificationMethods>();
const pendingNumber = new DeviceValue('numberPendingValidation');
const device = new DeviceValue('clientTokenNumberValidation');

type Wanted = Omit<Parameters<typeof server.createToken>[0], 'clientToken'>;

/** What only this device and the server know: codes work on the device that has asked for them. */
export const clientToken = (): string | undefined => device.value ?? undefined;

/** Proves that a phone number belongs to this device: the server texts a code, and the device sends it back. */
export const playerverification = {
  /** Returns `false` when the number has got enough codes for now: those still work. */
  createToken(wanted: Wanted) {
    pendingNumber.set(wanted.phoneNumber);
    if (!device.value) device.set(newId());
    return server.createToken({ ...wanted, clientToken: device.value ?? '' });
  },

  /**
   * The player's id, or `false` for a wrong code and for a number that is on no roster yet. Of several teams that have the
   * number the player chooses one, and then it is called once more.
   */
  validateToken: (code: { serverToken: string | number; validationType?: string | undefined; playerId?: string }) =>
    server.validateToken({
      ...code,
      choosesTeam: true,
      phoneNumber: pendingNumber.value,
      clientToken: device.value,
    }),
};
