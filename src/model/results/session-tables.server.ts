/*
 * Builds tables of players' figures for one session, for the drills of a session and for the
 * sessions of a period, and looks up one player's summary. The three table functions count their
 * rows with playerRows and hand them out as they are in the mode 'aggregation'. For the other
 * modes they divide the load by 100, join the internal load by player, and give the lines as data
 * or pass them to asText. The columns come from the first row, so the answer for no rows has to be
 * given before they are worked out. A session that isn't found ends the work with undefined before
 * anything is counted.
 */
import { rounded } from '../../platform/statistics';
import { shortTextOfDay } from '../../platform/time/calendar';
import { dayOf } from '../../platform/time/zones';
import { getZoneMetricsAggregation, type ZoneMetricsRecord } from '../biometrics/main-metrics.server';
import type { GroupBy } from '../biometrics/selections.server';
import { cadenceSpeedsOf } from '../biometrics/session-loads.server';
import { teams } from '../people/records.server';
import { headCoachZone } from '../people/zones.server';
import { type DrillStamp, drillStamp, placesOfStamps, repeatedNames } from '../sessions/drills';
import { teamSessions } from '../sessions/records.server';
import type { TeamSessionDoc } from '../sessions/sessions';
import { type SessionOfTeam, sessionOf } from '../sessions/stored-session.server';
import { internalLoadsIn } from './internal-loads.server';
import { playerRowsOf } from './player-rows.server';
import {
  type AskedTable,
  asText,
  inUnitsOf,
  keyOf,
  type PlayerRow,
  plainFields,
  playerRows,
  wearerOf,
} from './player-tables.server';
import { hasFigures } from './session-cache.server';
import type { SessionSummaryByPlayerRecord } from './summaries';

/** What each player did in a session, in its drills, and in every session of a period. */

interface AskedPlayer extends SessionOfTeam {
  playerId: string;
  /**
   * Passes over the kept figures and counts anew, even where the session has some.
   */
  forceUpdate?: boolean | undefined;
  /**
   * Brings the load of a fresh count from hundredths to the usual scale, so 250 comes out as 2.5.
   * Kept figures are returned without this step.
   */
  preAdjustPlayerLoad?: boolean | undefined;
}

/** The figures that are kept, or a fresh count, whose load is in hundredths unless it is asked for otherwise. */
export async function getPlayerStatsForSession({
  playerId,
  forceUpdate = false,
  preAdjustPlayerLoad = false,
  ...of
}: AskedPlayer): Promise<SessionSummaryByPlayerRecord | ZoneMetricsRecord | undefined> {
  const session = await sessionOf(of);
  if (!session) return undefined;
  if (hasFigures(session) && !forceUpdate) {
    const kept = (await playerRowsOf([session._id])).get(session._id)?.playerData;
    const own = kept?.find(({ _id }) => _id.playerId === playerId);
    // A kept row whose internal load is missing or 0 isn't returned; the fresh count below answers
    // in its place.
    if (own?.internalLoad) return own;
  }
  const [row] = (await getZoneMetricsAggregation({ ...of, playerId })).res;
  // A player without a row gives undefined here, whatever was asked about the load.
  return row && preAdjustPlayerLoad ? { ...row, traditionalPlayerLoad: row.traditionalPlayerLoad / 100 } : row;
}

type AskedSession = AskedTable & { teamSessionId: string };

/**
 * Gives undefined for an unknown session, the session alone when there are no rows, and otherwise
 * the table in the form that the mode asks for.
 */
export async function getStatsPerPlayerForSession({
  groupBy,
  mode = 'localfile',
  ...asked
}: AskedSession & { groupBy?: GroupBy }) {
  const { teamId, teamSessionId, includePlayerName } = asked;
  const teamSessionDoc = await sessionOf(asked);
  if (!teamSessionDoc) return undefined;
  const { rows, ...named } = await playerRows({ ...asked, mode }, groupBy);
  const [first, second] = rows;
  if (!first) return { teamSessionDoc };
  if (mode === 'aggregation') {
    // Without groupBy a single row goes out bare, not in a list, and without what playerRows gave
    // beside the rows. Callers have to expect both shapes of sessionData.
    return groupBy || second ? { sessionData: rows, teamSessionDoc, ...named } : { sessionData: first, teamSessionDoc };
  }

  // None of these reads needs another's result, so they run together. The zone serves the day in
  // the file's name.
  const [team, zone, loads] = await Promise.all([
    teams.get(teamId),
    headCoachZone(teamId),
    internalLoadsIn(teamSessionDoc),
  ]);
  const own = ['playerName', 'playerId', 'avgHeartRate'];
  const lead = includePlayerName ? ['playerName', 'playerId'] : ['playerId'];
  // The first row alone decides on the columns between the player and the internal load: a figure
  // that only a later row has gets no column.
  const fields = [...lead, ...plainFields(first, own), 'internalLoad'];
  // The keys after the spread replace those that inUnitsOf brought. The load is taken from the row
  // itself, so a sum of 500 becomes 5, and a player without an internal load gets 0.
  const lines = rows.map((row) => ({
    ...inUnitsOf(team, row),
    traditionalPlayerLoad: row.traditionalPlayerLoad / 100,
    playerId: wearerOf(row),
    internalLoad: loads.get(wearerOf(row) ?? '') ?? 0,
  }));
  if (mode === 'JSON') return { fields, lines };
  // The day is that of the head coach, not of UTC: a session at 10:00 UTC is named after the next
  // day where clocks are 14 hours ahead.
  return asText(
    { fields, lines },
    mode,
    `${dayOf(teamSessionDoc.date, zone)}_${teamSessionId}_${teamId}-session-biometrics.csv`,
  );
}

/** One row for each player and run of a drill, in the session's order, after one for each player's time in between. */
export async function getStatsPerPlayerForSessionByTag({ mode = 'localfile', ...asked }: AskedSession) {
  const { teamId, teamSessionId } = asked;
  const teamSessionDoc = await sessionOf(asked);
  if (!teamSessionDoc) return undefined;
  const { tags } = teamSessionDoc;
  // When a drill's name occurs twice in a session, the name can't tell the runs apart, so the
  // tag's id and sequence join the key. Otherwise the name is enough.
  const byRun = repeatedNames(tags).length > 0;
  const { rows, ...named } = await playerRows(
    { ...asked, mode },
    {
      ...{ playerId: '$playerId', teamSessionTagName: '$tag.tagName' },
      ...(byRun && { teamSessionTagId: '$tag.tagId', teamSessionTagSequence: '$tag.tagSequence' }),
    },
  );
  if (rows.length === 0) return { teamSessionDoc };
  if (mode === 'aggregation') return { sessionData: rows, teamSessionDoc, ...named };

  // The speeds are split by run under the same condition as the rows; if the two differed, the
  // search below would find the wrong line or none. Rows without a wearer add no player id.
  const [team, loads, steps] = await Promise.all([
    teams.get(teamId),
    internalLoadsIn(teamSessionDoc),
    cadenceSpeedsOf({ teamSessionId, playerIds: rows.flatMap((row) => wearerOf(row) ?? []) }, byRun),
  ]);
  const placeOf = placesOfStamps(tags);
  // The place is worked out once for each row, as it both sorts the lines and finds the drill's
  // duration.
  const drills = rows.map((row) => {
    const stamp = stampOf(row);
    return { row, stamp, place: placeOf(stamp) };
  });
  const lead = ['playerId', 'tagName', 'tagDuration', 'playerName', 'postCalculatedSpeed', 'postCalculateDistance'];
  const fields = [...lead, ...plainFields(rows[0], [...lead, 'totalTime']), 'internalLoad'];
  // Sorting is stable, so lines of the same drill keep the order in which playerRows gave them.
  const lines = drills
    .sort((one, other) => one.place - other.place)
    .map(({ row, stamp, place }): Record<string, unknown> => {
      const playerId = wearerOf(row);
      // The id and sequence are compared only when the rows are split by run, since otherwise they
      // aren't part of the key.
      const bySteps = steps.find(
        (found) =>
          found.playerId === playerId &&
          found.tagName === stamp.tagName &&
          (!byRun || (found.tagId === stamp.tagId && found.tagSequence === stamp.tagSequence)),
      );
      // The spread comes first so that the keys below win. Active time goes from milliseconds to
      // minutes: 90,000 becomes 1.5.
      return {
        ...inUnitsOf(team, row),
        traditionalPlayerLoad: row.traditionalPlayerLoad / 100,
        playerId,
        tagName: stamp.tagName ?? 'N/A',
        tagDuration: minutesOf(teamSessionDoc, place),
        totalActiveTime: rounded(row.totalActiveTime / 60_000, 2),
        postCalculatedSpeed: bySteps?.speed ?? 0,
        postCalculateDistance: bySteps?.distance ?? 0,
        internalLoad: loads.get(playerId ?? '') ?? 0,
      };
    });
  // Whoever reads the lines takes what is missing for nothing.
  if (mode === 'JSON') {
    // Only names from the list of fields get in, and a value of 0, null or empty text is left out
    // with its key. The answer is a plain list of lines, where the other two tables give fields
    // and lines.
    return lines.map((line) => Object.fromEntries(fields.flatMap((name) => (line[name] ? [[name, line[name]]] : []))));
  }
  return asText({ fields, lines }, mode, `${teamSessionId}-${teamId}-byplayer-tags-biometrics.csv`);
}

/**
 * Takes the drill out of the row's key in the form that placesOfStamps looks up. When rows aren't
 * split by run, the name is all there is.
 */
const stampOf = (row: PlayerRow): DrillStamp =>
  drillStamp({
    tagName: keyOf(row, 'teamSessionTagName'),
    tagId: keyOf(row, 'teamSessionTagId'),
    tagSequence: keyOf(row, 'teamSessionTagSequence'),
  });

/** Of the drill at this place, or of the time outside drills. */
function minutesOf({ tags = [], startedAt, completedAt }: TeamSessionDoc, place: number): number {
  // In seconds. A session that isn't completed is measured up to now, so the result grows while it
  // runs.
  const whole = ((completedAt?.getTime() ?? Date.now()) - (startedAt?.getTime() ?? 0)) / 1000;
  const inDrills = tags.reduce((sum, { actualDurationSecs = 0 }) => sum + actualDurationSecs, 0);
  // A place that no drill has gets what the drills leave over: of 1800 seconds with 600 in drills,
  // 1200 remain, which is 20 minutes.
  return rounded((tags[place]?.actualDurationSecs || whole - inDrills) / 60, 2);
}

interface AskedPeriod extends AskedTable {
  startDate?: Date | undefined;
  endDate?: Date | undefined;
}

/** One row for each player and session. */
export async function getStatsPerSession({ mode = 'localfile', ...asked }: AskedPeriod) {
  const { teamId } = asked;
  const groupBy = { teamSessionId: '$tag.teamSessionId', playerId: '$playerId' } as const;
  const { rows, ...named } = await playerRows({ ...asked, mode }, groupBy);
  if (mode === 'aggregation') return { sessionData: rows, teamSessionDoc: undefined, ...named };
  // Unlike the table of one session, there is no session to give back, so an empty period is
  // undefined here and an empty list in the mode 'aggregation'.
  if (rows.length === 0) return undefined;

  const zone = await headCoachZone(teamId);
  const ids = rows.flatMap((row) => keyOf(row, 'teamSessionId') ?? []);
  // The ids repeat for each player of a session, which $in doesn't mind. Asking for the team as
  // well keeps sessions of other teams out.
  const sessions = new Map((await teamSessions.find({ teamId, _id: { $in: ids } })).map((found) => [found._id, found]));
  const loads = new Map<string, Map<string, number>>();
  // Loads are kept by session and then by player, because a player's load differs from session to
  // session.
  for (const session of sessions.values()) loads.set(session._id, await internalLoadsIn(session));
  const lead = ['date', 'sessionDesc', 'sessionType', 'playerId', 'playerName'];
  const fields = [...lead, ...plainFields(rows[0], lead), 'internalLoad'];
  const lines = rows.flatMap((row) => {
    const session = sessions.get(keyOf(row, 'teamSessionId') ?? '');
    // A row whose session wasn't found has no date or type to show, so it drops out of the table.
    if (!session) return [];
    const playerId = wearerOf(row) ?? '';
    // The row isn't put through inUnitsOf, so distances stay in miles even for a team that uses
    // yards.
    return {
      ...row,
      traditionalPlayerLoad: row.traditionalPlayerLoad / 100,
      date: shortTextOfDay(dayOf(session.date, zone)),
      sessionDesc: session.notes,
      sessionType: session.type,
      playerId,
      internalLoad: loads.get(session._id)?.get(playerId) ?? 0,
    };
  });
  if (mode === 'JSON') return { fields, lines };
  return asText({ fields, lines }, mode, `${teamId}-byplayer-biometrics.csv`);
}
