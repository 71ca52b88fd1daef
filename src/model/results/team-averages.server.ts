/*
 * Gives averages of a team's players and drills over a range of days, grouped by player, day, kind
 * of session, weekday or session. The methods first get the sessions through sessionsOf, which
 * fills in the range, and then hand them to the functions that do the averaging. Rows of players
 * go through inputsOf, which limits them to the players the caller sees. Sorting, where there is
 * any, comes before the cut to numSessions, as the cut takes the first rows of the final order.
 */
import { mapInPieces } from '../../platform/pieces.server';
import { daysAfter, daysAgo } from '../../platform/time/spans';
import { addDays } from '../../platform/time/zones';
import { toText } from '../../platform/values';
import { seenPlayers } from '../people/seen.server';
import { asAsked } from './asked-fields';
import { type CachedSession, cachedSessions } from './cached-sessions.server';
import { type DrillAveragesRecord, drillAverages } from './drill-averages.server';
import {
  normDays,
  normsOn,
  type PlayerLoadAveragesRecord,
  playerDays,
  playersOverDays,
} from './player-averages.server';

/** Averages of players and drills over the sessions of a range of days. */

interface AskedAverages {
  teamId: string;
  /** Which of a session's times lies in the range. */
  by?: 'completedAt' | 'date' | undefined;
  /**
   * Without dates the range is from seven days ago until now.
   */
  fromDate?: Date | undefined;
  toDate?: Date | undefined;
  sessionTypes?: string[] | undefined;
  /** "player" makes one row of a player's days, anything else leaves them as they are. */
  groupBy?: string | undefined;
  /** All without any. */
  playerIds?: string[] | undefined;
  /** Only so many rows, the first ones. */
  numSessions?: number | undefined;
  /** Only these figures. */
  fields?: Record<string, 0 | 1> | undefined;
}

type Rows = Promise<PlayerLoadAveragesRecord[]>;

export const teamAverages = {
  async getPlayerAveragesForDays(asked: AskedAverages): Rows {
    const rows = await rowsOf(asked, { sessions: await sessionsOf(asked) });
    return rows.slice(0, asked.numSessions);
  },

  /** Each day of a player beside the player's own norm. With `daySpans` only the days in them. */
  async getPlayerAveragesForDaysWithNormalData({
    daySpans,
    ...asked
  }: AskedAverages & { daySpans?: { from: Date; to: Date }[] | undefined }): Promise<
    (PlayerLoadAveragesRecord & { normalData?: PlayerLoadAveragesRecord })[]
  > {
    // A row over all days of a player has no day of its own to hold against a norm, so it goes out
    // without one.
    if (!asked.groupBy || asked.groupBy === 'player') return teamAverages.getPlayerAveragesForDays(asked);
    const { fromDate = daysAgo(7), toDate = new Date(), by = 'completedAt', sessionTypes } = asked;
    // A norm is of whole days, the last one included, and of all kinds of sessions.
    const around = { fromDate: daysAfter(fromDate, -normDays - 1), toDate: daysAfter(toDate, 1) };
    // One wide read serves both the days shown and their norms. The wider range has to be spread
    // after the asked one to replace it.
    const all = await sessionsOf({ ...asked, ...around, sessionTypes: undefined });
    // Narrows the wide read to what was asked for. A session that lacks the chosen time is judged
    // by its date, and the spans go by the date in any case.
    const sessions = all.filter(
      ({ date, type, [by]: at }) =>
        liesIn({ from: fromDate, to: toDate }, at ?? date) &&
        (!sessionTypes || sessionTypes.includes(type ?? '')) &&
        (!daySpans || daySpans.some((span) => liesIn(span, date))),
    );
    // Two sessions of one day share a norm, so each day is taken once.
    const days = [...new Set(sessions.map(({ day }) => day))];
    // A day's norm takes in the day itself and those before it. With a normDays of 3, a Friday
    // would need Friday, Thursday and Wednesday.
    const ofNorms = new Set(days.flatMap((day) => Array.from({ length: normDays }, (_, ago) => addDays(day, -ago))));
    const rows = (await rowsOf(asked, { sessions })).slice(0, asked.numSessions);
    // Takes sessions from the wide read, not from the narrowed one, or the norm would miss the
    // days before the range and the other kinds of sessions.
    const norms = await normsOn(days, await inputsOf(asked, { sessions: all.filter(({ day }) => ofNorms.has(day)) }));
    // Norms are found by the text of the row's id, so both have to build their ids alike. A row
    // without a norm goes out without normalData.
    return mapInPieces(rows, (row) => {
      const normalData = norms.get(toText(row._id));
      return normalData ? { ...row, normalData } : row;
    });
  },

  // Sessions without a type share the key null, which is sorted as empty text and so comes first.
  getPlayerAveragesForSessionTypes: (asked: AskedAverages): Rows =>
    rowsBy(asked, ({ type }) => ({ sessionType: type ?? null })),

  /** From 1, Sunday, to 7. */
  getPlayerAveragesForDayOfWeek: (asked: AskedAverages): Rows =>
    rowsBy(asked, ({ day }) => ({ dayOfWeek: new Date(day).getUTCDay() + 1 })),

  async getPlayerDataBySessions(asked: AskedAverages) {
    const sessions = await sessionsOf({ ...asked, sessionTypes: undefined }, { withNotes: true });
    const byId = new Map(sessions.map((session) => [session._id, session]));
    // The session's id goes into the key of each row, because the date, type and notes are looked
    // up by it afterwards.
    const rows = await rowsOf(asked, { sessions, keyOf: ({ _id }) => ({ teamSessionId: _id }) });
    // Rows are put in order of date before the cut, so the earliest remain. The limit counts rows:
    // two sessions of three players make six.
    return rows
      .flatMap(({ avgTraditionalPlayerLoad: _, avgTotalTime: __, avgActiveTime: ___, ...row }) => {
        const session = byId.get(String(keyOf(row, 'teamSessionId')));
        return session ? { ...row, date: session.date, sessionType: session.type, notes: session.notes } : [];
      })
      .sort((a, b) => a.date.getTime() - b.date.getTime())
      .slice(0, asked.numSessions);
  },

  async getDrillAveragesForDays(asked: AskedAverages): Promise<DrillAveragesRecord[]> {
    const rows = await drillAverages(await sessionsOf(asked));
    // The averages are worked out in full, and the asked fields are picked from the rows that
    // remain after the cut.
    return rows.slice(0, asked.numSessions).map((row) => asAsked(row, asked.fields));
  },
};

/**
 * Both ends belong to the range.
 */
const liesIn = ({ from, to }: { from: Date; to: Date }, at: Date): boolean => at >= from && at <= to;

const sessionsOf = (
  { teamId, fromDate: from = daysAgo(7), toDate: to = new Date(), by = 'completedAt', sessionTypes }: AskedAverages,
  { withNotes = false } = {},
) => cachedSessions({ teamId, sessionTypes, by, from, to, withNotes });

type Inputs = Parameters<typeof playerDays>[0];
type OfSessions = Pick<Inputs, 'sessions' | 'keyOf'>;

/** Nobody gets rows of players whom the caller doesn't see. */
async function inputsOf({ teamId, playerIds = [], fields }: AskedAverages, of: OfSessions): Promise<Inputs> {
  const seen = await seenPlayers({ teamId });
  // An empty list means all players the caller sees. Asked ids outside of those drop out silently.
  // The check is handed to filter without its object, so it must not rely on "this".
  return { ...of, fields, playerIds: playerIds.length > 0 ? playerIds.filter(seen.has) : seen.ids };
}

/**
 * No groupBy means "player" here. Both functions take the same inputs, so the choice changes
 * nothing else.
 */
const rowsOf = async (asked: AskedAverages, of: OfSessions): Rows =>
  ((asked.groupBy ?? 'player') === 'player' ? playersOverDays : playerDays)(await inputsOf(asked, of));

/**
 * An id that is plain text has no named parts, so there is nothing to find in it.
 */
const keyOf = ({ _id }: PlayerLoadAveragesRecord, name: string) => (typeof _id === 'string' ? undefined : _id[name]);

/** By another key beside the player, in its order. All kinds of sessions count. */
async function rowsBy(
  asked: AskedAverages,
  key: (session: CachedSession) => Record<string, string | number | null>,
): Rows {
  const sessions = await sessionsOf({ ...asked, sessionTypes: undefined });
  const rows = await rowsOf(asked, { sessions, keyOf: key });
  // The name of the key is read off the first session, so the key function has to use the same
  // name for all of them. Without sessions it stays empty.
  const [name = ''] = Object.keys(sessions[0] ? key(sessions[0]) : {});
  // Compared as text, which is right for weekdays because they have one digit; numbers of
  // different lengths would come out of order, with 10 before 9.
  const place = (row: PlayerLoadAveragesRecord) => String(keyOf(row, name) ?? '');
  return rows.sort((a, b) => place(a).localeCompare(place(b))).slice(0, asked.numSessions);
}
