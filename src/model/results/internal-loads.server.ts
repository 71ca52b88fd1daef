/*
 * Finds the internal load of a session's players, as one number, as an average or by player. All
 * three ways first ask `keptLoads` for what is stored with the players' rows, and turn to the
 * packets when that yields nothing. A session without figures gives an empty map there, so callers
 * need no check of their own.
 */
import { internalLoad } from '../biometrics/readings.server';
import {
  averageMuscleLoad,
  muscleLoadOf,
  muscleLoadsOf,
  type SessionMuscleLoadRecord,
} from '../biometrics/session-loads.server';
import { packetFigures } from '../packets/packet-figures.server';
import type { TeamSessionDoc } from '../sessions/sessions';
import { type SessionOfTeam, sessionOf } from '../sessions/stored-session.server';
import { playerSessions } from './cached-sessions.server';
import { hasFigures } from './session-cache.server';

/** What a session asked of its players' muscles. Of sessions that are over it is known; packets tell the rest. */

interface AskedLoad extends SessionOfTeam {
  /**
   * Without a player and without a drill the answer is 0, and no packets are read.
   */
  playerId?: string | undefined;
  tagName?: string | undefined;
  forceUpdate?: boolean | undefined;
}

/** Of a player, of a drill, or of a player in a drill. */
export async function calculateSessionMuscleLoadForPlayer({
  playerId,
  tagName,
  forceUpdate = false,
  ...of
}: AskedLoad): Promise<number> {
  const session = await sessionOf(of);
  if (!session || (!playerId && !tagName)) return 0;
  const known = playerId && !forceUpdate ? (await keptLoads(session, [playerId])).get(playerId) : undefined;
  // With `||` a kept 0 counts as unknown too, and `keptLoads` makes 0 of a missing figure. Either
  // way the packets are asked.
  return known || muscleLoadOf({ ...of, playerId, tagName });
}

export async function calculateSessionMuscleLoad({
  playerId,
  ...of
}: SessionOfTeam & { playerId?: string | undefined }): Promise<SessionMuscleLoadRecord> {
  const session = await sessionOf(of);
  // A session that isn't found is treated like one that has nothing kept.
  const kept = session ? await keptLoads(session) : new Map<string, number>();
  if (kept.size === 0) return muscleLoadsOf({ ...of, playerId });
  return averageMuscleLoad([...kept].map(([id, muscleLoad]) => ({ playerId: id, muscleLoad })));
}

/** Of every player in the session. */
export async function internalLoadsIn(session: TeamSessionDoc): Promise<Map<string, number>> {
  const kept = await keptLoads(session);
  // Here the number of players decides, not their loads: a map of zeros is returned as it is.
  if (kept.size > 0) return kept;
  const rows = await packetFigures({
    of: { teamSessionId: session._id },
    by: { playerId: '"playerId"' },
    figures: { internalLoad },
  });
  return new Map(rows.map(({ key, figures }) => [String(key.playerId), figures.internalLoad]));
}

async function keptLoads(session: TeamSessionDoc, playerIds?: readonly string[]): Promise<Map<string, number>> {
  const rows = hasFigures(session) ? await playerSessions([session], ['internalLoad'], playerIds) : [];
  // `internalLoad` is the row's own figure here and hides the import of that name, which
  // `packetFigures` takes above.
  return new Map(rows.map(({ playerId, internalLoad }) => [playerId, internalLoad ?? 0]));
}
