import { setImmediate as pause } from 'node:timers/promises';
import { groupBy } from '../../platform/group-by';
import { daysAfter, daysAgo } from '../../platform/time/spans';
import { addDays } from '../../platform/time/zones';
import { seenPlayers } from '../roster/seen.server';
import type { SessionTagRecord } from '../sessions/sessions';
import { type CachedSession, cachedSessions, meanOf, playerSessions, sumOf } from './cached-sessions.server';
import {
  averaged,
  type MuscleZone,
  muscleZones,
  type PlayerDay,
  type PlayerDayRow,
  type PlayerLoadAveragesRecord,
  type PlayerRow,
  playerDays,
  playersOver,
  type Trained,
} from './player-averages.server';
import type { SessionSummaryByTagRecord } from './summaries';

/** Averages of players and drills over the sessions that were completed in a range of days. */

interface AskedAverages {
  teamId: string;
  fromDate?: Date | undefined;
  toDate?: Date | undefined;
  sessionTypes?: string[] | undefined;
  /** "player" makes one row of a player's days, anything else leaves them as they are. */
  groupBy?: string | undefined;
  /** All without any. */
  playerIds?: string[] | undefined;
  /** Only so many rows, the first ones. */
  numSessions?: number | undefined;
}

type Row = PlayerLoadAveragesRecord;

/** A player's usual days: the last month, with the day itself. */
const normDays = 31;

export const teamAverages = {
  async getPlayerAveragesForDays({ groupBy: by = 'player', numSessions, ...asked }: AskedAverages): Promise<Row[]> {
    const days = playerDays(await trainedIn(asked));
    const rows: Row[] = by === 'player' ? playersOver(days).map(({ row }) => row) : days.map(({ row }) => row);
    return rows.slice(0, numSessions);
  },

  /** Each day of a player beside the player's own norm. With `daySpans` only the days in them. */
  async getPlayerAveragesForDaysWithNormalData({
    groupBy: by = 'player',
    daySpans,
    ...asked
  }: AskedAverages & { daySpans?: { from: Date; to: Date }[] | undefined }): Promise<
    (Row & { normalData?: PlayerRow })[]
  > {
    if (by === 'player') return teamAverages.getPlayerAveragesForDays(asked);
    const { fromDate = daysAgo(7), toDate = new Date(), sessionTypes, numSessions } = asked;
    // A norm is of whole days, the last one included.
    const around = { fromDate: daysAfter(fromDate, -normDays - 1), toDate: daysAfter(toDate, 1) };
    const trained = await trainedIn({ ...asked, ...around, sessionTypes: undefined });
    const isAsked = ({ session: { date, completedAt, type } }: Trained) =>
      liesIn({ from: fromDate, to: toDate }, completedAt ?? date) &&
      (!sessionTypes || sessionTypes.includes(type ?? '')) &&
      (!daySpans || daySpans.some((span) => liesIn(span, date)));
    const allDays = groupBy(playerDays(trained), ({ playerId }) => playerId);
    const rows: (PlayerDayRow & { normalData?: PlayerRow })[] = [];
    for (const { day, playerId, row } of playerDays(trained.filter(isAsked)).slice(0, numSessions)) {
      const usual = allDays.get(playerId)?.filter((other) => other.day > addDays(day, -normDays) && other.day <= day);
      const [norm] = playersOver(usual ?? []);
      rows.push({ ...row, ...(norm && { normalData: norm.row }) });
      if (rows.length % 100 === 0) await pause();
    }
    return rows;
  },

  getPlayerAveragesForSessionTypes: (asked: AskedAverages): Promise<Row[]> =>
    rowsBy(asked, ({ session }) => ({ sessionType: session.type ?? null })),

  /** From 1, Sunday, to 7. */
  getPlayerAveragesForDayOfWeek: (asked: AskedAverages): Promise<Row[]> =>
    rowsBy(asked, ({ session }) => ({ dayOfWeek: new Date(session.day).getUTCDay() + 1 })),

  async getPlayerDataBySessions({ groupBy: by = 'player', numSessions, ...asked }: AskedAverages) {
    const trained = await trainedIn({ ...asked, sessionTypes: undefined });
    const sessions = new Map(trained.map(({ session }) => [session._id, session]));
    const days = playerDays(trained, ({ session }) => ({ teamSessionId: session._id }));
    const rows = playersOver(days).flatMap(({ key, days: [only], row }) => {
      const session = sessions.get(String(key.teamSessionId));
      if (!session || !only) return [];
      const { date, type: sessionType, notes } = session;
      const { avgTraditionalPlayerLoad: _, avgTotalTime: __, avgActiveTime: ___, ...summed } = row;
      return { ...(by === 'player' ? summed : only.row), date, sessionType, notes };
    });
    return rows.sort((a, b) => a.date.getTime() - b.date.getTime()).slice(0, numSessions);
  },

  async getDrillAveragesForDays({
    fromDate: from = daysAgo(7),
    toDate: to = new Date(),
    numSessions,
    teamId,
    sessionTypes,
  }: AskedAverages): Promise<DrillAveragesRecord[]> {
    const sessions = await cachedSessions({ teamId, sessionTypes, by: 'completedAt', from, to, withDrills: true });
    const runs = sessions.flatMap((session) => (session.tags ?? []).map((drill) => ({ session, drill })));
    const rows = [...groupBy(runs, ({ drill }) => drill.name)].map(([name, ofDrill]) => drillOver(name, ofDrill));
    return rows
      .filter(({ traditionalPlayerLoad }) => traditionalPlayerLoad > 1)
      .sort((a, b) => (a._id < b._id ? -1 : 1))
      .slice(0, numSessions);
  },
};

const liesIn = ({ from, to }: { from: Date; to: Date }, at: Date): boolean => at >= from && at <= to;

/** The players' sessions of the range, as far as the caller sees the players. */
async function trainedIn({
  teamId,
  fromDate: from = daysAgo(7),
  toDate: to = new Date(),
  sessionTypes,
  playerIds = [],
}: AskedAverages): Promise<Trained[]> {
  const [sessions, seen] = await Promise.all([
    cachedSessions({ teamId, sessionTypes, by: 'completedAt', from, to }),
    seenPlayers({ teamId }),
  ]);
  return playerSessions(sessions, averaged, playerIds.length > 0 ? playerIds.filter(seen.has) : seen.ids);
}

/** By another key beside the player, in its order. All kinds of sessions count. */
async function rowsBy(
  { groupBy: by = 'player', numSessions, ...asked }: AskedAverages,
  keyOf: (trained: Trained) => Record<string, string | number | null>,
): Promise<Row[]> {
  const days = playerDays(await trainedIn({ ...asked, sessionTypes: undefined }), keyOf);
  const rows: { key: PlayerDay['key']; row: Row }[] = by === 'player' ? playersOver(days) : days;
  const place = ({ key }: PlayerDay | { key: PlayerDay['key'] }) => String(Object.values(key)[0] ?? '');
  return rows
    .sort((a, b) => place(a).localeCompare(place(b)))
    .map(({ row }) => row)
    .slice(0, numSessions);
}

/** A drill by its name, over all its runs, with the team's sums. Times are in milliseconds but for whole ones, in seconds. */
export type DrillAveragesRecord = Record<MuscleZone, number> & {
  _id: string;
  traditionalPlayerLoad: number;
  /** On so many it ran. */
  days: number;
  sessions: number;
  distance: number;
  totalTime: number;
  avgTime: number | null;
  totalActiveTime: number;
  avgActiveTime: number | null;
  internalLoad: number;
  highSpeedDistance: number;
  sessionIds: string[];
};

interface Run {
  session: CachedSession;
  drill: SessionTagRecord;
}

function drillOver(name: string, runs: readonly Run[]): DrillAveragesRecord {
  const days = [...groupBy(runs, ({ session }) => session.day).values()];
  const sum = (some: readonly Run[], figure: keyof SessionSummaryByTagRecord) =>
    sumOf(some.map(({ drill }) => drill.sessionData?.[figure]));
  const seconds = (some: readonly Run[]) => sumOf(some.map(({ drill }) => drill.actualDurationSecs));
  const zones = muscleZones.map((zone) => [zone, sum(runs, zone)]);
  return {
    ...(Object.fromEntries(zones) as Record<MuscleZone, number>),
    _id: name,
    traditionalPlayerLoad: sum(runs, 'traditionalPlayerLoad'),
    days: days.length,
    sessions: runs.length,
    distance: sum(runs, 'totalDistance'),
    totalTime: seconds(runs),
    avgTime: meanOf(days.map(seconds)),
    totalActiveTime: sum(runs, 'totalActiveTime'),
    avgActiveTime: meanOf(days.map((day) => sum(day, 'totalActiveTime'))),
    internalLoad: sum(runs, 'internalLoad'),
    highSpeedDistance: sum(runs, 'highSpeedDistance'),
    sessionIds: days.flatMap((day) => [...new Set(day.map(({ session }) => session._id))]),
  };
}
