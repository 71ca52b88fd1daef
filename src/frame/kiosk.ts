import { DeviceValue } from '../platform/device.client';

/** Whether the device is handed from player to player for the surveys. Kept over restarts: a reload doesn't unlock it. */
const kioskMode = new DeviceValue('isKioskMode');

export const Kiosk = {
  isOn: (): boolean => kioskMode.value !== null,
  start: (): void => kioskMode.set('true'),
  end: (): void => kioskMode.remove(),
};
