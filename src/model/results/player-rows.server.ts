import { groupBy } from '../../platform/group-by';
import { partsOf } from '../../platform/parts';
import { numbersOf } from '../../platform/store/bulk-arrays.server';
import { query, transaction } from '../../platform/store/database.server';
import { prepareToo } from '../../platform/store/store.server';
import type { DrillStamp } from '../sessions/drills';
import type { OfDrill, SessionFigures } from './session-summaries.server';
import type { SessionSummaryByPlayerRecord, SessionSummaryByTagByPlayerRecord } from './summaries';
import { only, shown } from './summary-figures.server';

/**
 * What each player did in the sessions that are over, and in their drills: a table with a column for every figure, beside the
 * sessions. In them it would weigh a hundred times what they do, and weeks of load are sums over it.
 */
export const playerRowTable = 'teamSessionPlayers';

const figures = [
  ...Object.keys(shown.byPlayer),
  ...['loadPerMinute', 'loadPerActiveMinute', 'internalLoad', 'tagSequence'],
];
const texts = ['tagName', 'tagId', 'playerId', 'playerFirstName', 'playerLastName'];
const names = [...texts, ...figures];
const quoted = (of: readonly string[]) => of.map((name) => `"${name}"`).join(', ');

prepareToo(async () => {
  await query(
    `create table if not exists "${playerRowTable}" ("teamSessionId" text not null, place int not null,
       ${texts.map((name) => `"${name}" text`).join(', ')}, ${figures.map((name) => `"${name}" float8`).join(', ')},
       primary key ("teamSessionId", place))`,
  );
  // Tables from before told the drills of a session apart by their names alone.
  await query(
    `alter table "${playerRowTable}" add column if not exists "tagId" text, add column if not exists "tagSequence" float8`,
  );
  // What a player did over a season is asked for a few players at a time.
  await query(
    `create index if not exists "${playerRowTable}_player" on "${playerRowTable}" ("playerId", "teamSessionId")
     where "tagName" is null`,
  );
});

/** As it is stored. Without `tagName` it is about the whole session, and without names nobody has known the player. */
type Row = Omit<Required<SessionSummaryByPlayerRecord>, '_id' | `player${'First' | 'Last'}Name`> &
  DrillStamp & {
    teamSessionId: string;
    place: number;
    playerFirstName: string | null;
    playerLastName: string | null;
  };

/** Puts a session's rows in the place of those that it had. */
export async function storePlayerRows(
  teamSessionId: string,
  { byPlayer, byTagByPlayer }: Pick<SessionFigures, 'byPlayer' | 'byTagByPlayer'>,
): Promise<void> {
  // The time outside drills is shown nowhere.
  const ofDrills = byTagByPlayer.flatMap(({ stamp, figures, internalLoad }) =>
    stamp.tagName === null ? [] : { ...figures, ...stamp, internalLoad },
  );
  await transaction(async () => {
    const called = await namesIn(teamSessionId);
    const rows = [...byPlayer, ...ofDrills].map(
      ({ _id, ...row }): Record<string, unknown> => ({ ...called.get(_id.playerId), ...row, ..._id }),
    );
    await removePlayerRows(teamSessionId);
    await query(
      `insert into "${playerRowTable}" ("teamSessionId", place, ${quoted(names)})
       select $1, row_number() over (), * from unnest(
         ${names.map((_, index) => `$${index + 2}::${index < texts.length ? 'text' : 'float8'}[]`).join(', ')})`,
      [
        teamSessionId,
        ...texts.map((name) => rows.map((row) => row[name] ?? null)),
        ...figures.map((name) => numbersOf(rows.map((row) => row[name] as number | null | undefined))),
      ],
    );
  });
}

/** Who was removed since then is called as before. */
export async function namesIn(teamSessionId: string) {
  const named = await query<Record<'playerId' | `player${'First' | 'Last'}Name`, string>>(
    `select distinct "playerId", "playerFirstName", "playerLastName" from "${playerRowTable}"
     where "teamSessionId" = $1 and "playerLastName" is not null`,
    [teamSessionId],
  );
  return new Map(named.map(({ playerId, ...name }) => [playerId, name]));
}

export async function removePlayerRows(teamSessionId: string): Promise<void> {
  await query(`delete from "${playerRowTable}" where "teamSessionId" = $1`, [teamSessionId]);
}

export async function copyPlayerRows(from: string, to: string): Promise<void> {
  await query(
    `insert into "${playerRowTable}" ("teamSessionId", place, ${quoted(names)})
     select $2, place, ${quoted(names)} from "${playerRowTable}" where "teamSessionId" = $1`,
    [from, to],
  );
}

/** How many players have figures in each session. */
export async function playerCountsOf(teamSessionIds: readonly string[]): Promise<Map<string, number>> {
  const rows = await query<{ teamSessionId: string; players: number }>(
    `select "teamSessionId", count(*)::int as players from "${playerRowTable}"
     where "teamSessionId" = any($1::text[]) and "tagName" is null group by 1`,
    [teamSessionIds],
  );
  return new Map(rows.map(({ teamSessionId, players }) => [teamSessionId, players]));
}

export interface PlayerRows {
  playerData: SessionSummaryByPlayerRecord[];
  ofDrills: OfDrill<SessionSummaryByTagByPlayerRecord>[];
}

/** So many sessions are read at a time, so that others are answered in between: fewer with every figure of their players. */
export const sessionsAtATime = 50;
const wholeAtATime = 10;

/** The rows of each session that has some. */
export async function playerRowsOf(teamSessionIds: readonly string[]): Promise<Map<string, PlayerRows>> {
  const found = new Map<string, PlayerRows>();
  for (const some of partsOf(teamSessionIds, wholeAtATime)) {
    const rows = await query<Row>(
      `select * from "${playerRowTable}" where "teamSessionId" = any($1::text[]) order by "teamSessionId", place`,
      [some],
    );
    for (const [teamSessionId, ofSession] of groupBy(rows, (row) => row.teamSessionId)) {
      found.set(teamSessionId, rowsOfSession(ofSession));
    }
  }
  return found;
}

const rowsOfSession = (rows: readonly Row[]): PlayerRows => ({
  playerData: rows.filter(({ tagName }) => tagName === null).map(recordOfPlayer),
  ofDrills: rows.filter(({ tagName }) => tagName !== null).map(recordOfDrill),
});

function recordOfPlayer(row: Row): SessionSummaryByPlayerRecord {
  const { playerId, loadPerMinute, loadPerActiveMinute, internalLoad } = row;
  return {
    _id: { playerId },
    playerId,
    ...only(shown.byPlayer, row),
    ...{ loadPerMinute, loadPerActiveMinute, internalLoad },
    ...nameOf(row),
  };
}

const nameOf = ({ playerFirstName, playerLastName }: Pick<Row, `player${'First' | 'Last'}Name`>) =>
  playerFirstName !== null && playerLastName !== null && { playerFirstName, playerLastName };

function recordOfDrill(row: Row): OfDrill<SessionSummaryByTagByPlayerRecord> {
  const { tagName, tagId, tagSequence, playerId } = row;
  return {
    stamp: { tagName, tagId, tagSequence },
    figures: { _id: { tagName, playerId }, ...only(shown.byTagByPlayer, row), ...nameOf(row) },
  };
}

/** The players who have rows in the sessions. */
export async function playersIn(teamSessionIds: readonly string[]): Promise<string[]> {
  const found = new Set<string>();
  for (const some of partsOf(teamSessionIds, sessionsAtATime)) {
    const rows = await query<{ playerId: string }>(
      `select distinct "playerId" from "${playerRowTable}" where "teamSessionId" = any($1::text[]) and "tagName" is null`,
      [some],
    );
    for (const { playerId } of rows) found.add(playerId);
  }
  return [...found];
}
