import { TimeUtils } from '../model/people/time-utils.client';
import { Team } from '../model/roster/team.client';
import { account } from '../platform/server.client';
import { zoneHere } from '../platform/time/zone-names';

/** Whose clock and calendar a screen goes by: the signed-in coach's, wherever the device is. */
export const viewerZone = (): string => TimeUtils.getTimezone({ coachId: account.userId }) ?? zoneHere();

/** The same for what a whole team sees alike, such as the day of a session. */
export const headCoachZone = (teamId: string | null | undefined = Team.getCurrentTeamId()): string =>
  TimeUtils.getTimezone({ teamId }) ?? viewerZone();
