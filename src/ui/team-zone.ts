import { Team } from '../model/roster/team.client';
import { TimeUtils } from '../model/roster/time-utils.client';
import { deviceZone } from '../platform/device.client';

/** The zone by which the current team's days are cut, or that of the device. */
export const teamZone = (): string => TimeUtils.getTimezone({ teamId: Team.getCurrentTeamId() }) ?? deviceZone();
