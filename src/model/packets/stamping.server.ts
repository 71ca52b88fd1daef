import { query } from '../../platform/store/database.server';
import { believedBy, nobodys, playersIn } from './packet-selection.server';
import { packetTable } from './packet-table.server';

/** The session and drill that are stamped on packets, by which all their figures find them. */

/** A stretch of a session, without its end. `null` is the time outside drills. */
export interface Stretch {
  from: number;
  to: number;
  drill: StampedDrill | null;
  /** Whether packets of other sessions and drills come over, too. */
  takesStamped: boolean;
}

interface StampedDrill {
  _id: string;
  name: string;
  sequence?: number | null | undefined;
  notes?: string | null | undefined;
}

interface StampedSession {
  teamId: string;
  teamSessionId: string;
  type?: string | null | undefined;
  /** Whose packets count, whatever transmitter they wore, but for the excluded ones. */
  playerIds: readonly string[];
  excludedTransmitters?: readonly string[] | undefined;
}

/** So many packets are changed at a time: the embedded database answers others only in between. */
const atATime = 1000;

/** Packets of these players, but not of excluded transmitters: `$1` and `$2`. */
const counted = `"playerId" = any($1::text[]) and ("transmitterId" = any($2::text[])) is not true`;

const stamp = `("teamId", "teamSessionId", "teamSessionType", "tagId", "tagName", "tagSequence", "tagNotes")`;

/** Gives every packet of the stretches its stamp. Those that have it already aren't written. */
export async function stampPackets(session: StampedSession, stretches: readonly Stretch[]): Promise<void> {
  const { teamId, teamSessionId, type = null, playerIds, excludedTransmitters = [] } = session;
  const spans = await busySpans(session, stretches);
  for (const { from, to, drill, takesStamped } of stretches) {
    const { _id = null, name = null, sequence = null, notes = null } = drill ?? {};
    for (const span of spans) {
      const [start, end] = [Math.max(from, span.from), Math.min(to, span.to)];
      if (start >= end) continue;
      await query(
        `update ${packetTable} set ${stamp} = ($5::text, $6::text, $7::text, $8::text, $9::text, $10::float8, $11::text)
         where ${counted} and "reportTime" >= $3 and "reportTime" < $4 ${takesStamped ? '' : 'and "teamSessionId" is null'}
           and ${stamp} is distinct from ($5::text, $6::text, $7::text, $8::text, $9::text, $10::float8, $11::text)`,
        [
          ...[playerIds, excludedTransmitters, new Date(start), new Date(end)],
          ...[teamId, teamSessionId, type, _id, name, sequence, notes],
        ],
      );
    }
  }
}

const minute = 60_000;
/** Of a large team, which has 50,000 packets in this time, the minutes are counted within a tenth of a second. */
const looked = 20 * minute;

/**
 * When the players have packets, in spans of about as many as are changed at a time. A day of a large team in which nothing
 * was measured costs next to nothing.
 */
async function busySpans({ playerIds }: StampedSession, stretches: readonly Stretch[]) {
  const spans: { from: number; to: number; packets: number }[] = [];
  const end = stretches.reduce((last, { to }) => Math.max(last, to), 0);
  for (let start = stretches[0]?.from ?? end; start < end; start += looked) {
    const minutes = await query<{ from: number; packets: number }>(
      `select floor(extract(epoch from "reportTime") / 60)::float8 * ${minute} as from, count(*)::int as packets
       from ${packetTable} where "playerId" = any($1::text[]) and "reportTime" >= $2 and "reportTime" < $3
       group by 1 order by 1`,
      [playerIds, new Date(start), new Date(Math.min(end, start + looked))],
    );
    for (const { from, packets } of minutes) {
      const last = spans.at(-1);
      if (last && last.packets + packets <= atATime) {
        last.to = from + minute;
        last.packets += packets;
        continue;
      }
      const parts = Math.min(60, Math.ceil(packets / atATime));
      for (let part = 0; part < parts; part++) {
        const [first, next] = [part, part + 1].map((of) => from + Math.round((of * minute) / parts));
        spans.push({ from: first ?? from, to: next ?? from, packets: packets / parts });
      }
    }
  }
  return spans;
}

/** The kind of session on the packets that have its stamp. */
export async function stampType(teamSessionId: string, type: string | null = null): Promise<void> {
  for (const playerId of await playersIn({ teamSessionId })) {
    for (let stamped = atATime; stamped === atATime; ) {
      const rows = await query(
        `update ${packetTable} set "teamSessionType" = $3::text where ctid = any (array(
           select ctid from ${packetTable} where "teamSessionId" = $1 and "playerId" = $2
             and "teamSessionType" is distinct from $3::text limit ${atATime}))
         returning 1`,
        [teamSessionId, playerId, type],
      );
      stamped = rows.length;
    }
  }
}

/** Whether a packet of the span has no session's stamp yet, which the index tells. */
export async function hasUnstamped(session: StampedSession, span: { from: number; to: number }): Promise<boolean> {
  const { playerIds, excludedTransmitters = [] } = session;
  const rows = await query(
    `select from ${packetTable}
     where ${counted} and "reportTime" >= $3 and "reportTime" < $4 and "teamSessionId" is null limit 1`,
    [playerIds, excludedTransmitters, new Date(span.from), new Date(span.to)],
  );
  return rows.length > 0;
}

/** Takes the session's stamp off the packets that no longer belong to it: those outside the span, or all without one. */
export async function clearStamps(session: StampedSession, span = { from: 0, to: 0 }): Promise<void> {
  const { teamSessionId, playerIds, excludedTransmitters = [] } = session;
  for (let cleared = atATime; cleared === atATime; ) {
    const rows = await query(
      `update ${packetTable} set ("teamSessionId", "teamSessionType", "tagId", "tagName", "tagSequence", "tagNotes")
         = (null, null, null, null, null, null)
       where ctid = any (array(
         select ctid from ${packetTable} where "teamSessionId" = $5
           and (${counted} and "reportTime" >= $3 and "reportTime" < $4) is not true limit ${atATime}))
       returning 1`,
      [playerIds, excludedTransmitters, new Date(span.from), new Date(span.to), teamSessionId],
    );
    cleared = rows.length;
  }
}

/** What has come for a session since then, and what has no session's stamp yet. Indexes find both among all its packets. */
export async function countUnseen(
  { playerIds, excludedTransmitters = [] }: StampedSession,
  span: { from: number; to: number },
  since: Date,
): Promise<{ newData: number; untaggedData: number }> {
  const count = async (condition: string, ...values: unknown[]) => {
    const [row] = await query<{ packets: number }>(
      `select count(*)::int as packets from ${packetTable}
       where ${counted} and "reportTime" >= $3 and "reportTime" < $4 and ${condition}`,
      [playerIds, excludedTransmitters, new Date(span.from), new Date(span.to), ...values],
    );
    return row?.packets ?? 0;
  };
  return {
    newData: await count('"storedAt" >= $5', since),
    untaggedData: await count('"teamSessionId" is null'),
  };
}

/** Whose packets may change hands, beside those of nobody that the team's coaches or gateways have sent. */
interface Yielding {
  /** The team that is stamped on them. */
  teamId: string;
  playerIds: readonly string[];
}

/** A transmitter's packets of the span, its end included, become those of another player. */
export async function moveToPlayer(
  transmitterId: string,
  span: { from: number; to: number },
  playerId: string,
  { teamId, playerIds }: Yielding,
): Promise<void> {
  const { senderIds, undisputed } = await believedBy([teamId], [transmitterId]);
  for (let start = span.from; start <= span.to; start += atATime * 1000) {
    await query(
      `update ${packetTable} set "playerId" = $1 where "transmitterId" = $2 and "reportTime" >= $3 and "reportTime" < $4
         and "playerId" is distinct from $1 and (${nobodys('$7', '$8')} or "teamId" = $5 or "playerId" = any($6::text[]))`,
      [
        ...[playerId, transmitterId, new Date(start), new Date(Math.min(span.to + 1, start + atATime * 1000))],
        ...[teamId, playerIds, senderIds, undisputed],
      ],
    );
  }
}
