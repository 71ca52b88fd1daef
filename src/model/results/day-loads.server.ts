import { groupBy } from '../../platform/group-by';
import { dateOf, type PlainDate, textOfDay } from '../../platform/time/calendar';
import { daysAfter, daysAgo } from '../../platform/time/spans';
import { addDays, type Day, startOfDay } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import { acuteDays, chronicDays } from '../acute-chronic';
import { colors } from '../colors';
import { headCoachZone } from '../people/zones.server';
import { type AcuteChronicLoadPointRecord, TeamSessionType } from '../sessions/sessions';
import { asAsked } from './asked-fields';
import { type CachedSession, cachedSessions, type PlayerSession, playerSessions } from './cached-sessions.server';
import type { SessionNormRecord } from './summaries';
import { type TeamDay, teamDays } from './team-days.server';

/** A team's load by days and weeks, of the sessions that are over. */

/** A day with sessions: for each player what its sessions come to, and the mean of that. */
export interface TeamDayLoadRecord {
  _id: PlainDate;
  date: Date;
  /** Spelled as it is read. */
  traditonalPlayerLoad: number | null;
  activeTime: number | null;
  /** Seconds. */
  totalTime: number | null;
  distance: number | null;
  highSpeedDistance: number | null;
  internalLoad: number | null;
  loadPerMinute: number | null;
  normalLoad: number | null;
  normalDistance: number | null;
  normalHighSpeedDistance: number | null;
  normalInternalLoad: number | null;
  normalData: SessionNormRecord[];
  sessionTypes: string[];
  notes: string[];
}

interface AskedDays {
  teamId: string;
  /** Which of a session's times lies in the range. */
  by?: 'completedAt' | 'date' | undefined;
  fromDate?: Date | undefined;
  toDate?: Date | undefined;
  sessionTypes?: string[] | undefined;
  /** Only so many days, the oldest ones. */
  numSessions?: number | undefined;
  /** Only these. */
  fields?: Record<string, 0 | 1> | undefined;
}

interface AskedPoints {
  teamId: string;
  /** So many days, the latest ones. */
  numSessions: number;
  startingFrom?: Date | undefined;
  timezone?: string | null | undefined;
}

export const dayLoads = {
  acuteDays,
  chronicDays,

  async getTeamSessionDataByDays({
    fromDate = daysAgo(7),
    toDate = new Date(),
    by = 'completedAt',
    numSessions,
    fields,
    ...asked
  }: AskedDays): Promise<TeamDayLoadRecord[]> {
    const sessions = await cachedSessions({
      ...asked,
      by,
      from: fromDate,
      to: toDate,
      withNotes: fields?.notes !== 0,
    });
    const days = (await teamDays(sessions)).slice(0, numSessions);
    return days.map(({ day, groups, ...figures }) => {
      const [first = []] = groups.map((group) => group.sessions);
      const usual = (name: Exclude<keyof SessionNormRecord, '_id'>) =>
        meanOf(
          groups.flatMap(({ players, sessions: own }) =>
            Array(players).fill(meanOf(own.map(({ normalData }) => normalData?.[name]))),
          ),
        );
      const record = {
        _id: dateOf(day),
        date: first[0]?.date ?? new Date(day),
        ...figures,
        normalLoad: usual('avgLoad'),
        normalDistance: usual('avgDistance'),
        normalHighSpeedDistance: usual('avgHighSpeedDistance'),
        normalInternalLoad: usual('avgInternalLoad'),
        normalData: first.flatMap(({ normalData }) => normalData ?? []),
        sessionTypes: [...new Set(first.flatMap(({ type }) => type ?? []))],
        notes: notesOf(groups),
      };
      return asAsked(record, fields);
    });
  },

  /** The load of the team's latest days with sessions, beside what led up to each; `null` without any. */
  async getTeamSessionDataForDays({
    teamId,
    numSessions,
    startingFrom = new Date(),
    timezone,
  }: AskedPoints): Promise<AcuteChronicLoadPointRecord[] | null> {
    const zone = timezone || (await headCoachZone(teamId));
    const isOver = ({ completedAt }: CachedSession) => Boolean(completedAt && completedAt <= startingFrom);
    const latestDays = (of: readonly CachedSession[]) =>
      [...new Set(of.filter(isOver).map(({ day }) => day))].sort().slice(-numSessions);
    // Who trains every week needs no look at the years before.
    const weeksAgo = daysAfter(startingFrom, -7 * numSessions);
    const recent = await cachedSessions({ teamId, by: 'date', from: daysAfter(weeksAgo, -chronicDays - 1) });
    const isEnough = latestDays(recent.filter(({ date }) => date >= weeksAgo)).length === numSessions;
    const sessions = isEnough ? recent : await cachedSessions({ teamId, by: 'completedAt' });
    const over = sessions.filter(isOver);
    const listed = latestDays(sessions);
    const [oldest] = listed;
    if (!oldest) return null;

    const before = addDays(oldest, 1 - chronicDays);
    const latest = sessions.filter(({ day }) => day >= before);
    const rows = await playerSessions(latest, ['traditionalPlayerLoad']);
    const loads = loadsByDay(rows);
    const ownLoads = loadsByDay(rows.filter(({ session }) => isOver(session)));
    const usualLoad = (day: Day, days: number) =>
      meanOf([...loads].flatMap(([of, load]) => (of > addDays(day, -days) && of <= day && load > 0 ? load : []))) ?? 0;
    return listed.map((day) => {
      const [acuteAvgLoad, chronicAvgLoad] = [usualLoad(day, acuteDays), usualLoad(day, chronicDays)];
      const isGame = over.some((session) => session.day === day && session.type === TeamSessionType.GAME);
      return {
        label: textOfDay(day).slice(0, 5),
        value: ownLoads.get(day) ?? 0,
        teamSessionId: null,
        date: startOfDay(day, zone),
        acuteAvgLoad,
        chronicAvgLoad,
        ratio: chronicAvgLoad > 0 ? acuteAvgLoad / chronicAvgLoad : 0,
        ...(isGame && { color: colors.green }),
      };
    });
  },

  /** What a player of the team does on a day with sessions; `undefined` without any. */
  async getNormalValuesForTimePeriod({
    teamId,
    startDate,
    endDate,
  }: {
    teamId: string;
    startDate: Date;
    endDate: Date;
  }): Promise<SessionNormRecord | undefined> {
    const sessions = await cachedSessions({ teamId, by: 'date', from: startDate, to: endDate });
    const rows = await playerSessions(sessions, [
      ...(['traditionalPlayerLoad', 'totalDistance', 'internalLoad'] as const),
      ...(['highSpeedDistance', 'explosiveMovements'] as const),
    ]);
    const days = [...groupBy(rows, ({ session, playerId }) => `${session.day} ${playerId}`).values()];
    if (days.length === 0) return undefined;
    const usual = (name: Exclude<keyof (typeof rows)[number], 'session' | `player${string}`>) =>
      meanOf(days.map((own) => sumOf(own.map((row) => row[name]))));
    return {
      _id: null,
      avgLoad: usual('traditionalPlayerLoad'),
      avgDistance: usual('totalDistance'),
      avgInternalLoad: usual('internalLoad'),
      avgHighSpeedDistance: usual('highSpeedDistance'),
      avgExplosiveMovements: usual('explosiveMovements'),
    };
  },
};

/** The mean of what each player's sessions of the day come to. */
function loadsByDay(rows: readonly PlayerSession<'traditionalPlayerLoad'>[]): Map<Day, number> {
  return new Map(
    [...groupBy(rows, ({ session }) => session.day)].map(([day, ofDay]) => {
      const players = [...groupBy(ofDay, ({ playerId }) => playerId).values()];
      return [day, meanOf(players.map((own) => sumOf(own.map((row) => row.traditionalPlayerLoad)))) ?? 0];
    }),
  );
}

/** Players of different sessions can still have the same notes. */
function notesOf(groups: readonly TeamDay['groups'][number][]): string[] {
  const lists = groups.map(({ sessions }) => sessions.flatMap(({ notes }) => notes || []));
  const different = new Map(lists.map((notes) => [toText(notes), notes]));
  return [...different.values()].flat().reverse();
}

/** A sum takes what is no number for nothing. */
const sumOf = (values: readonly unknown[]): number => finite(values).reduce((sum, value) => sum + value, 0);

/** A mean leaves it out, and is none without any. A load a minute of no minutes would spoil every mean. */
function meanOf(values: readonly unknown[]): number | null {
  const present = finite(values);
  return present.length > 0 ? sumOf(present) / present.length : null;
}

const finite = (values: readonly unknown[]): number[] =>
  values.filter((value): value is number => typeof value === 'number' && Number.isFinite(value));
