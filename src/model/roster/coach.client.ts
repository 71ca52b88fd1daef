/*
 * Joins the coach methods that run on the server with getTimezoneForCoach, which comes from the
 * client's own code.
 */
import { remote } from '../../platform/server.client';
import type { coachMethods } from './coach.server';
import { getTimezoneForCoach } from './zones.client';

const server = remote<typeof coachMethods>();

export const Coach = {
  addProfile: server.addProfile,
  updateProfile: server.updateProfile,
  sendResetPasswordEmail: server.sendResetPasswordEmail,
  getTimezoneForCoach,
};
