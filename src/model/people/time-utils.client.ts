import { account } from '../../platform/server.client';
import { teams, users } from './records.client';
import { ZoneTimes } from './time-utils';
import { zoneOfCoach } from './zones';

const myZone = () => zoneOfCoach(users().get(account.userId));

/** Days and times as screens show and pick them. */
export const TimeUtils = {
  ...ZoneTimes,

  /** The zone's name, `null` where none is known, and nothing for a team that isn't. */
  getTimezone({ coachId, teamId }: { coachId?: string | null; teamId?: string | null }): string | null | undefined {
    const team = teamId ? teams().get(teamId) : undefined;
    if (teamId && !team) return undefined;
    return zoneOfCoach(users().get(team?.coachId ?? coachId)) ?? null;
  },

  /** A stored instant as the device's pickers hold it: on the day of `date`, at the time that the user's zone shows. */
  getLocalTimeForServerDate: ({ time, date }: { time: Date; date: Date }): Date =>
    ZoneTimes.getLocalTimeForServerDate({ time, date, timezone: myZone() }),

  /** The way back: what was picked, as an instant. */
  getCorrectTimeForDate: ({ time, date }: { time: Date; date: Date }): Date =>
    ZoneTimes.getCorrectTimeForDate({ time, date, timezone: myZone() }),
};
