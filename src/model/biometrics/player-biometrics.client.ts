import { remote } from '../../platform/server.client';
import type { sessionPacketMethods } from '../sessions/session-packets.server';
import type { playerBiometricsMethods } from './player-biometrics.server';

export const PlayerBiometrics = remote<typeof playerBiometricsMethods & typeof sessionPacketMethods>();
