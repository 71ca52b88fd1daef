import { isZone } from '../../platform/time/zone-names';
import { column, dateInDocument, type Expression, literal } from '../expressions.server';
import {
  type DayBoundsRecord,
  type DayRange,
  dayBounds,
  type RangeBoundsRecord,
  rangeBounds,
} from './day-bounds.server';
import { teams } from './records.server';
import { type LocalDate, type Zone, ZoneTimes } from './time-utils';
import { getTimezoneForCoach } from './zones.server';

/** Whose zone is meant: a coach's, or that of a team's head coach, who goes first. */
interface Whose {
  coachId?: string | null;
  teamId?: string | null;
}

interface Grouping extends Whose {
  tz?: Zone;
  /** What holds the time: a column of a type that knows zones, or with `inDocuments` a field of documents. */
  mongoColumn: string;
  inDocuments?: boolean;
}

/**
 * Days and times of teams and coaches. The group keys are what SQL groups stored times by, column by column. Each time
 * stands under the day that the zone's calendar showed then; with `forDate` all have the offset of that date.
 */
export const TimeUtils = {
  ...ZoneTimes,

  /** The zone's name, `null` where none is set, and nothing for a team that doesn't exist. */
  async getTimezone({ coachId, teamId }: Whose): Promise<string | null | undefined> {
    const team = teamId ? await teams.get(teamId) : undefined;
    if (teamId && !team) return undefined;
    const owner = team?.coachId ?? coachId;
    return (owner && (await getTimezoneForCoach(owner))) || null;
  },

  getLocalDateObj: async ({ teamId, timezone, ...of }: LocalDate & { teamId?: string | null }): Promise<Date> =>
    ZoneTimes.getLocalDateObj({ ...of, timezone: timezone ?? (await zoneOf({ teamId })) }),

  getStartEndOfDayForTimezone: async ({
    coachId,
    teamId,
    timezone,
    dateObj,
  }: Whose & Omit<LocalDate, 'ignoreTime'>): Promise<DayBoundsRecord | false> =>
    dayBounds({ timezone: timezone ?? (await zoneOf({ coachId, teamId })), dateObj }),

  getStartEndOfRangeForTimezone: async ({
    coachId,
    teamId,
    timezone,
    ...range
  }: Whose & DayRange): Promise<RangeBoundsRecord> =>
    rangeBounds({ ...range, timezone: timezone ?? (await zoneOf({ coachId, teamId })) }),

  getOffsetForTimezone: async ({
    teamId,
    tz,
    ...of
  }: Parameters<typeof ZoneTimes.getOffsetForTimezone>[0] & { teamId?: string | null }): Promise<number | undefined> =>
    ZoneTimes.getOffsetForTimezone({ ...of, tz: teamId ? await zoneOf({ teamId }) : tz }),

  toUTC: async ({
    teamId,
    timezone,
    date,
  }: Parameters<typeof ZoneTimes.toUTC>[0] & { teamId?: string | null }): Promise<Date> =>
    ZoneTimes.toUTC({ date, timezone: teamId ? await zoneOf({ teamId }) : timezone }),

  async getMongoDayOfYearAdjusted(by: Grouping): Promise<Expression> {
    return part('doy', await localTime(by));
  },

  /** The day, and with `minuteInterval` also the hour and the first minute of the bucket. */
  async getMongoDayOfYearGroupObj(
    by: Grouping & { minuteInterval?: number; forDate?: Date | null },
  ): Promise<Record<'year' | 'month' | 'day', Expression> & { hour?: Expression; interval?: Expression }> {
    const local = await localTime(by);
    const day = { year: part('year', local), month: part('month', local), day: part('day', local) };
    if (!by.minuteInterval) return day;
    const past = `${part('minute', `(${timeIn(by)} at time zone 'UTC')`)} % ${Number(by.minuteInterval)}`;
    return { ...day, hour: part('hour', local), interval: `(${part('minute', local)} - ${past})` };
  },

  /** Weeks begin on Sunday. The days before a year's first Sunday are in its week 0. */
  async getMongoWeekOfYearGroupObj(by: Grouping): Promise<Record<'year' | 'week', Expression>> {
    const local = await localTime(by);
    return { year: part('year', local), week: `((${part('doy', local)} + 6 - ${part('dow', local)}) / 7)` };
  },

  getMongoWeekOfYearWithDayGroupObj: (by: Grouping): Promise<Record<'year' | 'week', Expression>> =>
    TimeUtils.getMongoWeekOfYearGroupObj(by),
};

const zoneOf = (whose: Whose): Promise<Zone> | undefined =>
  whose.coachId || whose.teamId ? TimeUtils.getTimezone(whose) : undefined;

const timeIn = ({ mongoColumn, inDocuments }: Grouping): Expression =>
  inDocuments ? dateInDocument(mongoColumn) : column(mongoColumn);

/** The stored time as the zone's clocks show it. */
async function localTime({ forDate, ...by }: Grouping & { forDate?: Date | null }): Promise<Expression> {
  const tz = (await zoneOf(by)) ?? by.tz ?? 'UTC';
  if (!isZone(tz)) throw new Error(`There is no time zone "${tz}"`);
  if (!forDate) return `(${timeIn(by)} at time zone ${literal(tz)})`;
  const seconds = ZoneTimes.getOffsetForTimezone({ tz, units: 'seconds', forDate });
  return `(${timeIn(by)} at time zone 'UTC' + interval '${seconds} seconds')`;
}

const part = (name: 'year' | 'month' | 'day' | 'hour' | 'minute' | 'doy' | 'dow', time: Expression): Expression =>
  `extract(${name} from ${time})::int`;
