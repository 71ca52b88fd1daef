import { remote } from '../../platform/server.client';
import type { playerBiometricsMethods } from './player-biometrics.server';

export const PlayerBiometrics = remote<typeof playerBiometricsMethods>();
