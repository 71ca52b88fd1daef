/*
 * Answers screens from two sides. Lookups of teams read the collections that the server has sent
 * to this page, so they return at once, follow changes when read in a MobX reaction, and know only
 * what the page's subscriptions have brought. Changes and the remaining questions go to the server
 * and return promises. The current team is kept on the device and serves as the default for the
 * thresholds.
 */
import { DeviceValue } from '../../platform/device.client';
import { account, remote } from '../../platform/server.client';
import { zoneHere } from '../../platform/time/zone-names';
import { teamsOf } from '../people/access';
import { teams, users } from '../people/records.client';
import type { TeamDoc, UserId } from '../people/roster';
import { getTimezoneForTeam } from '../people/zones.client';
import { activeThresholdOf, byTeamOrder, highSpeedThreshold, maxJumpHeightOf } from './team';
import type { teamMethods } from './team.server';

const server = remote<typeof teamMethods>();
const currentTeam = new DeviceValue('currentTeamId', { eachTab: true });

type OfTeam = { teamId: string };

/** The teams as screens use them, and the one that this device works on. */
export const Team = {
  /** Observable, and kept over restarts. */
  getCurrentTeamId: (): string | null => currentTeam.value,
  setCurrentTeamId: (teamId: string): void => currentTeam.set(teamId),
  removeCurrentTeamId: (): void => currentTeam.remove(),

  // The zone comes after the spread, so it replaces a `_timezone` that the caller might pass.
  addTeam: (team: Parameters<typeof server.addTeam>[0]) => server.addTeam({ ...team, _timezone: zoneHere() }),
  updateTeamNameAndPasscode: server.updateTeamNameAndPasscode,
  completeOnboardingForTeam: server.completeOnboardingForTeam,
  checkOnboardingForTeam: server.checkOnboardingForTeam,
  getPlayersInTeam: server.getPlayersInTeam,
  getPlayersDistributionInTeam: server.getPlayersDistributionInTeam,
  getPlayersInTeamWithDevices: server.getPlayersInTeamWithDevices,
  verifyPasscode: server.verifyPasscode,

  /** `undefined` when the server can't tell. */
  async getTeamNames() {
    try {
      return await server.getTeamNames();
    } catch (error) {
      console.error('getTeamNames error', error);
      return undefined;
    }
  },

  getTeamById: ({ teamId }: OfTeam): TeamDoc[] => teams().find({ _id: teamId }),
  getOneTeamById: ({ teamId }: OfTeam): TeamDoc | undefined => teams().get(teamId),
  getUnitsForTeam: ({ teamId }: OfTeam): TeamDoc[] => teams().find({ _id: teamId }, { fields: { metrics: 1 } }),

  getTeamsForCoach({ coachId }: { coachId: UserId }): TeamDoc[] {
    const user = users().get(coachId);
    // Until the coach's own record has arrived the list is empty, so an empty list doesn't prove
    // that there are no teams.
    return user ? teams().find(teamsOf(user), byTeamOrder) : [];
  },

  // The default applies only when `coachId` is left out; an explicit null is passed on as it is.
  hasAccessToTeam: ({ teamId, coachId = account.userId }: OfTeam & { coachId?: string | null }): boolean =>
    Team.getTeamsForCoach({ coachId }).some(({ _id }) => _id === teamId),

  getTimezoneForTeam,
  getActiveThresholdForTeam: (teamId = currentTeam.value): number => activeThresholdOf(teams().get(teamId)),
  getMaxJumpHeightForTeam: (teamId = currentTeam.value): number => maxJumpHeightOf(teams().get(teamId)),
  getHighSpeedThreshold: (_teamId?: string): number => highSpeedThreshold,
};
