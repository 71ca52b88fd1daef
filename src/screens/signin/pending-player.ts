import { deviceStorage } from '../../platform/device.client';

/** A player who joins a team with its passcode: the record is made once the number is proved. */
export const PendingPlayer = {
  start({ teamId, coachId }: { teamId: string; coachId: string }): void {
    deviceStorage.setItem('requiresPlayerDoc', 'true');
    deviceStorage.setItem('pendingTeamId', teamId);
    deviceStorage.setItem('pendingCoachId', coachId);
  },

  exists: (): boolean => Boolean(deviceStorage.getItem('requiresPlayerDoc')),

  details: () => ({
    cellPhone: deviceStorage.getItem('numberPendingValidation') ?? '',
    teamId: deviceStorage.getItem('pendingTeamId') ?? '',
    coachId: deviceStorage.getItem('pendingCoachId') ?? '',
  }),

  end(): void {
    for (const key of ['requiresPlayerDoc', 'pendingTeamId', 'pendingCoachId']) deviceStorage.removeItem(key);
  },
};
