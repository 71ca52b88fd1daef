/*
 * Gives the browser the server's coach methods by name; the type-only import brings no server code
 * along.
 */
import { remote } from '../../platform/server.client';
import { getTimezoneForCoach } from '../people/zones.client';
import type { coachMethods } from './coach.server';

const server = remote<typeof coachMethods>();

export const Coach = {
  addProfile: server.addProfile,
  updateProfile: server.updateProfile,
  sendResetPasswordEmail: server.sendResetPasswordEmail,
  getTimezoneForCoach,
};
