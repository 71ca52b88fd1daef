import { subscribe } from '../../platform/server.client';
import { teams } from '../people/records.client';
import { Team } from '../roster/team.client';
import { TeamUnits } from './team-units';

let followed: ReturnType<typeof subscribe> | undefined;

/** The units of the teams whose records the server has sent, that of this device first. */
export const BiometricsConversion = new TeamUnits(
  (teamId, remembered) => teams().get(teamId || Team.getCurrentTeamId() || remembered),
  (teamId) => {
    followed?.stop();
    followed = subscribe('getUnitsForTeam', teamId);
  },
);
