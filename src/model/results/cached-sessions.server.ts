import { partsOf } from '../../platform/parts';
import { mapInPieces } from '../../platform/pieces.server';
import { query, readDocuments } from '../../platform/store/database.server';
import { type Day, dayOf } from '../../platform/time/zones';
import { fromText, toText } from '../../platform/values';
import { headCoachZone } from '../people/zones.server';
import type { TeamSessionDoc } from '../sessions/sessions';
import { playerRowTable, sessionsAtATime } from './player-rows.server';
import type { SessionSummaryByPlayerRecord } from './summaries';

/** What is needed of a session: its drills and notes can be long, and there are thousands in some seasons. */
const needed = ['date', 'completedAt', 'actualTotalDurationSecs', 'sessionData', 'normalData'] as const;

/** Sessions whose figures are kept, for what is worked out over days and weeks. No packets are read for it. */
export interface CachedSession extends Pick<TeamSessionDoc, '_id' | 'type' | 'notes' | (typeof needed)[number]> {
  /** Where the team is. */
  day: Day;
}

interface AskedSessions {
  teamId: string;
  /** The date that lies in the span, both ends included. */
  by: 'completedAt' | 'date';
  from?: Date | undefined;
  to?: Date | undefined;
  sessionTypes?: readonly string[] | undefined;
  withNotes?: boolean;
}

/** A session once took types of any length. */
const shown = [
  "'_id', _id, 'type', left(doc ->> 'type', 200)",
  ...needed.map((name) => `'${name}', doc -> '${name}'`),
].join(', ');

const ever = { from: new Date(-8.64e15), to: new Date(8.64e15) };

/** By the date for which they were planned. Those without packets have nothing to say. */
export async function cachedSessions({
  teamId,
  by,
  from = ever.from,
  to = ever.to,
  sessionTypes,
  withNotes = false,
}: AskedSessions): Promise<CachedSession[]> {
  const found = await query<{ id: string }>(
    `select _id as id from "teamSessions"
     where "teamId" = $1::jsonb and "${by}" between $2::jsonb and $3::jsonb
       and jsonb_typeof(doc -> 'sessionData') = 'object' and ($4::text[] is null or doc ->> 'type' = any($4::text[]))
     order by "date", place`,
    [toText(teamId), toText(from), toText(to), sessionTypes ?? null],
  );
  if (found.length === 0) return [];
  const zone = await headCoachZone(teamId);
  const sessions: CachedSession[] = [];
  for (const some of partsOf(found, sessionsAtATime)) {
    const read = await readDocuments(
      `select jsonb_build_object(${shown}) || case when $2 then jsonb_build_object('notes', doc -> 'notes') else '{}' end as doc
       from unnest($1::text[]) with ordinality as wanted (id, nth) join "teamSessions" on _id = id order by nth`,
      [some.map(({ id }) => id), withNotes],
      (rows: { doc: string }[]) => mapInPieces(rows, ({ doc }) => fromText(doc) as Omit<CachedSession, 'day'>),
    );
    for (const session of read) sessions.push({ ...session, day: dayOf(session.date, zone) });
  }
  return sessions;
}

type Figure = Exclude<keyof SessionSummaryByPlayerRecord, '_id' | 'playerId' | `player${'First' | 'Last'}Name`>;

/** What a player did in a session. */
export type PlayerSession<F extends Figure = never, S = CachedSession> = Record<F, number | null> & {
  session: S;
  playerId: string;
  playerFirstName: string | null;
  playerLastName: string | null;
};

/** The players' rows of the sessions, in their order, with the figures that are asked for. */
export async function playerSessions<const F extends Figure, S extends { _id: string }>(
  sessions: readonly S[],
  figures: readonly F[],
  playerIds?: readonly string[] | null | undefined,
): Promise<PlayerSession<F, S>[]> {
  const found: PlayerSession<F, S>[] = [];
  const names = figures.map((name) => `"${name}"`).join(', ');
  for (const some of partsOf(sessions, sessionsAtATime)) {
    const rows = await query<Omit<PlayerSession<F, S>, 'session'> & { nth: number }>(
      `select nth::int, "playerId", "playerFirstName", "playerLastName", ${names}
       from unnest($1::text[]) with ordinality as wanted (id, nth) join "${playerRowTable}" on "teamSessionId" = id
       where "tagName" is null and ($2::text[] is null or "playerId" = any($2::text[])) order by nth, place`,
      [some.map(({ _id }) => _id), playerIds ?? null],
    );
    for (const row of rows) found.push({ ...row, session: some[row.nth - 1] } as PlayerSession<F, S>);
  }
  return found;
}
