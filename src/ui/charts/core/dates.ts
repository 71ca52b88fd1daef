import { saidTime } from '../../../platform/time/said-time';

const halfDay = 12 * 60 * 60 * 1000;

/**
 * A whole day that comes as the instant of its midnight. Its noon is read, which other zones have on the same date:
 * so a device abroad doesn't show the day before.
 */
export const dayText = (midnight: Date | number, form: string, zone: string): string =>
  saidTime(Number(midnight) + halfDay, form, zone);
