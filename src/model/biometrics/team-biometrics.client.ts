/*
 * Gives client code typed calls to `teamBiometricsMethods`, importing only their type.
 */
import { remote } from '../../platform/server.client';
import type { teamBiometricsMethods } from './team-biometrics.server';

export const TeamBiometrics = remote<typeof teamBiometricsMethods>();
