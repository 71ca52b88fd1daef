import { DateTime } from 'luxon';
import { teams, users } from '../roster/records.server';
import { surveys } from '../surveys/records.server';

/** Whole local days that end with the day of `startingFrom`, as several figures bound them. */
export interface LocalDays {
  /** Midnight of the first day. */
  start: Date;
  /** Midnight of the last day. */
  lastMidnight: Date;
  /** The last instant of the last day. */
  end: Date;
  /** The zone's distance from UTC at the start, in milliseconds. One offset serves the whole range. */
  offset: number;
}

export function localDays(zone: string, startingFrom: Date, days: number): LocalDays {
  const local = DateTime.fromJSDate(startingFrom).setZone(zone);
  const last = (local.isValid ? local : DateTime.fromJSDate(startingFrom).toUTC()).startOf('day');
  const start = last.minus({ days: Math.abs(days) });
  return {
    start: start.toJSDate(),
    lastMidnight: last.toJSDate(),
    end: last.endOf('day').toJSDate(),
    offset: start.offset * 60_000,
  };
}

/** The zone in which a team answers: that of its first survey, else its head coach's. */
export async function zoneOfTeam(teamId: string): Promise<string> {
  const [first] = await surveys.find({ teamId }, { fields: { localTimeZone: 1 }, limit: 1 });
  if (first?.localTimeZone) return first.localTimeZone;
  const team = await teams.get(teamId);
  const coach = team && (await users.get(team.coachId));
  return coach?.profile?.timezone ?? 'UTC';
}
