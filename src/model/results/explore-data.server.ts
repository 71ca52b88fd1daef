/*
 * Builds the charts of a season for a team or for one of its players. The kept sessions of the
 * span become one list of works, taken from each session's team means or from the player's own
 * rows. Labels, values and game colours are all drawn from that list by index, so the series line
 * up point by point. Minutes per muscle zone come from a query of their own and are matched by
 * session id, since its rows have no set order.
 */
import { z } from 'zod';
import { date, id, optional } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { rounded } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import { shortTextOfDay } from '../../platform/time/calendar';
import { BiometricsConversion } from '../biometrics/conversion.server';
import { colors } from '../colors';
import { muscles } from '../packets/packet';
import { coachOfTeam } from '../people/access.server';
import { teams } from '../people/records.server';
import { seenPlayers } from '../people/seen.server';
import { TeamSessionType } from '../sessions/sessions';
import { type CachedSession, cachedSessions, playerSessions } from './cached-sessions.server';
import { playerRowTable } from './player-rows.server';

interface AskedSeason {
  teamId: string;
  startDate: Date;
  endDate: Date;
  playerGroupBy: 'team' | 'specific_individual';
  /** Without one the answer is about the team. */
  playerId?: string | undefined;
}

/**
 * Only games carry a colour.
 */
interface SessionPoint {
  label: string;
  value: number;
  color?: string;
}

type Series = { key: string; values: SessionPoint[] };

/** Charts of a season: each series has a point for each session, under the same label. */
export interface ExploreDataRecord {
  /** Empty without any session. */
  playerLoadGraph: Series[];
  playerDistanceGraph: Series[];
  percentActiveTimeGraph: Series[];
  /**
   * In minutes, though the work behind it holds milliseconds.
   */
  totalActiveTimeGraph: Series[];
  loadPerMinuteGraph: Series[];
  /** Absent where no muscles were measured, as the two that follow. */
  muscleLoad?: Series[];
  muscleLoadPerMinute?: Series[];
  externalLoadToInternalLoad?: Series[];
  /**
   * One series for each zone, in minutes. Without muscle figures it is empty, not absent.
   */
  muscleZones: Series[];
}

/** What somebody did in a session. Distances are in miles, and the active time in milliseconds. */
interface Work {
  session: CachedSession;
  load: number | null | undefined;
  distance: number | null | undefined;
  activeTime: number | null | undefined;
  loadPerMinute: number | null | undefined;
  internalLoad: number | null | undefined;
  /**
   * Read from the kept figures for a team, worked out from the session's length for a player.
   */
  internalLoadPerMinute: number | null | undefined;
}

/**
 * A session without a duration has 0 minutes. Dividing by that gives no finite number, which
 * `finite` later turns into 0.
 */
const minutesOf = ({ actualTotalDurationSecs }: CachedSession): number => (actualTotalDurationSecs ?? 0) / 60;

const ofTeam = (session: CachedSession): Work => {
  const { sessionData } = session;
  return {
    session,
    load: sessionData?.avgLoad,
    distance: sessionData?.avgDistance,
    activeTime: sessionData?.avgActiveTime,
    loadPerMinute: sessionData?.loadPerMinute,
    internalLoad: sessionData?.avgInteralLoad,
    internalLoadPerMinute: sessionData?.avgInteralLoadPerMinute,
  };
};

/** The sessions in which the player took part. */
async function ofPlayer(sessions: readonly CachedSession[], playerId: string): Promise<Work[]> {
  // `as const` keeps the names as literals. As plain strings they wouldn't fit the figures that
  // `playerSessions` accepts.
  const figures = [
    'traditionalPlayerLoad',
    'totalDistance',
    'totalActiveTime',
    'loadPerMinute',
    'internalLoad',
  ] as const;
  // Sessions without a row for the player drop out here, so the result can be shorter than
  // `sessions`.
  const rows = await playerSessions(sessions, figures, [playerId]);
  // An internal load of 180 in a session of 5400 seconds gives 180 / 90 = 2 a minute.
  return rows.map(
    ({ session, traditionalPlayerLoad, totalDistance, totalActiveTime, loadPerMinute, internalLoad }) => ({
      session,
      load: traditionalPlayerLoad,
      distance: totalDistance,
      activeTime: totalActiveTime,
      loadPerMinute,
      internalLoad,
      internalLoadPerMinute: (internalLoad ?? 0) / minutesOf(session),
    }),
  );
}

async function exploreData({ teamId, startDate, endDate, ...whose }: AskedSeason): Promise<ExploreDataRecord> {
  // A player's id that comes with 'team' is ignored.
  const playerId = whose.playerGroupBy === 'specific_individual' ? whose.playerId : undefined;
  const [teamDoc, sessions] = await Promise.all([
    teams.get(teamId),
    cachedSessions({ teamId, by: 'date', from: startDate, to: endDate }),
  ]);
  const works = playerId ? await ofPlayer(sessions, playerId) : sessions.map(ofTeam);
  // Taken from the works and not from `sessions`: the indexes must match those in `points`, and a
  // player may have missed some sessions.
  const labels = labelsOf(works.map(({ session }) => session));
  const points = (figure: (work: Work, nth: number) => number | null | undefined): SessionPoint[] =>
    works.map((work, nth) => ({
      label: labels[nth] ?? '',
      value: finite(figure(work, nth)),
      ...(work.session.type === TeamSessionType.GAME && { color: colors.green }),
    }));
  // Without works there is no series at all, rather than one with no values.
  const series = (key: string, figure: (work: Work) => number | null | undefined): Series[] =>
    works.length > 0 ? [{ key, values: points(figure) }] : [];

  // One session with an internal load other than 0 is enough. The others then show 0 in the muscle
  // charts.
  const hasMuscles = works.some(({ internalLoad }) => internalLoad);
  const zones = hasMuscles
    ? await muscleZones(
        works.map(({ session }) => session._id),
        playerId,
      )
    : new Map();
  // Active time of 2,700,000 ms is 45 minutes, which in a session of 90 minutes makes 50 percent.
  // The quotients may divide by 0, as with no internal load; `points` passes each value through
  // `finite`, so such a point is 0.
  return {
    playerLoadGraph: series('Load', ({ load }) => load),
    playerDistanceGraph: series('Distance', ({ distance }) =>
      BiometricsConversion.convertToTeamDistanceValue({ distance: distance ?? 0, teamDoc }),
    ),
    percentActiveTimeGraph: series(
      '% Active Time',
      ({ session, activeTime }) => ((activeTime ?? 0) / 60_000 / minutesOf(session)) * 100,
    ),
    totalActiveTimeGraph: series('Total Active Time', ({ activeTime }) => (activeTime ?? 0) / 60_000),
    loadPerMinuteGraph: series('Load / Minute', ({ loadPerMinute }) => loadPerMinute),
    ...(hasMuscles && {
      muscleLoad: series('Internal Load', ({ internalLoad }) => internalLoad),
      muscleLoadPerMinute: series('Internal Load / Minute', ({ internalLoadPerMinute }) => internalLoadPerMinute),
      externalLoadToInternalLoad: series(
        'External vs Internal Load',
        ({ load, internalLoad }) => (load ?? 0) / (internalLoad ?? 0),
      ),
    }),
    muscleZones: hasMuscles
      ? zoneNames.map((key, zone) => ({ key, values: points(({ session }) => zones.get(session._id)?.[zone]) }))
      : [],
  };
}

/** To two decimals. A quotient without a finite value is 0. */
const finite = (value: number | null | undefined): number => (value && Number.isFinite(value) ? rounded(value, 2) : 0);

/** Such as "03/05/26 practice", and "03/05/26 practice (2)" for the next one of that day. */
function labelsOf(sessions: readonly CachedSession[]): string[] {
  // Counted by the label before its number is added, so a third session of the same day and type
  // gets "(3)".
  const count = new Map<string, number>();
  return sessions.map(({ day, type }) => {
    const label = shortTextOfDay(day) + (type ? ` ${type}` : '');
    const nth = (count.get(label) ?? 0) + 1;
    count.set(label, nth);
    return nth > 1 ? `${label} (${nth})` : label;
  });
}

/** By how tired the muscles were. */
const zoneNames = ['Rested', 'Engaged', 'Fatigue'];

/** The minutes that a muscle spent in each zone, as a mean of the six: of one player, or of all who took part. */
async function muscleZones(sessionIds: readonly string[], playerId?: string): Promise<Map<string, number[]>> {
  // The columns count zones from 1, in the order of `zoneNames`. Zone counts that add up to 1080
  // over six muscles give 1080 / 6 / 60 = 3 minutes. A missing count is taken as 0, as a null
  // would make the whole sum null and leave that row out of the mean.
  const minutes = zoneNames.map((_, index) => {
    const counts = muscles.map((muscle) => `coalesce("${muscle}FrequencyZone${index + 1}", 0)`);
    return `avg((${counts.join(' + ')}) / ${muscles.length}.0 / 60)::float8`;
  });
  // Rows with a `tagName` are left out, as in `playerSessions`. A null player id lets all players
  // of the session into the mean.
  const rows = await query<{ teamSessionId: string; minutes: number[] }>(
    `select "teamSessionId", array[${minutes.join(', ')}] as minutes from "${playerRowTable}"
     where "teamSessionId" = any($1::text[]) and "tagName" is null and ($2::text is null or "playerId" = $2) group by 1`,
    [sessionIds, playerId ?? null],
  );
  return new Map(rows.map((row) => [row.teamSessionId, row.minutes]));
}

export const exploreDataMethods = methods({
  'DataExplorer-getData': {
    args: {
      teamId: id,
      startDate: date,
      endDate: date,
      // What is sent here was once an expression of the store. It decides nothing.
      groupBy: z.literal('$tag.teamSessionId'),
      timeGroup: z.literal('session'),
      playerGroupBy: z.enum(['team', 'specific_individual']),
      playerId: optional(id),
    },
    // The player must be among those seen for this very team, even when the grouping is 'team' and
    // the id goes unused.
    may: async ({ teamId, playerId }) =>
      (await coachOfTeam({ teamId })) && (!playerId || (await seenPlayers({ teamId })).has(playerId)),
    run: exploreData,
    unblock: true,
    again: true,
    onlyReads: true,
  },
});
