import { isZone } from '../../platform/time/zone-names';
import { addDays, dayOf, endOfDay, offsetAt, startOfDay } from '../../platform/time/zones';
import type { PlayerDoc } from '../roster/roster';
import { getTimezoneForCoach, getTimezoneForTeam } from '../roster/zones.server';
import { surveys } from '../surveys/records.server';

/** Whole local days that end with the day of an instant, as several figures bound them. */
export interface LocalDays {
  zone: string;
  /** The first instant of the first day. */
  start: Date;
  /** The first instant of the last day. */
  lastMidnight: Date;
  /** The last instant of the last day. */
  end: Date;
}

/** The day of `startingFrom` and so many days before it. */
export function localDays(zone: string, startingFrom: Date, days: number): LocalDays {
  const last = dayOf(startingFrom, zone);
  return {
    zone,
    start: startOfDay(addDays(last, -Math.abs(days)), zone),
    lastMidnight: startOfDay(last, zone),
    end: endOfDay(last, zone),
  };
}

/** The range as the members called `calculateRangeAndOffset` answer it; each ends it elsewhere. */
export const rangeAndOffset = ({ zone, start }: LocalDays, endRange: Date) => ({
  startRange: start,
  endRange,
  offsetMillisec: offsetAt(start, zone),
});

/** The zone in which a team answers: that of its first survey, else its head coach's. Surveys can hold any text as a zone. */
export async function zoneOfTeam(teamId: string): Promise<string> {
  const [first] = await surveys.find({ teamId }, { fields: { localTimeZone: 1 }, limit: 1 });
  if (isZone(first?.localTimeZone)) return first.localTimeZone;
  return (await getTimezoneForTeam(teamId)) ?? 'UTC';
}

/** Of a player's teams the first one counts. */
export const zoneOfPlayer = ({ teams: [teamId] = [] }: Pick<PlayerDoc, 'teams'>): Promise<string> =>
  zoneOfTeam(teamId ?? '');

export interface TeamOfViewer {
  teamId: string;
  /** Whose clock counts; without a zone of its own, the team's. */
  coachId?: string | undefined;
}

export async function zoneOfViewer({ teamId, coachId }: TeamOfViewer): Promise<string> {
  const own = coachId ? await getTimezoneForCoach(coachId) : undefined;
  return own ?? zoneOfTeam(teamId);
}
